import { answerFields, isUnanswered } from "../../../shared/registered-prescriptions.ts";
import { asNumber, asText, sameText } from "../../../shared/scalar.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";

/** Sections that an insurer registers and gives a barcode, or whose patient pays himself. */
const registered = ["r", "r-p", "pp", "r-ml"];
const withAnswers = [...registered, "r-o"];

/** False when the content says all of it already, or no longer has the sections. */
export function writeResults(data: DekurzJSON, results: PredpisResult[]): boolean {
  let hasChanged = false;
  for (const { sectionCode, sectionId, result } of results) {
    const sections = Object.hasOwn(data, sectionCode) ? data[sectionCode] : undefined;
    const section = sections?.find(({ id }) => sameText(id, sectionId));
    if (!section) continue;
    const { status, barcode = null, note_zp = null } = result;
    section.value ??= {};
    for (const [name, value] of Object.entries({ status, barcode, note_zp })) {
      hasChanged ||= asText(section.value[name]?.value) !== asText(value);
      section.value[name] = { ...section.value[name], value: value as string };
    }
  }
  return hasChanged;
}

/**
 * Puts known answers back into content from a window that has not heard of them: without them the insurers would
 * get the prescriptions once more. Another drug in the place of the former one is another prescription, unless that
 * still waits: then the other one is sent.
 */
export function keepAnswers(data: DekurzJSON | undefined, known: DekurzJSON | undefined): void {
  if (!data || !known || data === known) return;
  for (const code of withAnswers) {
    for (const section of data[code] ?? []) {
      const old = known[code]?.find(({ id }) => sameText(id, section.id));
      if (!old || !isAnswered(old)) continue;
      if (!isAnswered(section) && !isUnanswered(old) && !isSameProduct(old, section)) continue;
      for (const name of answerFields) if (old.value[name]) section.value[name] = { ...old.value[name] };
    }
  }
}

const isAnswered = ({ value }: SectionEntry): boolean =>
  asNumber(value?.status?.value) !== 0 || Boolean(value?.barcode?.value);

const isSameProduct = (one: SectionEntry, other: SectionEntry): boolean =>
  ["id", "title"].every((name) => sameText(one.value?.[name]?.value, other.value?.[name]?.value));

export const lacksBarcode = (data: DekurzJSON | undefined): boolean =>
  registered.some((code) => data?.[code]?.some(({ value }) => !value?.barcode?.value));
