import type { SafeIdentity } from "../../../lib/practice/types.ts";
import type { SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { asText, isOn } from "../../../shared/scalar.ts";
import { keepRequest } from "../kept-requests.ts";
import type { ZpWs } from "../zp-ws.ts";
import { getPredpisErrorMessage, type Output } from "./answers.ts";
import type { JobOutcome } from "./outcomes.ts";
import { KEPT_FOR } from "./registration.ts";

/** Both lists of the insurer; which one holds a prescription depends on whether it may be filled repeatedly. */
const operations = {
  StornujPreskripcnyZaznam: (barcode: string) => ({
    UdajeStornoPZS: { IdentifikatorZaznamuNaStorno: barcode },
  }),
  ZneplatniPreskripcnyZaznam: (barcode: string) => ({ CiarovyKod: barcode }),
};
type Operation = keyof typeof operations;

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

/** Cancels a prescription. */
export async function cancel(
  ws: ZpWs,
  section: SectionHelper,
  identity: SafeIdentity,
  signal: AbortSignal,
): Promise<JobOutcome> {
  const barcode = htmlToText(section.print("barcode")).trim();
  const outcomes = await Promise.all(
    operationsFor(section).map((operation) => callFor(ws, operation, barcode, identity, signal)),
  );
  const done = outcomes.findLast(({ output }) => output);
  if (done?.output) {
    ws.cancelled.add(barcode);
    return { answer: { result: done.output } };
  }
  const refusals = outcomes.flatMap(({ refusal }) => refusal ?? []);
  const isCancelled = ws.cancelled.has(barcode);
  if (refusals.length && !isCancelled) return { outcome: "refused", reason: refusals.join("<br>") };
  for (const { operation, request, refusal } of outcomes)
    if (!refusal)
      keepRequest(ws.recoveryFolder, { action: operation, data: request, ttl: KEPT_FOR, identity });
  return { answer: { result: false }, ...(!isCancelled && { outcome: "notCancelled" }) };
}

async function callFor(
  ws: ZpWs,
  operation: Operation,
  barcode: string,
  identity: SafeIdentity,
  signal: AbortSignal,
) {
  const request = ws.request("erecept", identity, operations[operation](barcode));
  let output: Output = {};
  let failure: unknown;
  try {
    output = (await ws.send<Output>("erecept", operation, identity, request, signal)) ?? {};
  } catch (error) {
    failure = error;
  }
  const refusal = getPredpisErrorMessage(failure, output);
  if (failure || refusal) return { operation, request, refusal };
  ws.log.info({ operation, barcode }, "Storno success");
  return { operation, request, output };
}
