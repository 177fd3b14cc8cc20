import type { Response } from "../../server/hxplugins/response.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import type { SoapError } from "./soap/soap-error.ts";

/** Errors that only say that there is nothing to show. */
const emptyAnswers = [
  "Aktuálne nie sú žiadne oznamy/widgety/popup DZP.",
  "Aktuálne nie sú žiadne oznamy DZP.",
  "Aktuálne nie sú žiadne oznamy ZP.",
  "neexistujú dáta pre vytvorenie výstupu",
  "Neexistujú údaje pre vytvorenie výstupu",
  "Užívateľ nemá práva pre danú sekciu",
];

/** What the user sees of a failure: nothing, or that an earlier message no longer holds (true), or why. */
export function responseToMessage<Failure extends Error>(error: Failure): Failure | true | null {
  const { message } = error;
  if (emptyAnswers.some((text) => message.includes(text))) return null;
  return message.includes("Nenašli sa lieky pre liekovú kartu pacienta") ? true : error;
}

/** A failure as the plugin host shows it: the page of a broken server, or a text. */
export function failureFor(error: Error): unknown {
  const { page, text = error.message } = error as Partial<SoapError>;
  return page ? { message: "stránka v HTML", body: page } : escapeHtml(text);
}

/** Shows a failure in the place of what was asked for, and marks the job as failed, unless there is nothing to say. */
export function reportFailure(response: Response, error: Error, id: string): void {
  const shown = responseToMessage(error);
  if (shown === true) response.send(true, id);
  else if (shown) response.endWithError(false, failureFor(shown), id);
}
