import { htmlToText } from "../../../../shared/html-text.ts";
import type { DekurzJSON, Scalar, SectionEntry } from "../../../../shared/types/record.ts";

/** What a settings section holds. A field that was not sent is undefined: it stays as it is stored. */
export class SettingsSection {
  readonly code: string;
  readonly #entry: SectionEntry;

  constructor(code: string, entry: SectionEntry) {
    this.code = code;
    this.#entry = entry;
  }

  #field(name: string) {
    const fields = this.#entry.value ?? {};
    return Object.hasOwn(fields, name) ? fields[name] : undefined;
  }

  has(name: string): boolean {
    return this.#field(name) !== undefined;
  }

  text(name: string): string | undefined {
    const field = this.#field(name);
    return field && htmlToText(field.value).trim();
  }

  /** A typed password, sign by sign. An empty field keeps the old one. */
  secret(name: string): string | undefined {
    const field = this.#field(name);
    const typed = field ? htmlToText(field.value) : "";
    return typed.trim() ? typed : undefined;
  }

  /** The id chosen in a list or by a switch; empty when none is. */
  chosen(name: string): Scalar | undefined {
    const field = this.#field(name);
    if (!field) return undefined;
    const id = (field.props?.["propValue"] ?? "") as Scalar;
    return typeof id === "string" && String(Number(id)) === id ? Number(id) : id;
  }

  isOn(name: string): boolean | undefined {
    return this.has(name) ? Boolean(this.chosen(name)) : undefined;
  }

  /** Null for an empty field, and for what is no number. */
  number(name: string): number | null | undefined {
    const text = this.text(name);
    if (text === undefined) return undefined;
    const value = text ? Number(text.replace(",", ".")) : Number.NaN;
    return Number.isNaN(value) ? null : value;
  }

  property(name: string, property: string): unknown {
    return this.#field(name)?.props?.[property];
  }
}

/** Without the members that are undefined. */
export const given = <T extends object>(values: T): { [K in keyof T]?: Exclude<T[K], undefined> } =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as {
    [K in keyof T]?: Exclude<T[K], undefined>;
  };

export interface SettingsContent {
  /** Those of the account itself. */
  own: SettingsSection[];
  /** By provider or identity code. */
  groups: Map<string, SettingsSection[]>;
}

const entriesOf = (content: DekurzJSON): { code: string; entry: SectionEntry }[] =>
  Object.entries(content)
    .filter(([code, list]) => code !== "_" && Array.isArray(list))
    .flatMap(([code, list]) => (list as SectionEntry[]).map((entry) => ({ code, entry })))
    .sort((a, b) => (a.entry.order ?? 0) - (b.entry.order ?? 0));

/** All sections of a form that is about one practice or identity. */
export const settingsOf = (content: DekurzJSON): SettingsSection[] =>
  entriesOf(content).map(({ code, entry }) => new SettingsSection(code, entry));

/** Sorts the sections of a settings form: each group begins with a heading "g-" and the code that it is about. */
export function readSettings(content: DekurzJSON): SettingsContent {
  const entries = entriesOf(content);
  const isHeading = (code: string) => code.startsWith("g-");
  const headings = new Map(
    entries.filter(({ code }) => isHeading(code)).map(({ code, entry }) => [String(entry.id), code.slice(2)]),
  );

  const own: SettingsSection[] = [];
  const groups = new Map<string, SettingsSection[]>();
  let last: string | undefined;
  for (const { code, entry } of entries) {
    if (isHeading(code)) {
      last = code.slice(2);
      continue;
    }
    const section = new SettingsSection(code, entry);
    if (code.startsWith("a_")) {
      own.push(section);
      continue;
    }
    const group = headings.get(String(entry.props?.parent)) ?? last;
    if (group) groups.set(group, [...(groups.get(group) ?? []), section]);
  }
  return { own, groups };
}
