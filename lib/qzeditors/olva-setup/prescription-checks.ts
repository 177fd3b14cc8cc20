/** Checks of prescriptions that run while the doctor writes; they report by errors of fields and messages. */
import { billto2ZP } from "../../../shared/clever-utils.ts";
import { addMonths, startOfDay } from "../../../shared/date-math.ts";
import { mayPrescribe } from "../../../shared/odbornost.ts";
import { asText } from "../../../shared/scalar.ts";
import { dateJustTwoDigits, toDate } from "../../../shared/time-helper.ts";
import type { SectionData } from "../data/index.ts";
import { addDuration, isValidDate } from "../date-time.ts";
import type { Section } from "../sections/index.ts";
import { type AppDataSource, identityInfo, sessionModel } from "./app-data.ts";
import { hasText, isChosen, plainText, propValue, shownNumber } from "./rules.ts";

/** Allows prescriptions 364 days, the other insurers a calendar year. */
const UNION = "27";
const MONTHS_OF_RECOMMENDED = 6;
const MONTHS_OF_RECOMMENDATION = 12;

/**
 * Undefined stands for an empty date and for an unreadable one alike, so callers need a single
 * test.
 */
function dateIn(data: SectionData, fieldName: string): Date | undefined {
  const date = toDate(asText(propValue(data, fieldName)));
  return isValidDate(date) ? date : undefined;
}

/**
 * An empty count reads as 1, which findRepeatError takes for a prescription that is not repeated.
 */
export function repeatCountIn(data: SectionData): number {
  return plainText(data, "repeatCount") === "" ? 1 : shownNumber(data, "repeatCount");
}

/** Codes as a list, or as one text of the older code lists. */
function restrictionsIn(data: SectionData): string[] {
  // The codes come with the chosen drug or aid. "KAR, DIA" gives KAR and DIA; a missing or empty
  // value gives an empty list, because blank codes are filtered out.
  const restrictions = data["id"]?.props?.["po"] ?? [];
  const codes = Array.isArray(restrictions) ? restrictions : asText(restrictions).split(",");
  return codes.map((code) => asText(code).trim()).filter(Boolean);
}

/**
 * Both messages carry the same id, built from the node's data-x-id, so the one for "not near"
 * refers to the warning of this very section.
 */
function warnOfExpiry(section: Section, isNear: boolean): void {
  const { editor, node } = section;
  if (!editor || !node) return;
  const processId = `session_editor_${node.getAttribute("data-x-id")}`;
  const id = `${processId}_validityExpiring`;
  if (!isNear) {
    editor.uiMessage({ id, text: true });
    return;
  }
  editor.uiMessage({
    id,
    processId,
    text: "Blíži sa vypršanie platnosti odporúčania",
    severity: 5,
    dropdown: [{ label: "Ukázať sekciu", callback: () => editor.focusSection(node) }],
  });
}

/** Some drugs and aids may be prescribed only by certain specialists or on their recommendation. */
export function _validateRecommendation(data: SectionData, section: Section): void {
  // Errors of the previous run go first: the return below would otherwise leave them standing once
  // an unrestricted drug is chosen.
  const recommendedBy = section.byName("recommendedBy");
  const recommendedDate = section.byName("recommendedDate");
  const untilDate = section.byName("untilDate");
  for (const field of [recommendedBy, recommendedDate, untilDate]) field.setError(false);

  if (mayPrescribe(identityInfo(section), restrictionsIn(data))) return;

  const since = dateIn(data, "recommendedDate");
  const until = dateIn(data, "untilDate");
  const now = new Date();
  // Forcing waives the missing doctor and the missing date, but not an expired end date, which is
  // tested outside this block.
  if (!isChosen(data, "force", 1)) {
    if (!hasText("recommendedBy")(data)) {
      recommendedBy.setError("Predpis má preskripčné obmedzenia, nezadali ste odporúčajúcého lekára");
    }
    if (!since) {
      recommendedDate.setError("Predpis má preskripčné obmedzenia, nezadali ste dátum odporúčania");
    }
  }
  // Compared by whole days, so a recommendation that ends today still holds.
  if (until && startOfDay(until) < startOfDay(now)) untilDate.setError("Platnosť odporúčania vypršala");
  // Near means the twelfth month: a recommendation of 15 April 2023 warns from 15 March 2024 until
  // just before 15 April 2024. After that the warning is not given.
  warnOfExpiry(
    section,
    since !== undefined &&
      addMonths(since, MONTHS_OF_RECOMMENDATION - 1) <= now &&
      now < addMonths(since, MONTHS_OF_RECOMMENDATION),
  );
}

/** The latest day on which a repeated prescription may be dispensed for the last time. */
export function _getOpakovanyReceptDateLast(source: AppDataSource, data: SectionData): Date {
  // A recommendation date outranks the insurer's rule: 29 February 2024 gives 29 August 2024.
  const recommended = dateIn(data, "recommendedDate");
  if (recommended) return addMonths(recommended, MONTHS_OF_RECOMMENDED);
  const { time, billTo } = sessionModel(source);
  const written = time ? toDate(time) : new Date();
  // Written on 15 March 2024, it ends on 14 March 2025 by the 364 days and on 15 March 2025 by the
  // twelve months.
  return billto2ZP(billTo) === UNION ? addDuration(written, { days: 364 }) : addMonths(written, 12);
}

/**
 * Returns the first error only. The order matters, since the limits are worked out from values
 * that the earlier tests have found present.
 */
function findRepeatError(
  data: SectionData,
  section: Section,
): [fieldName: string, error: string] | undefined {
  const count = repeatCountIn(data);
  if (count <= 1) return undefined;
  if (!hasText("repeatAfter")(data)) return ["repeatAfter", "Musíte vyplniť počet opakovaní receptu."];
  const chosen = dateIn(data, "repeatLast");
  if (!chosen) return ["repeatLast", "Musíte vyplniť dátum posledného možného výberu receptu."];

  // Whole days: the date that a message names must pass when the doctor enters it.
  const last = startOfDay(chosen);
  const max = _getOpakovanyReceptDateLast(section, data);
  if (startOfDay(max) < last) {
    const day = dateJustTwoDigits(max, ".");
    return ["repeatLast", `Dátum posledného možného výberu nemôže byť tak neskoro (max. ${day}).`];
  }
  // An interval of 30 days with a count of 2 gives 60 + 7 + 1 = 68 days, so on 15 March 2024 the
  // earliest day is 22 May. This limit runs from today, the upper one from the time of the record
  // or the recommendation.
  const days = shownNumber(data, "repeatAfter") * count + 7 + count - 1;
  const min = startOfDay(addDuration(new Date(), { days }));
  if (last < min) {
    const day = dateJustTwoDigits(min, ".");
    return ["repeatLast", `Dátum posledného možného výberu je príliš skoro (min. ${day}).`];
  }
  return undefined;
}

/**
 * Clears both fields before it looks for an error, so at most one of the two is marked after a
 * run.
 */
export function _validateOpakovanyRecept(data: SectionData, section: Section): void {
  section.byName("repeatAfter").setError(false);
  section.byName("repeatLast").setError(false);
  const found = findRepeatError(data, section);
  if (found) section.byName(found[0]).setError(found[1]);
}
