/** Records as a test says them: `hr(r("Paralen", "1-0-1"), vd("I10"))`. */
import type { DekurzJSON, Hr, Patient, RawProps, SectionEntry, StoredField } from "../shared/types/record.ts";

export interface SectionDraft {
  code: string;
  fields: { [name: string]: StoredField };
  props: { [key: string]: unknown };
}

/** A field as the record editor stores it: display text, and identifiers and properties beside it. */
export const field = (value: string, props: RawProps = {}): StoredField => ({ value, props });

/** A text stands for a field that shows it, a list for [text, props]. */
export type FieldDraft = string | [value: string, props: RawProps];

export function section(
  code: string,
  fields: { [name: string]: FieldDraft } = {},
  props: { [key: string]: unknown } = {},
): SectionDraft {
  const stored = Object.entries(fields).map(([name, draft]) => [
    name,
    typeof draft === "string" ? field(draft) : field(...draft),
  ]);
  return { code, fields: Object.fromEntries(stored), props };
}

/** An item of a code list: shown as "[I10] name", identified by its code. */
const item = (code: string, name = ""): [string, RawProps] => [`[${code}] ${name}`.trim(), { id: code }];

/** Reported diagnosis. */
export const vd = (code: string, name?: string): SectionDraft => section("vd", { id: item(code, name) });

/** Reported procedure; `props` are properties of its code, such as `propType`. */
export function vv(code: string, props: RawProps = {}, count?: number): SectionDraft {
  const [value, ids] = item(code);
  const fields: { [name: string]: FieldDraft } = { id: [value, { ...ids, ...props }] };
  if (count !== undefined) fields.count = [String(count), { propValue: count }];
  return section("vv", fields);
}

/** Drug prescription. */
export const r = (drug: string, schedule = "", fields: { [name: string]: FieldDraft } = {}): SectionDraft =>
  section("r", { id: [`[12345] ${drug}`, { id: "12345" }], schedule, ...fields });

/** Administered drug; "A" is paid in full by the insurer. */
export const pl = (code: string, spUhr = "A"): SectionDraft => {
  const [value, ids] = item(code);
  return section("pl", { id: [value, { ...ids, propSpUhr: spUhr }] });
};

/** Permanent diagnosis. */
export const td = (code: string, fields: { [name: string]: FieldDraft } = {}): SectionDraft =>
  section("td", { id: item(code), ...fields });

/** Record content, its sections numbered as the record editor does. */
export function content(...sections: SectionDraft[]): DekurzJSON {
  const data: { [code: string]: SectionEntry[] } = {};
  for (const [order, { code, fields, props }] of sections.entries()) {
    data[code] ??= [];
    data[code].push({ id: `s${order}`, order, props: { type: code, ...props }, value: fields });
  }
  return data as DekurzJSON;
}

/** An open record of a general practitioner, made now. */
export const hr = (...sections: SectionDraft[]): Hr => ({
  id: "hr1",
  patientId: "p1",
  code: "7602161237",
  time: new Date().toISOString(),
  type: "examination",
  state: 0,
  billTo: "25",
  ownerId: "P12345020@P98765",
  data: content(...sections),
});

export const patient = (fields: Partial<Patient> = {}): Patient => ({
  id: "p1",
  code: "7602161237",
  rc: "760216/1237",
  firstName: "Ján",
  lastName: "Novák",
  gender: "male",
  birthDate: "1976-02-16",
  billTo: "25",
  ...fields,
});
