/** What drugs and medical aids are prescribed by, on whichever paper. */
import { LatinNumbers } from "../../../shared/latin.ts";
import type { FormOptions } from "../../../shared/types/print.ts";
import { html, type Markup } from "./html.ts";
import { monospaced } from "./place.ts";
import type { SectionReader } from "./record.ts";

type Prescription = SectionReader<"r"> | SectionReader<"pp">;

/** "[0001] PERINDOPRIL 5 | tbl 90x5 mg" is the name of the package, and what it holds. */
export function nameOf(section: Prescription): [name: string, supplement?: string] {
  const [name = "", supplement] = section
    .text("id")
    .replace(`[${section.id("id")}]`, "")
    .trim()
    .split("|");
  return supplement === undefined ? [name] : [name, supplement];
}

/** "Exp. orig. No. II (duas)"; the phrase alone when nobody can read how many. */
export function quantityLine(section: Prescription, phrase = "Exp. orig. No."): string {
  const { roman, words } = new LatinNumbers(section.choice("qty") || section.text("qty"));
  return roman ? `${phrase} ${roman} (${words})` : phrase;
}

/** On whose recommendation, for the paper's back side: a line each. */
export function recommendationOf(section: Prescription, doctors: FormOptions["m"]): string[] {
  const doctor = section.text("recommendedBy");
  if (!doctor) return [];
  const code = [section.id("recommendedBy"), section.id("recommendedBy", "pzs")].filter(Boolean).join("/");
  const { displaySubtitle = "", displayDesc2 = "" } = doctors?.lekar?.[code] ?? {};
  return [doctor, displaySubtitle, displayDesc2, `Odporúčil dňa: ${section.text("recommendedDate")}`];
}

export const lines = (texts: readonly (string | Markup)[]): Markup =>
  html`${texts.map((text, index) => (index ? html`<br>${text}` : text))}`;

/** Nobody may overlook that something is missing in these boxes. */
export const missing: Markup = html`<span class="missing">&nbsp;</span>`;

/** Branches of an insurer have longer codes, which the boxes do not hold. */
export const payerBoxes = (billTo: unknown): string => {
  const payer = String(billTo ?? "");
  return payer.length < 5 ? payer : "";
};

/** What is prescribed, in type of which a line holds the most. */
export const smallMonospaced = `${monospaced}; font-size: 0.8rem; line-height: 1.15`;
