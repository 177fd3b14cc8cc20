import type { ServiceError } from "@grpc/grpc-js";
import { codeOf, grpcStatus } from "../../lib/ezdravie/nzis-error.ts";
import type { Logger } from "../../lib/logger.ts";
import { SoapError } from "./soap/soap-error.ts";

/** Of the client of the national e-health system, what signs with the doctor's card. */
export interface Signer {
  /** Gives the whole text with the element of this name, prefix included, signed. */
  signXmlPart(xml: string, elementName: string): Promise<string>;
}

/** The card may have to be put in and its PIN typed; at night nobody does. */
const PATIENCE = 60_000;

/** What a doctor answers for with his signature. */
const signed = { UdajeStornoPZS: "StornujPreskripcnyZaznam", PreskripcnyZaznam: "PreskripcnyZaznam" };

/** What the gateway says, without its numbers. */
function reasonOf(error: unknown): string {
  if (codeOf(error) === grpcStatus.unavailable) return "brána eZdravie neodpovedá";
  const { details, message } = error as Partial<ServiceError>;
  return details || message || "karta neodpovedá";
}

/** The signing step of prescriptions and their cancellations; every other request goes out as it is. */
export function signWith(signer: Signer, log: Logger, patience = PATIENCE) {
  return async (xml: string): Promise<string> => {
    for (const [element, request] of Object.entries(signed)) {
      // The prefix follows the service's description.
      const [, name] = new RegExp(`<((?:[\\w.-]+:)?${element})[\\s/>]`).exec(xml) ?? [];
      if (!name) continue;
      log.debug(`xml sign ${request} request`);
      let timer: NodeJS.Timeout | undefined;
      const late = new Promise<never>((_, reject) => {
        timer = setTimeout(() => reject(new Error("karta neodpovedá")), patience);
      });
      try {
        return await Promise.race([signer.signXmlPart(xml, name), late]);
      } catch (error) {
        // Whatever the card's service says, it is nothing about the insurer.
        throw new SoapError(`Podpis zlyhal: ${reasonOf(error)}`, { isHeldBack: true });
      } finally {
        clearTimeout(timer);
      }
    }
    return xml;
  };
}
