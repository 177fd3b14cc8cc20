/** The contracted doctor's finding for an authority's assessing doctor, of which there are two lengths. */
import { INTERNAL_FINDINGS, ONLY_THE_PERSONS_HANDICAP } from "../../../shared/official-wording.ts";
import assessmentCss from "./assessment.css?inline";
import { findingStyles, measurements, written } from "./finding.ts";
import type { Form } from "./form.ts";
import { buildAddress, day } from "./format.ts";
import { html, type Insertable, type Markup } from "./html.ts";
import type { PageJob } from "./page.ts";
import { entry, filled } from "./pieces.ts";
import type { RecordReader, SectionReader } from "./record.ts";

/**
 * Names the same section that `assessmentOf` reads and `needs` demands; the three have to change
 * together.
 */
type Finding = SectionReader<"t-posudzovaci-nalez">;

/**
 * The title and the legal introduction depend on the law under which the person is assessed. The
 * rest of the paper is the same for both proceedings.
 */
const proceedings = {
  social: {
    title: "Lekársky nález na účely konania vo veciach posúdenia odkázanosti na sociálnu službu",
    introduction:
      "Podľa § 49 ods. 3 zákona č. 448/2008 Z. z. o sociálnych službách posudkový lekár pri posudzovaní vychádza z lekárskeho nálezu vypracovaného lekárom, s ktorým má fyzická osoba uzatvorenú dohodu o poskytovaní zdravotnej starostlivosti (ďalej len „zmluvný lekár“).",
  },
  preukaz: {
    title: "Lekársky nález na účely konania vo veciach kompenzácie, preukazu a parkovacieho preukazu",
    introduction:
      "Podľa § 61 zákona č. 447/2008 Z. z. o peňažných príspevkoch na kompenzáciu ťažkého zdravotného postihnutia je poskytovateľ zdravotnej starostlivosti povinný poskytnúť zdravotné výkony potrebné na účely tohto zákona.",
  },
};

/**
 * Pieces rather than finished pages: the `pages` function given to `assessmentForm` chooses which
 * of them go on which sheet and puts its own markup between them. A new piece therefore appears on
 * paper only once such a function uses it.
 */
export interface Assessment {
  /**
   * Handed on beside the finished pieces, so that a form can print further fields of the same
   * section.
   */
  finding: Finding;
  /** Title, introduction, who is assessed, and what he tells. */
  history: Markup;
  /** What was measured and seen. */
  condition: Markup;
  /** What is asked about internal diseases. */
  internal: Markup;
  /** Conclusion, signature, and who pays. */
  closing: Markup;
}

/**
 * Adds both the star and the full stop, so the text has to come without them. The star refers to
 * the one in a heading such as "II. A*".
 */
export const footnote = (text: string): Markup => html`<p class="footnote">* ${text}.</p>`;
/**
 * Each item becomes a paragraph of its own. These are printed instructions, which don't depend on
 * what the record holds.
 */
export const guidance = (items: readonly string[]): Markup =>
  html`<div class="guidance">${items.map((item) => html`<p>${item}</p>`)}</div>`;

/**
 * Builds all four pieces at once, whichever of them the form will use. The texts come from the
 * first finding section, the vital signs from `zfp`, and the person and the doctor from the job's
 * data.
 */
function assessmentOf({ data }: PageJob, rec: RecordReader): Assessment {
  const { p, s, u } = data;
  // Only exactly "social" selects the social services wording; any other type, or none, gets that
  // of the compensation and parking card.
  const { title, introduction } = proceedings[data.type === "social" ? "social" : "preukaz"];
  const finding = rec.first("t-posudzovaci-nalez", "");
  // Units are already added here: a height of "172" becomes "172cm", and an empty one stays empty
  // without a unit. Pressure needs both numbers, so "130" without a lower value prints nothing.
  const measured = measurements(rec.first("zfp", ""));
  const identityRow = (label: string, value: Insertable) =>
    html`<p class="identity-row"><span>${label}</span> ${filled(value, "300px")}</p>`;
  // Height and weight pass no meaning, and the empty string then stands in for the line break and
  // the explanation. The label is printed even when the value is empty, so the row keeps its five
  // places.
  const vital = (label: string, value: string, meaning = "") =>
    html`<div>${label} <b>${value}</b>${meaning && html`<br>${meaning}`}</div>`;
  // The conclusion is dated with the time of the record, `s.time`, so printing it again on a later
  // day doesn't change the date. The town is that of the doctor's practice.
  return {
    finding,
    history: html`<h1>${title}</h1>
      <p class="introduction">${introduction}</p>
      ${identityRow("Meno a priezvisko", html`${p.firstName} ${p.lastName}`)}
      ${identityRow("Dátum narodenia", day(p.birthDate))}
      ${identityRow("Bydlisko", buildAddress(p))}
      <p class="label">I. Anamneza</p>
      <p class="hint">a) osobná: (so zameraním na zdravotné postihnutie, spôsob liečby, hospitalizáciu)</p>
      ${written(finding.markup("anamneza_osobna"))}
      <p class="hint">b) subjektívne ťažkosti</p>
      ${written(finding.markup("anamneza_subjektivna"))}`,
    condition: html`<p class="label">I. objektívny nález</p>
      <div class="vital">
        ${vital("Výška:", measured.height)}
        ${vital("Hmotnosť:", measured.weight)}
        ${vital("BMI:", measured.bmi, "(body mass index)")}
        ${vital("TK:", measured.pressure, "(krvný tlak)")}
        ${vital("P:", measured.pulse, "(pulz)")}
      </div>
      ${entry("Habitus:", finding.markup("habitus"))}
      ${entry("Orientácia:", finding.markup("orientacia"))}
      ${entry("Poloha:", finding.markup("poloha"))}
      ${entry("Postoj:", finding.markup("postoj"))}
      ${entry("Chôdza:", finding.markup("chodza"))}
      ${entry("Poruchy inkontinencie:", finding.markup("poruchy"))}`,
    internal: html`<p class="label">II. A*</p>
      <p class="label">Pri interných ochoreniach uviesť fyzikálny nález a doplniť výsledky odborných vyšetrení, ak nie sú uvedené v priloženom náleze, to znamená</p>
      ${guidance(INTERNAL_FINDINGS)}
      ${footnote(ONLY_THE_PERSONS_HANDICAP)}`,
    closing: html`<p class="label">II. Diagnostický záver</p>
      <p class="hint">(podľa Medzinárodnej klasifikácii chorôb s funkčným vyjadrením)</p>
      ${written(finding.markup("zaver"))}
      <div class="signed">
        <p class="place-and-date">V ${filled(u.identity.pzs.city, "150px")} dátum ${filled(day(s.time), "150px")}</p>
        <div class="stamp-place">podpis lekára, ktorý lekársky nález vypracoval a odlačok jeho pečiatky<div class="pen"></div></div>
        <div class="closing-note">Poznámka:<br>Zdravotné výkony na účely zákona č. 447/2008 Z. z. uhrádza príslušný orgán. Podľa § 61 ods. 3 poskytovateľ zdravotnej starostlivosti nesmie žiadať ich úhradu od fyzickej osoby.</div>
      </div>`,
  };
}

/** Each page begins a sheet, and goes on over others when its texts are long. */
export const assessmentForm = (pages: (assessment: Assessment) => readonly Markup[], css = ""): Form => ({
  flow: true,
  css: findingStyles + assessmentCss + css,
  needs: ["t-posudzovaci-nalez", "dekurz neobsahuje posudzovaci nalez"],
  // The pieces are made anew for each job before `pages` sees them, so `pages` gets neither the
  // job nor the record reader, just the assessment.
  sheets: (job, rec) => pages(assessmentOf(job, rec)),
});
