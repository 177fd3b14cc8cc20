import type { HrHelper, SectionHelper } from "../hr-helper.ts";
import { asText } from "../scalar.ts";
import type { Hr } from "../types/record.ts";

/** The sections of a code in record order; none when the record lacks the code. */
export function sectionsOf<Code extends string>(hrHelper: HrHelper, ...codes: Code[]): SectionHelper<Code>[] {
  return codes.flatMap((code) => (hrHelper.getSectionsByType(code) || []).sort((a, b) => a.order - b.order));
}

/** The code that identifies the section's item: diagnosis, procedure, drug. Empty when nothing was chosen. */
export const codeOf = (section: SectionHelper): string => asText(section.getIdFromField("id", "id"));

export const hasItem = (section: SectionHelper): boolean => Boolean(section.getValueFromField("id"));

/** Whether the record's content knows the section code at all, with or without sections. */
export const hasSectionCode = (hr: Hr, code: string): boolean => Object.hasOwn(hr.data ?? {}, code);
