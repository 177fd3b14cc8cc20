/** Prescriptions that an insurer holds as valid, whatever becomes of their records here. */
import { hrStates, receptStatuses } from "./cs.ts";
import { htmlToText } from "./html-text.ts";
import { asNumber } from "./scalar.ts";
import type { DekurzJSON, Hr, SectionEntry } from "./types/record.ts";

/** Sections that an insurer registers and gives a barcode. */
export const registeredCodes = ["r", "r-o", "r-ml", "pp"];
/** Fields that only the insurers' answers write. */
export const answerFields = ["status", "barcode", "note_zp"];

const textOf = ({ value }: SectionEntry, name: string): string => htmlToText(value?.[name]?.value).trim();
export const barcodeOf = (section: SectionEntry): string => textOf(section, "barcode");
/** The insurer has not answered, and may have registered it. */
export const isUnanswered = ({ value }: SectionEntry): boolean =>
  asNumber(value?.["status"]?.value) === receptStatuses.zpError.val;
/** Whether an insurer may know of a prescription in this record. Only the doctor who sent it can take it back. */
export const hasSentPrescription = ({ data }: Hr): boolean =>
  registeredCodes
    .flatMap((code) => data?.[code] ?? [])
    .some((section) => barcodeOf(section) || isUnanswered(section));
/** What is prescribed, as the record shows it. */
export const nameOf = (section: SectionEntry): string => textOf(section, "id") || textOf(section, "title");

/**
 * Barcodes that were taken back: the insurer hears of it when the record closes. `open`: those of which he has not
 * heard yet, or has refused it.
 */
export function cancelledBarcodes(records: readonly Hr[], open: readonly string[]): Set<string> {
  const sent = records.filter(({ state }) => state !== hrStates.open);
  const barcodes = sent.flatMap(({ data }) => data?.["xr"] ?? []).map(barcodeOf);
  return new Set(barcodes.filter((barcode) => !open.includes(barcode)));
}

/**
 * What the patient can still get by the prescriptions of some of his records. A cancellation beside its prescription
 * counts for nothing: in a visit that was closed already, it is never sent.
 */
export const validPrescriptions = (
  records: readonly Hr[],
  allOfPatient: readonly Hr[],
  open: readonly string[],
): SectionEntry[] =>
  records.flatMap((record) => {
    const cancelled = cancelledBarcodes(
      allOfPatient.filter((other) => other !== record),
      open,
    );
    return registeredCodes
      .flatMap((code) => record.data?.[code] ?? [])
      .filter((section) => barcodeOf(section) && !cancelled.has(barcodeOf(section)));
  });

/** The content for somebody else: an insurer has registered its prescriptions for the former patient. */
export function withoutAnswers(data: DekurzJSON): DekurzJSON {
  const withoutAnswer = ({ value, ...section }: SectionEntry): SectionEntry => ({
    ...section,
    value: Object.fromEntries(Object.entries(value ?? {}).filter(([name]) => !answerFields.includes(name))),
  });
  const prescribed = registeredCodes.flatMap((code) => {
    const sections = data[code];
    return sections ? [[code, sections.map(withoutAnswer)]] : [];
  });
  return { ...data, ...Object.fromEntries(prescribed) };
}
