/*
 * Gathers `ko` sections record by record; the list appears only once one is found.
 */
import type { SummaryTransform } from "./types.ts";

/** Contacts of the patient. */
export const ko: SummaryTransform = {
  cb(summary, hr, hrId) {
    for (const data of hr.data?.["ko"] ?? []) {
      summary.ko ??= [];
      summary.ko.push({ hrId, time: hr.time, data });
    }
    return summary;
  },
};
