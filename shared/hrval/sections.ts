import { vvTypes } from "../cs.ts";
import type { HrHelper, SectionHelper } from "../hr-helper.ts";
import { asText } from "../scalar.ts";
import type { Hr } from "../types/record.ts";

/** The sections of a code in record order; none when the record lacks the code. */
export function sectionsOf<Code extends string>(hrHelper: HrHelper, ...codes: Code[]): SectionHelper<Code>[] {
  return codes.flatMap((code) => (hrHelper.getSectionsByType(code) || []).sort((a, b) => a.order - b.order));
}

/** The code that identifies the section's item: diagnosis, procedure, drug. Empty when nothing was chosen. */
export const codeOf = (section: SectionHelper): string => asText(section.getIdFromField("id", "id"));

const ignoredVV = ["159", "H0004.KO"];

/** Sick-leave paperwork. */
export const isForSocPoist = (vv: SectionHelper): boolean =>
  vv.getPropertyFromField("type", "id") === vvTypes.soc;

/** Whether an insurer hears of what the section says. */
export const isReported = (section: SectionHelper): boolean =>
  Boolean(codeOf(section)) && !ignoredVV.includes(codeOf(section));

export const isClaimed = (vv: SectionHelper): boolean => isReported(vv) && !isForSocPoist(vv);

export const hasItem = (section: SectionHelper): boolean => Boolean(section.getValueFromField("id"));

/** Whether the record's content knows the section code at all, with or without sections. */
export const hasSectionCode = (hr: Hr, code: string): boolean => Object.hasOwn(hr.data ?? {}, code);
