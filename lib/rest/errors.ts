export interface ErrorDetails {
  context?: string;
  /** Field to its error codes; windows have texts for "presence". */
  codes?: { [field: string]: string[] };
  messages?: { [field: string]: string[] };
  [key: string]: unknown;
}

/** An error whose status, name and details reach the caller of a REST method. */
export class RestError extends Error {
  readonly status: number;
  readonly details: ErrorDetails | undefined;
  constructor(status: number, message: string, name = "Error", details?: ErrorDetails) {
    super(message);
    this.status = status;
    this.name = name;
    this.details = details;
  }
}

export const notFound = (model: string, id: string): RestError =>
  new RestError(404, `Unknown "${model}" id "${id}".`, "NotFoundError");

export const badRequest = (message: string): RestError => new RestError(400, message, "BadRequestError");

const messageOf: { [code: string]: string } = {
  presence: "can't be blank",
  uniqueness: "is already in use",
};

/** Refused fields with the code of what is wrong with each. */
export function invalid(model: string, codes: { [field: string]: string }): RestError {
  const fields = Object.entries(codes);
  const text = fields.map(([field, code]) => `\`${field}\` ${messageOf[code] ?? code}`).join("; ");
  return new RestError(422, `The \`${model}\` instance is not valid. Details: ${text}.`, "ValidationError", {
    context: model,
    codes: Object.fromEntries(fields.map(([field, code]) => [field, [code]])),
    messages: Object.fromEntries(fields.map(([field, code]) => [field, [messageOf[code] ?? code]])),
  });
}

export interface ErrorAnswer {
  statusCode: number;
  name: string;
  message: string;
  details?: unknown;
}

/** What a caller is told; an error without a status of its own is the server's (500). */
export function errorAnswer(error: unknown): ErrorAnswer {
  if (!(error instanceof Error)) {
    const message = typeof error === "string" ? error : "Internal Server Error";
    return { statusCode: 500, name: "Error", message };
  }
  const { status, statusCode, details } = error as {
    status?: unknown;
    statusCode?: unknown;
    details?: unknown;
  };
  let given = typeof status === "number" ? status : statusCode;
  // Windows take 401 for the end of their own login: another service's refusal is none of that.
  if (given === 401 && !(error instanceof RestError)) given = 502;
  return {
    statusCode: typeof given === "number" && given >= 400 && given < 600 ? given : 500,
    name: error.name,
    message: error.message,
    ...(details === undefined ? {} : { details }),
  };
}
