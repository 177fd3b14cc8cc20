/** Which visit templates the chips offer: those that carry the link tag of their kind. */
import type { TemplateRecord } from "../../sagas/apis/templates.ts";
import { definitions } from "./definitions.ts";
import type { ChipTemplates } from "./types.ts";
import { cbSignalPatientSummary } from "./utils.ts";

/** The link tags of a chip table, in its order. */
export const allLinks = (table: typeof definitions): string[] => [
  ...new Set(Object.values(table).flatMap(({ staticOpts }) => staticOpts?.linkVzor ?? [])),
];

type Template = Pick<TemplateRecord, "title" | "tags"> & { _id: string };

export const chipTemplatesMap: ChipTemplates = Object.fromEntries(
  allLinks(definitions).map((tag) => [tag, []]),
);

function remove(id: string): void {
  for (const links of Object.values(chipTemplatesMap)) {
    const index = links.findIndex((link) => link.id === id);
    if (index >= 0) links.splice(index, 1);
  }
}

function add({ _id: id, title, tags }: Template): void {
  for (const [tag, links] of Object.entries(chipTemplatesMap))
    if (tags?.includes(tag)) links.push({ id, title });
}

/** All templates anew. With `signal` the chips that are shown offer them at once. */
export function importVzory(rows: readonly { doc: Template }[], signal = false): void {
  for (const links of Object.values(chipTemplatesMap)) links.length = 0;
  for (const { doc } of rows) add(doc);
  if (signal) cbSignalPatientSummary();
}

export function putVzor(template: Template, signal = false): void {
  remove(template._id);
  add(template);
  if (signal) cbSignalPatientSummary();
}

export function removeVzor({ _id }: Pick<Template, "_id">, signal = false): void {
  remove(_id);
  if (signal) cbSignalPatientSummary();
}
