import { adjustProps, type SectionData } from "../../../../lib/qzeditors/data/index.ts";
import { uniqueId } from "../../../../lib/qzeditors/unique-id.ts";
import { isTempPatientId } from "../../../../shared/clever-data.ts";
import { htmlToText, textToValue } from "../../../../shared/html-text.ts";
import { localIso, toDate } from "../../../../shared/time-helper.ts";
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import type { Appointment } from "../../reducers/appointments.ts";

/** What the form of an appointment holds. */
export interface FormValues {
  /** By it, the appointment belongs to a section of a record. */
  objId: string | undefined;
  time: Date;
  minutes: number;
  type: string;
  patientId: string | null;
  fields: SectionData;
}

const htmlOf = (fields: SectionData, name: string): string => fields[name]?.value ?? "";
const textOf = (fields: SectionData, name: string): string => htmlToText(htmlOf(fields, name)).trim();
const idOf = (fields: SectionData, name: string): string => String(fields[name]?.props?.["value"] ?? "");

export const typeIn = (fields: SectionData): string => idOf(fields, "type") || textOf(fields, "type");

/** Patients who are not saved yet have no id that another window would know. */
export function patientIdIn(fields: SectionData): string | null {
  const id = String(fields["contact"]?.ids?.["id"] ?? "");
  return id && !isTempPatientId(id) ? id : null;
}

export function readForm(output: DekurzJSON): FormValues {
  const [section] = output["obj"] ?? [];
  const stored = Object.entries(section?.value ?? {});
  const fields = Object.fromEntries(stored.map(([name, value]) => [name, adjustProps(value)]));
  return {
    objId: section?.props.objId as string | undefined,
    time: toDate(idOf(fields, "time")),
    minutes: Number.parseInt(textOf(fields, "duration"), 10),
    type: typeIn(fields),
    patientId: patientIdIn(fields),
    fields,
  };
}

/** Whether they show the same to whoever reads the form. */
export const sameEntries = (
  one: FormValues,
  other: FormValues,
  names = Object.keys({ ...one.fields, ...other.fields }),
): boolean => names.every((name) => textOf(one.fields, name) === textOf(other.fields, name));

/** The names of fields without which nobody can be booked. */
export const missingIn = ({ type, time, minutes }: FormValues): string[] => [
  ...(type ? [] : ["druh objednania"]),
  ...(Number.isNaN(time.getTime()) ? ["termín"] : []),
  ...(minutes > 0 ? [] : ["trvanie"]),
];

/**
 * Where the appointment comes from. One that a record has made and that is passed on to another patient is the
 * record's no longer: its next change there would take the appointment back.
 */
function refOf(former: Appointment["ref"], { objId, patientId }: FormValues): Appointment["ref"] {
  if (!former) return { source: "calendar", ...(objId && { objId }), patientId };
  if (former.hrId === undefined || former.patientId === patientId) return { ...former, patientId };
  return { source: "calendar", objId: uniqueId(), patientId };
}

/** The appointment that the form describes; a stored one keeps what the form doesn't show. */
export function toAppointment(values: FormValues, stored?: Appointment): Appointment {
  const { time, minutes, type, fields } = values;
  const patient = textOf(fields, "contact");
  const typeText = htmlOf(fields, "type");
  return {
    ...stored,
    title: [textToValue(patient), typeText].filter(Boolean).join(" - "),
    start: localIso(time),
    end: localIso(new Date(time.getTime() + minutes * 60_000)),
    patient,
    ref: refOf(stored?.ref, values),
    type,
    cal: idOf(fields, "cal"),
    typeText,
    description: htmlOf(fields, "text"),
    display: Number(textOf(fields, "display") || 1),
    style: Number(textOf(fields, "style") || 0),
  };
}
