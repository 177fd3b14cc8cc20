import { dolezitostOckovaniaChr } from "../olva-lib-ockovanie-chr.ts";
import { getAge, toDate } from "../time-helper.ts";
import { codeOf, dateOf, sectionsOf } from "./records.ts";
import type { Sessions, SummaryTransform } from "./types.ts";

/** By the day of the vaccination: one of former years may have been written down today. */
function latestVaccination(sessions: Sessions): { hrId: string; d: Date } | undefined {
  const vaccinations = Object.entries(sessions).flatMap(([hrId, hr]) =>
    sectionsOf(hr, "oc")
      .filter(({ data }) => codeOf(data).toUpperCase() === "CHR")
      .map((section) => ({ hrId, d: toDate(dateOf(section, "datum", hr)) })),
  );
  return vaccinations.sort((a, b) => a.d.getTime() - b.d.getTime()).at(-1);
}

/** How urgent the vaccination against flu is. */
export const ocChr: SummaryTransform = {
  final(summary, sessions, patient) {
    const latest = latestVaccination(sessions);
    const age = patient.birthDate ? getAge(patient.birthDate) : 0;
    const severity = dolezitostOckovaniaChr(age, latest?.d);
    if (!severity) return summary;
    summary["oc-chr"] = [{ hrId: latest?.hrId ?? null, d: latest?.d.toISOString() ?? "---", severity }];
    return summary;
  },
};
