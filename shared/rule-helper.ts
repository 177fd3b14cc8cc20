import { addMonths } from "./date-math.ts";
import { htmlToText } from "./html-text.ts";
import { asNumber, asText, sameText } from "./scalar.ts";
import { toDate } from "./time-helper.ts";
import type { Hr, RawProps, Scalar, SectionEntry } from "./types/record.ts";

/** The number that a field shows, or else its machine value; 0 without either. */
export function fieldNumber(section: SectionEntry, name: string): number {
  const field = section.value?.[name];
  return asNumber(htmlToText(field?.value).trim() || field?.props?.["propValue"]);
}

/** Points or price that a stored procedure has for the insurer; some code lists write "p25body", others "p25_body". */
export function insurerNumber(
  props: RawProps | undefined,
  zp: string | false | null,
  name: "body" | "cena",
): number {
  return asNumber(props?.[`propP${zp}${name}`]) || asNumber(props?.[`propP${zp}_${name}`]);
}

/** Whether a record less than a year old holds the procedure. */
export function wasReportedThisYear(hrs: { readonly [hrId: string]: Hr }, code: string): boolean {
  const yearAgo = addMonths(new Date(), -12);
  return Object.values(hrs).some(
    ({ time, data }) =>
      toDate(time) > yearAgo && data?.["vv"]?.some((vv) => sameText(vv.value?.["id"]?.props?.["id"], code)),
  );
}

/** The first pattern that fits the code: "I10*" every code that begins with I10, "I10" only itself. */
export function testKod(code: Scalar | undefined, patterns: readonly string[]): string | undefined {
  const text = asText(code);
  if (!text) return undefined;
  return patterns.find((pattern) =>
    pattern.endsWith("*") ? text.startsWith(pattern.slice(0, -1)) : text === pattern,
  );
}

export interface TdWithNotes {
  id: Scalar;
  poznamky?: readonly { d?: string | null }[] | null;
}

/** A permanent diagnosis without a dated note counts as the latest. */
function lastNote({ poznamky }: TdWithNotes): number {
  const times = (poznamky ?? []).map(({ d }) => toDate(d).getTime()).filter((time) => !Number.isNaN(time));
  return times.length > 0 ? Math.max(...times) : Number.POSITIVE_INFINITY;
}

/** Of the permanent diagnoses that fit a pattern the one with the latest note. */
export function findLatestTd<T extends TdWithNotes>(
  tds: readonly T[] | null | undefined,
  patterns: readonly string[],
): T | null {
  let latest: T | null = null;
  for (const td of tds ?? []) {
    if (testKod(td.id, patterns) && (!latest || lastNote(td) > lastNote(latest))) latest = td;
  }
  return latest;
}
