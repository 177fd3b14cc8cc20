/** Writes stored dosage data in the dosage language, so that the text gives the same data when it is edited. */
import { SCHEDULE_PERIODS, SCHEDULE_TYPES } from "./schedule-vocabulary.ts";

export interface ScheduleCode {
  id?: unknown;
  t?: unknown;
}

/** Amounts and days are numbers from the parser, texts from the wizard and from records read without a page. */
export interface MedicationScheduleData {
  type?: unknown;
  parts?: { morning?: unknown; noon?: unknown; evening?: unknown; sleepTime?: unknown } | null;
  hours?: unknown;
  unitsperhour?: unknown;
  unit?: ScheduleCode | null;
  period?: ScheduleCode | null;
  way?: ScheduleCode | null;
  form?: ScheduleCode | null;
  forDays?: unknown;
  text?: unknown;
  /** Number of packs, which the wizard hands over to the prescription's quantity. */
  pocetBaleni?: unknown;
  intervaldavkovania?: unknown;
}

function textOf(value: unknown): string {
  return value === null || value === undefined ? "" : String(value);
}

function joinFilled(values: unknown[], separator: string): string {
  return values
    .map(textOf)
    .filter((text) => text !== "")
    .join(separator);
}

/** The wizard stores periods with labels that the dosage language does not know: the code decides. */
function periodToString(period: ScheduleCode | null | undefined): unknown {
  return SCHEDULE_PERIODS.find((row) => row.id === period?.id)?.t ?? period?.t;
}

/** Told in words alone, which the dosage language does not read. */
const VARIABLE = "variabilné dávkovanie";

export function typeToString(type: unknown): string | undefined {
  return SCHEDULE_TYPES.find((row) => row.id === type)?.t;
}

export function forDaysToString(days: unknown): string | undefined {
  return textOf(days) === "" ? undefined : `po dobu ${days} dní`;
}

function dayPartsToString({ parts, unit, period, way, text, forDays }: MedicationScheduleData): string {
  const amounts = [parts?.morning, parts?.noon, parts?.evening, parts?.sleepTime].map(
    (amount) => textOf(amount).trim() || "0",
  );
  if (amounts[3] === "0") amounts.pop();
  const words = joinFilled([unit?.t, periodToString(period), way?.t, text], " ").trimEnd();
  return joinFilled([amounts.join("-"), words, forDaysToString(forDays)], ", ");
}

function repeatingToString(data: MedicationScheduleData): string {
  const { hours, unitsperhour, unit, way, text, forDays } = data;
  const amounts = `á ${textOf(hours)} hod. ${[unitsperhour, unit?.t, way?.t].map(textOf).join(" ")}`;
  const rest = joinFilled([textOf(text).trim(), forDaysToString(forDays)], ", ");
  return rest === "" ? amounts : `${amounts.trim()}, ${rest}`;
}

export function scheduleToText(data: MedicationScheduleData): string {
  const { type } = data;
  if (!type) return "";
  if (type === "PEV1") return dayPartsToString(data);
  if (type === "PEV2") return repeatingToString(data);
  if (type === "VAR") return joinFilled([VARIABLE, data.text], ", ");
  const typeLabel = typeToString(type);
  if (typeLabel === undefined) {
    console.log("parser returned wrong type");
    return "";
  }
  return joinFilled([typeLabel, data.form?.id, forDaysToString(data.forDays), data.text], ", ");
}

/** What `scheduleToText` wrote of a variable dosage, corrected by hand. */
export function readVariableDosage(text: string): MedicationScheduleData | undefined {
  const words = text.startsWith(VARIABLE) && text.slice(VARIABLE.length).replace(/^[\s,]+/, "");
  return words ? { type: "VAR", text: words } : undefined;
}
