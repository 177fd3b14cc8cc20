import { htmlToText } from "../html-text.ts";
import { dateOf, sectionsOf } from "./records.ts";
import type { PatientSummaryData, SickLeave, SummaryTransform } from "./types.ts";

/** Two fields show the same number also when a blank was typed behind one of them. */
const isSame = (one: string, other: string): boolean => htmlToText(one).trim() === htmlToText(other).trim();

function sickLeave(summary: PatientSummaryData, pnCislo: string): SickLeave {
  summary.pn ??= [];
  let entry = summary.pn.find(({ data }) => isSame(data.pnCislo, pnCislo));
  if (!entry) {
    entry = { data: { pnCislo } };
    summary.pn.push(entry);
  }
  return entry;
}

/** Sick leaves that nobody has ended. An end holds also for a number that is written again later. */
export const pn: SummaryTransform = {
  cb(summary, hr, hrId) {
    for (const section of sectionsOf(hr, "pn")) {
      const pnCislo = section.print("id");
      Object.assign(sickLeave(summary, pnCislo), {
        d: dateOf(section, "date", hr),
        data: { tag: "pn", hrId, sectionId: section.data.id, pnCislo },
      });
    }
    for (const section of sectionsOf(hr, "xpn")) {
      sickLeave(summary, section.print("id")).end = dateOf(section, "date", hr);
    }
    return summary;
  },
  final(summary) {
    if (summary.pn) summary.pn = summary.pn.filter(({ end }) => !end);
    return summary;
  },
};
