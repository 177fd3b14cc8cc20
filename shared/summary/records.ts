import { findLatestSessionWithSection } from "../clever-data.ts";
import { getFieldValue, SectionHelper } from "../hr-helper.ts";
import { htmlToText } from "../html-text.ts";
import { asText } from "../scalar.ts";
import { toDate } from "../time-helper.ts";
import type { FieldOf, Hr, SectionEntry } from "../types/record.ts";
import type { Sessions } from "./types.ts";

/** The record's sections of a code in stored order. */
export const sectionsOf = <Code extends string>(hr: Hr, code: Code): SectionHelper<Code>[] =>
  (hr.data?.[code] ?? []).map((section) => new SectionHelper(code, section));

/** The code of the item chosen in the section; empty when none was. */
export const codeOf = (section: SectionEntry): string => asText(section.value?.["id"]?.props?.["id"]);

/** Something was written into the section. */
export const hasText = ({ value }: SectionEntry): boolean =>
  Object.values(value ?? {}).some((field) => htmlToText(asText(field?.value)).trim() !== "");

/** The day that a section names, or else the time of its record. */
export function dateOf<Code extends string>(
  section: SectionHelper<Code>,
  field: FieldOf<Code>,
  hr: Hr,
): string {
  const own = asText(section.getPropertyValueFromField(field));
  return asText(Number.isNaN(toDate(own).getTime()) ? hr.time : own);
}

/** The latest record with a section of the code that passes the test, and its id. */
export function findLatest(
  sessions: Sessions,
  code: string,
  test?: (section: SectionEntry, hr: Hr) => boolean,
): { hrId: string; hr: Hr } | undefined {
  const hr = findLatestSessionWithSection(sessions, code, test);
  const hrId = Object.keys(sessions).find((id) => sessions[id] === hr);
  return hr && hrId !== undefined ? { hrId, hr } : undefined;
}

/** The latest by the day that the section names: one of former years may have been written down today. */
function latestByDay<Code extends string>(
  sessions: Sessions,
  code: Code,
  field: FieldOf<Code>,
  test: (section: SectionEntry) => boolean,
): { hrId: string; d: Date; section: SectionEntry } | undefined {
  const found = Object.entries(sessions).flatMap(([hrId, hr]) =>
    sectionsOf(hr, code)
      .filter(({ data }) => test(data))
      .map((section) => ({ hrId, d: toDate(dateOf(section, field, hr)), section: section.data })),
  );
  return found.sort((a, b) => a.d.getTime() - b.d.getTime()).at(-1);
}

export const latestVaccination = (sessions: Sessions, vaccine: string) =>
  latestByDay(sessions, "oc", "datum", (section) => codeOf(section).toUpperCase() === vaccine);

/** The list stores its id beside the label; old records hold the id alone. */
const isColonoscopy = (section: SectionEntry): boolean =>
  asText(getFieldValue(section.value?.["typ"])).toUpperCase() === "KOLONO";

export const latestColonoscopy = (sessions: Sessions) => latestByDay(sessions, "pv", "date", isColonoscopy);
