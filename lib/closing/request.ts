import { readDay, startOfDay } from "../../shared/date-math.ts";
import { dateToMonthId, makeHxError } from "../utils.ts";
import type { ClosingOptions } from "./types.ts";

/** What windows send, checked: a month becomes the name of a folder, and that folder may be deleted. */

const MONTH = /^\d{4}\/(0[1-9]|1[0-2])$/;
const DATE = /^(\d{4})-(\d\d)-(\d\d)(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/;

/** "2026/03" or an ISO date; a time means the month in which it lies by the local clock. */
export function readMonth(refDate: string): string {
  if (MONTH.test(refDate)) return refDate;
  const [, year, month, day, time] = DATE.exec(refDate) ?? [];
  const isDay = Boolean(day) && !Number.isNaN(readDay(`${day}.${month}.${year}`).getTime());
  if (isDay && !time) return `${year}/${month}`;
  const monthId = isDay && !Number.isNaN(Date.parse(refDate)) && dateToMonthId(refDate);
  if (!monthId) throw makeHxError(`neznáme obdobie "${refDate}"`);
  return monthId;
}

/** Options of the invoices as the user fills them in. */
export interface FaOpts {
  /** "DD.MM.YYYY" */
  datumOdoslania?: unknown;
  dniSplatnosti?: unknown;
  lekarId?: unknown;
  setSequence?: unknown;
}

const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== "";

export function readFaOpts({
  datumOdoslania,
  dniSplatnosti,
  lekarId,
  setSequence,
}: FaOpts = {}): Omit<ClosingOptions, "close" | "identity"> {
  const day = isGiven(datumOdoslania) ? readDay(String(datumOdoslania)) : startOfDay(new Date());
  if (Number.isNaN(day.getTime())) throw makeHxError(`neznámy dátum odoslania "${datumOdoslania}"`);
  const first = isGiven(setSequence) ? Number(setSequence) : undefined;
  if (first !== undefined && !(/^\d+$/.test(String(setSequence).trim()) && Number.isSafeInteger(first)))
    throw makeHxError(`"${setSequence}" nie je číslo, od ktorého sa dá číslovať`);
  return {
    datumOdoslania: day,
    ...(isGiven(dniSplatnosti) && { dniSplatnosti: dniSplatnosti as number | string }),
    ...(isGiven(lekarId) && { lekarId: String(lekarId) }),
    ...(first !== undefined && { setSequence: first }),
  };
}
