import { receptStatuses } from "../../../shared/cs.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { listOf } from "../codes.ts";
import { SoapError } from "../soap/soap-error.ts";

interface Message {
  Zavaznost?: string;
  Text?: string;
}

/** What the insurer answers about a prescription or its cancellation. */
export interface Output {
  CiarovyKod?: string;
  PoznamkaZP?: string;
  Spravy?: { Sprava?: Message | Message[] };
}

/** Why the insurer refused, ready to be shown; nothing when he gave no reason. */
export function getPredpisErrorMessage(
  error: unknown,
  output: Output | null | undefined,
): string | undefined {
  const texts = listOf(output?.Spravy?.Sprava)
    .filter(({ Zavaznost }) => Zavaznost === "CHYBA" || Zavaznost === "ODMIETNUTIE")
    .map(({ Text }) => escapeHtml(Text));
  if (texts.length > 1) return texts.map((text) => `- ${text}`).join("<br>");
  const fault = error instanceof SoapError ? error.fault : undefined;
  return texts[0] || (fault && escapeHtml(fault)) || undefined;
}

export function getPredpisStatus(
  error: unknown,
  output: Output | null | undefined,
): { status: number; message?: string } {
  if (!error && output?.CiarovyKod) return { status: receptStatuses.sentSuccess.val };
  const message = getPredpisErrorMessage(error, output);
  const isAnswered = !error || message !== undefined;
  const { sentNoBarcode, zpError } = receptStatuses;
  return { status: (isAnswered ? sentNoBarcode : zpError).val, ...(message && { message }) };
}

/** Why a request could not leave, ready to be shown; nothing when it was for the connection, as usual. */
export const reasonToWait = ({ isHeldBack, isTechnical, text }: SoapError): string | undefined =>
  isHeldBack && !isTechnical ? escapeHtml(text) : undefined;
