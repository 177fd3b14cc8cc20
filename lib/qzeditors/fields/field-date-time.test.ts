/*
 * Types raw editor HTML into date and time fields through a fake editor and compares what the
 * field element holds afterwards. `edit` renders a section and enters it, and `commit` runs
 * `evalExpr` and then `setValue` on the field bound there, as an expression or a template text is
 * recognised before the value is written. The clock is frozen, so results that depend on today are
 * constant. The expected instants also need a local time one hour ahead of UTC in winter and two
 * in summer.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { fakeEditor } from "../../../test/fake-editor.ts";
import { parseValue } from "../data/read.ts";
import type { EditorOptions } from "../editor-interface.ts";
import { Section } from "../sections/index.ts";
import { type DateInput, type Field, FieldDate, FieldDateTime, FieldTime } from "./index.ts";

beforeEach(() => {
  // Months count from 0, so now is 15 May 2024, 10:30 local time; "+3" therefore gives 18.05.2024
  // 10:30.
  vi.useFakeTimers({ now: new Date(2024, 4, 15, 10, 30) });
});
afterEach(() => {
  vi.useRealTimers();
});

/** An editor with one section that holds the fields, rendered and entered. */
function edit(fields: Field[], options: EditorOptions = {}) {
  // The section is rendered with the id 1 and then entered, which ties its fields to real
  // elements. `evalExpr` reads `isTemplate` from these options through the field's editor.
  const section = new Section("x", "X", "", fields);
  const editor = fakeEditor([section], section.toHtml(1));
  Object.assign(editor.options, options);
  editor.enter(editor.sections()[0]!);
  return section;
}

/** What the field element holds after its text was committed: text, instant, expression. */
function commit(field: FieldDateTime, html: string, options?: EditorOptions) {
  const bound = edit([field], options).byName<FieldDateTime>(field.name);
  bound.setValue(bound.evalExpr(html));
  const node = bound.node!;
  return [node.textContent, node.getAttribute("data-prop-value"), node.getAttribute("data-expr")];
}

describe("date and time fields", () => {
  // A day without an hour is stored as local midnight, so 15.03.2024 becomes 23:00 UTC of the
  // 14th, while "=zajtra" keeps the present hour. With `yearWillDo`, "2010" stays as typed and its
  // first day is stored, but "1503" is still 15 March. Text that gives no date leaves the element
  // empty, without instant or expression.
  it.each<[string, FieldDateTime, string, (string | null)[]]>([
    [
      "date and time",
      new FieldDateTime("a"),
      "15.3.2024&nbsp;8:30",
      ["15.03.2024 08:30", "2024-03-15T07:30:00.000Z", null],
    ],
    ["digits", new FieldDate("a"), "150324&nbsp;<br>", ["15.03.2024", "2024-03-14T23:00:00.000Z", null]],
    ["duration", new FieldDateTime("a"), "+3", ["18.05.2024 10:30", "2024-05-18T08:30:00.000Z", null]],
    ["time", new FieldTime("a"), "0830", ["08:30", "2024-05-15T06:30:00.000Z", null]],
    [
      "expression",
      new FieldDate("a"),
      "=zajtra&nbsp;",
      ["16.05.2024", "2024-05-16T08:30:00.000Z", "=zajtra"],
    ],
    [
      "year of a beginning",
      new FieldDate("a").yearWillDo(),
      "2010",
      ["2010", "2009-12-31T23:00:00.000Z", null],
    ],
    ["its month", new FieldDate("a").yearWillDo(), "5/2020", ["5/2020", "2020-04-30T22:00:00.000Z", null]],
    [
      "day like a year",
      new FieldDate("a").yearWillDo(),
      "1503",
      ["15.03.2024", "2024-03-14T23:00:00.000Z", null],
    ],
    ["word without =", new FieldDate("a"), "zajtra", ["", null, null]],
    ["no expression", new FieldDate("a"), "=xyz", ["", null, null]],
    ["expression without result", new FieldDate("a"), "=1+2", ["", null, null]],
    ["blank", new FieldDate("a"), "&nbsp;", ["", null, null]],
  ])("take a typed text: %s", (_name, field, html, element) => {
    expect(commit(field, html)).toEqual(element);
  });

  // A text counts from today if it gives different dates seen from 2001 and from 2002; then it is
  // kept as typed, also as the expression. "5.4." is a fixed day, here the first one after 15 May
  // 2024, and "=3m" is an expression already, so its result is shown beside it.
  it.each<[FieldDateTime, string, (string | null)[]]>([
    [new FieldDate("a").ahead(), "o 3 mesiace&nbsp;", ["o 3 mesiace", "o 3 mesiace"]],
    [new FieldDateTime("a"), "+14", ["+14", "+14"]],
    [new FieldDate("a").yearWillDo(), "10 rokov", ["10 rokov", "10 rokov"]],
    [new FieldDate("a"), "=3m", ["15.08.2024", "=3m"]],
    [new FieldDate("a").ahead(), "5.4.", ["05.04.2025", null]],
    [new FieldDate("a").yearWillDo(), "2010", ["2010", null]],
    [new FieldTime("a"), "8:00", ["08:00", null]],
  ])("keep in a template what counts from today: %o %s", (field, typed, kept) => {
    const [text, , expression] = commit(field, typed, { isTemplate: true });
    expect([text, expression]).toEqual(kept);
  });

  // Numbers are seconds since 1970, so 0 shows as 01:00 in local time. An object passes unchanged,
  // with its own text, and an invalid date shows nothing.
  it.each<[DateInput, string]>([
    [true, "15.05.2024 10:30"],
    [0, "01.01.1970 01:00"],
    [new Date(2024, 0, 2, 3, 4), "02.01.2024 03:04"],
    [new Date(Number.NaN), ""],
    [{ value: "31. mája", props: { value: "2024-05-31T00:00:00.000Z" } }, "31. mája"],
    [null, ""],
  ])("show %o", (value, text) => {
    const field = edit([new FieldDateTime("a")])
      .byName<FieldDateTime>("a")
      .setValue(value);
    expect(field.node!.textContent).toBe(text);
  });

  it("render a date as default", () => {
    expect(new FieldDate("a", "A").setDefault(new Date(2024, 0, 2)).toHtml()).toBe(
      '&#8203<label data-for="a" class="">A</label>' +
        '<div class="FieldDate hasActions" data-name="a" data-prop-value="2024-01-01T23:00:00.000Z">02.01.2024</div>',
    );
  });

  it("count durations from the reference date of their own section", () => {
    const section = new Section("x", "X", "", [
      new FieldDate("from"),
      new FieldDate("to").refDate((data) => data["from"]?.props?.["value"] as string),
    ]);
    // One section object renders both elements, so `reset` has to clear the first month before the
    // second is set. The months 1 and 2 are February and March.
    const html = [1, 2].map((month) => {
      section
        .reset()
        .byName<FieldDate>("from")
        .setValue(new Date(2024, month, 1));
      return section.toHtml(month);
    });
    const editor = fakeEditor([section], html.join(""));
    // Entering comes before `setValue`, as the same field objects serve both elements. "2 dni"
    // then counts from 1 February in the first and from 1 March in the second.
    const texts = editor.sections().map((element) => {
      editor.enter(element);
      section.byName("to").setValue("2 dni");
      return parseValue(element.innerHTML)["to"]!.value;
    });
    expect(texts).toEqual(["03.02.2024", "03.03.2024"]);
  });
});
