/** The least that sections and fields need of a record editor, without a page. */
import { type DomElement, elementsIn } from "../lib/qzeditors/dom.ts";
import type { AppDataProvider, EditElement, RecordEditor } from "../lib/qzeditors/editor-interface.ts";
import type { Field } from "../lib/qzeditors/fields/index.ts";
import { PlainElement } from "../lib/qzeditors/plain-element.ts";
import type { Section } from "../lib/qzeditors/sections/index.ts";

export interface FakeEditor extends RecordEditor {
  /** Names of all events fired so far. */
  events: string[];
  messages: unknown[];
  sections(): DomElement[];
  /** Puts the caret into a section. */
  enter(section: DomElement): void;
}

/** Fires like an element; the record's elements themselves need no events. */
class EditableElement extends PlainElement {
  readonly #target = new EventTarget();
  addEventListener = this.#target.addEventListener.bind(this.#target);
  removeEventListener = this.#target.removeEventListener.bind(this.#target);
  dispatchEvent = this.#target.dispatchEvent.bind(this.#target);
}

export function fakeEditor(
  definitions: Section[],
  html = "",
  appData: { [key: string]: AppDataProvider } = {},
): FakeEditor {
  const elEdit: EditElement = new EditableElement("div");
  elEdit.innerHTML = html;
  const sections = () => elementsIn(elEdit, "section");
  const sectionOf = (node: DomElement) =>
    sections().find((section) => elementsIn(section, "div").includes(node));
  let current: DomElement | undefined;
  let lastId = 0;

  const known: Partial<FakeEditor> = {
    elEdit,
    events: [],
    messages: [],
    options: {},
    sections,
    enter(section) {
      current = section;
      const definition = definitions.find(({ code }) => code === section.getAttribute("data-type"));
      if (definition) definition.node = section;
    },
    getKbd: () => ({}),
    getAppData: (key) => appData[key] ?? (() => null),
    uiMessage: (message) => editor.messages.push(message),
    uiMessageClean: () => {},
    _getNextSectionId: () => ++lastId,
    getCurrentSection: () => current,
    getParentSection: sectionOf,
    getParentSectionObj: (node) =>
      definitions.find(({ code }) => code === sectionOf(node)?.getAttribute("data-type")) ?? null,
  };
  const editor = known as FakeEditor;

  // Like the editor: a field's new value evaluates its section.
  elEdit.addEventListener("multi-editor:set-field-editor-value", (event) => {
    editor.events.push(event.type);
    const field = (event as CustomEvent<Field>).detail;
    const section = field.node && sectionOf(field.node);
    if (!section || !field.parent) return;
    field.parent.node = section;
    field.parent.evaluateFields(section);
    field.parent.evaluateCalcOnChange(section, [field.name]);
    field.parent.evaluateValidate(section, field);
  });
  for (const definition of definitions) {
    definition.setEditor(editor);
    for (const field of definition.fields) field.setEditor(editor);
  }
  return editor;
}
