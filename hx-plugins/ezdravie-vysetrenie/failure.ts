import { codeOf, grpcStatus, NzisError } from "../../lib/ezdravie/nzis-error.ts";

/** A failure as the doctor reads it: what he can mend himself is told in his words. */
export function failureFor(error: unknown): unknown {
  const status = codeOf(error);
  if (status === grpcStatus.cancelled) return "Nie je zasunutá HPRO karta.";
  if (status === grpcStatus.unavailable) return "Nie je možné pripojiť sa k OLVA eZdravie serveru.";
  // The national system describes it in elements: code, name and detail.
  if (error instanceof NzisError) return error.message.replace(/(<[^>]*>\s*)+/g, " ").trim();
  return error;
}
