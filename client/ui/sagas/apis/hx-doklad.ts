/*
 * Reads and deletes accounting documents on the data server and asks it for sequence numbers.
 * Failures are thrown, and fetchDoklady and destroyDoklady add errors of their own with a message
 * for the user.
 */
import { UiError } from "../../features/errors.ts";
import { apiS, type Query } from "./endpoint.ts";

interface Doklad {
  ref?: { month?: string; zp?: string | number; charakterDavky?: string | number };
  [key: string]: unknown;
}

export const fetchDoklad = (query: Query): Promise<unknown> => apiS.get("doklads", query);

/**
 * A `zp` of 25 and a `charakterDavky` of 1 give "25/1"; missing parts are left out. Keys are
 * compared as text, so "25/10" comes before "25/2".
 */
const sortKey = ({ ref }: Doklad): string =>
  [ref?.zp, ref?.charakterDavky].filter((part) => part !== undefined && part !== null).join("/");

/** Accounting documents of a month, and of one insurer when `ref` names it. */
export async function fetchDoklady(ref: NonNullable<Doklad["ref"]>): Promise<Doklad[]> {
  const all = await apiS.get<Doklad[]>("doklads", { filter: { where: { ref } } });
  // Compared as text, because `zp` may be a number on one side and a string on the other.
  const found = ref.zp ? all.filter((doklad) => String(doklad.ref?.zp) === String(ref.zp)) : all;
  // No match is an error, so callers do not get an empty list.
  if (found.length === 0) {
    throw new UiError("Žiadne doklady nespĺňajú vami zadané požiadavky. Uzavreli ste mesiac?");
  }
  const byText = (a: string, b: string): number => (a < b ? -1 : Number(a > b));
  return [...found].sort((a, b) => byText(sortKey(a), sortKey(b)));
}

export const destroyDoklady = async (month: string): Promise<unknown> => {
  // Refused before the request, as the month is the only condition of the deletion.
  if (!month) throw new UiError("Chýba mesiac, ktorého doklady sa majú zmazať.");
  return apiS.delete("doklads", { where: { ref: { month } } });
};

export const fetchSequencesListForPzs = (pzsId: string): Promise<unknown[]> =>
  apiS.get("sequences", { pzsId });

export const fetchSequence = (
  sequenceName: string,
  sequencePattern: string,
  date?: string | null,
  start?: number,
  perIco: string | boolean = false,
): Promise<string> =>
  apiS.get(["sequences", "sequence"], { sequenceName, sequencePattern, date, start, perIco });

/**
 * Returns a list even for the default count of one, unlike fetchSequence with its single text.
 */
export const postSequence = (
  sequencePattern: string,
  date?: string | null,
  start = 0,
  count = 1,
  perIco?: string | boolean,
): Promise<string[]> => apiS.post(["sequences", "sequence"], { sequencePattern, date, start, count, perIco });

export const setN = (
  pzsId: string | null,
  sequenceName: string,
  sequencePattern: string,
  start: number,
): Promise<unknown> =>
  apiS.patch(["sequences", "setN"], { query: { pzsId, sequenceName, sequencePattern, start } });

/** Numbers are issued by pattern; the name alone is not enough yet. */
export const postSequenceByName = (..._args: unknown[]): void => {};
