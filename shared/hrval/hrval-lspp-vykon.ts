import { isFreeDay } from "../calendar-helper.ts";
import { timeInRange, toDate } from "../time-helper.ts";
import { codeOf, hasItem, sectionsOf } from "./sections.ts";
import type { Validator } from "./validator.ts";

/** The procedure that pays the emergency service for its night, or for its day on a weekend or holiday. */
function neededCode(time: Date): string | undefined {
  if (timeInRange(time, "19:00", "24:00") || timeInRange(time, "00:00", "7:00")) return "6";
  return isFreeDay(time) ? "5" : undefined;
}

export const validateLSPPVykon: Validator = async (_patient, hr, hrHelper) => {
  const needed = neededCode(toDate(hr.time));
  const reported = sectionsOf(hrHelper, "vv").filter(hasItem).map(codeOf);
  if (needed && !reported.includes(needed)) throw new Error(`LSPP: chýbajúci výkon, kód ${needed}`);
};
