/*
 * Checks the search fields on a fake editor: the text shown for a chosen item, the attributes it
 * leaves on the element, the remembered choices and the insertion of a template. A field is put
 * into a one-section record, entered so that it is bound to its element, and then given values
 * through setValue. The history tests use an in-memory map in place of localStorage, emptied
 * before each test so that no choice leaks into the next.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { fakeEditor } from "../../../test/fake-editor.ts";
import { ExpandHistory } from "../expand-history.ts";
import { Section } from "../sections/index.ts";
import { FieldSearch, FieldSearchLekar, FieldSearchTemplate, type SearchItem } from "./index.ts";

const stored = new Map<string, string>();

beforeEach(() => {
  stored.clear();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

function edit<F extends FieldSearch>(field: F): F {
  const section = new Section("x", "X", "", [field]);
  const editor = fakeEditor([section], section.toHtml(1));
  editor.enter(editor.sections()[0]!);
  return section.byName<F>(field.name);
}

const item = (id: string): SearchItem => ({
  classId: "diagnoza",
  itemId: `diagnoza/${id}`,
  displayName: "Tlak < 90",
  displayCode1: id,
  displayCode2: "x",
  payloadSlim: { ids: { id, ezId: 5 }, props: { cena: 1 } },
});

describe("search fields", () => {
  it.each<[string, FieldSearch, SearchItem, string]>([
    ["code and name", new FieldSearch("a"), item("I10"), "[I10] Tlak &lt; 90"],
    ["both codes", new FieldSearchLekar("a"), item("I10"), "[I10/x] Tlak &lt; 90"],
    ["one code", new FieldSearchLekar("a"), { ...item("I10"), displayCode2: "" }, "[I10] Tlak &lt; 90"],
    ["name alone", new FieldSearch("a").setFormatter(0), item("I10"), "Tlak &lt; 90"],
    ["no code", new FieldSearch("a"), { displayName: "a" }, "a"],
    ["its own text", new FieldSearch("a"), { ...item("I10"), value: "<b>b</b>" }, "b"],
  ])("show %s", (_name, field, value, html) => {
    expect(edit(field).setValue(value).node!.innerHTML).toBe(html);
  });

  it("store the identifiers and properties of the item", () => {
    const node = edit(new FieldSearch("a")).setValue(item("I10")).node!;
    expect(["data-id", "data-id-ezId", "data-prop-cena"].map((name) => node.getAttribute(name))).toEqual([
      "I10",
      "5",
      "1",
    ]);
  });

  it("remember what the user chose, but not what was typed or only rendered", async () => {
    const field = edit(new FieldSearch("a").expandHistory("vd"));
    // B is chosen twice and must come back as one entry, ahead of A.
    for (const id of ["A", "B", "B"]) field.setValue({ ...item(id), expandHistory: true });
    // Unlike the items above, these values carry no expandHistory mark, and C is also set with
    // true as the second argument.
    field.setValue("text").setValue(null).setValue(item("C"), true);

    // A separate instance with the same key sees what the field stored, while the key "od" below
    // sees nothing.
    const shared = new ExpandHistory("vd");
    const values = await shared.getValues();
    expect(values.map(({ value }) => value)).toEqual(["[B] Tlak &lt; 90", "[A] Tlak &lt; 90"]);
    expect(values[0]).not.toHaveProperty("expandHistory");

    await shared.removeValue(values[0]!);
    expect(await shared.getValues()).toHaveLength(1);
    expect(await new ExpandHistory("od").getValues()).toEqual([]);
  });

  it("offer the 15 most used values and live with an unreadable storage", async () => {
    const history = new ExpandHistory("vd");
    stored.set("expandHistory", "{broken");
    expect(await history.getValues()).toEqual([]);
    for (let i = 0; i < 20; i++) await history.addValue({ itemId: `s/${i}`, value: `${i}` });
    // The second use of s/19 puts it first, with its new text. The others tie at one use and keep
    // their order, so 0 to 13 fill the remaining 14 places and 14 to 18 fall out.
    await history.addValue({ itemId: "s/19", value: "new" });
    const values = (await history.getValues()).map(({ value }) => value);
    expect(values).toEqual(["new", ...Array.from({ length: 14 }, (_, i) => `${i}`)]);
  });

  it("insert a chosen template beside the section and keep nothing", async () => {
    const field = edit(new FieldSearchTemplate("a"));
    // The stub has to return a promise, since setValue chains catch on the result of
    // insertTemplate.
    const inserted = vi.fn(async () => {});
    Object.assign(field.editor!, { focusEditable: () => {}, insertTemplate: inserted });
    const section = field.editor!.getCurrentSection();
    field.setValue({ value: "Vzor", props: { title: "Vzor" } });
    expect(inserted).toHaveBeenCalledWith({ title: "Vzor" }, undefined, section);
    expect(field.node!.textContent).toBe("");
  });
});
