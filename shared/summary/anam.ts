import type { SummaryTransform } from "./types.ts";

const CODES = ["ra", "oa", "la", "aa", "sa"];

/** The latest history of each kind: family, personal, medication, allergies, social. */
export const anam: SummaryTransform = {
  cb(summary, hr) {
    for (const code of CODES) {
      const first = hr.data?.[code]?.[0];
      if (first) summary.anam = { ...summary.anam, [code]: [first] };
    }
    return summary;
  },
};
