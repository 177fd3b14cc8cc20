/** The request that registers a prescription, as its record says at the time. */
import { hrStates } from "../../../shared/cs.ts";
import { HrHelper, type SectionHelper } from "../../../shared/hr-helper.ts";
import { sameText } from "../../../shared/scalar.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { patientKeyOf } from "../codes.ts";
import type { KeptCall, PrescriptionRef, ZpRecoveryRecord } from "../kept-requests.ts";
import type { ZpWs } from "../zp-ws.ts";
import type { PrescriptionKind } from "./dosage.ts";
import { refOf } from "./outcomes.ts";
import { buildPrescription, type PrescriptionContext } from "./prescription.ts";

/** Minutes for which a request waits for its insurer: a week. */
export const KEPT_FOR = 10_080;

export const REGISTRATION = "UlozPreskripcnyZaznam";

const kinds: { [sectionCode: string]: PrescriptionKind } = {
  r: "liek",
  "r-o": "liek",
  "r-ml": "ml",
  pp: "pomocka",
};

export const kindOf = (sectionCode: string): PrescriptionKind | undefined =>
  Object.hasOwn(kinds, sectionCode) ? kinds[sectionCode] : undefined;

export type PrescriptionCall = KeptCall & { prescription: PrescriptionRef };

type Prescription = { [element: string]: unknown };

/** The element of a request that says what is prescribed. */
export const prescriptionIn = (data: object): Prescription =>
  (data as { Vstup?: { PreskripcnyZaznam?: Prescription } }).Vstup?.PreskripcnyZaznam ?? {};

export function requestOf(
  ws: ZpWs,
  context: PrescriptionContext,
  section: SectionHelper,
  kind: PrescriptionKind,
): PrescriptionCall {
  const { identity } = context;
  return {
    action: REGISTRATION,
    data: ws.request("erecept", identity, { PreskripcnyZaznam: buildPrescription(context, section, kind) }),
    ttl: KEPT_FOR,
    identity,
    prescription: refOf(context, section),
  };
}

export function sectionIn(record: Hr | undefined, { sectionCode, sectionId }: PrescriptionRef) {
  const sections = (record && new HrHelper(record).getSectionsByType(sectionCode)) || [];
  return sections.find(({ data }) => sameText(data.id, sectionId));
}

/** A request that was kept or sent earlier, as the record has the prescription now; nothing when it no longer does. */
export async function currentRequest(
  ws: ZpWs,
  { identityKey, data, prescription }: ZpRecoveryRecord & { prescription: PrescriptionRef },
  record: Hr | undefined,
): Promise<PrescriptionCall | undefined> {
  const identity = ws.identityOf(identityKey);
  const section = sectionIn(record, prescription);
  const kind = kindOf(prescription.sectionCode);
  const patient = record?.patientId ? await ws.app.models.patient.findById(record.patientId) : null;
  const patientKey = patientKeyOf(patient);
  if (!identity || !record || record.state === hrStates.canceled) return undefined;
  if (!section || !kind || !patient || !patientKey) return undefined;
  const request = requestOf(ws, { session: record, patient, identity, patientKey }, section, kind);
  // Whether he owes is remembered for an hour only.
  const { Neplatic } = prescriptionIn(data);
  Object.assign(prescriptionIn(request.data), { Neplatic });
  return request;
}
