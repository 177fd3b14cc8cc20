import { getProp } from "../../../lib/utils.ts";
import { asText } from "../../../shared/scalar.ts";
import type { Passage } from "./transport.ts";

/** How Node calls a connection that never came about, offline computers included; a proxy tells it in words. */
const unreachable =
  /ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|Socks5 proxy rejected connection/;

const WRONG_LOGIN = "Nesprávne prihlasovacie údaje.";

/** The code stands in the error, or in its cause, or in those of the addresses that were tried. */
function isUnreachable(error: unknown): boolean {
  if (typeof error !== "object" || error === null) return false;
  const { code, message, cause, errors } = error as {
    code?: string;
    message?: string;
    cause?: unknown;
    errors?: unknown[];
  };
  return (
    unreachable.test(`${code} ${message}`) || isUnreachable(cause) || Boolean(errors?.some(isUnreachable))
  );
}

export interface SoapFailure {
  /** The service could not be connected to. */
  isUnreachable?: boolean;
  /** The request left, and no answer came: the service may have done what was asked. */
  isUnanswered?: boolean;
  /**
   * Nothing was done: the call was given up before it left, nobody signed its request, the connection broke before it
   * stood, or the service is closed for maintenance.
   */
  isHeldBack?: boolean;
  /** The connection failed, or the answer is none: the message is for the log alone. */
  isTechnical?: boolean;
  /** What the service answered in place of a result: its fault's text, or a page. */
  fault?: string | undefined;
  page?: string | undefined;
  /** The HTTP status of the answer. */
  status?: number | undefined;
  statusText?: string | undefined;
}

/**
 * Why a call of an outside service gave no result. Unlike the errors of the SOAP client it holds no request, so it may
 * be logged and shown.
 */
export class SoapError extends Error implements SoapFailure {
  override readonly name = "SoapError";
  readonly isUnreachable: boolean;
  readonly isUnanswered: boolean;
  readonly isHeldBack: boolean;
  readonly isTechnical: boolean;
  readonly fault: string | undefined;
  readonly page: string | undefined;
  readonly status: number | undefined;
  readonly statusText: string | undefined;
  /** Whose service was called, as the user knows him. */
  insurer: string | undefined;

  constructor(message: string, failure: SoapFailure = {}) {
    super(message);
    this.isUnreachable = failure.isUnreachable ?? false;
    this.isUnanswered = failure.isUnanswered ?? false;
    this.isHeldBack = failure.isHeldBack ?? false;
    this.isTechnical = failure.isTechnical ?? false;
    this.fault = failure.fault;
    this.page = failure.page;
    this.status = failure.status;
    this.statusText = failure.statusText;
  }

  /** For the user; the message has more, for who looks for a certain error. */
  get text(): string {
    if (this.fault) return this.fault;
    const [who, toWhom] = this.insurer
      ? [`Poisťovňa ${this.insurer}`, `s poisťovňou ${this.insurer}`]
      : ["Služba", "so službou"];
    if (this.isUnanswered) return `${who} neodpovedá.`;
    if (!this.isTechnical) return this.message;
    const isConnected = !this.isUnreachable && !this.isHeldBack;
    return isConnected ? `${who} odpovedala nezrozumiteľne.` : `Spojenie ${toWhom} zlyhalo.`;
  }

  /** Tried again and again, a wrong login locks the account. */
  get isLoginRefused(): boolean {
    return this.fault === WRONG_LOGIN || this.status === 401;
  }

  /** Of whatever the SOAP client or the network gave. */
  static of(error: unknown, { hasLeft, isCutOff = false }: Pick<Passage, "hasLeft" | "isCutOff">): SoapError {
    if (error instanceof SoapError) return error;
    const { message = "", code = "" } = error as { message?: string; code?: string };
    const found = getProp(error, "root.Envelope.Body.Fault.faultstring");
    const fault = message.includes("FailedAuthentication")
      ? WRONG_LOGIN
      : asText(typeof found === "object" ? getProp(found, "$value") : found);
    const response = getProp(error, "response") as { status?: number; statusText?: string } | undefined;
    const body = getProp(error, "body");
    const page = typeof body === "string" && /<html\b/i.test(body) ? body : undefined;
    const hasNoWay = !hasLeft && isUnreachable(error);
    const isClosed = response?.status === 503 && !fault;
    return new SoapError(message || code || "Nezrozumiteľná odpoveď", {
      isTechnical: true,
      isUnreachable: hasNoWay,
      isHeldBack: isClosed || (!hasNoWay && !response && (isCutOff || !hasLeft)),
      // A server on the way says 504 when the service itself was silent.
      isUnanswered: hasLeft && !isCutOff && (!response || response.status === 504),
      fault: fault || undefined,
      page,
      status: response?.status,
      statusText: response?.statusText,
    });
  }
}
