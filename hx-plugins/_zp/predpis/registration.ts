import { receptStatuses } from "../../../shared/cs.ts";
import type { SectionHelper } from "../../../shared/hr-helper.ts";
import { isKept, type KeptCall, keepRequest } from "../kept-requests.ts";
import type { PrescriptionNotice } from "../notices.ts";
import type { SoapError } from "../soap/soap-error.ts";
import type { ZpWs } from "../zp-ws.ts";
import { getPredpisStatus, type Output } from "./answers.ts";
import type { PrescriptionKind } from "./dosage.ts";
import { type JobOutcome, refOf } from "./outcomes.ts";
import { buildPrescription, type PrescriptionContext } from "./prescription.ts";

/** Minutes for which a request waits for its insurer: a week. */
export const KEPT_FOR = 10_080;

const UlozPreskripcnyZaznam = "UlozPreskripcnyZaznam";

function callOf(
  ws: ZpWs,
  context: PrescriptionContext,
  section: SectionHelper,
  kind: PrescriptionKind,
): KeptCall & Required<Pick<KeptCall, "prescription">> {
  const { identity } = context;
  return {
    action: UlozPreskripcnyZaznam,
    data: ws.request("erecept", identity, { PreskripcnyZaznam: buildPrescription(context, section, kind) }),
    ttl: KEPT_FOR,
    identity,
    prescription: refOf(context, section),
  };
}

/** The record was opened again while its prescription waits: what it says now goes to the insurer. */
export function renew(ws: ZpWs, ...prescribed: [PrescriptionContext, SectionHelper, PrescriptionKind]): void {
  const call = callOf(ws, ...prescribed);
  if (isKept(ws.recoveryFolder, call)) keepRequest(ws.recoveryFolder, call);
}

/** Registers a prescription with the insurer; whatever comes of it is an answer. */
export async function register(
  ws: ZpWs,
  context: PrescriptionContext,
  section: SectionHelper,
  kind: PrescriptionKind,
  signal: AbortSignal,
): Promise<JobOutcome> {
  const { identity } = context;
  const call = callOf(ws, context, section, kind);
  const { sectionCode, sectionId } = call.prescription;
  let output: Output | null | undefined;
  let failure: SoapError | undefined;
  try {
    output = await ws.send<Output>("erecept", UlozPreskripcnyZaznam, identity, call.data, signal);
  } catch (error) {
    failure = error as SoapError;
  }

  const { status, message } = getPredpisStatus(failure, output);
  let outcome: PrescriptionNotice["outcome"] | undefined;
  if (status === receptStatuses.sentNoBarcode.val) outcome = "refused";
  if (status === receptStatuses.zpError.val)
    outcome = failure && ws.repeatCall(failure, call) ? "waits" : "uncertain";
  ws.log.info(
    { sectionId, vystup: output ?? null, err: failure?.message ?? null },
    `${UlozPreskripcnyZaznam}:${kind}`,
  );
  return {
    answer: {
      sectionId,
      sectionCode,
      result: { status, barcode: output?.CiarovyKod ?? null, note_zp: output?.PoznamkaZP ?? null },
    },
    outcome,
    reason: message,
  };
}
