import { asNumber, asText, sameText } from "../../../shared/scalar.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";

/** Sections that an insurer registers and gives a barcode. */
const registered = ["r", "r-p", "pp", "r-ml"];

/** Fields that only the insurers' answers write. */
const answerFields = ["status", "barcode", "note_zp"];

export function writeResults(data: DekurzJSON, results: PredpisResult[]): void {
  for (const { sectionCode, sectionId, result } of results) {
    const sections = Object.hasOwn(data, sectionCode) ? data[sectionCode] : undefined;
    const section = sections?.find(({ id }) => sameText(id, sectionId));
    if (!section) continue;
    const { status, barcode = null, note_zp = null } = result;
    section.value ??= {};
    for (const [name, value] of Object.entries({ status, barcode, note_zp })) {
      section.value[name] = { ...section.value[name], value: value as string };
    }
  }
}

/**
 * Puts known answers back into content from a window that has not heard of them: without them the insurers would
 * get the prescriptions once more. One that was rewritten meanwhile is another prescription.
 */
export function keepAnswers(data: DekurzJSON | undefined, known: DekurzJSON | undefined): void {
  if (!data || !known || data === known) return;
  for (const code of registered) {
    for (const section of data[code] ?? []) {
      const old = known[code]?.find(({ id }) => sameText(id, section.id));
      if (!old || !isAnswered(old) || isAnswered(section) || textOf(old) !== textOf(section)) continue;
      for (const name of answerFields) if (old.value[name]) section.value[name] = { ...old.value[name] };
    }
  }
}

const isAnswered = ({ value }: SectionEntry): boolean =>
  asNumber(value?.status?.value) !== 0 || Boolean(value?.barcode?.value);

/** The prescription as the doctor sees it. */
const textOf = ({ value }: SectionEntry): string =>
  Object.entries(value ?? {})
    .flatMap(([name, field]) => {
      const text = asText(field?.value);
      return text && !answerFields.includes(name) ? `${name}: ${text}` : [];
    })
    .sort()
    .join("\n");

export const lacksBarcode = (data: DekurzJSON | undefined): boolean =>
  registered.some((code) => data?.[code]?.some(({ value }) => !value?.barcode?.value));
