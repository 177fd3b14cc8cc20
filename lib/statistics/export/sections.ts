import { hrStates } from "../../../shared/cs.ts";
import type { Exported } from "./types.ts";

type Item = { value?: { t?: { value?: unknown } } };

const contentOf = (record: Exported): { [type: string]: unknown } => Object(record["data"] ?? {});

const itemsOf = (items: unknown): object[] =>
  Array.isArray(items) ? items.filter((item) => item !== null && typeof item === "object") : [];

const hasText = (item: Item): boolean =>
  String(item.value?.t?.value ?? "")
    .replace(/<[^>]*>/g, "")
    .trim() !== "";

/** "+vd+vv+" for a record with diagnoses and procedures; a text section counts when somebody wrote into it. */
export function sectionTypes(record: Exported): string {
  const types = Object.entries(contentOf(record)).flatMap(([type, items]) =>
    type === "_" || (type === "t" && !itemsOf(items).some(hasText)) ? [] : type,
  );
  return types.length ? `+${types.join("+")}+` : "";
}

/** The sections of a record, each with the record's id. A cancelled one has none: nothing in it was done. */
export function sectionsOf(record: Exported): { type: string; item: object }[] {
  if (Number(record["state"]) === hrStates.canceled) return [];
  return Object.entries(contentOf(record)).flatMap(([type, items]) =>
    type === "_" ? [] : itemsOf(items).map((item) => ({ type, item: { ...item, r_: record.id_ } })),
  );
}
