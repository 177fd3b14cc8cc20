/** Makes record HTML from elsewhere (clipboard, templates, history) fit for the record that is being edited. */
import { cleanHtml } from "../../../shared/clean-html.ts";
import { escapeRegExp } from "../../../shared/clever-sequence.ts";
import { htmlToText, textToValue } from "../../../shared/html-text.ts";
import { FieldHtml } from "../fields/index.ts";
import type { Section } from "../sections/index.ts";
import { uniqueId } from "../unique-id.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { codeOf, fieldByName, sectionsOf } from "./record-dom.ts";

/** Identifiers of the old place, marks of editing and of display masks. */
function stripMarks(element: Element): void {
  for (const name of element.getAttributeNames()) {
    if (/^data-(?:x|ignore)/.test(name)) element.removeAttribute(name);
  }
  if (element.classList.contains("_minor")) element.classList.replace("_minor", "minor");
  for (const name of [...element.classList]) if (name.startsWith("_")) element.classList.remove(name);
  if (!element.classList.contains("dontCopy")) return;
  element.replaceChildren();
  for (const name of element.getAttributeNames()) {
    if (/^data-(?:id|prop)/.test(name)) element.removeAttribute(name);
  }
}

/** A new place in the record, and in the calendar: the server finds appointments by that id alone. */
export function giveNewIds(editor: EditorMultiCtl, section: HTMLElement): void {
  section.setAttribute("data-x-id", String(editor._getNextSectionId()));
  if (codeOf(section) === "obj") section.setAttribute("data-obj-id", uniqueId());
}

/**
 * What is not copied begins as in a new section. A copy has no official number yet: one that a section of its kind
 * leaves behind goes on in it, or it would be missing in the sequence.
 */
function renewFields(editor: EditorMultiCtl, copy: HTMLElement, left?: HTMLElement): void {
  for (const field of editor.kinds.of(copy)?.fields ?? []) {
    const { _isDocumentNumber: isNumber, _dontCopy: isNew } = field;
    const element = (isNumber || isNew) && fieldByName(copy, field.name);
    if (!element) continue;
    const number = left && fieldByName(left, field.name)?.textContent;
    field.node = element;
    field.setValue(isNumber ? textToValue(number?.trim()) : field.newValue(), true);
    field.node = undefined;
  }
}

const onlyText = (kind: Section | undefined): FieldHtml | undefined => {
  const [field, ...others] = kind?.fields ?? [];
  return field instanceof FieldHtml && !others.length ? field : undefined;
};

/** What was measured today stays: a template's section of that kind is left out, where a record holds only one. */
export function isWrittenAlready(editor: EditorMultiCtl, code: string): boolean {
  const kind = editor.kinds.byCode.get(code);
  if (!kind?.constraintOnce || onlyText(kind)) return false;
  const present = sectionsOf(editor.elEdit).find((section) => codeOf(section) === code);
  return present !== undefined && editor.sectionHasChanges(present);
}

/** Whether these words stand there as lines or sentences of their own: "Bolesti" is no part of "Bolesti neguje". */
function hasWords(html: string, words: string): boolean {
  const wanted = words.replace(/[.,;!?]+$/, "");
  const alone = `(?:^|[\\n.;!?])\\s*${escapeRegExp(wanted)}\\s*(?:$|[\\n.;!?])`;
  return new RegExp(alone).test(htmlToText(html).trim());
}

/**
 * A template repeats nothing. Where it says nothing itself it brings what was known before today, and the doctor may have
 * corrected that just now.
 */
function isSaidAlready(field: FieldHtml, from: HTMLElement, into: HTMLElement): boolean {
  const words = htmlToText(from.innerHTML).trim();
  const known = field._useLastValue && field.parent?.carriedOn(field.name);
  return (known && htmlToText(known.value).trim() === words) || hasWords(into.innerHTML, words);
}

/**
 * A kind that a record holds once: its text goes on, or the new section takes the place of the present one. Gives
 * the section that is present then.
 */
function mergeIntoPresent(
  editor: EditorMultiCtl,
  pasted: HTMLElement,
  present: HTMLElement,
  isTemplate: boolean,
): HTMLElement {
  const field = onlyText(editor.kinds.of(present));
  if (field) {
    const from = fieldByName(pasted, field.name);
    const into = fieldByName(present, field.name);
    if (!from?.textContent?.trim() || !into) return present;
    if (!into.textContent) into.innerHTML = from.innerHTML;
    else if (!isTemplate || !isSaidAlready(field, from, into)) into.innerHTML += from.innerHTML;
    return present;
  }
  const section = document.adoptNode(pasted);
  giveNewIds(editor, section);
  renewFields(editor, section, present);
  const isCurrent = editor.getCurrentSection() === present;
  present.replaceWith(section);
  if (isCurrent) editor.focusSection(section);
  editor.evaluation.evaluateInserted(section);
  editor.host.fire("section-inserted", editor.host.describe(section));
  editor.host.fire("section-changed", editor.host.describe(section));
  return section;
}

/** `replaced`: the markup takes the place of this section, which may be the one that stands once. */
export function prepareHtml(
  editor: EditorMultiCtl,
  html: string,
  replaced?: HTMLElement,
  isTemplate = false,
): DocumentFragment {
  const template = document.createElement("template");
  template.innerHTML = cleanHtml(html);
  const { content } = template;
  for (const element of content.querySelectorAll("*")) stripMarks(element);
  // Of several sections of a kind, the first one counts.
  const present = new Map(
    sectionsOf(editor.elEdit)
      .filter((section) => section !== replaced)
      .reverse()
      .map((section) => [codeOf(section), section]),
  );
  let left = replaced;
  for (const section of content.querySelectorAll<HTMLElement>("section")) {
    const kind = editor.kinds.of(section);
    if (kind && isTemplate && isWrittenAlready(editor, kind.code)) {
      section.remove();
      continue;
    }
    const once = kind?.constraintOnce && (isTemplate || !replaced) ? present.get(kind.code) : undefined;
    if (kind && !once) {
      giveNewIds(editor, section);
      const isSuccessor = left && codeOf(left) === kind.code;
      renewFields(editor, section, isSuccessor ? left : undefined);
      if (isSuccessor) left = undefined;
      continue;
    }
    section.remove();
    if (once) present.set(codeOf(once), mergeIntoPresent(editor, section, once, isTemplate));
  }
  return content;
}
