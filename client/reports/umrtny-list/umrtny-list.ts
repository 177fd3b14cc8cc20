/** Death certificate: the official paper with its two pages. */
import { dateJustDigits, timeSlovak, twoDigitMonth, twoDigitYear } from "../../../shared/time-helper.ts";
import { deathStyles, orWhatIsMissing, strike } from "../runtime/death.ts";
import { withoutCode } from "../runtime/format.ts";
import { area, day, defineForm, html, monospaced, type Place, place, spaced } from "../runtime/index.ts";
import { externalCauses, first, permits, second } from "./paper.ts";

/**
 * The spacing belongs to the width of the boxes in paper.ts: a character of 2.4 and a gap of 3.8
 * make 6.2, the default width there. If only one of them changes, the digits wander out of their
 * boxes, further with each digit.
 */
const boxes = `${monospaced}; font-size: 4mm; ${spaced(3.8)}`;
/**
 * For the boxes of the year and the month: 2.4 + 5 = 7.4.
 */
const wideBoxes = `${monospaced}; font-size: 4mm; ${spaced(5)}`;
const line = `${monospaced}; ${spaced(0.2)}`;
const largeLine = `${line}; font-size: 4mm`;
/**
 * Here the width comes first, as in area.
 */
const text = (width: number, height: number) => `${area(width, height)}; ${spaced(0.2)}; line-height: 4.7mm`;
/**
 * Two lines of 2.8 fill the height of 5.6 exactly, so a long diagnosis may wrap once. Starting at
 * 50 and 112 wide, it ends at 162, just before the boxes of its code, which begin at 163.1.
 */
const diagnosis = `${monospaced}; font-size: 3mm; ${spaced(-0.1)}; ${area(112, 5.6)}; line-height: 2.8mm`;

/**
 * Each entry is the name of a value, left, top and style. The names must match the keys of the
 * object given to place for this page. "as const satisfies" keeps them as literal types while the
 * shape is still checked.
 */
const firstPage = [
  ["report", 168, 28, line],
  ["year", 87, 34, wideBoxes],
  ["month", 102, 34, wideBoxes],
  ["dangerousDisease", 168, 34, line],
  ["name", 27, 90, largeLine],
  ["deathAddress", 92, 108, text(90, 11)],
  ["deathTime", 33, 109, largeLine],
  ["deathPlace", 92, 124, text(90, 23)],
  ["deathDate", 32, 126, boxes],
  ["birthDate", 7, 146, boxes],
  ["birthPlace", 92, 152, line],
  ["rc", 7, 162, boxes],
  ["sex", 125, 174, line],
  ["sexCode", 7, 177, boxes],
  ["education", 75, 188, boxes],
  ["occupation", 7, 195, line],
  ["citizenship", 113, 196.5, line],
  ["district", 87, 213, line],
  ["city", 87, 221, line],
  ["nationality", 8, 226, `${line}; ${area(66, 5)}`],
  ["street", 87, 229, line],
  ["country", 109, 238, line],
] as const satisfies readonly Place[];

/**
 * A diagnosis starts 1 higher than its code, 120 against 121, because it may take two lines while
 * the code stands in a single row of boxes.
 */
const secondPage = [
  ["cremationTown", 8, 45, line],
  ["cremationDate", 68, 45, line],
  ["transportTown", 8, 60, line],
  ["transportDate", 68, 60, line],
  ["maritalStatus", 7, 104.5, boxes],
  ["spouse", 30, 104.5, boxes],
  ["childAge", 92, 104.5, boxes],
  ["childPlace", 118, 104.5, boxes],
  ["childWeight", 138.5, 104.5, boxes],
  ["childFather", 163, 104.5, boxes],
  ["directCause", 50, 120, diagnosis],
  ["directCode", 165, 121, boxes],
  ["precedingCause", 50, 126, diagnosis],
  ["precedingCode", 165, 127, boxes],
  ["underlyingCause", 50, 132, diagnosis],
  ["underlyingCode", 165, 133, boxes],
  ["otherCause", 50, 138, diagnosis],
  ["otherCode", 165, 139, boxes],
  ["mechanism", 55, 143, text(100, 15)],
  ["externalCode", 165, 145, boxes],
  ["examinedIn", 5, 163, line],
  ["examined", 65, 163, line],
  ["proposal", 5, 184.9, `${monospaced}; ${area(180, 5.4)}; line-height: 2.8mm`],
] as const satisfies readonly Place[];

defineForm({
  margin: 0,
  css: deathStyles,
  needs: ["u-umrtie", "dekurz neobsahuje sekciu umrtie"],
  // Two records feed the certificate: u-umrtie for the death and the examination, b-rd for
  // personal data such as education, occupation and citizenship. Only the first one is listed in
  // needs.
  sheets: ({ data: { p } }, rec) =>
    orWhatIsMissing(rec, () => {
      const death = rec.first("u-umrtie", "");
      const person = rec.first("b-rd", "");
      type Field = Parameters<typeof death.choice>[0];
      // An answer other than "1" or "0" finds nothing in the table and gives undefined, so a
      // missing answer is not turned into "nie".
      const yesNo = (field: Field) => ({ "1": "áno", "0": "nie" })[death.choice(field)];
      const name = (field: Field) => withoutCode(death.text(field));
      // Dots and hyphens would take up boxes of their own, so they are dropped: "I21.9" becomes
      // "I219" and fits into the five boxes.
      const code = (field: Field) => death.id(field).replace(/[.-]/g, "");
      const died = death.date("umrtie_datetime");
      // The year and the month at the top of the first page come from this date, not from the date
      // of death. Both dates are tested before they are formatted, so that the helpers do not get
      // an empty one.
      const examined = death.date("prehliadka_datetime");
      // Added after the surname as ", rod. …" only if it is filled in.
      const maidenName = person.text("rodne_priezvisko");
      // Needed because isMan is also false for a missing gender; without this test such a patient
      // would be printed as "žena" with code 2.
      const isKnown = ["male", "female"].includes(p.gender ?? "");
      const isMan = p.gender === "male";

      // The word that contradicts the answer is struck: "1" removes "nepovoľuje", "0" removes
      // "povoľuje". Without an answer both words stay.
      const struckPermits = (["spopolnenie", "prevoz"] as const).flatMap((field) => {
        const answer = death.choice(field);
        return answer === "1" ? [permits[field].no] : answer === "0" ? [permits[field].yes] : [];
      });
      const kind = death.choice("pricina_III");
      // The stored cause is the position in externalCauses counted from 1, so their order must not
      // change. With "2" the words of the first, third and fourth cause are struck, while
      // "náhodný" and "úraz" both stay. With no cause nothing is struck.
      const struckCauses = externalCauses.flatMap((words, place) =>
        kind && kind !== String(place + 1) ? words : [],
      );

      // One item for each page. Only the second page has words to strike out. The slash is taken
      // out of the patient's and the spouse's number, since each has a comb of ten boxes without
      // room for it.
      return [
        html`${first}${place(firstPage, {
          report: yesNo("hlasenie_SU"),
          year: examined && twoDigitYear(examined),
          month: examined && twoDigitMonth(examined),
          dangerousDisease: yesNo("nebezpecna_choroba"),
          name: html`${p.firstName} ${p.lastName}${maidenName && `, rod. ${maidenName}`}`,
          deathAddress: death.markup("umrtie_adresa"),
          deathTime: died && timeSlovak(died),
          deathPlace: death.markup("umrtie_miesto"),
          deathDate: died && dateJustDigits(died),
          birthDate: day(p.birthDate) && dateJustDigits(p.birthDate ?? ""),
          birthPlace: person.markup("miesto_narodenia"),
          rc: p.rc?.replace("/", ""),
          sex: isKnown && (isMan ? "muž" : "žena"),
          sexCode: isKnown && (isMan ? "1" : "2"),
          education: person.choice("vzdelanie"),
          occupation: person.markup("zamestnanie"),
          citizenship: person.markup("obcianstvo"),
          district: person.markup("okres"),
          city: [p.city, person.text("mesto_rozsirene")].filter(Boolean).join(", "),
          nationality: person.markup("narodnost"),
          street: p.address,
          country: p.country,
        })}`,
        html`${second}${[...struckPermits, ...struckCauses].map(([, left, top, width]) => strike(left, top, width))}${place(
          secondPage,
          {
            cremationTown: name("spopolnenie_kde"),
            cremationDate: day(death.date("spopolnenie_date")),
            transportTown: name("prevoz_kde"),
            transportDate: day(death.date("prevoz_date")),
            maritalStatus: person.choice("stav"),
            spouse: person.text("rc_partnera").replace("/", ""),
            childAge: death.markup("dieta_dlzka_zivota"),
            childPlace: death.choice("dieta_kde"),
            childWeight: death.markup("dieta_hmotnost"),
            childFather: death.choice("dieta_otec"),
            directCause: name("pricina_I_a"),
            directCode: code("pricina_I_a"),
            precedingCause: name("pricina_I_b"),
            precedingCode: code("pricina_I_b"),
            underlyingCause: name("pricina_I_c"),
            underlyingCode: code("pricina_I_c"),
            otherCause: name("pricina_II"),
            otherCode: code("pricina_II"),
            mechanism: death.markup("pricina_III_popis"),
            externalCode: death.markup("pricina_III_kod"),
            examinedIn: name("prehliadka_kde"),
            examined: death.markup("prehliadka_datetime"),
            proposal: death.markup("lekar_navrh"),
          },
        )}`,
      ];
    }),
});
