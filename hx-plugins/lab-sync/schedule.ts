import type { Logger } from "../../lib/logger.ts";

export interface ScheduleSettings {
  /** Minutes between two runs. */
  delayMin?: number;
  /** The times of day, "HH:mm", at which runs start instead. */
  allowedAt?: unknown;
}

const SHORTEST = 10_000;

/** Milliseconds until the next run: `otherwise` when no times of day are set. */
export function getNextRunTimeout(
  { allowedAt, delayMin }: ScheduleSettings,
  otherwise: number,
  log: Logger,
  now = new Date(),
): number {
  if (!Array.isArray(allowedAt) || allowedAt.length === 0) return otherwise;
  const wrong = allowedAt.find((time) => !/^([01]\d|2[0-3]):[0-5]\d$/.test(String(time)));
  if (wrong !== undefined) {
    log.warn(`Incorrect value for allowedAt: ${wrong}. Falling back to delayed execution at ${delayMin}min`);
    return otherwise;
  }
  const times = [0, 1].flatMap((daysAhead) =>
    allowedAt.map((time: string) => {
      const [hours = 0, minutes = 0] = time.split(":").map(Number);
      const day = now.getDate() + daysAhead;
      return new Date(now.getFullYear(), now.getMonth(), day, hours, minutes).getTime();
    }),
  );
  const next = Math.min(...times.filter((time) => time > now.getTime()));
  return Math.max(SHORTEST, next - now.getTime());
}
