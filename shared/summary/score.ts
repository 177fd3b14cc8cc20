import { specializationCodes } from "../cs.ts";
import { addMonths } from "../date-math.ts";
import { asText, sameText } from "../scalar.ts";
import { calcSCORE, collectInput } from "../score-calculator.ts";
import { getAge } from "../time-helper.ts";
import { codeOf } from "./records.ts";
import type { Sessions, StateInfo, SummaryTransform } from "./types.ts";

function isGeneralPractitioner({ currentUserIdentity }: StateInfo): boolean {
  const { specialization, code } = currentUserIdentity?.info ?? {};
  return asText(specialization ?? code?.slice(-3)) === specializationCodes.vseobecny;
}

/** The insurer pays for one evaluation a year. */
function wasPaidThisYear(sessions: Sessions): boolean {
  const now = new Date();
  return Object.values(sessions).some(
    (hr) => addMonths(hr.time ?? "", 12) > now && hr.data?.["vv"]?.some((vv) => codeOf(vv) === "H0006"),
  );
}

/** The ten-year risk of a cardiovascular death. */
export const score: SummaryTransform = {
  final(summary, sessions, patient, stateInfo) {
    const gender = patient["gender"] as string | undefined;
    const result = calcSCORE(getAge(patient.birthDate ?? ""), gender, collectInput(sessions));
    if (!result) return summary;
    const open = sessions[asText(stateInfo.currentPatientSession)];
    summary.score =
      isGeneralPractitioner(stateInfo) && sameText(open?.billTo, "25")
        ? { ...result, isPayable: !wasPaidThisYear(sessions) }
        : result;
    return summary;
  },
};
