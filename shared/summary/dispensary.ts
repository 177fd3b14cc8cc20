import { billto2ZP } from "../clever-utils.ts";
import { addMonths } from "../date-math.ts";
import { HrHelper, SectionHelper } from "../hr-helper.ts";
import { findLatestTd, testKod } from "../rule-helper.ts";
import { asText, sameText } from "../scalar.ts";
import { codeOf, findLatest } from "./records.ts";
import type { Reminder, SummaryTransform } from "./types.ts";

interface DispensaryRule {
  /** Procedures by which the check-up is claimed. */
  vv: string[];
  /** The diagnosis that must stand before the procedure. */
  vd: string[];
  months: number;
  /** No further rule is looked at when this one was met. */
  stop?: boolean;
}

/** What each insurer pays for a patient with one of the diagnoses. */
const rulesFor = (td: string[]): { [zp: string]: DispensaryRule[] | undefined } => ({
  24: [{ vv: ["10"], vd: td, months: 6 }],
  25: [
    { vv: ["H0004"], vd: td, months: 12, stop: true },
    { vv: ["H0003"], vd: td, months: 24 },
  ],
  27: [{ vv: ["10"], vd: ["I10*", "I11*", "E78*", "E66*"], months: 6 }],
});

/** Reminds of the check-ups that insurers expect of patients with a chronic disease. */
export function dispensaryReminders(
  key: "hypertenzia" | "lipidemia",
  patterns: string[],
  labelHere: string,
): SummaryTransform {
  const rules = rulesFor(patterns);
  return {
    final(summary, sessions, patient) {
      const td = findLatestTd(summary.td, patterns);
      const insurerRules = rules[asText(billto2ZP(patient.billTo))];
      if (!td || !insurerRules) return summary;

      // Followed up by another doctor: shown, never urgent.
      const isMimo = sameText(td.dispenzarizacia, 0);
      const label = isMimo ? `${labelHere.trim()} - Disp. mimo` : labelHere;
      const reminders: Reminder[] = [];
      for (const rule of insurerRules) {
        let lastVv = "";
        const latest = findLatest(sessions, "vv", (section, hr) => {
          lastVv = codeOf(section);
          if (!testKod(lastVv, rule.vv)) return false;
          const vd = new HrHelper(hr).findBefore("vd", new SectionHelper("vv", section));
          return Boolean(vd && testKod(codeOf(vd.data), rule.vd));
        });
        if (!latest) continue;
        const due = addMonths(latest.hr.time ?? "", rule.months);
        const d = due.toISOString();
        reminders.push({
          label,
          poznamky: [
            { d, data: { tag: key, hrId: latest.hrId }, severity: !isMimo && due < new Date() ? 3 : 1 },
          ],
          templateVars: { td: td.id, lastVv, lastVvDate: d },
        });
        if (rule.stop) break;
      }
      if (reminders.length === 0) {
        const d = new Date().toISOString();
        reminders.push({
          label,
          poznamky: [{ d, data: { tag: key, hrId: null }, severity: isMimo ? 1 : 3 }],
          templateVars: { td: td.id },
        });
      }
      summary[key] = reminders;
      return summary;
    },
  };
}
