/** What the host asks of the editor after the doctor chose something outside of it. */
import { textToValue } from "../../../shared/html-text.ts";
import type { EditorTemplate, InsertPosition } from "../editor-interface.ts";
import { Field, type FieldCommand } from "../fields/index.ts";
import { SectionText } from "../sections/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { fieldByName, findSectionById } from "./record-dom.ts";

/**
 * Which members count depends on `action`: `apply` is read for "apply_dekurz" alone, and the other
 * actions do nothing without `template`.
 */
export interface EditorAction {
  action?: string;
  template?: EditorTemplate;
  apply?: { template?: EditorTemplate; sections?: { t?: string; link?: { label: string; ref: string } } };
}

export interface HostAction {
  /** A definition, or the name of a field; then the id of its section too. */
  field?: Field | string;
  section?: string | number;
  data?: (FieldCommand | EditorAction) & { action?: string };
}

/**
 * Takes one of three ways. Without a field the request is for the editor as a whole; a definition
 * carries the action out itself, with no focus moved; a name is looked up in the section with the
 * given id. If the section, the element or its definition isn't found, the request ends without an
 * error.
 */
export async function executeFieldAction(editor: EditorMultiCtl, request: HostAction): Promise<void> {
  const { field, section: id, data } = request;
  if (!field) return executeEditorAction(editor, request);
  if (field instanceof Field) {
    field.executeAction(data as FieldCommand);
    return;
  }
  const section = id === undefined ? undefined : findSectionById(editor.elEdit, String(id));
  const element = section && fieldByName(section, field);
  const definition = element && editor.kinds.fieldOf(element);
  if (!definition) return;
  editor.focusEditable(element);
  // The definition serves its kind, not one element, so it has to be pointed at the element found
  // here before it acts.
  definition.node = element;
  definition.executeAction(data as FieldCommand);
}

export async function executeEditorAction(editor: EditorMultiCtl, { data }: HostAction): Promise<void> {
  const { action, template, apply } = (data ?? {}) as EditorAction;
  if (action === "apply_dekurz" && apply) return applyToRecord(editor, apply);
  if (!template) return;
  const record = editor.recordKey;
  const html = await editor.getTemplateContent(template);
  // It was expanded for the patient whose record was open.
  if (!html || editor.recordKey !== record) return;
  if (action === "template_to_editor") editor.insertTemplateHtml(html, "last");
  else if (action === "template_to_clipboard") editor.host.request("set-template-content-to-clipboard", html);
  else if (action === "template_to_print") editor.host.request("set-template-content-to-print", html);
}

/** A template, a text and a link, in this order; all but the first go to the end of the record. */
async function applyToRecord(
  editor: EditorMultiCtl,
  { template, sections }: NonNullable<EditorAction["apply"]>,
): Promise<void> {
  // Stays undefined until something has really been inserted. With a text and a link but no
  // template, the text goes in with undefined and the link with "last"; a template that expands to
  // nothing counts as none.
  let where: InsertPosition | undefined;
  if (template) {
    const record = editor.recordKey;
    const html = await editor.getTemplateContent(template);
    // Gives up the text and the link too, or they would land in a record they weren't chosen for.
    if (editor.recordKey !== record) return;
    if (html) {
      editor.insertTemplateHtml(html);
      where = "last";
    }
  }
  if (sections?.t) {
    const text = new SectionText();
    text.setEditor(editor);
    // Line breaks become tags only after the conversion, so `textToValue` never gets those tags as
    // text. A "\r\n" pair makes one break, not two.
    text.fields[0]!.setValue(textToValue(sections.t).replace(/\r?\n/g, "<br>"));
    editor.operations.insertFilled(text, where);
    where = "last";
  }
  const link = sections?.link && editor.kinds.byCode.get("link");
  if (link) {
    // Unlike the text above, this is the registered section of its kind and not a new one, so it
    // is reset before it gets new values.
    link.reset().setProp("sys", true);
    link.fields.find(({ name }) => name === "label")?.setValue(textToValue(sections.link!.label));
    link.fields.find(({ name }) => name === "ref")?.setValue(textToValue(sections.link!.ref));
    editor.operations.insertFilled(link, where);
  }
}
