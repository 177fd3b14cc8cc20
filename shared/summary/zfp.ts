import { asText } from "../scalar.ts";
import { toDate } from "../time-helper.ts";
import { sectionsOf } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** The latest value of every measure, each with the record that holds it. */
export const zfp: SummaryTransform = {
  cb(summary, hr, hrId) {
    const time = asText(hr.time);
    for (const section of sectionsOf(hr, "zfp")) {
      summary.zfp ??= [];
      for (const [field, value] of Object.entries(section.buildFieldValueMap())) {
        if (!value || asText(value) === "0") continue;
        const known = summary.zfp.find(({ data }) => Object.hasOwn(data, field));
        if (known && toDate(time) <= toDate(known.time)) continue;
        delete known?.data[field];
        let own = summary.zfp.find((entry) => entry.hrId === hrId);
        if (!own) {
          own = { hrId, time, data: {} };
          summary.zfp.push(own);
        }
        own.data[field] = asText(value);
      }
    }
    return summary;
  },
  final(summary) {
    if (summary.zfp) summary.zfp = summary.zfp.filter(({ data }) => Object.keys(data).length > 0);
    return summary;
  },
};
