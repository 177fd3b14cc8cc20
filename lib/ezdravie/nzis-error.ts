/** What the gateway or the national system said in place of an answer. Its text form goes into stored files. */
export class NzisError extends Error {
  /** Of the gateway, such as "E900001", or the gRPC status of a call that failed on the way. */
  readonly code: string | number;
  constructor(code: string | number, message: string) {
    super(message);
    this.code = code;
  }
}

/** Codes of the gateway that are answers rather than failures. */
export const nzisCodes = {
  unknownTicket: "E000001",
  unknownInRegistry: "E700002",
  consentRequired: "E900001",
} as const;

/** gRPC statuses by which a caller tells what is wrong. */
export const grpcStatus = { cancelled: 1, deadlineExceeded: 4, unavailable: 14 } as const;

export const codeOf = (error: unknown): unknown => (error as { code?: unknown } | null | undefined)?.code;
