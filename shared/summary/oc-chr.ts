/*
 * Rates the flu vaccination from the patient's age and the day of the latest `CHR` one. An unknown
 * birth date counts as age 0, and a patient never vaccinated gets `---` for the day.
 */
import { dolezitostOckovaniaChr } from "../olva-lib-ockovanie-chr.ts";
import { getAge } from "../time-helper.ts";
import { latestVaccination } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** How urgent the vaccination against flu is. */
export const ocChr: SummaryTransform = {
  final(summary, sessions, patient) {
    const latest = latestVaccination(sessions, "CHR");
    const age = patient.birthDate ? getAge(patient.birthDate) : 0;
    const severity = dolezitostOckovaniaChr(age, latest?.d);
    if (!severity) return summary;
    summary["oc-chr"] = [{ hrId: latest?.hrId ?? null, d: latest?.d.toISOString() ?? "---", severity }];
    return summary;
  },
};
