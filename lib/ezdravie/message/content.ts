import type { HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { olvaToNcziId } from "../../../shared/luhn-calc.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { FieldOf } from "../../../shared/types/record.ts";
import { oids, placeholders } from "../identifiers.ts";
import type { CodedValue, Item } from "./items.ts";

/** What a message needs beside the record. The view of the client that speaks for the doctor has it. */
export interface MessageContext {
  ispzsInstallId: string;
  /** Under which identifier the national system knows this software. */
  ehrSystem: string;
  /** How sensitive the doctor's records are. */
  citlivostVysetrenia: number;
}

/** Carries a part of the record into the message's entry. */
export type Mapper = (record: HrHelper, context: MessageContext) => Item[];

/**
 * As they are stored: an exchange ticket is numbered by its place in this list, and its printout counts the same way.
 */
export const sectionsOf = <Code extends string>(record: HrHelper, code: Code): SectionHelper<Code>[] =>
  record.getSectionsByType(code) || [];

export const firstOf = <Code extends string>(record: HrHelper, code: Code): SectionHelper<Code> | undefined =>
  sectionsOf(record, code)[0];

/** The national system takes no longer texts. */
const MAX_STRLEN = 85000;

/** Display HTML of one or more fields as the plain text of one item. */
export function plainText(...values: (string | undefined)[]): string {
  const text = values.map((html) => htmlToText(html).trim()).join(",");
  return text.length > MAX_STRLEN ? `${text.slice(0, MAX_STRLEN - 3)}...` : text;
}

/** The item chosen in a field, by its national code and without the code that stands before its name. */
export function chosenCode<Code extends string>(
  section: SectionHelper<Code>,
  field: FieldOf<Code>,
  list: string,
  usualVersion?: number,
): CodedValue {
  const { ezId, version } = (section.getField(field) || undefined)?.getEzId() ?? {};
  const name = htmlToText(section.getValueFromField(field))
    .replace(/^\s*\[[^\]]*\]/, "")
    .trim();
  return { list, version: version ?? usualVersion, code: ezId ?? "", name };
}

export const diagnosis = (vd: SectionHelper<"vd">): CodedValue => chosenCode(vd, "id", oids.diagnoses, 9);

const urgencies = {
  bezne: { code: "00000116814", name: "Bežné" },
  neodkladne: { code: "00000116822", name: "Neodkladné" },
};
export const urgency = (key: keyof typeof urgencies): CodedValue => ({
  list: oids.urgency,
  version: 2,
  ...urgencies[key],
});

/** Of the doctor for whom the record is written; the gateway knows it. */
export const ownSpecialisation: CodedValue = {
  list: oids.specialisations,
  version: 6,
  code: placeholders.specialisation,
  name: placeholders.specialisationText,
};

/** The number of the record, or of its exchange ticket at this place. */
export function nationalId(record: HrHelper, { ispzsInstallId }: MessageContext, place?: number): string {
  const ts = record.getTs();
  // Under the number of another moment the record would take the place of a stranger's.
  if (Number.isNaN(toDate(ts).getTime()))
    throw new Error(`Dekurz nemá čas vzniku (${ts}), inštalácia ${ispzsInstallId} mu nevie dať číslo`);
  return olvaToNcziId(ispzsInstallId, ts!, place);
}
