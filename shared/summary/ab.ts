/*
 * Finds the latest session with a filled habits section and puts a single entry from it into the
 * summary, which otherwise stays as it was.
 */
import { toDate } from "../time-helper.ts";
import { findLatest, hasText, sectionsOf } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** Smoking, alcohol and other habits, as they were told last. */
export const ab: SummaryTransform = {
  final(summary, sessions) {
    const latest = findLatest(sessions, "ab", hasText);
    // The session may hold empty sections too, so the filled one is looked for again.
    const section = latest && sectionsOf(latest.hr, "ab").find(({ data }) => hasText(data));
    if (!section) return summary;
    const data = section.buildFieldValueMap(true, true);
    summary.ab = [{ hrId: latest.hrId, d: toDate(latest.hr.time), data }];
    return summary;
  },
};
