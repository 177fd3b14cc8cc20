/** An expected refusal of the store; the status is that of the REST answer. */
export class StoreError extends Error {
  readonly status: number;
  readonly statusCode: number;
  constructor(
    status: 400 | 404 | 409 | 507,
    name: "BadWhere" | "NotFound" | "Conflict" | "BadDocument" | "DiskFull" | "DiskFailure",
    message: string,
  ) {
    super(message);
    this.name = name;
    this.status = status;
    this.statusCode = status;
  }
}

export function statusOf(error: unknown): number | undefined {
  return (error as { status?: number } | undefined)?.status;
}
