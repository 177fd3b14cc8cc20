/*
 * Checks that a repeated prescription gives its interval and a last dispensing day between an
 * earliest and a latest day. checkRepeated stops at the first fault of a prescription and takes
 * the upper bound from latestAllowed, so the validator reports at most one message for each.
 */
import { addDays } from "../calendar-helper.ts";
import { addMonths, startOfDay } from "../date-math.ts";
import type { SectionHelper } from "../hr-helper.ts";
import { htmlToText } from "../html-text.ts";
import { asNumber, asText } from "../scalar.ts";
import { dateJustTwoDigits } from "../time-helper.ts";
import type { Hr } from "../types/record.ts";
import { sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

const numberIn = (section: SectionHelper, name: string) => asNumber(htmlToText(section.print(name)));
const dateIn = (section: SectionHelper, name: string) => asText(section.getPropertyValueFromField(name));

/** The last day on which the prescription may still be dispensed. */
function latestAllowed(recept: SectionHelper, hr: Hr): Date {
  const recommendedDate = dateIn(recept, "recommendedDate");
  const recommendedUntil = dateIn(recept, "recommendedUntil");
  const limits: Date[] = [];
  if (recommendedDate) limits.push(addMonths(recommendedDate, 6));
  if (recommendedUntil) limits.push(startOfDay(recommendedUntil));
  // Applies only without both recommendation dates: a record of 12 June 2024 gives 12 June 2025.
  if (limits.length === 0) limits.push(addMonths(hr.time ?? new Date(), 12));
  // The earliest limit wins. Recommended on 1 June 2024 until 15 November, the limits are 1
  // December and 15 November, so 15 November holds.
  return startOfDay(new Date(Math.min(...limits.map(Number))));
}

function checkRepeated(recept: SectionHelper, hr: Hr): string | undefined {
  const count = numberIn(recept, "repeatCount");
  if (count <= 1) return undefined;
  if (!recept.print("repeatAfter")) return "Musíte vyplniť počet opakovaní receptu.";
  const repeatLast = dateIn(recept, "repeatLast");
  if (!repeatLast) return "Musíte vyplniť dátum posledného možného výberu receptu.";

  // Whole days: the date that a message names must pass when the doctor enters it.
  const last = startOfDay(repeatLast);
  const max = latestAllowed(recept, hr);
  if (last > max) {
    return `Dátum posledného možného výberu nemôže byť tak neskoro (max. ${dateJustTwoDigits(max, ".")}).`;
  }
  // Counted from today, with 7 days and one more for each repeat past the first. Three repeats of
  // 30 days give 30 * 3 + 7 + 3 - 1 = 99 days, from 12 June to 19 September 2024.
  const min = startOfDay(addDays(new Date(), numberIn(recept, "repeatAfter") * count + 7 + count - 1));
  if (last < min) {
    return `Dátum posledného možného výberu je príliš skoro (min. ${dateJustTwoDigits(min, ".")}).`;
  }
  return undefined;
}

export const validateOpakovanyRecept: Validator = async (_patient, hr, hrHelper) => {
  const errors = sectionsOf(hrHelper, "r", "r-p").map((recept) => checkRepeated(recept, hr));
  failWithAll(errors.filter((error) => error !== undefined));
};
