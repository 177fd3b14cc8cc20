import type { SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { barcodeOf, isUnanswered } from "../../../shared/registered-prescriptions.ts";
import { asText, isOn } from "../../../shared/scalar.ts";
import { type KeptCall, keepRequest } from "../kept-requests.ts";
import type { SoapError } from "../soap/soap-error.ts";
import { abandoned, type Passage } from "../soap/transport.ts";
import type { ZpWs } from "../zp-ws.ts";
import { getPredpisErrorMessage, type Output, reasonToWait } from "./answers.ts";
import { type JobOutcome, refOf } from "./outcomes.ts";
import type { Close, PrescriptionContext } from "./prescription.ts";
import { KEPT_FOR } from "./request.ts";

/** Both lists of the insurer; which one holds a prescription depends on whether it may be filled repeatedly. */
const operations = {
  StornujPreskripcnyZaznam: (barcode: string) => ({
    UdajeStornoPZS: { IdentifikatorZaznamuNaStorno: barcode },
  }),
  ZneplatniPreskripcnyZaznam: (barcode: string) => ({ CiarovyKod: barcode }),
};
type Operation = keyof typeof operations;
export const cancellations = Object.keys(operations);

/** Where the cancelled prescription stands; unknown for one whose barcode was typed. */
function operationsFor(section: SectionHelper): Operation[] {
  const isRepeated = section.getPropertyFromField("opakovany", "barcode");
  if (asText(isRepeated) === "") return ["StornujPreskripcnyZaznam", "ZneplatniPreskripcnyZaznam"];
  return [isOn(isRepeated) ? "ZneplatniPreskripcnyZaznam" : "StornujPreskripcnyZaznam"];
}

/** The barcode that a request takes back; nothing for a request of another kind. */
export function barcodeIn(data: object): string | undefined {
  const { Vstup } = data as {
    Vstup?: { CiarovyKod?: string; UdajeStornoPZS?: { IdentifikatorZaznamuNaStorno?: string } };
  };
  return Vstup?.CiarovyKod ?? Vstup?.UdajeStornoPZS?.IdentifikatorZaznamuNaStorno;
}

/** Whether a section still is what a request was kept for. */
export function isMeantBy({ data }: Pick<KeptCall, "data">, section: SectionHelper): boolean {
  const barcode = barcodeIn(data);
  return barcode ? barcodeOf(section.data) === barcode : isUnanswered(section.data);
}

/** Cancels a prescription. */
export async function cancel(
  ws: ZpWs,
  context: PrescriptionContext,
  section: SectionHelper,
  close: Close,
): Promise<JobOutcome> {
  const { identity } = context;
  const barcode = htmlToText(section.print("barcode")).trim();
  const calls = operationsFor(section).map((action) => {
    const data = ws.request("erecept", identity, operations[action](barcode));
    return { action, data, ttl: KEPT_FOR, identity, prescription: refOf(context, section) };
  });
  // By a former close whose answer was lost: what he did then, the insurer refuses to do again.
  const wasAsked = ws.cancelled.mayBeDone(barcode);
  const outcomes = await Promise.all(calls.map((call) => send(ws, call, barcode, close)));
  const done = outcomes.findLast(({ output }) => output);
  if (done?.output) return { answer: { result: done.output } };
  if (ws.cancelled.has(barcode)) return { answer: { result: false } };
  if (!wasAsked && !outcomes.some((one) => one.mayBeDone)) ws.cancelled.refuse(barcode);
  // One of two ways is always refused.
  const refusals = outcomes.flatMap(({ refusal }) => refusal ?? []);
  if (refusals.length === calls.length) {
    const reason = refusals.join("<br>");
    return wasAsked
      ? { answer: { result: false }, outcome: "uncertain", reason }
      : { outcome: "refused", reason };
  }
  for (const [place, call] of calls.entries()) {
    const { refusal, reason } = outcomes[place] ?? {};
    if (!refusal) keepRequest(ws.recoveryFolder, { ...call, reason });
  }
  const reason = outcomes.find((one) => one.reason)?.reason;
  return { answer: { result: false }, outcome: "notCancelled", reason };
}

interface Answer {
  output?: Output;
  refusal?: string | undefined;
  /** Why it could not be sent, when it was not for the insurer. */
  reason?: string | undefined;
  mayBeDone?: boolean;
}

async function send(
  ws: ZpWs,
  { action, data, identity }: KeptCall,
  barcode: string,
  close: Close,
): Promise<Answer> {
  const passage: Passage = { ...close, hasLeft: false, onLeave: () => ws.cancelled.ask(barcode) };
  const answer = ws.send<Output>("erecept", action, identity, data, passage).then(
    (output): Answer => {
      const refusal = getPredpisErrorMessage(undefined, output);
      if (refusal) return { refusal };
      ws.cancelled.add(barcode);
      void ws.notices.settleCancelled(barcode);
      ws.log.info({ operation: action, barcode }, "Storno success");
      return { output: output ?? {} };
    },
    (error: SoapError): Answer => ({
      refusal: getPredpisErrorMessage(error, null),
      reason: reasonToWait(error),
      mayBeDone: !error.isUnreachable && !error.isHeldBack && !error.fault,
    }),
  );
  return (await Promise.race([answer, abandoned(passage)])) ?? { mayBeDone: true };
}
