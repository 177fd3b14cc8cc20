/*
 * Adds up points per procedure code while `cb` goes through the records. A record can count for
 * the open record, for the month, for both or for neither. `final` puts false in place of the
 * first map when no record is open.
 */
import { dateToMonthId } from "../month.ts";
import { fieldNumber } from "../rule-helper.ts";
import { asNumber } from "../scalar.ts";
import { toDate } from "../time-helper.ts";
import { codeOf } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** Points by procedure: of the record on screen and of the accounting month. */
export const vvTotals: SummaryTransform = {
  cb(summary, hr, hrId, _sessions, { currentPatientSession, dMonth }) {
    summary["vv-totals"] ??= { value: { hr: {}, month: {} } };
    const { value } = summary["vv-totals"];
    // Holds the maps themselves, not copies, so the additions below land in the summary.
    const totals = [
      hrId === currentPatientSession && value.hr,
      dateToMonthId(toDate(hr.time)) === dMonth && value.month,
    ].filter((points) => points !== false);
    for (const section of hr.data?.["vv"] ?? []) {
      const code = codeOf(section);
      if (!code) continue;
      const body = asNumber(section.value["id"]?.props?.["propBody"]) * fieldNumber(section, "count");
      // A code may repeat: 100 points with count 2, then with count 1, give 300.
      for (const points of totals) points[code] = { body: (points[code]?.body ?? 0) + body };
    }
    return summary;
  },
  final(summary, _sessions, _patient, { currentPatientSession }) {
    const totals = summary["vv-totals"];
    if (totals && !currentPatientSession) totals.value.hr = false;
    return summary;
  },
};
