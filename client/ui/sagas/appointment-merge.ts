import { localIso, toDate } from "../../../shared/time-helper.ts";
import type { Appointment } from "../reducers/appointments.ts";

const lengthOf = ({ start, end }: Appointment): number =>
  toDate(end ?? start).getTime() - toDate(start).getTime();
const isSame = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

/**
 * The stored appointment with what was changed here: `before` is what the user saw, `now` what he made of it. Whatever
 * another window has written meanwhile stays, also a new length of one that is only moved here.
 */
export function mergeAppointment(stored: Appointment, before: Appointment, now: Appointment): Appointment {
  const names = new Set([...Object.keys(before), ...Object.keys(now)]);
  const changes = [...names].filter((name) => !isSame(before[name], now[name]));
  const merged = { ...stored, ...Object.fromEntries(changes.map((name) => [name, now[name]])) };
  const isOnlyMoved = changes.includes("start") && lengthOf(before) === lengthOf(now);
  const end = new Date(toDate(now.start).getTime() + lengthOf(stored));
  return isOnlyMoved ? { ...merged, end: localIso(end) } : merged;
}
