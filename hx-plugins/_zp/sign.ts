import type { ServiceError } from "@grpc/grpc-js";
import { codeOf, grpcStatus } from "../../lib/ezdravie/nzis-error.ts";
import type { Logger } from "../../lib/logger.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import { sameText } from "../../shared/scalar.ts";
import { SoapError } from "./soap/soap-error.ts";
import type { Passage } from "./soap/transport.ts";
import type { ZpWs } from "./zp-ws.ts";

/** Of the client of the national e-health system, what signs with the doctor's card. */
export interface Signer {
  /** Gives the whole text with the element of this name, prefix included, signed. */
  signXmlPart(xml: string, elementName: string): Promise<string>;
}

/** The card may have to be put in and its PIN typed; at night nobody does. */
const PATIENCE = 60_000;

/** Milliseconds for the question whose card is in the reader. */
const QUESTION = 25_000;

/** What a doctor answers for with his signature. */
const signed = { UdajeStornoPZS: "StornujPreskripcnyZaznam", PreskripcnyZaznam: "PreskripcnyZaznam" };

/** What the gateway says, without its numbers. */
function reasonOf(error: unknown): string {
  if (codeOf(error) === grpcStatus.unavailable) return "brána eZdravie neodpovedá";
  const { details, message } = error as Partial<ServiceError>;
  return details || message || "karta neodpovedá";
}

/**
 * Whose card is in the reader: a doctor answers for what his signs. "none" when nobody can say. Without a gateway, or
 * when the doctor's own card isn't known, any will do.
 */
export async function whoseCard(
  { settings: { eZdravie }, log }: Pick<ZpWs, "settings" | "log">,
  { eZdravie: { zdravotnyPracovnik } = {} }: SafeIdentity,
): Promise<"own" | "other" | "none"> {
  if (!eZdravie || !zdravotnyPracovnik) return "own";
  try {
    return sameText(await eZdravie.within(QUESTION).przsId(), zdravotnyPracovnik) ? "own" : "other";
  } catch (error) {
    log.warn(`nobody knows whose card is in the reader: ${(error as Error).message}`);
    return "none";
  }
}

/** The signing step of prescriptions and their cancellations; every other request goes out as it is. */
export function signWith(signer: Signer, log: Logger, patience = PATIENCE) {
  return async (
    xml: string,
    { signal, maySign, obstacle }: Passage = { hasLeft: false },
  ): Promise<string> => {
    for (const [element, request] of Object.entries(signed)) {
      // The prefix follows the service's description.
      const [, name] = new RegExp(`<((?:[\\w.-]+:)?${element})[\\s/>]`).exec(xml) ?? [];
      if (!name) continue;
      log.debug(`xml sign ${request} request`);
      let timer: NodeJS.Timeout | undefined;
      const late = new Promise<never>((_, reject) => {
        const giveUp = () => reject(new Error("karta neodpovedá"));
        timer = setTimeout(giveUp, patience);
        signal?.addEventListener("abort", giveUp);
      });
      const sign = async () => {
        await maySign?.();
        // Nobody is asked for his PIN for a request that is given up already.
        signal?.throwIfAborted();
        return signer.signXmlPart(xml, name);
      };
      try {
        return await Promise.race([sign(), late]);
      } catch (error) {
        if (error instanceof SoapError) throw error;
        // Whatever the card's service says, it is nothing about the insurer.
        const failure = new SoapError(`Podpis zlyhal: ${reasonOf(error)}`, { isHeldBack: true });
        if (signal?.aborted && obstacle) obstacle.failure = failure;
        throw failure;
      } finally {
        clearTimeout(timer);
      }
    }
    return xml;
  };
}
