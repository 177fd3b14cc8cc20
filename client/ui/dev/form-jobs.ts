/** What the development page, the gallery and the tests print. Forms without a visit of their own take every section. */
import { JSONToDekurz } from "../../../lib/qzeditors/data/index.ts";
import { filledRecord } from "../../../lib/qzeditors/olva-setup/filled-record.cases.ts";
import { getOlvaSections } from "../../../lib/qzeditors/olva-setup/index.ts";
import { cleanHtml } from "../../../shared/clean-html.ts";
import type { PrintJob, PrintPatient, PrintRecord, PrintUser } from "../../../shared/types/print.ts";

/**
 * The same `sections` fill the data and render it, so `content` is the view of exactly this
 * `data`. `time` and `ts` hold the same moment, and a patient without a code or payer gets empty
 * texts.
 */
export function filledVisit(patient: PrintPatient, time: Date): PrintRecord {
  const sections = getOlvaSections();
  const data = filledRecord(sections);
  return {
    code: patient.code ?? "",
    billTo: patient.billTo ?? "",
    time: time.toISOString(),
    ts: time.toISOString(),
    data,
    content: cleanHtml(JSONToDekurz(data, sections, "view")),
  };
}

/**
 * Takes `printerProfile` out to the top of the job and puts all other options beside the user,
 * patient and visit. `{ copiesCount: 2 }` gives `printerProfile: false` and `data: { u, p, s,
 * copiesCount: 2 }`. The options are spread last, so one named `u`, `p` or `s` would replace that
 * part.
 */
export const printJob = (
  src: string,
  u: PrintUser,
  p: PrintPatient,
  s: PrintRecord,
  {
    printerProfile = false,
    ...options
  }: Pick<PrintJob, "printerProfile"> & { [option: string]: unknown } = {},
): PrintJob => ({ src, printerProfile, data: { u, p, s, ...options } });

/** The settings by which a form looks otherwise. */
export const variants: { [src: string]: readonly { [option: string]: unknown }[] } = {
  pn: [{}, { ineRiadovanie: 1 }],
  "posudzovaci-nalez": [{ type: "social" }, { type: "preukaz" }],
  "prikaz-na-prepravu": [{ background: 1 }, { background: 1, horizontal: 1 }, { igaz: 1 }, {}],
  "vymenny-poukaz": [{ isPoukaz: true, background: 1 }, { isPoukaz: true }, { isPoukaz: true, igaz: 1 }, {}],
  "z-ultrazvukove-vysetrenie": [{}, { version: 2, background: 1 }, { version: 2 }],
};
