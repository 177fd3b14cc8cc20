import { dolezitostOckovaniaChr } from "../olva-lib-ockovanie-chr.ts";
import { getAge, toDate } from "../time-helper.ts";
import { codeOf, findLatest } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** How urgent the vaccination against flu is. */
export const ocChr: SummaryTransform = {
  final(summary, sessions, patient) {
    const latest = findLatest(sessions, "oc", (section) => codeOf(section).toUpperCase() === "CHR");
    const age = patient.birthDate ? getAge(patient.birthDate) : 0;
    const severity = dolezitostOckovaniaChr(age, latest?.hr.time);
    if (!severity) return summary;
    const d = latest ? toDate(latest.hr.time).toISOString() : "---";
    summary["oc-chr"] = [{ hrId: latest?.hrId ?? null, d, severity }];
    return summary;
  },
};
