/*
 * Picks values from a patient's stored info as they stand at a given moment: keys with a function
 * in `computed` are worked out, the others copied. `actualize` does so for each patient and
 * identity with one shared `now`.
 */
import { dateToMonthId } from "../utils.ts";
import type { InfosByCode, PatientInfo } from "./types.ts";

/** What depends on the present moment is computed when it is read. */
const computed: { [key: string]: (info: PatientInfo, now: Date) => unknown } = {
  // ISO texts in UTC sort like the times they name. `find` takes the first later one, which is the
  // nearest only if `appos` is in ascending order.
  nextAppo: ({ appos }, now) => appos?.find(({ d }) => d > now.toISOString())?.d ?? null,
  // Counts from a month before that of `now` give 0; otherwise { a: 2, b: 3 } gives 5.
  lmVisits: ({ lastHr, lmVisits }, now) => {
    if (!lastHr || (dateToMonthId(lastHr) ?? "") < (dateToMonthId(now) ?? "")) return 0;
    return Object.values(lmVisits ?? {}).reduce((sum, count) => sum + count, 0);
  },
};

export const actualKeys = ["kapitovany", "nextAppo", "lastHr", "lastLab", "lmVisits"];

export type ActualInfo = { [key: string]: unknown };

export function actualizeInfo(info: PatientInfo, keys = actualKeys, now = new Date()): ActualInfo {
  // `hasOwn` keeps a key such as "toString" from finding an inherited function.
  return Object.fromEntries(
    keys.map((key) => [key, Object.hasOwn(computed, key) ? computed[key]!(info, now) : info[key]]),
  );
}

/** By patient code and identity. */
export function actualize(
  infos: InfosByCode,
  keys?: string[],
  now = new Date(),
): { [patientCode: string]: { [identity: string]: ActualInfo } } {
  return Object.fromEntries(
    [...infos].map(([code, byIdentity]) => [
      code,
      Object.fromEntries(
        Object.entries(byIdentity).map(([identity, info]) => [identity, actualizeInfo(info, keys, now)]),
      ),
    ]),
  );
}
