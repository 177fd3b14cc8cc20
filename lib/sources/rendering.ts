import type { ClassOptions, Field, Rendering } from "./types.ts";

/** The fields in the order in which they stand here; a text is a field's label. */
export function render(fields: { [path: string]: string | Field }, title?: string): Rendering {
  const described = Object.entries(fields).map(([path, field]): [string, Field] => [
    path,
    typeof field === "string" ? { label: field } : field,
  ]);
  return {
    ...(title && { title }),
    positions: described.map(([path]) => path),
    fields: Object.fromEntries(described),
  };
}

export const yesNo = (label: string): Field => ({ label, format: "YesNo" });

/** For lists that have little more than names and codes. */
export const nameAndCode = (title: string, more: { [path: string]: string } = {}): ClassOptions => ({
  props: false,
  detail: render({ displayCode1: "kód", displayName: "názov", ...more }, title),
});

/** When the patient last got the item; windows fill it in. */
export const lastUse = { "displayProps.last": { label: "naposledy", format: "date" } } as const;
