import { toDate } from "../time-helper.ts";
import { findLatest, isKolono } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** The latest colonoscopy. */
export const kolono: SummaryTransform = {
  final(summary, sessions) {
    const latest = findLatest(sessions, "pv", isKolono);
    if (!latest) return summary;
    const { hrId, hr } = latest;
    const time = toDate(hr.time).toISOString();
    const preview = hr.data?.["pv"]?.slice(0, 1) ?? [];
    summary.kolono = [{ hrId, d: time, time, hrPreview: { pv: preview }, data: {} }];
    return summary;
  },
};
