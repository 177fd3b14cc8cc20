/** A new section of one kind as the doctor has it before him, for tests of its rules. */
import { elementsIn, findFieldElement } from "../lib/qzeditors/dom.ts";
import type { AppDataProvider } from "../lib/qzeditors/editor-interface.ts";
import type { Field, FieldInput } from "../lib/qzeditors/fields/index.ts";
import type { Section } from "../lib/qzeditors/sections/index.ts";
import { fakeEditor } from "./fake-editor.ts";

/** `count` sections of the kind stand in the record; all operations take the position of the one they mean. */
export function editSections(definition: Section, appData: { [key: string]: unknown } = {}, count = 1) {
  const providers: { [key: string]: AppDataProvider } = Object.fromEntries(
    Object.entries(appData).map(([key, data]) => [key, typeof data === "function" ? data : () => data]),
  ) as { [key: string]: AppDataProvider };
  const editor = fakeEditor([definition], "", providers);
  editor.elEdit.innerHTML = Array.from({ length: count }, () => definition.reset().toHtml(editor)).join("");
  const element = (at: number) => editor.sections()[at]!;
  const fieldElement = (name: string, at: number) => findFieldElement(element(at), name)!;

  const evaluate = (at = 0, changed = definition.fields.map(({ name }) => name)) => {
    editor.enter(element(at));
    definition.evaluateFields(element(at));
    definition.evaluateCalcOnChange(element(at), changed);
    definition.evaluateValidate(element(at), true);
  };
  for (let at = 0; at < count; at++) evaluate(at);

  return {
    editor,
    evaluate,
    element,
    set(values: { [fieldName: string]: FieldInput | Date }, at = 0) {
      editor.enter(element(at));
      for (const [name, value] of Object.entries(values)) {
        const field = definition.byName<Field>(name);
        field.node = fieldElement(name, at);
        field.setValue(value as FieldInput);
      }
    },
    text: (name: string, at = 0) => fieldElement(name, at).textContent,
    attribute: (name: string, attribute: string, at = 0) => fieldElement(name, at).getAttribute(attribute),
    error: (name: string, at = 0) => fieldElement(name, at).getAttribute("data-error"),
    /** Names of the fields that are not hidden. */
    shown: (at = 0) =>
      elementsIn(element(at), "div")
        .filter((div) => !div.classList.contains("hidden"))
        .map((div) => div.getAttribute("data-name")),
  };
}
