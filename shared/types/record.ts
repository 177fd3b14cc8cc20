/** The stored form of a visit record and of what belongs to it, as all sides read it. */
import type { SectionFields } from "./section-fields.ts";

/** A scalar as a page stored it (typed) or as the server and laboratories did (text). Compare ids and codes as text. */
export type Scalar = string | number | boolean | null;

/** The raw property map of a field: `id`, `idEzid`, `propLabTestId`, `propParts_morning`, `error`, `expr`, ... */
export type RawProps = { [key: string]: unknown };

export interface StoredField {
  /** Display HTML: references for & < >, `&nbsp;`, `<br>`. */
  value: string;
  props?: RawProps;
}

export interface SectionProps {
  type: string;
  group?: boolean;
  parent?: number | string;
  priority?: number;
  comment?: string;
  objId?: string;
  sys?: boolean;
  data?: unknown;
  [key: string]: unknown;
}

export interface SectionEntry {
  id: number | string;
  order: number;
  props: SectionProps;
  value: { [fieldName: string]: StoredField };
}

/** A section's field names. The sections of option forms stand in no catalogue: theirs may be any. */
export type FieldOf<Code extends string> = Code extends keyof SectionFields ? SectionFields[Code] : string;

export interface DekurzMeta {
  errors?: { [sectionId: string]: string[] };
  [key: string]: unknown;
}

/** Record content: section code to its sections; the key "_" holds metadata and is skipped by readers. */
export type DekurzJSON = { [code: string]: SectionEntry[] } & { _?: DekurzMeta };

/** Record HTML: one `section` element per section. */
export type DekurzHTML = string;

/** The form in which a field receives its content and in which editor and sections work with it. */
export interface FieldValue {
  value: string;
  ids?: { [key: string]: Scalar };
  props?: { [key: string]: unknown };
  error?: string | false;
  expr?: string;
  itemId?: string;
}

export interface Hr {
  id?: string;
  patientId?: string;
  /** Patient code. */
  code?: string;
  /** ISO 8601. */
  time?: string;
  /** When the record was first stored: its national numbers are made from it. Old records may lack it. */
  ts?: string;
  type?: string;
  state?: number;
  summary?: string;
  /** Insurer code. */
  billTo?: string | number;
  /** Somebody has chosen the code or the payer for this visit alone: it doesn't follow the patient's card. */
  hasOwnCode?: boolean;
  hasOwnPayer?: boolean;
  /** Name shown for the identity that owns the record. */
  owner?: string;
  /** Doctor identity "<doctor code>@<provider code>". */
  ownerId?: string;
  data?: DekurzJSON;
  [key: string]: unknown;
}

export interface HrReporting extends Hr {
  originHrId?: string;
  mode?: string;
}

export interface Patient {
  id?: string;
  code?: string;
  rc?: string;
  rcClean?: string;
  firstName?: string;
  lastName?: string;
  title?: string;
  birthDate?: string;
  sex?: string | number;
  billTo?: string | number;
  [key: string]: unknown;
}
