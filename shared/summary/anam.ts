import { hasText } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

const CODES = ["ra", "oa", "la", "aa", "sa"];

/** The latest history of each kind: family, personal, medication, allergies, social. An empty one hides none. */
export const anam: SummaryTransform = {
  cb(summary, hr) {
    for (const code of CODES) {
      const sections = hr.data?.[code];
      const first = sections?.find(hasText) ?? (summary.anam?.[code] ? undefined : sections?.[0]);
      if (first) summary.anam = { ...summary.anam, [code]: [first] };
    }
    return summary;
  },
};
