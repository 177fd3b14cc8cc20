/** Request for any examination of a radiology department, with what doctor and patient have to know on its back. */
import { buildAddress } from "../runtime/format.ts";
import {
  day,
  defineForm,
  html,
  type Insertable,
  type Markup,
  patientNumber,
  requestedDiagnosis,
  separator,
} from "../runtime/index.ts";
import { otherRequests } from "../runtime/other-requests.ts";
import type { PageJob } from "../runtime/page.ts";
import type { RecordReader, SectionReader } from "../runtime/record.ts";
import back from "./instructions.ts";
import css from "./ziadanka-sl.css?inline";

/**
 * Diagnosis and codes are set in every case, if need be to an empty text. The other three are
 * optional because a record may pass needs with z-ct-vysetrenie alone, and then neither section
 * read by requestOf exists.
 */
interface Request {
  diagnosis: Insertable;
  codes: string;
  subject?: Markup;
  question?: Markup;
  epicrisis?: Markup;
}

/** Where no request names a diagnosis, that of the record counts. */
function diagnosisOf(
  rec: RecordReader,
  sections: readonly SectionReader[],
  field: string,
): Pick<Request, "diagnosis" | "codes"> {
  // The printed wording comes from the first section only, while the codes are gathered from all
  // of them.
  const [first] = sections;
  const named = sections.map((section) => section.id(field)).filter(Boolean);
  // The record's diagnosis steps in only if there is a section and none of them carries a code; a
  // single code in a later section is enough to prevent it.
  if (first && !named.length) {
    const { text, code } = requestedDiagnosis(rec, first, field);
    return { diagnosis: text, codes: code };
  }
  // The Set drops repeated codes and keeps their order: M54, M54, S82 becomes "M54,S82". Without
  // sections both values are empty.
  return { diagnosis: first?.markup(field) ?? "", codes: [...new Set(named)].join() };
}

/**
 * An ultrasound section takes precedence: if the record has both kinds, it supplies diagnosis,
 * subject, question and epicrisis. The field names differ between the two, "dg" and "anamneza"
 * against "dg_text" and "epikriza", so the branches cannot be merged as they stand.
 */
function requestOf(rec: RecordReader): Request {
  const [ultrasound, xRay] = [rec.all("z-ultrazvukove-vysetrenie", ""), rec.all("z-rtg", "")];
  if (ultrasound[0])
    return {
      ...diagnosisOf(rec, ultrasound as readonly SectionReader[], "dg"),
      subject: ultrasound[0].markup("predmet"),
      question: ultrasound[0].markup("ocakavanie"),
      epicrisis: ultrasound[0].markup("anamneza"),
    };
  // Also reached with no X-ray section: spreading undefined adds nothing, so the three optional
  // fields stay unset.
  return {
    ...diagnosisOf(rec, xRay as readonly SectionReader[], "dg_text"),
    ...(xRay[0] && {
      subject: xRay[0].markup("predmet"),
      question: xRay[0].markup("ocakavanie"),
      epicrisis: xRay[0].markup("epikriza"),
    }),
  };
}

const box = (isTicked = false): string => (isTicked ? "☑" : "☐");
/**
 * Both boxes are left empty, to be ticked by hand.
 */
const yesNo = html`Áno ${box()}&nbsp; Nie ${box()}`;

/** One line: a label with its value, and how much of the width it takes. */
type Item = readonly [label: Insertable, value?: Insertable, width?: string];
/**
 * An item with a width keeps it, and one without shares what is left: "Rodné číslo:" takes 50% and
 * the insurer the other half. To give a width without a value, pass "" in between.
 */
const line = (...items: readonly Item[]): Markup =>
  html`<div class="line">${items.map(
    ([label, value = "", width]) =>
      html`<div style="${width ? `width: ${width}` : "flex: 1"}">${label}<b>${value}</b></div>`,
  )}</div>`;

const signatureLine = (left: Insertable, caption: string): Markup =>
  html`<footer><div>${left}</div><div class="signed">${caption}</div></footer>`;

/** The practice's file says to whom its requests go. */
function addressee({ u: { identity } }: PageJob["data"]): Markup | "" {
  // The setting maps a provider's code to the text of the heading. If the setting or the entry is
  // absent, no heading is printed.
  const known = identity.config?.["ziadankaAdresat"] as { [provider: string]: string } | undefined;
  const text = known?.[identity.pzs.code ?? ""];
  return text ? html`<h3>${text}</h3>` : "";
}

// The inner array lists alternatives: as the message says, one of the three sections is enough.
defineForm({
  flow: true,
  css,
  needs: [
    ["z-ct-vysetrenie", "z-rtg", "z-ultrazvukove-vysetrenie"],
    "dekurz neobsahuje sekciu z-ct-vysetrenie alebo z-rtg alebo z-ultrazvukove-vysetrenie",
  ],
  sheets({ data }, rec) {
    const { p, s, u } = data;
    const { pzs, name, code } = u.identity;
    const [isXRay, isUltrasound] = [rec.has("z-rtg"), rec.has("z-ultrazvukove-vysetrenie")];
    // Gives "rtg", "usg", "rtgusg" or an empty text, which is appended to the title.
    const kind = (isXRay ? "rtg" : "") + (isUltrasound ? "usg" : "");
    const request = requestOf(rec);
    // Entries without a flag yield undefined when destructured, so box falls back to its default
    // and prints ☐.
    const kinds = [
      ["RDG", isXRay],
      ["CT"],
      ["USG", isUltrasound],
      ["MAMO"],
      ["Denzito"],
      ["Intervencia"],
    ] as const;
    // The order is that of printing: other requests, the front, the prompt to turn the paper over,
    // then the back. The separator has to stay between the two sides, or the back would not land
    // on the reverse of its front.
    return [
      ...otherRequests(rec, "z-ultrazvukove-vysetrenie", "z-rtg"),
      html`${addressee(data)}
        <header><h1>Žiadanka na vyšetrenie<br><i>(Vyplniť dvojmo)</i>${kind}</h1></header>
        <div class="kinds">${kinds.map(([label, isTicked]) => html`<span>${label} ${box(isTicked)}</span>`)}</div>
        <div class="block">
          ${line(["Priezvisko, meno:", html`${p.lastName} ${p.firstName}`])}
          ${line(["Rodné číslo:", patientNumber(p), "50%"], ["Zdravotná poisťovňa:", p.billTo])}
          ${line(["Bydlisko:", buildAddress(p), "75%"], ["Kontakt:", p.telephone])}
        </div>
        <div class="block">
          ${line(["Odosielajúci lekár:", name])}
          ${line(["Kód lekára:", code, "50%"], ["Kontakt:", pzs.tel])}
          ${line(["Termín vyšetrenia:", "", "50%"], ["Hodina:"])}
          ${line(["Klinická diagnóza:", request.diagnosis])}
          ${line(["TDg. podľa MKCH:", request.codes, "50%"], [html`Gravidita: ${yesNo}`])}
        </div>
        <div class="block">
          ${line(["Bol už pacient na objednávanom vyšetrení?"])}
          <div class="before">${line([yesNo, "", "33%"], ["Kedy?", "", "33%"], ["Kde?"])}</div>
          ${line(["Oblasť/Oblasť vyšetrenia:", request.subject])}
          ${line(["Otázka?:", request.question])}
          ${line([html`Alergia: ${yesNo}`, "", "50%"], ["Typ:"])}
          <div class="risk">Riziko aplikácie jódových kontrastných látok (určiť rizikovú skupinu) a spôsob prípravy
            rizikových pacientov:</div>
          ${line(["Urea:", "", "50%"], ["Kreatinín:"])}
        </div>
        <div class="block"><div class="epicrisis">EPIKRÍZA<br><b>${request.epicrisis}</b></div></div>
        ${signatureLine("", "odtlačok pečiatky a podpis")}`,
      separator("Obráťte papier, vytláčí sa zadná strana. Tlač teraz?"),
      html`<div class="instructions">${back}</div>
        ${signatureLine(html`Dátum: ${day(s.time)}`, "Podpis pacienta")}`,
    ];
  },
});
