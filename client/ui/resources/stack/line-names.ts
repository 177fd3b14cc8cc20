import { toDate } from "../../../../shared/time-helper.ts";
import type { StackPatient } from "../../reducers/stack.ts";

export const birthYear = ({ birthDate }: StackPatient): number | undefined =>
  toDate(birthDate).getFullYear() || undefined;

/** Last name and initial of each; the whole first name where two lines would read alike, as those of twins. */
export function lineNames(patients: readonly StackPatient[]): string[] {
  const short = patients.map(({ lastName, firstName }) => `${lastName ?? ""} ${firstName?.charAt(0) ?? ""}`);
  const readings = patients.map((patient, place) => `${short[place]}, ${birthYear(patient)}`);
  return patients.map(({ lastName, firstName }, place) => {
    const isAlike = readings.some((reading, other) => other !== place && reading === readings[place]);
    return isAlike ? `${lastName ?? ""} ${firstName ?? ""}` : (short[place] as string);
  });
}
