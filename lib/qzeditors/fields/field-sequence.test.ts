/*
 * Checks how a number pattern is explained in words and when a newly set number is announced
 * through an editor event. The sequence tests put one field into a fake editor and collect the
 * numbers carried by that event, so a change that stays silent shows as a missing entry.
 */
import { describe, expect, it } from "vitest";
import { fakeEditor } from "../../../test/fake-editor.ts";
import { Section } from "../sections/index.ts";
import { type Field, FieldSequence, FieldSequenceDynamic, patternHelp } from "./index.ts";

function edit<F extends Field>(field: F) {
  const section = new Section("x", "X", "", [field]);
  const editor = fakeEditor([section], section.toHtml(1));
  const reported: unknown[] = [];
  editor.elEdit.addEventListener("multi-editor:dispatch-sequence-change", (event) => {
    reported.push((event as CustomEvent).detail.value.value);
  });
  editor.enter(editor.sections()[0]!);
  return { field: section.byName<F>(field.name), reported };
}

const plain = (html = "") => html.replace(/<[^>]*>/g, "");

describe("patterns", () => {
  // Each N gives one digit of the sample number 1, so {NNNNNN} reads 000001; date parts stay as
  // letters, and literal text gets no explanation.
  it.each([
    ["`pref;A;[A-Z]{1}`{NNNNNN}", '"A000001" čo predstavuje: meniteľná znaková časť, poradové číslo'],
    ["{DD}.{MM}.{RRRR}/{NNN}", '"DD.MM.RRRR/001" čo predstavuje: deň, mesiac, rok, poradové číslo'],
    ["abc", '"abc" čo predstavuje: '],
  ])("%s are explained", (pattern, text) => {
    expect(plain(patternHelp(pattern))).toBe(text);
  });

  it("have one colour for a part and its explanation", () => {
    const colours = patternHelp("{DD}`a;A;x`")!.match(/magenta|green/g);
    expect(colours).toEqual(["green", "magenta", "magenta", "green"]);
    expect(patternHelp("")).toBeUndefined();
  });
});

describe("sequence fields", () => {
  it("report a typed number of a named, patchable sequence", () => {
    const options = { name: "pn-cislo", defaultPattern: "{NNN}", patchable: true };
    const typed = edit(new FieldSequence("a", "", undefined, options));
    expect(plain(typed.field.help)).toContain('"001"');
    // A6 is set with true as the second argument and A7 while the custom-editor flag is up, so A5
    // alone is reported.
    typed.field.setValue("A5").setValue("A6", true);
    typed.field._commingFromCustomEditor = true;
    typed.field.setValue("A7");
    expect(typed.reported).toEqual(["A5"]);

    for (const change of [{ name: "" }, { patchable: false }]) {
      const silent = edit(new FieldSequence("a", "", "", { ...options, ...change }));
      silent.field.setValue("A5");
      expect(silent.reported).toEqual([]);
    }
  });

  it("keep the chosen sequence when a number is set", () => {
    const { field, reported } = edit(new FieldSequenceDynamic("a"));
    expect(field.help).toBe("");
    // The properties go in before the number, because setValue with a bare string reads them back
    // from the element, and the change is reported only when p reads "true".
    field.setSequenceName("fa0").setPattern("{RRRR}/{NNNN}").setPatchable(true).setValue("2024/0005");
    expect(field.getValue()).toMatchObject({
      value: "2024/0005",
      props: { name: "fa0", pattern: "{RRRR}/{NNNN}" },
    });
    expect(plain(field.help)).toContain('"RRRR/0001"');
    expect(reported).toEqual(["2024/0005"]);

    // Null removes the p attribute, so 2024/0006 is set without a report.
    field.setPatchable(null).setValue("2024/0006");
    expect(reported).toEqual(["2024/0005"]);
  });
});
