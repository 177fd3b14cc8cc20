/*
 * Stores the latest colonoscopy, judged by the day its section names and not by when it was
 * written; without one, the summary passes through unchanged.
 */
import { latestColonoscopy } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** The latest colonoscopy. */
export const kolono: SummaryTransform = {
  final(summary, sessions) {
    const latest = latestColonoscopy(sessions);
    if (!latest) return summary;
    const { hrId, d, section } = latest;
    const time = d.toISOString();
    summary.kolono = [{ hrId, d: time, time, hrPreview: { pv: [section] }, data: {} }];
    return summary;
  },
};
