/** Why the national system has not taken or told something, in the doctor's words. */
import { htmlToText } from "../../shared/html-text.ts";
import { codeOf, grpcStatus, NzisError } from "./nzis-error.ts";
import type { Failure } from "./waiting.ts";

/** What he can mend himself, or has to wait for, by the status of the call. */
const obstacles = new Map<unknown, string>([
  [grpcStatus.cancelled, "Nie je zasunutá HPRO karta."],
  [grpcStatus.unavailable, "Nie je možné pripojiť sa k OLVA eZdravie serveru."],
  [grpcStatus.deadlineExceeded, "eZdravie neodpovedalo včas."],
]);

/** The national system describes a refusal in elements: code, name and detail. */
const withoutMarkup = (description: string): string => description.replace(/(<[^>]*>\s*)+/g, " ").trim();

/** An error as a message shows it. */
export const failureFor = (error: unknown): unknown =>
  obstacles.get(codeOf(error)) ?? (error instanceof NzisError ? withoutMarkup(error.message) : error);

/** Why a visit waits, as plain text. Of an error only its text was stored. */
export function reasonOf(failure: Failure): string {
  if (typeof failure !== "string") return "eZdravie zápis nepotvrdilo.";
  const text = failure.replace(/^\w*Error: /, "");
  const [, status] = /^(\d+) [A-Z_]+:/.exec(text) ?? [];
  return obstacles.get(Number(status)) ?? htmlToText(withoutMarkup(text));
}
