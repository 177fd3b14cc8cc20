/*
 * Checks the conversions between record HTML and record content without a browser: property names,
 * reading, rendering, and the building and merging of stored content. The sections and fields
 * defined here serve as the catalogue that rendering looks kinds up in, while small helpers make
 * stored sections and read ids out of the result. HTML and expected content come from
 * read.cases.ts, which the page test uses too, so both ways of reading are held to the same cases.
 */
import { describe, expect, it } from "vitest";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { parseHtml } from "../dom.ts";
import { Field, FieldHtml, FieldList, FieldR, FieldSwitchLogical } from "../fields/index.ts";
import { Section, SectionText } from "../sections/index.ts";
import {
  adjustProps,
  dekurzToJSON,
  flattenObject,
  getNextIdAndOrder,
  JSONSectionToHtml,
  JSONToDekurz,
  lvTypeFromSection,
  mergeValue,
  parseValue,
  payloadToProps,
  quoteattr,
  sectionsToJSON,
  unflattenObject,
} from "./index.ts";
import { ATTRIBUTE_CASES, RECORD_HTML, recordContent } from "./read.cases.ts";

/**
 * Builds new definitions at each call, so that what one rendering leaves in a field cannot reach
 * another test. The default 1 of qty is what the tests on missing and empty values look for.
 */
const prescription = () =>
  new Section("r", "Recept", "", [
    new Field("id", "Liek"),
    new FieldR("qty", "Počet").setDefault(1),
    new FieldSwitchLogical("gen", "Zámena"),
    new FieldHtml("text", "Poznámka"),
  ]);

/**
 * The id is unknown and the result is cast, because stored ids may be numbers, texts, empty or
 * missing, and the tests need all of these.
 */
const entry = (id: unknown, order: number, value: SectionEntry["value"] = {}, type = "r") =>
  ({ id, order, props: { type }, value }) as SectionEntry;

const ids = (html: string) => [...html.matchAll(/data-x-id="([^"]*)"/g)].map((match) => match[1]);

describe("names of properties", () => {
  it.each([
    [
      { labTestId: 1, parts: { morning: 1, sleepTime: 0 } },
      ["lab-test-id", "parts_morning", "parts_sleep-time"],
    ],
    [{ list: [{ a: 1 }, { a: 2 }], none: {} }, ["list_0_a", "list_1_a"]],
    [{ at: new Date(0) }, ["at"]],
  ])("flattens %j", (nested, keys) => {
    // Object.keys also fixes the order. An empty object yields no key at all, and a Date counts as
    // a value and is not walked into.
    expect(Object.keys(flattenObject(nested))).toEqual(keys);
  });

  it.each([
    [{ f_0: "a", f_1: "b" }, { f: ["a", "b"] }],
    [{ uzp_1zvj: 5, uzp_x: 6 }, { uzp: { "1zvj": 5, x: 6 } }],
    [{ f0_path: "hx://a", f0_size: 3 }, { f0: { path: "hx://a", size: 3 } }],
    [{ constructor_prototype_x: 1 }, { constructor: { prototype: { x: 1 } } }],
    [{}, {}],
    [null, null],
  ])("nests %j", (flat, nested) => {
    expect(unflattenObject(flat)).toEqual(nested);
    // The keys constructor and prototype must become plain own properties. Were the inherited ones
    // followed instead, x would land on Object.prototype and show up on this fresh object.
    expect(({} as { x?: number }).x).toBeUndefined();
  });

  it("stores a code-list item as the page would", () => {
    const payload = { ids: { id: "1", ezId: "2" }, props: { atcName: "x", parts: { morning: 1 } } };
    // The key ezId is lowercased before its first letter is raised, hence idEzid. Nested props are
    // flattened first: parts.morning becomes parts_morning and then propParts_morning.
    expect(payloadToProps(payload)).toEqual({ id: "1", idEzid: "2", propAtcName: "x", propParts_morning: 1 });
    expect(payloadToProps({ itemId: "liek/1", props: null })).toEqual({ id: "liek/1" });
  });

  it("quotes for attributes", () => {
    // Both "\r\n" and a lone "\r" end as one "\n"; with the second argument true a line break is
    // written as a character reference instead.
    expect(quoteattr("a&'\"<>\r\nb\rc")).toBe("a&amp;&apos;&quot;&lt;&gt;\nb\nc");
    expect(quoteattr("a\nb", true)).toBe("a&#13;b");
  });
});

describe("reading record HTML without a page", () => {
  it("gives record content whose values are texts", () => {
    expect(dekurzToJSON(RECORD_HTML)).toEqual(recordContent((text) => text));
    expect(dekurzToJSON("")).toEqual({ _: {} });
  });

  it.each(ATTRIBUTE_CASES)("keeps the text $text", ({ text }) => {
    const html = `<div data-name="a" data-prop-a="${quoteattr(text)}"></div>`;
    expect(parseValue(html)["a"]!.props).toEqual({ a: text });
  });

  it("stores a half-typed text without the codes of the value before it, and without marks of editing", () => {
    const typed = (mark: string) =>
      dekurzToJSON(
        `<section data-x-id="1" data-type="r"><div data-name="schedule"${mark} data-prop-type="PEV1" data-id="1" data-expr="=x">2-0-2</div></section>`,
      )["r"]![0]!.value["schedule"]!.props;
    // The typed mark drops the type and the id, which belonged to the earlier value, but keeps the
    // expression. The visited mark below drops nothing but itself.
    expect(typed(' data-ignore-typed="true"')).toEqual({ expr: "=x" });
    expect(typed(' data-ignore-visited="true"')).toEqual({ propType: "PEV1", id: "1", expr: "=x" });
  });

  it("normalises a stored field", () => {
    const props = { id: 1, idEzid: 2, propParts_noon: 3, expr: "=1", boundVar: "x" };
    // One flat set of props is split three ways: idEzid goes to ids.ezid, propParts_noon is nested
    // under props, and expr moves up beside the value. The key boundVar does not come back.
    expect(adjustProps({ value: "v", props })).toEqual({
      value: "v",
      ids: { id: 1, ezid: 2 },
      props: { parts: { noon: 3 } },
      error: false,
      expr: "=1",
    });
    expect(adjustProps({ value: "v" })).toEqual({ value: "v", ids: {}, props: {}, error: false });
  });

  it.each([
    ['<div data-name="id" data-id="T1" data-prop-lab-test-id="2">[3] x</div>', "T1"],
    ['<div data-name="id" data-id="" data-prop-lab-test-id="2">[3] x</div>', "2"],
    ['<div data-name="id"> [GLU] glukóza [mmol]</div>', "GLU"],
    ['<div data-name="id">glukóza</div>', false],
  ])("finds the laboratory test in %s", (html, type) => {
    // The cases show the precedence: a filled data-id wins, an empty one gives way to the
    // lab-test-id, and without either the leading bracket counts. The unit in the closing bracket
    // is never taken.
    expect(lvTypeFromSection(parseHtml(html))).toBe(type);
  });
});

describe("rendering record content", () => {
  it("comes back equal, two sections of a kind with their own errors and properties", () => {
    const value = (text: string, error?: string): SectionEntry["value"] => ({
      id: {
        value: text,
        props: { id: "1", idClassid: "liek", propParts_noon: "2", ...(error && { error }) },
      },
      qty: { value: "2,5", props: { propValue: "2.50" } },
      gen: { value: "áno", props: { propValue: "1" } },
      text: { value: "a&nbsp;&lt;b&gt;<br><i>c</i><br>", props: {} },
    });
    // Carries order 1 and so stands second in the list below, as reading returns sections in
    // document order. Its field error must also reappear under "_" by section id, while section 9
    // stays without one.
    const first = {
      ...entry("7", 1, value("Prvý &amp;", "chyba")),
      props: { type: "r", comment: 'a"b&', data: '{"x":1}' },
    };
    const content = {
      _: { errors: { 7: ["id"] } },
      r: [entry("9", 0, value("Druhý")), first],
    } as unknown as DekurzJSON;
    expect(dekurzToJSON(JSONToDekurz(content, [prescription()]))).toEqual(content);
  });

  it("follows the order, skips unknown kinds and gives each section an id of its own", () => {
    const text = { t: { value: "a", props: {} } };
    const content = {
      _: {},
      t: [
        entry(undefined, 3, text, "t"),
        entry(2, 1, text, "t"),
        entry(0, 2, text, "t"),
        entry("", 0, text, "t"),
      ],
      iné: [entry(9, 0)],
    } as unknown as DekurzJSON;
    // By order the stored ids are "", 2, 0 and undefined. The first two stay; 0 and undefined get
    // 3 and 4, the numbers after the highest. The unknown kind leaves no section, and its 9 does
    // not raise the count.
    expect(ids(JSONToDekurz(content, [new SectionText()]))).toEqual(["", "2", "3", "4"]);
    expect(JSONToDekurz({ _: {} } as DekurzJSON, [])).toBe("");
  });

  it.each([
    ["editor", "1", false],
    ["view", "", true],
  ] as const)("%s shows a field that was not stored as %j", (target, shown, novalue) => {
    const content = { r: [entry(1, 0, { id: { value: "Paralen", props: {} } })] } as unknown as DekurzJSON;
    const html = JSONToDekurz(content, [prescription()], target);
    const [, classes, text] = /<div class="([^"]*)" data-name="qty"[^>]*>([^<]*)</.exec(html)!;
    // The stored section has no qty: the editor fills in the default 1, whereas the view leaves
    // the field empty and marks it with _noval.
    expect(text).toBe(shown);
    expect(classes!.startsWith("_noval")).toBe(novalue);
    // What the view left empty must not stay empty in the next use of the same definitions.
    const [section] = [prescription()];
    JSONToDekurz(content, [section!], "view");
    expect(section!.reset().toHtml()).toContain('data-prop-value="1.00">1<');
  });

  it("leaves empty stored values to their defaults when a template is put into a record", () => {
    const stored = entry(1, 0, { qty: { value: "<br>", props: {} }, id: { value: "x", props: {} } });
    const html = (defaultIfEmpty: boolean) =>
      JSONSectionToHtml(undefined, stored, 0, [prescription()], defaultIfEmpty)!;
    // A lone "<br>" counts as empty, so with the flag set qty shows its default 1; without it the
    // field stays empty.
    expect(html(true)).toMatch(/data-name="qty"[^>]*>1</);
    expect(html(false)).toMatch(/data-name="qty"[^>]*></);
  });

  it("drops choices that are no longer offered only from settings forms", () => {
    const form = new Section("f", "", "", [new FieldList("a", "", "", [{ id: 1, label: "jedna" }])]);
    const stored = entry(1, 0, { a: { value: "dva", props: { propValue: 2 } } }, "f");
    const shown = (target: "editor" | "configurator") =>
      JSONSectionToHtml(form, stored, 0, [form], false, target)!.includes(">dva<");
    // All three calls share one form. The list offers only choice 1, so the stored choice 2
    // disappears in the configurator, and the last editor call proves that this does not stick to
    // the form.
    expect([shown("editor"), shown("configurator"), shown("editor")]).toEqual([true, false, true]);
  });
});

it("builds, merges and extends stored content", () => {
  const base = sectionsToJSON([prescription(), new SectionText()]);
  expect(base["r"]![0]).toMatchObject({ id: "r", order: 0, value: { qty: { value: "1" } } });
  const other = {
    r: [entry("r", 5, { qty: { value: "3", props: { propNew: 1 } } })],
  } as unknown as DekurzJSON;
  const merged = mergeValue(base, other);
  expect(merged).toBe(base);
  // Only values are merged: order stays 0 although the other entry says 5, and the props of qty
  // are joined, with propValue from the base and propNew from the other.
  expect(merged["r"]![0]).toMatchObject({
    order: 0,
    value: { id: { value: "" }, qty: { value: "3", props: { propValue: "1.00", propNew: 1 } } },
  });
  // Ids are compared strictly, so the number 3 finds no match in the text "3" and the base value
  // stays empty.
  expect(
    mergeValue(
      { r: [entry(3, 0)] } as unknown as DekurzJSON,
      { r: [entry("3", 0, { a: { value: "x" } })] } as unknown as DekurzJSON,
    )["r"]![0]!.value,
  ).toEqual({});
  const content = { _: {}, t: [entry(1, 2), entry(2, 0)], r: [entry(5, 1)], x: [] } as unknown as DekurzJSON;
  // The highest id, 5, and the highest order, 2, sit in different kinds; each is raised by one on
  // its own. Without sections both counts start from -1 and give 0.
  expect(getNextIdAndOrder(content)).toEqual({ id: 6, order: 3 });
  expect(getNextIdAndOrder({ _: {} } as DekurzJSON)).toEqual({ id: 0, order: 0 });
});
