/** Proposes to the insurer that the patient be followed for a diagnosis: a sheet for each. */
import { isEuPatient } from "../../../shared/clever-utils.ts";
import { findingStyles } from "../runtime/finding.ts";
import { buildAddress } from "../runtime/format.ts";
import { day, defineForm, html, type Insertable, patientNumber } from "../runtime/index.ts";
import type { SectionReader } from "../runtime/record.ts";
import css from "./dispenzarizacia.css?inline";

/**
 * Ties the one-letter word "a" to the word behind it, so that no line of the form ends on it. The
 * escape keeps the character visible in the source.
 */
const nbsp = "\u00A0";
const heading = (text: string) => html`<tr><td colspan="2"><h3>${text}</h3></td></tr>`;
/**
 * One row of the two-column tables. The third argument becomes the row's class and is how blank,
 * long and stamp rows get their own look.
 */
const pair = (left: Insertable, right: Insertable, kind = "") =>
  html`<tr class="${kind}"><td>${left}</td><td>${right}</td></tr>`;
/**
 * Sets what is filled in apart from the printed labels by an element of its own.
 */
const value = (text: Insertable) => html`<span>${text}</span>`;

/** Until when the patient is to be followed. */
function endOfCare(td: SectionReader<"td">): string {
  // "0" stands for lifelong care and has to be handled before the sum below: as a non-empty string
  // it would pass the check for a missing length and give the starting day itself as the end.
  const months = td.text("dlzka");
  if (months === "0") return "doživotne";
  const from = td.date("from");
  if (!from || !months) return "";
  // The Date constructor carries surplus months into the next year: from 15 November 2025 for 6
  // months gives month index 10 + 6 = 16, which is 15 May 2026.
  return day(new Date(from.getFullYear(), from.getMonth() + Number(months), from.getDate()));
}

defineForm({
  flow: true,
  css: findingStyles + css,
  needs: ["td", "dekurz neobsahuje sekciu td"],
  // Practice, insurer, name and date are worked out once and shared by the sheets; what differs
  // from sheet to sheet comes from its own td section.
  sheets({ data: { p, s, u } }, rec) {
    const { identity } = u;
    const { pzs, config } = identity;
    // Insurers are keyed by their code as a string. Without a configuration or a matching entry
    // this is undefined, hence the optional access in the rows below.
    const insurer = config?.zp?.[String(p.billTo ?? "")];
    const name = html`${p.firstName} ${p.lastName}`;
    // For a patient who does not count as an EU one, the falsy result goes into the cell in place
    // of the text. The labels of that part are printed either way, so the form keeps its shape.
    const inEu = (text: Insertable) => value(isEuPatient(p.code) && text);
    const date = day(s.time);
    // A section counts when its choice is "1". Two such sections give two sheets, and none gives
    // an empty list.
    const followed = rec.all("td", "").filter((td) => td.choice("dispenzarizacia") === "1");
    return followed.map(
      (
        td,
      ) => html`<h1>Príloha č. 3 Metodického usmernenia ÚDZS č. 8/1/2005 pre zaraďovanie poistencov na dispenzarizáciu a${nbsp}ich vyraďovanie zo zoznamu dispenzarizovaných</h1>
        <table>
          ${heading("Návrh na zaradenie poistenca do dispenzárnej starostlivosti")}
          <tr><td colspan="2">podľa § 6 ods. 1 písm. i) a ods. 12 zákona č. 581/2004 Z. z. o zdravotných poisťovniach a dohľade nad zdravotnou starostlivosťou</td></tr>
          <tr class="blank-row"><td colspan="2"></td></tr>
          ${pair("Poskytovateľ zdravotnej starostlivosti:", "Zdravotná poisťovňa:")}
          ${pair(value(pzs.reg_name), value(insurer?.name))}
          ${pair(value(pzs.reg_street), value(insurer?.address))}
          ${pair(value(html`${pzs.reg_zip} ${pzs.reg_city}`), value(html`${insurer?.psc} ${insurer?.city}`))}
          ${pair("Kód lekára:", "Kód zdravotnej poisťovne:")}
          ${pair(value(identity.code), value(p.billTo))}
          ${pair("Adresa:", "Pobočka:")}
          ${pair("", "", "blank-row")}
          ${pair("", "", "blank-row")}
          ${heading("OSOBNÉ ÚDAJE POISTENCA")}
          ${pair(`Meno a${nbsp}priezvisko`, value(name))}
          ${pair("Číslo poistenca (rodné číslo)", value(patientNumber(p)))}
          ${pair("Bydlisko", value(buildAddress(p)))}
          ${heading("OSOBNÉ ÚDAJE POISTENCA (EURÓPSKA ÚNIA)")}
          ${pair(`Meno a${nbsp}priezvisko`, inEu(name))}
          ${pair("Pohlavie", inEu(p.gender === "male" ? "Muž" : "Žena"))}
          ${pair("Dátum narodenia", inEu(day(p.birthDate)))}
          ${pair("Identifikačné číslo", inEu(p.code))}
          ${pair("Štát", inEu(p.country))}
          ${heading("DISPENZÁRNA STAROSTLIVOSŤ")}
          ${pair("Diagnóza slovom/MKCH 10", value(td.markup("id")))}
          ${pair("Dátum návrhu", value(date))}
          ${pair("Navrhovaná dĺžka dispenzarizácie", html`Od: ${value(td.markup("from"))} Do: ${value(endOfCare(td))}`)}
          ${pair("Frekvencia kontrol", value(html`${td.markup("frekvencia")} ${td.markup("ok")}`))}
          ${pair("Dôvod predĺženia", value(td.markup("text")), "long")}
        </table>
        <table class="signed">
          ${pair("Dátum:", value(date))}
          ${pair("Podpis poistenca:", `Pečiatka a${nbsp}podpis navrhujúceho lekára:`)}
          ${pair("", "", "stamp-row")}
        </table>`,
    );
  },
});
