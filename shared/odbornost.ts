import { specializaciaUmoznujePo } from "./cs.ts";
import { asText } from "./scalar.ts";

/** What an identity says of its doctor. */
interface DoctorInfo {
  /** Chosen in the practice's settings, which offer few. */
  specialization?: unknown;
  /** "P12345020", also with its practice behind ("P12345020@P98765"): the last three characters are a specialisation. */
  code?: unknown;
  config?: { prescrObmedzenia?: string[] | null } | null;
}

/** What the doctor is specialised in: as chosen, then as his code says. Who needs one takes the first. */
export function specializationsOf(doctor: DoctorInfo | null | undefined): string[] {
  const [code = ""] = asText(doctor?.code).split("@");
  return [asText(doctor?.specialization), code.slice(-3)].filter(Boolean);
}

/**
 * Whether the doctor may prescribe an item with these restrictions without another doctor's recommendation: one of them
 * is his own field, or he has switched it off for himself.
 */
export function mayPrescribe(doctor: DoctorInfo | null | undefined, restrictions: string[]): boolean {
  const ignored = doctor?.config?.prescrObmedzenia ?? [];
  const own = specializationsOf(doctor);
  const isFree = (po: string) =>
    ignored.includes(po) || own.some((code) => specializaciaUmoznujePo(code, po));
  return restrictions.length === 0 || restrictions.some(isFree);
}
