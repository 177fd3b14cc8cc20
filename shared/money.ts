import { asNumber } from "./scalar.ts";

/**
 * Amounts that are added up. Binary fractions lose cents (1.005 is a little less than that), so amounts are counted
 * in whole parts of a cent. Amounts come as numbers from price rules and as texts ("12.50") from invoices; what is no
 * amount counts as 0.
 */

/** Price lists state the value of a point to four places, and quantities have two. */
const PLACES = 8;

const wholeParts = (amount: unknown): number => Math.round(asNumber(amount) * 10 ** PLACES);
const toAmount = (parts: number, places = PLACES): number => parts / 10 ** places;

export function sumAmounts(amounts: Iterable<unknown>): number {
  let parts = 0;
  for (const amount of amounts) parts += wholeParts(amount);
  return toAmount(parts);
}

/** Halves go up. */
export function roundAmount(amount: unknown, places = 2): number {
  return toAmount(Math.round(wholeParts(amount) / 10 ** (PLACES - places)), places);
}

/** "12.50", as invoices and claims write it. */
export const amountText = (amount: unknown, places = 2): string =>
  roundAmount(amount, places).toFixed(places);
