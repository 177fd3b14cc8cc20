/*
 * Runs the field classes against small DOM trees and compares what their elements hold afterwards.
 * Tables of values go through `shown`, which binds a new div, sets one value and reads back text
 * and data attributes; the expression tests use it to bind their field before evaluating.
 * Rendering is compared as markup strings with no element bound. The editor tests need a section
 * to be entered before a field is written, since one definition serves several sections on the
 * page. The last test walks through the exports of the index, so a field class exported there
 * later is checked without a new row.
 */
import { describe, expect, it } from "vitest";
import { fakeEditor } from "../../../test/fake-editor.ts";
import { findFieldElement, parseHtml } from "../dom.ts";
import { Section } from "../sections/index.ts";
import * as fields from "./index.ts";
import {
  Field,
  FieldAddress,
  FieldBool,
  FieldFiles,
  FieldHtml,
  type FieldInput,
  FieldLabel,
  FieldList,
  FieldN,
  FieldR,
  FieldSearchLekar,
  FieldSwitchLogical,
  FieldSwitchX,
  MonthList,
} from "./index.ts";

/** Binds the field to an element and gives what its element then holds. */
function shown(field: Field, value: FieldInput): { [attribute: string]: string } {
  // A new element for each call, so attributes of an earlier value can't be mistaken for those of
  // this one. What the field object itself remembers does survive, and the test of merged values
  // depends on that.
  field.node = parseHtml("<div></div>").getElementsByTagName("div")[0];
  field.setValue(value);
  const node = field.node!;
  // Classes and styles are left out. The prefix "data-" is cut off below, so `data-prop-value` is
  // listed as "prop-value" in the tables.
  const attributes = node.getAttributeNames().filter((name) => name.startsWith("data-"));
  return {
    text: node.textContent ?? "",
    ...Object.fromEntries(attributes.map((name) => [name.slice(5), node.getAttribute(name)!])),
  };
}

describe("values", () => {
  // A new list for each row, because the rows go on to configure it. The ids are a number, a
  // string and null on purpose: the number 1 picks the first item, but a typed "1" picks nothing.
  // The label in angle brackets shows that labels are written as text and not as markup.
  const list = () =>
    new FieldList("a", "", "", [
      { id: 1, label: "<jedna>" },
      { id: "d", label: "dva" },
      { id: null, label: "nič" },
    ]);

  // Columns are name, field, input and the whole expected element. Numbers show a comma and no
  // needless zeros, while `prop-value` has a point and fixed decimals: -(2+3)*2/4 - .5 is -2.5 -
  // 0.5, so "-3" and "-3.00". 1.005 gives "1.00" because the nearest binary number lies just below
  // it. Text that is no single calculation gives 0, so "10-15 ks" doesn't become -5, but an empty
  // input stays empty. The two rows with 100 guard zeros that belong to the number itself.
  it.each<[string, () => Field, FieldInput, { [attribute: string]: string }]>([
    ["text", () => new Field("a"), "a &lt;b&gt;&nbsp;<i>c</i>", { text: "a <b>\u00a0c" }],
    [
      "ids and props",
      () => new Field("a"),
      {
        value: "x",
        ids: { id: 0, ezid: "1", no: null },
        itemId: "z",
        props: { labTestId: 1, parts: { noon: null, morning: 2 } },
      },
      { text: "x", id: "0", "id-ezid": "1", "prop-lab-test-id": "1", "prop-parts_morning": "2" },
    ],
    ["item id", () => new Field("a"), { value: "x", itemId: "z" }, { text: "x", id: "z" }],
    ["empty ids win", () => new Field("a"), { value: "x", ids: {}, itemId: "z" }, { text: "x" }],
    ["nothing", () => new Field("a"), null, { text: "" }],
    ["whole number", () => new FieldN("a"), "72,5", { text: "73" }],
    ["typed blank", () => new FieldN("a"), "80&nbsp;", { text: "80" }],
    ["letters", () => new FieldR("a"), "abc", { text: "0", "prop-value": "0.00" }],
    ["sum", () => new FieldR("a").appendZeros(), "1,5+2,5<br>", { text: "4,00", "prop-value": "4.00" }],
    ["precedence", () => new FieldR("a"), "-(2+3)*2/4 - .5", { text: "-3", "prop-value": "-3.00" }],
    ["thousands", () => new FieldR("a"), "1&nbsp;200,50*2", { text: "2401", "prop-value": "2401.00" }],
    ["unit of no interest", () => new FieldR("a"), "2*3,50 €", { text: "7", "prop-value": "7.00" }],
    ["share of a piece", () => new FieldR("a"), "1/2 tbl.", { text: "0,5", "prop-value": "0.50" }],
    ["share of a minute", () => new FieldN("a"), "72 /min", { text: "72" }],
    ["unit in brackets", () => new FieldN("a"), "(1+2) * 2 (dávky)", { text: "6" }],
    ["price without cents", () => new FieldR("a"), "200,- €", { text: "200", "prop-value": "200.00" }],
    ["sum of such prices", () => new FieldR("a"), "200,- + 50.-", { text: "250", "prop-value": "250.00" }],
    ["range", () => new FieldN("a"), "10-15 ks", { text: "0" }],
    ["dosage", () => new FieldN("a"), "2-0-1", { text: "0" }],
    ["below zero", () => new FieldN("a"), "-5", { text: "-5" }],
    ["two numbers", () => new FieldR("a"), "12 50", { text: "0", "prop-value": "0.00" }],
    ["division by zero", () => new FieldR("a"), "1/0", { text: "0", "prop-value": "0.00" }],
    ["not code", () => new FieldR("a"), "constructor(1)", { text: "0", "prop-value": "0.00" }],
    ["rounding as stored", () => new FieldR("a"), 1.005, { text: "1", "prop-value": "1.00" }],
    ["no minus before zero", () => new FieldR("a"), -0.001, { text: "0", "prop-value": "0.00" }],
    ["hundreds", () => new FieldR("a"), 100, { text: "100", "prop-value": "100.00" }],
    ["whole number, zeros", () => new FieldN("a"), 100, { text: "100" }],
    ["no result", () => new FieldR("a"), Number.NaN, { text: "" }],
    ["no decimals", () => new FieldR("a").decimals(0), 2.5, { text: "3", "prop-value": "3" }],
    ["empty number", () => new FieldR("a"), "<br>", { text: "" }],
    [
      "stored number",
      () => new FieldR("a"),
      { value: "1,234", props: { value: "1.234" } },
      { text: "1,234", "prop-value": "1.234" },
    ],
    ["list item by id", list, 1, { text: "<jedna>", "prop-value": "1" }],
    ["typed number is no id", list, "1", { text: "" }],
    ["typed id", () => list().allowUserOverride(), "d&nbsp;", { text: "dva", "prop-value": "d" }],
    ["typed text", () => list().allowUserOverride(), "1 a&amp;b", { text: "1 a&b" }],
    ["list item", list, { id: "x", label: "iné" }, { text: "iné", "prop-value": "x" }],
    [
      "choice no longer offered",
      () => list().checkValueValid(),
      { value: "x", props: { value: 5 } },
      { text: "" },
    ],
    [
      "choice read as text",
      () => list().checkValueValid(),
      { value: "x", props: { value: "1" } },
      { text: "x", "prop-value": "1" },
    ],
    [
      "zero is not checked",
      () => list().checkValueValid(),
      { value: "x", props: { value: 0 } },
      { text: "x", "prop-value": "0" },
    ],
    [
      "what an item's search found, stored without the item",
      () => list().setValues([{ id: "O", label: "od lekára", action: new FieldSearchLekar("") }]),
      { value: "Vrbová", ids: { id: "A1" }, props: {} },
      { text: "Vrbová", id: "A1", "prop-value": "O" },
    ],
    [
      "what no search here can have found",
      () => list().setValues([{ id: "O", label: "od lekára", action: new FieldSearchLekar("") }]),
      { value: "Hypertenzia", ids: { id: "I10", classid: "diagnoza" }, props: {} },
      { text: "Hypertenzia", id: "I10", "id-classid": "diagnoza" },
    ],
    ["undetermined", () => new FieldBool("a"), { id: null, label: "bez určenia" }, { text: "bez určenia" }],
    ["cross", () => new FieldSwitchX("a"), 1, { text: "x", "prop-value": "1" }],
    [
      "typed address",
      () => new FieldAddress("a"),
      "Dlhá 1 , Žilina,01001, x",
      {
        text: "Dlhá 1 , Žilina,01001, x",
        "prop-street": "Dlhá 1",
        "prop-city": "Žilina",
        "prop-zip": "01001",
      },
    ],
    [
      "address parts",
      () => new FieldAddress("a"),
      { props: { street: "A & B", zip: "1" } },
      { text: "A & B, 1", "prop-street": "A & B", "prop-zip": "1" },
    ],
    [
      "address without parts",
      () => new FieldAddress("a"),
      { value: "A &amp; B", props: {} },
      { text: "A & B" },
    ],
    [
      "files",
      () => new FieldFiles("a"),
      { props: { f0: { path: "hx://a" } } },
      { text: "galéria súborov", "prop-f0_path": "hx://a" },
    ],
  ])("%s", (_name, field, value, element) => {
    // The whole object is compared, so a surplus attribute fails a row just as a missing one does.
    expect(shown(field(), value)).toEqual(element);
  });

  it("replaces the identifiers, properties and error of the value before", () => {
    const field = new Field("a");
    // Leaves `data-id` and `data-prop-a` on the element, and the next line adds the error, so that
    // there is one of each kind to clear.
    shown(field, { value: "x", ids: { id: 1 }, props: { a: 1 } });
    field.setError("zle");
    // Set directly and not through `shown`, whose new div would hide anything left behind.
    field.setValue("y");
    expect(field.node!.outerHTML).toBe("<div>y</div>");
  });

  it("lays a value once over the one that waits for it", () => {
    const field = new Field("a");
    // Called before the field has an element: the value is kept on the field until the next
    // `setValue`.
    field.mergeValueWith({ value: "od", props: { value: 3, a: { x: 1 } } });
    // The new value brings no text, so "od" remains. Nested properties are merged key by key: `a`
    // holds x from the waiting value and y from the new one, where a shallow merge would lose x.
    expect(shown(field, { ids: { id: 7 }, props: { a: { y: 2 } } })).toEqual({
      text: "od",
      id: "7",
      "prop-value": "3",
      "prop-a_x": "1",
      "prop-a_y": "2",
    });
    // The waiting value was used up by the call before; otherwise its id and properties would turn
    // up here again.
    expect(shown(field, "b")).toEqual({ text: "b" });
  });

  it("keeps formatting in rich text and cleans it", () => {
    const field = new FieldHtml("a");
    // The bold tag and the image tag stay, but `src` and `onerror` go, so the element is emptied
    // of what could load or run.
    shown(field, 'a<b>b</b><img src="x" onerror="y()"><br>');
    expect(field.node!.innerHTML).toBe("a<b>b</b><img><br>");
    field.appendHtml("c");
    expect(field.node!.innerHTML).toBe("a<b>b</b><img><br>c");
    // A lone hard blank counts as no content, so the appended text takes its place. Above, the
    // trailing break followed real content and was kept.
    field.setValue("&nbsp;").appendHtml("c");
    expect(field.node!.innerHTML).toBe("c");
  });
});

describe("expressions", () => {
  // Columns are the typed text, the field, the expected `data-expr` and the result. An expression
  // has "=" as its very first character, something behind it, and a single line; a trailing break
  // in rich text doesn't make a second one. Anything else comes back unchanged as plain text. For
  // a number field "=1+2&nbsp;<br>" is stored without blank and break, and gives "3".
  it.each<[string, Field, string | null, FieldInput]>([
    ["=abc", new Field("a"), "=abc", { value: "abc" }],
    ["abc", new Field("a"), null, "abc"],
    ["=", new Field("a"), null, "="],
    [" =abc", new Field("a"), null, " =abc"],
    ["=a\nb", new Field("a"), null, "=a\nb"],
    ["=a<br>b<br>", new FieldHtml("a"), null, "=a<br>b<br>"],
    ["=a<br>", new FieldHtml("a"), "=a<br>", { value: "a<br>" }],
    ["=1+2&nbsp;<br>", new FieldN("a"), "=1+2", { value: "3" }],
    ["={{ var.mg }}", new FieldN("a"), "={{ var.mg }}", { value: null }],
  ])("%j", (text, field, expression, value) => {
    shown(field, "");
    // An expression is already there, so a row that expects null proves that evaluating removes it
    // and not merely that none was set.
    field.setExpr("=old");
    // Besides returning the value, this call updates the attribute checked next, so the order of
    // the two matters.
    expect(field.evalExpr(text)).toEqual(value);
    expect(field.node!.getAttribute("data-expr")).toBe(expression);
  });
});

describe("rendering", () => {
  // `_noval` marks more than missing text: a lone break counts as empty, and the logical switch
  // carries the mark at its default 0 although it shows "nie". A readonly field loses the class
  // `locked` even when both are set. Settings may be functions of the field, as the default that
  // gives its name "a".
  it.each<[string, Field, string]>([
    [
      "empty",
      new Field("a", "A"),
      '&#8203<label data-for="a" class="_noval">A</label><div class="_noval Field" data-name="a"></div>',
    ],
    [
      "emptied",
      new FieldHtml("a").setDefault("<br>"),
      '<div class="_noval FieldHtml" data-name="a"><br></div>',
    ],
    ["without title", new Field("a").setDefault("x"), '<div class="Field" data-name="a">x</div>'],
    [
      "default 0",
      new FieldSwitchLogical("a", "A"),
      '&#8203<label data-for="a" class="_noval">A</label><div class="_noval FieldSwitchLogical hasActions" data-name="a" data-prop-value="0">nie</div>',
    ],
    [
      "all states",
      new Field("a", "A")
        .onNextLine()
        .setLock()
        .dontCopy()
        .invisible()
        .minor()
        .highlight({ field: ["x", "y"], label: true })
        .setMinText(5)
        .setDefault((field: Field) => field.name),
      '<br /><label data-for="a" class="invisible highlight">A</label><div class="Field locked dontCopy invisible minor highlight-x highlight-y" data-name="a" style="min-width: 5ch">a</div>',
    ],
    [
      "readonly wins",
      new Field("a")
        .setLock()
        .readonly((field: Field) => field.name === "a")
        .showOnlyInEditor()
        .setDefault("x"),
      '<div class="_noval Field readonly" data-name="a">x</div>',
    ],
    [
      "error and expression",
      new Field("a").setDefault({ value: "x", expr: "=x", error: "zle" }),
      '<div class="Field" data-name="a" data-expr="=x" data-error="zle">x</div>',
    ],
    [
      "null default",
      new FieldBool("a").setDefault(null),
      '<div class="_noval FieldBool hasActions" data-name="a"></div>',
    ],
    ["caption", new FieldLabel("a", "<b>A</b>"), '&#8203<label data-for="a" class=""><b>A</b></label>'],
    ["heading", new FieldLabel("a", "").heading(), "<br /><br />"],
    ["address", new FieldAddress("a"), '<div class="_noval Field hasActions" data-name="a"></div>'],
  ])("%s", (_name, field, html) => {
    // Compared as a plain string, so the order of classes and attributes is part of the
    // expectation.
    expect(field.toHtml()).toBe(html);
    // Rendering must not bind the field, which is done separately when there is an element.
    expect(field.node).toBeUndefined();
  });
});

describe("months", () => {
  // The days are chosen to trip a careless walk. From 30 November, adding a month at a time would
  // go from 30 January to 30 February, which `Date` turns into 2 March, and "2026/02" would be
  // lost. The end falls on the first, so comparing days instead of months would lose it too.
  const months = (sortAsc?: boolean) =>
    new MonthList("a", "", "", [], {
      startDate: new Date(2025, 10, 30),
      endDate: new Date(2026, 1, 1),
      sortAsc,
    }).values.map((item) => "id" in item && item.id);

  it("run without a gap from any day, in the order asked for", () => {
    // A missing order is not the same as false: both put the item without an id first, but only
    // false turns the months round.
    expect(months()).toEqual([null, "2025/11", "2025/12", "2026/01", "2026/02"]);
    expect(months(true)).toEqual(["2025/11", "2025/12", "2026/01", "2026/02", null]);
    expect(months(false)).toEqual([null, "2026/02", "2026/01", "2025/12", "2025/11"]);
  });
});

describe("in an editor", () => {
  // A chain: b is twice a, and c looks only at b, so a change of a reaches c through b alone. When
  // a is "0" and nothing forces the calculation, b returns undefined, which leaves its value as it
  // is.
  const definition = () =>
    new Section("x", "X", "", [
      new FieldN("a"),
      new FieldN("b").setCalc(["a"], (data, _field, force) =>
        data["a"]!.value === "0" && !force ? undefined : Number(data["a"]!.value) * 2,
      ),
      new FieldN("c").setCalc(["b"], (data, field: Field) => {
        // The calculation may set an error on its field and still give no value; c stays without
        // text.
        if (Number(data["b"]!.value) > 10) field.setError("veľa");
        return undefined;
      }),
    ]);

  it("calculates one section of a kind from its own fields, through the events of the editor", () => {
    const section = definition();
    // Both sections share one definition. `replace` turns each letter into a div of that name;
    // those of the first section are empty and those of the second hold 1, so a write into the
    // wrong section shows.
    const editor = fakeEditor(
      [section],
      '<section data-x-id="1" data-type="x">' +
        "abc".replace(/./g, '<div data-name="$&"></div>') +
        '</section><section data-x-id="2" data-type="x">' +
        "abc".replace(/./g, '<div data-name="$&">1</div>') +
        "</section>",
    );
    const [first, second] = editor.sections();
    // Entering decides which section's elements the shared fields write to.
    editor.enter(first!);
    section.byName("a").setValue(7);
    // a is 7, b becomes 14 and c is empty, which reads "714" together. As 14 is above 10, c also
    // gets its error.
    expect(first!.textContent).toBe("714");
    expect(findFieldElement(first!, "c")!.getAttribute("data-error")).toBe("veľa");
    expect(second!.textContent).toBe("111");
    expect(second!.innerHTML).not.toContain("data-error");

    editor.enter(second!);
    section.byName("a").setValue(0);
    // a is now 0, but b declines to calculate and keeps its 1, as does c.
    expect(second!.textContent).toBe("011");
    // A recalculation asked for outright passes `force`, so b now becomes 0 * 2.
    section.byName("b").recalc();
    expect(second!.textContent).toBe("001");
    // The number 0 comes back as a string, which is why the calculation of b compares with "0".
    expect(section.byName("a").getValue()).toMatchObject({ value: "0" });
  });

  it("tells of a value only when the doctor set it", () => {
    const calls: unknown[] = [];
    const section = new Section("x", "", "", [new Field("a").onSetValue((value) => calls.push(value.value))]);
    const editor = fakeEditor([section], section.toHtml(1));
    editor.enter(editor.sections()[0]!);
    // The second argument marks a write by the program. It silences both the callback and the
    // event, so two writes leave one entry in each list.
    section.byName("a").setValue("1").setValue("2", true);
    expect(calls).toEqual(["1"]);
    expect(editor.events).toEqual(["multi-editor:set-field-editor-value"]);
  });
});

it("gives every class its own name for the styles, but for the address", () => {
  // The index exports constants too, hence the test of the prototype. `Field` itself drops out, as
  // its prototype is no instance of itself.
  const classes = Object.values(fields).filter(
    (one) => typeof one === "function" && one.prototype instanceof Field,
  ) as (typeof Field)[];
  // `_our` is a static that subclasses inherit. One that forgets to override it would carry its
  // parent's name and fail here; `FieldAddress` is expected to keep "Field", as its rendered class
  // above shows.
  for (const one of classes) expect(one._our).toBe(one === FieldAddress ? "Field" : one.name);
  expect(() => new Field("a").expandHistory("x")).toThrow(
    "Expanding history is only supported in FieldSearch",
  );
});
