import { asText } from "./scalar.ts";
import type { DekurzJSON, FieldOf, RawProps, Scalar, SectionEntry, StoredField } from "./types/record.ts";

/** What the reader needs of a record; the value of an option form is read the same way. */
export interface RecordDocument {
  _id?: string;
  time?: string;
  /** Creation stamp that never changes; old records lack it. */
  ts?: string | number;
  data?: DekurzJSON | null;
  [key: string]: unknown;
}

export interface EzId {
  ezId: string | null | undefined;
  version: string | null;
}

/** The key under which the record editor stores an identifier or property: "prop" and "unit" give "propUnit". */
function storedKey(prefix: string, name: string): string {
  return prefix + name.charAt(0).toUpperCase() + name.slice(1);
}

function isSet(value: unknown): boolean {
  return value !== undefined && value !== null && value !== "";
}

/** Splits an e-health identifier "<id>@<version>"; the version may be missing. */
export function parseEzId<T extends string | null | undefined>(ezId: T, withVersion: false): string | T;
export function parseEzId(ezId: string | null | undefined, withVersion?: true): EzId;
export function parseEzId(
  ezId: string | null | undefined,
  withVersion?: boolean,
): EzId | string | null | undefined;
export function parseEzId(
  ezId: string | null | undefined,
  withVersion = true,
): EzId | string | null | undefined {
  if (!ezId) return withVersion ? { ezId, version: null } : ezId;
  const [id, version] = String(ezId).split("@");
  return withVersion ? { ezId: id, version: version || null } : id;
}

/** The machine value of a stored field when it has a non-empty one, else its display text. */
export function getFieldValue(field: StoredField | null | undefined): Scalar | undefined {
  return (field?.props?.propValue as Scalar) || field?.value;
}

export class FieldHelper {
  readonly data: StoredField;

  constructor(data: StoredField) {
    this.data = data;
  }

  getValue(): string {
    return this.data.value;
  }

  getId(name = "id"): string | number {
    const key = name === "id" ? name : storedKey("id", name);
    return (this.data.props?.[key] as string | number) || "";
  }

  getEzId(): EzId;
  getEzId(withVersion: false): string | null | undefined;
  getEzId(withVersion = true): EzId | string | null | undefined {
    return parseEzId(this.data.props?.idEzid as string | undefined, withVersion);
  }

  /** A stored empty value is an answer; the default stands only for a property that was never stored. */
  getProperty(name: string): Scalar | undefined;
  getProperty<T>(name: string, defaultValue: T): Scalar | T;
  getProperty(name: string, defaultValue?: unknown): unknown {
    const props = this.data.props ?? {};
    const key = storedKey("prop", name);
    return Object.hasOwn(props, key) ? props[key] : defaultValue;
  }

  getPropertyAsArray(name: string): Scalar[] {
    const prefix = `${storedKey("prop", name)}_`;
    return Object.entries(this.data.props ?? {})
      .filter(([key]) => key.startsWith(prefix))
      .map(([, value]) => value as Scalar);
  }
}

export type FieldValueMap<Code extends string> = { [Name in FieldOf<Code>]?: Scalar | undefined };

/** Reads a section, and takes only names of fields that it has. */
export class SectionHelper<Code extends string = string> {
  readonly sectionType: Code;
  readonly data: SectionEntry;

  constructor(sectionType: Code, data: SectionEntry) {
    this.sectionType = sectionType;
    this.data = data;
  }

  getSectionType(): Code {
    return this.sectionType;
  }

  get order(): number {
    return this.data.order;
  }

  getField(name: FieldOf<Code>): FieldHelper | false {
    const fields = this.data.value;
    const field = fields && Object.hasOwn(fields, name) ? fields[name] : undefined;
    return field ? new FieldHelper(field) : false;
  }

  buildFieldValueMap(compact = false, usePropValue = false): FieldValueMap<Code> {
    const map: { [fieldName: string]: Scalar | undefined } = {};
    for (const [name, field] of Object.entries(this.data.value ?? {})) {
      const propValue = field?.props?.propValue as Scalar | undefined;
      const value = usePropValue && propValue !== undefined && propValue !== null ? propValue : field?.value;
      if (!compact || value) map[name] = value;
    }
    return map as FieldValueMap<Code>;
  }

  getValueFromField(name: FieldOf<Code>): string | undefined {
    return this.#field(name)?.getValue();
  }

  getPropertyValueFromField(name: FieldOf<Code>): Scalar | undefined {
    return this.#field(name)?.getProperty("value");
  }

  getIdFromField(idName: string, name: FieldOf<Code>): string | number | undefined {
    return this.#field(name)?.getId(idName);
  }

  getPropertyFromField(property: string, name: FieldOf<Code>): Scalar | undefined {
    return this.#field(name)?.getProperty(property);
  }

  /** A check box keeps its state as the machine value of the field. */
  getBoolFromField(name: FieldOf<Code>): Scalar | undefined {
    return this.getPropertyValueFromField(name);
  }

  getProperty(key: string): unknown {
    return this.data.props?.[key];
  }

  /** Display text for a form: never "undefined", and a text also where another program has stored a number. */
  print(name: FieldOf<Code>): string {
    const value: unknown = this.getValueFromField(name);
    return value === false ? "" : asText(value);
  }

  #field(name: FieldOf<Code>): FieldHelper | undefined {
    return this.getField(name) || undefined;
  }
}

/** The reader of one record's content. It never changes the record. */
export class HrHelper {
  data: RecordDocument;
  /** Section id to its order. */
  byId: { [sectionId: string]: number } = {};
  /** All sections of all codes in record order. */
  byOrder: SectionHelper[] = [];
  /** Id of a group's head section to the sections that belong to it. */
  byGroup: { [sectionId: string]: SectionEntry[] } = {};

  constructor(record: RecordDocument = {}) {
    this.data = record;
  }

  /** Points the reader at another record. */
  useData(record: RecordDocument): this {
    this.data = record;
    this.#dropIndex();
    return this;
  }

  getId(): string | undefined {
    return this.data?._id;
  }

  getTime(): string | undefined {
    return this.data?.time;
  }

  getTs(): string | number | undefined {
    return this.data?.ts || this.data?.time;
  }

  /** False for a code that the record lacks, an empty list for a code without sections. */
  getSectionsByType<Code extends string>(code: Code, _unused?: unknown): SectionHelper<Code>[] | false {
    const sections = this.#sections(code);
    return sections ? sections.map((section) => new SectionHelper(code, section)) : false;
  }

  /** The nearest section of the code that stands before the given one in the record. */
  findBefore<Code extends string>(
    code: Code,
    section: SectionHelper | false | null | undefined,
  ): SectionHelper<Code> | false {
    if (!section) return false;
    this.buildIndex();
    // Orders have gaps where a reporting copy was laid over its record, so they are no list positions.
    const isBefore = (other: SectionHelper): other is SectionHelper<Code> =>
      other.order < section.order && other.sectionType === code;
    return this.byOrder.findLast(isBefore) ?? false;
  }

  getSectionsByOrder(): SectionHelper[] {
    this.buildIndex();
    return this.byOrder;
  }

  /** The key is taken literally: "id", "idPzs". */
  getParamIdFromSection(
    field: string,
    key: string,
    section: SectionEntry | false | null | undefined,
  ): Scalar | false {
    const props: RawProps | undefined = section ? section.value?.[field]?.props : undefined;
    return (props?.[key] as Scalar) || false;
  }

  getParamPropFromSection(
    field: string,
    name: string,
    section: SectionEntry | false | null | undefined,
  ): Scalar | false {
    return this.getParamIdFromSection(field, storedKey("prop", name), section);
  }

  /** Both ends belong to the range; without an end it reaches to the end of the record. */
  getSectionsBetweenOrder<Code extends string>(
    code: Code,
    from: number | null,
    to: number | null,
  ): SectionHelper<Code>[] {
    if (from === null && to !== null) return [];
    return (this.getSectionsByType(code) || []).filter(
      ({ order }) => order >= (from ?? 0) && (to === null || order <= to),
    );
  }

  getNth<T>(list: T[] | false | null | undefined, index: number): T | false {
    return Array.isArray(list) && index in list ? (list[index] as T) : false;
  }

  buildIndex(force = false): void {
    if (this.byOrder.length > 0 && !force) return;
    this.#dropIndex();
    for (const code of this.#codes()) {
      for (const section of this.#sections(code) || []) {
        this.byId[section.id] = section.order;
        this.byOrder.push(new SectionHelper(code, section));
        if (section.props?.group) this.byGroup[section.id] = [];
        // The header of laboratory results has the id 0.
        const parent = section.props?.parent;
        if (isSet(parent)) this.byGroup[parent as string]?.push(section);
      }
    }
    this.byOrder.sort((a, b) => a.order - b.order);
  }

  /** The order after which new sections are appended; -1 for a record without sections. */
  getMaxOrder(): number {
    this.buildIndex();
    const last = this.byOrder.at(-1);
    return last ? Math.max(Number(last.order) || 0, this.byOrder.length - 1) : -1;
  }

  toObject(): { [code: string]: { [fieldName: string]: Scalar | undefined }[] } {
    return Object.fromEntries(
      this.#codes().map((code) => [
        code,
        (this.getSectionsByType(code) || []).map((section) => section.buildFieldValueMap(false, true)),
      ]),
    );
  }

  #codes(): string[] {
    return Object.keys(this.data?.data ?? {}).filter((code) => code !== "_");
  }

  #sections(code: string): SectionEntry[] | undefined {
    const content = this.data?.data;
    return content && code !== "_" && Object.hasOwn(content, code) ? content[code] : undefined;
  }

  #dropIndex(): void {
    this.byId = {};
    this.byOrder = [];
    this.byGroup = {};
  }
}
