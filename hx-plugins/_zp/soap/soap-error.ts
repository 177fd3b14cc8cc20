import { getProp } from "../../../lib/utils.ts";

/** Codes of Node for a connection that never came about, offline computers included. */
const unreachable = ["ECONNREFUSED", "ENOTFOUND", "EAI_AGAIN", "ENETUNREACH", "EHOSTUNREACH"];

/** Node puts the code into the error, or into its cause, or into those of the addresses that it tried. */
function isUnreachable(error: unknown): boolean {
  if (typeof error !== "object" || error === null) return false;
  const { code, message, cause, errors } = error as {
    code?: string;
    message?: string;
    cause?: unknown;
    errors?: unknown[];
  };
  return (
    unreachable.includes(code ?? "") ||
    // A proxy tells its reason in words alone.
    /Socks5 proxy rejected connection/i.test(message ?? "") ||
    isUnreachable(cause) ||
    Boolean(errors?.some(isUnreachable))
  );
}

export interface SoapFailure {
  /** The service could not be connected to. */
  isUnreachable?: boolean;
  /** Nobody answered in time. */
  isTimeout?: boolean;
  /** The call was given up before its request left. */
  isHeldBack?: boolean;
  /** The service may have got the request. */
  hasLeft?: boolean;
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
  readonly isTimeout: boolean;
  readonly isHeldBack: boolean;
  readonly hasLeft: boolean;
  readonly fault: string | undefined;
  readonly page: string | undefined;
  readonly status: number | undefined;
  readonly statusText: string | undefined;

  constructor(message: string, failure: SoapFailure = {}) {
    super(message);
    this.isUnreachable = failure.isUnreachable ?? false;
    this.isTimeout = failure.isTimeout ?? false;
    this.isHeldBack = failure.isHeldBack ?? false;
    this.hasLeft = failure.hasLeft ?? false;
    this.fault = failure.fault;
    this.page = failure.page;
    this.status = failure.status;
    this.statusText = failure.statusText;
  }

  /** Of whatever the SOAP client or the network gave. */
  static of(error: unknown, hasLeft: boolean): SoapError {
    if (error instanceof SoapError) return error;
    const fault = getProp(error, "root.Envelope.Body.Fault.faultstring");
    const faultText = typeof fault === "object" ? getProp(fault, "$value") : fault;
    const response = getProp(error, "response") as { status?: number; statusText?: string } | undefined;
    const body = getProp(error, "body");
    const page = typeof body === "string" && /<html\b/i.test(body) ? body : undefined;
    const { message, code } = error as { message?: string; code?: string };
    return new SoapError(faultText ? String(faultText) : message || code || "Chyba spojenia", {
      isUnreachable: isUnreachable(error),
      hasLeft,
      fault: faultText ? String(faultText) : undefined,
      page,
      status: response?.status,
      statusText: response?.statusText,
    });
  }
}
