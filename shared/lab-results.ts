/** Laboratories correct what they have reported: which of a patient's results count. */
import { formatDay } from "./date-math.ts";
import { HrHelper, type SectionHelper } from "./hr-helper.ts";
import { htmlToText } from "./html-text.ts";
import { asText } from "./scalar.ts";
import { toDate } from "./time-helper.ts";
import type { Hr } from "./types/record.ts";

export interface LabResult {
  /** Of the test, without its code and limits. */
  name: string;
  date: Date;
  section: SectionHelper<"lv">;
  record: Hr;
  /** When the laboratory made the report; empty for what came otherwise. */
  reportedAt: string;
}

/** When the sample was taken: as the result says, or the heading above it, or the record. */
function dateOfResult(
  section: SectionHelper<"lv">,
  heading: SectionHelper<"b-lv"> | undefined,
  record: Hr,
): Date {
  const dates = [section, heading].map((one) => toDate(asText(one?.getPropertyValueFromField("date"))));
  return dates.find((date) => !Number.isNaN(date.getTime())) ?? toDate(record.time);
}

/** A correction may lie in an older record: its report also brought a sample of an earlier day. */
const replaces = ({ record, reportedAt }: LabResult, known: LabResult | undefined): boolean =>
  !known || record === known.record || (known.reportedAt !== "" && reportedAt > known.reportedAt);

/**
 * Of two results of a test and day the one that was reported later, else the newer record's, and within a record the last
 * one.
 *
 * @param records newest first
 */
export function validResults(records: readonly Hr[]): LabResult[] {
  const results = new Map<string, LabResult>();
  for (const record of records) {
    const reader = new HrHelper(record);
    for (const section of reader.getSectionsByType("lv") || []) {
      const name = htmlToText(section.getValueFromField("id"))
        .replace(/\[[^\]]*\]/g, "")
        .trim();
      if (!name) continue;
      const heading = reader.findBefore("b-lv", section) || undefined;
      const date = dateOfResult(section, heading, record);
      const result = { name, date, section, record, reportedAt: asText(heading?.getProperty("dLab")) };
      const place = `${formatDay(date)} ${name}`;
      if (replaces(result, results.get(place))) results.set(place, result);
    }
  }
  return [...results.values()];
}
