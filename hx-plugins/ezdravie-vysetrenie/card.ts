/*
 * Compares the inserted card with the doctor's identity and reports the result as the process
 * "overHpro". Each outcome closes that process, because whoever started it waits for its end.
 */
import type { EzdravieClient } from "../../lib/ezdravie/client.ts";
import { failureFor } from "../../lib/ezdravie/reasons.ts";
import type { Logger } from "../../lib/logger.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import type { Response } from "../../server/hxplugins/response.ts";

/** Whether the inserted card is that of the doctor who works here: he could write nothing with another one. */
export async function checkCard(
  client: EzdravieClient,
  identity: SafeIdentity | undefined,
  response: Response,
  log: Logger,
): Promise<void> {
  response.start("overovanie HPRO karty", "overHpro");
  const professional = identity?.eZdravie?.zdravotnyPracovnik;
  // Without a number there is nothing to compare, so the gateway isn't even asked.
  if (!professional) return response.end("Identita lekára nemá vyplnené informácie o eZdraví.");
  try {
    const holder = await client.przsId();
    // Ends without a text: a matching card is no news.
    if (holder === professional) return response.end();
    log.warn(`the inserted card belongs to ${holder}, the identity to ${professional}`);
    response.end("Identita lekára nie je zhodná s použitou HPRO kartou.");
  } catch (error) {
    response.end(failureFor(error));
  }
}
