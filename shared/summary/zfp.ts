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
        let own = summary.zfp.find((entry) => entry.hrId === hrId);
        if (!own) {
          own = { hrId, time, data: {} };
          summary.zfp.push(own);
        }
        own.data[field] = asText(value);
        if (!known) continue;
        delete known.data[field];
        // No more entries than measures are kept, or each record would be compared with all before it.
        if (Object.keys(known.data).length === 0) summary.zfp.splice(summary.zfp.indexOf(known), 1);
      }
    }
    return summary;
  },
};
