/** The templates that the host offers. */
import type { SectionEntry } from "../../../shared/types/record.ts";
import { JSONSectionToHtml, JSONToDekurz, sectionEntries } from "../data/index.ts";
import type { EditorTemplate } from "../editor-interface.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";

/** In the host's order, but the user's own before those from outside the practice. Nothing without a host's list. */
export async function loadTemplates(editor: EditorMultiCtl): Promise<EditorTemplate[] | undefined> {
  const rows: { doc: EditorTemplate }[] | null | undefined = await editor.getAppData("templates")();
  const templates = rows?.map(({ doc }) => doc);
  return templates?.sort((a, b) => Number(Boolean(a["source"])) - Number(Boolean(b["source"])));
}

/** As new sections: what the template leaves empty is filled as in them. */
export function newHtmlOf({ data, content }: EditorTemplate, editor: EditorMultiCtl): string {
  if (!data) return content ?? "";
  const render = (section: SectionEntry, at: number) =>
    JSONSectionToHtml(undefined, section, at, editor.options.sections, true) ?? "";
  const sections = sectionEntries(data).sort((a, b) => a.order - b.order);
  return sections.map(render).join("");
}

/** The template as it is stored, its expressions not expanded. */
export function storedHtmlOf({ data, content }: EditorTemplate, editor: EditorMultiCtl): string {
  return data ? JSONToDekurz(data, editor.options.sections) : (content ?? "");
}
