/*
 * Computes the risk from age, gender and the values collected from the records, and stores nothing
 * when there is no result. `isPayable` is added only for a general practitioner whose open record
 * is billed to insurer 25.
 */
import { specializationCodes } from "../cs.ts";
import { specializationsOf } from "../odbornost.ts";
import { wasReportedThisYear } from "../rule-helper.ts";
import { asText, sameText } from "../scalar.ts";
import { calcSCORE, collectInput } from "../score-calculator.ts";
import { getAge } from "../time-helper.ts";
import type { StateInfo, SummaryTransform } from "./types.ts";

/**
 * Only the first specialization counts; a general practitioner by a second one gets the result
 * without `isPayable`.
 */
const isGeneralPractitioner = ({ currentUserIdentity }: StateInfo): boolean =>
  specializationsOf(currentUserIdentity?.info)[0] === specializationCodes.vseobecny;

/** The ten-year risk of a cardiovascular death. */
export const score: SummaryTransform = {
  final(summary, sessions, patient, stateInfo) {
    const gender = patient["gender"] as string | undefined;
    const result = calcSCORE(getAge(patient.birthDate ?? ""), gender, collectInput(sessions));
    if (!result) return summary;
    const open = sessions[asText(stateInfo.currentPatientSession)];
    // The insurer pays for one evaluation a year.
    summary.score =
      isGeneralPractitioner(stateInfo) && sameText(open?.billTo, "25")
        ? { ...result, isPayable: !wasReportedThisYear(sessions, "H0006") }
        : result;
    return summary;
  },
};
