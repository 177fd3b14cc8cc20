import { readFileSync } from "node:fs";
import { join } from "node:path";
import { parse } from "yaml";
import { toStored } from "./flatten.ts";

interface FieldDefinition {
  /** How the value is called in the flattened section. */
  name: string;
  /** How it is called in the table. */
  rename?: string;
  type?: "int" | "datetime" | "date";
  default?: unknown;
}

interface TableDefinition {
  fields?: (string | FieldDefinition)[];
  fk?: string | null;
  fulltext?: string[];
}

export interface Column {
  source: string;
  name: string;
  default: string | number | bigint | null;
}

export interface Table {
  name: string;
  columns: Column[];
  foreignKey: string | undefined;
  /** Its columns serve only the full-text index. */
  isText: boolean;
}

/** Takes what no other column of its table takes. */
export const REST = "json_";

const sectionKey = "FOREIGN KEY (r_) REFERENCES _r (id_)";
const plainColumn = (name: string): Column => ({ source: name, name, default: null });

function tableOf(name: string, { fields, fk, fulltext = [] }: TableDefinition): Table {
  if (!fields?.length) throw new Error(`wrong table definition: ${name}`);
  const columns = fields.map((field) => {
    if (typeof field === "string") return plainColumn(field);
    return { source: field.name, name: field.rename ?? field.name, default: toStored(field.default) };
  });
  const isText = columns.every((column) => fulltext.includes(column.name));
  if (!columns.some((column) => column.name === "id_"))
    columns.unshift(plainColumn("id_"), plainColumn("r_"));
  return { name, columns, foreignKey: (fk === undefined ? sectionKey : fk) || undefined, isText };
}

/** The tables of `db-sqlite.yml` in their order. */
export function readTableMap(path = join(import.meta.dirname, "db-sqlite.yml")): Table[] {
  const { tables } = parse(readFileSync(path, "utf8")) as {
    tables: { [name: string]: TableDefinition | null };
  };
  return Object.entries(tables).map(([name, definition]) => tableOf(name, definition ?? {}));
}
