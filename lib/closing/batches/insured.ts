import { analyzePatientCode, getCharakterPoistenca } from "../../../shared/clever-utils.ts";

/** Whom a batch reports, as insurers tell people apart. */

type ReportingMode = "rProper" | "rAmend" | "rAdditive";

/** Of a new report, of an amendment of what the insurer refused, and of care of another period. */
const kinds = {
  normal: { rProper: "N", rAmend: "O", rAdditive: "A" },
  eu: { rProper: "E", rAmend: "F", rAdditive: "G" },
  /** Homeless persons, and foreigners from outside of the EU. */
  other: { rProper: "I", rAmend: "J", rAdditive: "K" },
} as const;

/** The batch character; false when the patient code can't be read. */
export function charakterDavky(
  patientCode: string | undefined,
  mode: ReportingMode = "rProper",
): string | false {
  const kind = getCharakterPoistenca(patientCode);
  if (!kind) return false;
  return kinds[kind === "normal" || kind === "eu" ? kind : "other"][mode] ?? false;
}

/** Insured in another country of the EU. */
export const jeCudzinec = (patientCode: string | undefined): boolean => charakterDavky(patientCode) === "E";

export const jeBezdomovec = (charakter: string | false): boolean =>
  Object.values<string | false>(kinds.other).includes(charakter);

/** The patient code without the country of a foreigner and the prefix of a homeless person. */
export const stripBIC = (patientCode: string | undefined): string => analyzePatientCode(patientCode).code;

/**
 * Whether two patient codes are claimed differently. Of two ordinary ones it doesn't matter which a visit has: the claim
 * takes the birth number of the card.
 */
export function jeInyPoistenec(one: string | undefined, other: string | undefined): boolean {
  const [first, second] = [one, other].map((patientCode) => {
    const { typ, code, stat } = analyzePatientCode(patientCode);
    return [typ, code, stat].join();
  });
  return (
    first !== second &&
    [one, other].some((patientCode) => charakterDavky(patientCode) !== kinds.normal.rProper)
  );
}

/** Who is insured in another country of the EU is reported by the number that he has there. */
export const getICOCudzinca = (patientCode: string | undefined): string =>
  jeCudzinec(patientCode) ? stripBIC(patientCode) : "";
