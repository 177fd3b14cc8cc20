/** Renders record content as record HTML. */
import type { DekurzHTML, DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import type { Section } from "../sections/section.ts";
import { getDefaultCatalogue } from "./default-catalogue.ts";
import { adjustProps, dekurzToJSON } from "./read.ts";

/**
 * "view" is for all that only shows a record, and for a closed one that is corrected: a field that was not stored
 * stays empty there. The other targets fill it with its last value or default; "configurator" also drops choices that are no longer offered.
 */
export type RenderTarget = "editor" | "sections-editor" | "configurator" | "view";

/** The entries of all sections, whatever their code. */
export function sectionEntries(content: DekurzJSON): SectionEntry[] {
  return Object.entries(content).flatMap(([code, entries]) =>
    code === "_" ? [] : (entries as SectionEntry[]),
  );
}

/** `position` serves as id when the entry has none. */
export function JSONSectionToHtml(
  definition: Section | undefined,
  entry: SectionEntry,
  position: number,
  definitions?: Section[],
  defaultIfEmpty = false,
  target: RenderTarget = "editor",
): string | undefined {
  const type = entry.props?.type;
  const section =
    definition ??
    (type ? (definitions ?? getDefaultCatalogue()).find(({ code }) => code === type) : undefined);
  if (!section) return undefined;
  section.reset();
  const checksAsDeclared = section.fields.map((field) => field._checkValueValid);
  for (const field of section.fields) {
    const stored = Object.hasOwn(entry.value ?? {}, field.name) ? entry.value[field.name] : undefined;
    if (!stored) {
      if (target === "view") field.leaveEmpty();
      continue;
    }
    const value = adjustProps(stored);
    if (defaultIfEmpty && !field._staysEmpty && (!value.value || value.value === "<br>")) continue;
    field.setValue({ ...value });
    if (target === "configurator") field.checkValueValid();
  }
  section.setProps(entry.props ?? {});
  const html = section.toHtml(entry.id || position);
  for (const [index, field] of section.fields.entries()) field.checkValueValid(checksAsDeclared[index]);
  return html;
}

export function JSONToDekurz(
  content: DekurzJSON,
  definitions: Section[] = getDefaultCatalogue(),
  target: RenderTarget = "editor",
): DekurzHTML {
  const byCode = new Map(definitions.map((definition) => [definition.code, definition]));
  const found = Object.entries(content ?? {}).flatMap(([code, entries]) => {
    const definition = code === "_" ? undefined : byCode.get(code);
    return definition ? (entries as SectionEntry[]).map((entry) => ({ definition, entry })) : [];
  });
  const place = ({ entry }: (typeof found)[number]) => entry.order ?? Number.POSITIVE_INFINITY;
  found.sort((a, b) => (place(a) === place(b) ? 0 : place(a) - place(b)));

  const ids = new Set(found.map(({ entry }) => String(entry.id)));
  const freeId = (position: number): number => {
    if (!position) return position;
    let id = position;
    while (ids.has(String(id))) id++;
    ids.add(String(id));
    return id;
  };
  return found
    .map(({ definition, entry }, position) =>
      JSONSectionToHtml(
        definition,
        entry,
        entry.id ? position : freeId(position),
        definitions,
        false,
        target,
      ),
    )
    .join("");
}

/**
 * The content of a fixed form before anyone filled it in. Without pairs each section is there once, with its
 * code as id.
 */
export function sectionsToJSON(
  definitions: Section[],
  pairs: [code: string, id: string | number][] = definitions.map(({ code }) => [code, code]),
): DekurzJSON {
  const html = pairs.map(
    ([code, id]) => definitions.find((section) => section.code === code)?.toHtml(id) ?? "",
  );
  return dekurzToJSON(html.join(""));
}
