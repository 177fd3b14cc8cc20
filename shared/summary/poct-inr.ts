import { billto2ZP } from "../clever-utils.ts";
import { addMonths } from "../date-math.ts";
import { testKod } from "../rule-helper.ts";
import { asText } from "../scalar.ts";
import { codeOf, findLatest } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** The insurer's procedure for the test and after how many months it pays for the next one. */
const rules: { [zp: string]: { vv: string; months: number } | undefined } = {
  25: { vv: "H0007", months: 2 },
  27: { vv: "3842a", months: 1 },
};

/** Clotting tests of patients with embolism or arrhythmia. */
export const poctInr: SummaryTransform = {
  final(summary, sessions, patient) {
    const rule = rules[asText(billto2ZP(patient.billTo))];
    if (!rule || !summary.td?.some(({ id }) => testKod(id, ["I26*", "I47*", "I48*"]))) return summary;
    const latest = findLatest(sessions, "vv", (section) => codeOf(section) === rule.vv);
    if (!latest) return summary;
    const due = addMonths(latest.hr.time ?? "", rule.months);
    const severity = due < new Date() ? 2 : 0;
    const data = { tag: "poct-inr", hrId: latest.hrId };
    summary["poct-inr"] = [{ label: "POCT INR", poznamky: [{ d: due.toISOString(), data, severity }] }];
    return summary;
  },
};
