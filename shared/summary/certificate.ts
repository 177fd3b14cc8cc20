/*
 * Builds the summary step for one kind of certificate: each record's sections are compared with
 * the one entry kept under the code, and a later one replaces it. The caller's `show` supplies the
 * value and data.
 */
import type { SectionHelper } from "../hr-helper.ts";
import { toDate } from "../time-helper.ts";
import { dateOf, sectionsOf } from "./records.ts";
import type { Certificate, SummaryTransform } from "./types.ts";

type Shown = Pick<Certificate, "value" | "data">;

/** The certificate of a kind with the latest date; of two made on one day the first. */
export function latestCertificate(
  code: "t-drzanie-zbrane" | "t-sposobilost-vodica",
  title: string,
  show: (section: SectionHelper, hrId: string) => Shown,
): SummaryTransform {
  return {
    cb(summary, hr, hrId) {
      for (const section of sectionsOf(hr, code)) {
        const d = dateOf(section, "datum", hr);
        // The summary itself carries the latest one so far from record to record.
        const known = summary[code]?.[0];
        if (known && toDate(d) <= toDate(known.d)) continue;
        const appendSection = { title, data: section.data };
        summary[code] = [{ hrId, time: d, d, ...show(section, hrId), appendSection }];
      }
      return summary;
    },
  };
}
