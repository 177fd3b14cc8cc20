import type { SafeIdentity } from "../../../lib/practice/types.ts";
import type { SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { asText, isOn } from "../../../shared/scalar.ts";
import { keepRequest } from "../kept-requests.ts";
import type { ZpWs } from "../zp-ws.ts";
import { getPredpisErrorMessage, type Output } from "./answers.ts";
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

/** Cancels prescriptions at one insurer. */
export class Cancellations {
  readonly #ws: ZpWs;
  /**
   * Barcodes that are cancelled for certain. A record that stayed open for another reason cancels them again at its
   * next close; the insurer then refuses what is done already.
   */
  readonly #accepted = new Set<string>();

  constructor(ws: ZpWs) {
    this.#ws = ws;
  }

  /** Gives what the insurer answered, or false when he did not; fails with his reason when he refuses. */
  async cancel(
    section: SectionHelper,
    identity: SafeIdentity,
    signal: AbortSignal,
  ): Promise<{ result: Output | false }> {
    const barcode = htmlToText(section.print("barcode")).trim();
    const outcomes = await Promise.all(
      operationsFor(section).map((operation) => this.#call(operation, barcode, identity, signal)),
    );
    const done = outcomes.findLast(({ output }) => output);
    if (done?.output) {
      this.#accepted.add(barcode);
      return { result: done.output };
    }
    const refusals = outcomes.flatMap(({ refusal }) => refusal ?? []);
    if (refusals.length && !this.#accepted.has(barcode)) throw new CancellationRefused(refusals.join("<br>"));
    for (const { operation, request, refusal } of outcomes)
      if (!refusal)
        keepRequest(this.#ws.recoveryFolder, { action: operation, data: request, ttl: KEPT_FOR, identity });
    return { result: false };
  }

  async #call(operation: Operation, barcode: string, identity: SafeIdentity, signal: AbortSignal) {
    const request = this.#ws.request("erecept", identity, operations[operation](barcode));
    let output: Output = {};
    let failure: unknown;
    try {
      output = (await this.#ws.send<Output>("erecept", operation, identity, request, signal)) ?? {};
    } catch (error) {
      failure = error;
    }
    const refusal = getPredpisErrorMessage(failure, output);
    if (failure || refusal) return { operation, request, refusal };
    this.#ws.log.info({ operation, barcode }, "Storno success");
    return { operation, request, output };
  }
}

/** Its message is markup already. */
export class CancellationRefused extends Error {}
