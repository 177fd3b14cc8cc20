import { type DateValue, toDate } from "./time-helper.ts";

const ZDROJ_ZAZNAMU = "02700";

/** Seconds between the identifiers of a record's referrals. */
const REFERRAL_STEP = 10_000_000;

/** The digits with their Luhn check digit (ISO/IEC 7812-1) behind them. */
export function addLuhn(originalStr: string): string {
  const sum = [...originalStr].reverse().reduce((total, digit, i) => {
    const value = Number(digit) * (i % 2 === 0 ? 2 : 1);
    return total + (value > 9 ? value - 9 : value);
  }, 0);
  return `${originalStr}${(10 - (sum % 10)) % 10}`;
}

/**
 * The identifier of a visit record, or of its referral at position `plus`, in
 * the national e-health system. It follows from its arguments alone, so that
 * every side computes the same one at any time.
 */
export function olvaToNcziId(installId: string, hrTime: DateValue, plus: number | string = 0): string {
  const time = toDate(hrTime);
  let year = time.getFullYear();
  // The count starts at midnight UTC: the first local hour of a year still counts on in the year before.
  if (time.getTime() < Date.UTC(year, 0, 1)) year -= 1;
  const seconds = Math.floor((time.getTime() - Date.UTC(year, 0, 1)) / 1000);
  const count = String(seconds + Number(plus) * REFERRAL_STEP)
    .slice(0, 8)
    .padStart(8, "0");
  return `${ZDROJ_ZAZNAMU}${installId}${addLuhn(`${String(year).slice(-2)}${count}`)}`;
}
