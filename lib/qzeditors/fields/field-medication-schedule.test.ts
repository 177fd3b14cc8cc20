/*
 * Checks how a dosage field turns typed text or a wizard structure into readable text plus stored
 * properties. The cases build sections as HTML from one shared definition, write through the field
 * that the entered section binds, and parse the section's HTML again, so that they judge what is
 * stored and not what the field object remembers. The sections must be entered before each write,
 * because the drug that supplies missing unit, period and way is looked up in the field's own
 * section.
 */
import { describe, expect, it } from "vitest";
import { fakeEditor } from "../../../test/fake-editor.ts";
import { parseValue } from "../data/read.ts";
import type { DomElement } from "../dom.ts";
import { Section } from "../sections/index.ts";
import { Field, type FieldInput, FieldMedicationSchedule } from "./index.ts";

const TABLETS = { value: "Paralen", ids: { id: "1", f: "TBL", sp: "ora" } };
const SPRAY = { value: "Sprej", ids: { id: "2", f: "AER", sp: "inh" } };

/** A record with one prescription for each drug. */
function prescriptions(...drugs: FieldInput[]) {
  const definition = new Section("r", "Recept", "", [
    new Field("id"),
    new FieldMedicationSchedule("schedule"),
  ]);
  const html = drugs.map((drug, i) => {
    // One definition serves all the sections, so it is reset before the next drug goes in.
    definition.reset().byName("id").setValue(drug);
    return definition.toHtml(i + 1);
  });
  const editor = fakeEditor([definition], html.join(""));
  const write = (section: DomElement, text: FieldInput) => {
    editor.enter(section);
    const field = definition.byName<FieldMedicationSchedule>("schedule");
    // Strings take the path of typed text through `evalExpr`; objects go straight to `setValue`,
    // as the wizard's answer does.
    return field.setValue(typeof text === "string" ? field.evalExpr(text) : text);
  };
  const read = (section: DomElement) => parseValue(section.innerHTML)["schedule"]!;
  return { definition, editor, write, read, sections: editor.sections() };
}

describe("dosage field", () => {
  it("fills what the text leaves open from the drug of its own section", () => {
    const { sections, editor, definition, write, read } = prescriptions(TABLETS, SPRAY);
    write(sections[0]!, "1-0-1");
    // The typed way wins over the spray's own, while the missing unit still comes from the drug.
    write(sections[1]!, "á 8 hod. 1 rektálne, 5 dní&nbsp;");
    expect(sections.map((section) => read(section).value)).toEqual([
      "1-0-1, tableta(y) denne perorálne",
      "á 8 hod. 1 strek(y)/vdych(y) rektálne, po dobu 5 dní",
    ]);
    expect(read(sections[0]!).props).toEqual({
      type: "PEV1",
      parts: { morning: "1", noon: "0", evening: "1", sleepTime: "0" },
      unit: { id: "TAB", t: "tableta(y)" },
      period: { id: "D", t: "denne" },
      way: { id: "PO", t: "perorálne" },
    });

    // The full stop after the last digit is dropped before parsing, so "2-0-1." reads as "2-0-1".
    write(sections[0]!, "2-0-1.");
    expect(read(sections[0]!).value).toBe("2-0-1, tableta(y) denne perorálne");

    // The definition still points at the second section when the first one's field is written.
    editor.enter(sections[0]!);
    const field = definition.byName<FieldMedicationSchedule>("schedule");
    definition.node = sections[1];
    expect(field.setValue("2-0-0").node!.textContent).toBe("2-0-0, tableta(y) denne perorálne");
  });

  it("keeps a refused text as it came and explains it, in its own section alone", () => {
    const { sections, write, read } = prescriptions(TABLETS, TABLETS);
    write(sections[0]!, "1-0-1");
    write(sections[1]!, "1-0-1");
    write(sections[1]!, '1-0-x "&lt;b&gt;"');
    expect(read(sections[0]!).error).toBe(false);
    // Double quotes in the parser's message become single ones, and a refused text gets no props.
    expect(read(sections[1]!)).toEqual({
      value: '1-0-x "&lt;b&gt;"',
      ids: {},
      props: {},
      error: "Chyba zápisu dávkovania. (SyntaxError: Expected integer but 'x' found.)",
    });
    write(sections[1]!, "=1-0-x");
    expect(read(sections[1]!)).toMatchObject({ value: "=1-0-x", error: expect.stringContaining("'='") });
    write(sections[1]!, "amm");
    expect(read(sections[1]!)).toMatchObject({ value: "Ad Manus Medici", error: false });
  });

  it("takes the wizard's answer and leaves its number of packs to the prescription", () => {
    const { sections, write, read } = prescriptions(TABLETS);
    // Without `props`, an object with a `type` is itself stored as the properties, so
    // `pocetBaleni` is kept though the text doesn't show it.
    write(sections[0]!, {
      type: "PEV1",
      parts: { morning: "1", noon: "", evening: "", sleepTime: "" },
      unit: { id: "TAB", t: "tableta(y)" },
      period: { id: "1T", t: "1x tyzdenne" },
      text: "s < vodou",
      pocetBaleni: "2",
    });
    expect(read(sections[0]!).value).toBe("1-0-0, tableta(y) 1x týždenne s &lt; vodou");
    expect(read(sections[0]!).props).toMatchObject({ pocetBaleni: "2", period: { id: "1T" } });

    // The shown text must parse back to the same structure, with "&lt;" read as "<" again.
    write(sections[0]!, read(sections[0]!).value);
    expect(read(sections[0]!).props).toMatchObject({ period: { id: "1T" }, text: "s < vodou" });
  });

  it("shows the stored text when no structure is stored", () => {
    const field = new FieldMedicationSchedule("a");
    // Empty props give no dosage text, so the stored value is shown instead.
    field.setValue({ value: "podľa dohody", ids: {}, props: {}, error: false });
    expect(field.toHtml()).toBe(
      '<div class="FieldMedicationSchedule hasActions" data-name="a">podľa dohody</div>',
    );
  });
});
