/*
 * Specifies how a Section is declared, drawn as HTML, filled with last values and evaluated
 * against a page. Declaration tests look mainly at the object itself; the later ones go through
 * `toHtml` and often parse the result, since properties, errors and hidden states are then written
 * to the element and read from it. One definition can serve several elements, so two evaluation
 * tests place a second section of the same kind beside the first and check that each keeps its own
 * state.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { fakeEditor } from "../../../test/fake-editor.ts";
import { findFieldElement, parseHtml } from "../dom.ts";
import { Field, FieldHtml } from "../fields/index.ts";
import { type CodeAndShortcut, Section, SectionText } from "./index.ts";

// A console spy left in place would swallow messages and carry its counted calls into the next
// test.
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Cuts out the opening tag only, so attributes of inner elements can't satisfy an assertion. Html
 * that starts with anything else gives null here, and the test fails on the index.
 */
const tagOf = (html: string) => /^<section[^>]*>/.exec(html)![0];

describe("declaration", () => {
  it("takes a code, or code and shortcut, and nothing else", () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    expect(new Section("x", "X")).toMatchObject({ code: "x", shortcut: "x" });
    expect(new Section(["x", "y"], "X")).toMatchObject({ code: "x", shortcut: "y" });
    // The cast gets a one-element array past the compiler, so that the check at run time is
    // reached.
    expect(() => new Section(["x"] as unknown as CodeAndShortcut, "X")).toThrow(
      "Section code/shortcut configuration must be either a string or array of exactly 2 values",
    );
  });

  it("names a nameless field after the section and reports a second one", () => {
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    const section = new Section("x", "X", "", [new Field(""), new Field("")]);
    // The second nameless field is reported but kept, so both carry the section's code as their
    // name.
    expect(section.fields.map((field) => field.name)).toEqual(["x", "x"]);
    expect(error).toHaveBeenCalledExactlyOnceWith("only one default field allowed", "x");
  });

  it("leaves fields alone that say themselves whether they take the last value", () => {
    const section = new Section("x", "", "", [
      new Field("a").useLastValue(false),
      new Field("b"),
    ]).useLastValue();
    // The section's own call reaches only `b`; the explicit false on `a` wins, although it was set
    // earlier.
    expect(section.fields.map((field) => field._useLastValue)).toEqual([false, true]);
  });

  it("turns another kind into this one with changes", () => {
    class Own extends Section {
      constructor() {
        super("r", "Recept", "", [new Field("a"), new Field("b")]);
        // `splice` returns the removed fields, but what counts is the array it changed in place:
        // `a` is gone and `b` stays. The nameless field that replaces `a` is named after the new
        // code, "r-p", not after "r".
        this._modify("r-p", "Hradený pacientom", "popis", (fields) => fields.splice(0, 1, new Field("")));
      }
    }
    const section = new Own();
    expect(section).toMatchObject({ code: "r-p", shortcut: "r-p", description: "popis" });
    expect(Object.keys(section.byName())).toEqual(["r-p", "b"]);
    expect(section.title().toHtml()).toBe('<label class="section-label">Hradený pacientom:</label>');
  });

  it("opens a group that prefers some kinds", () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    const group = new Section("g", "G")
      .preferSections(["a"])
      .makeGroupable()
      .preferSections(({ code }) => [code]);
    // Of the two `preferSections` calls, one before and one after `makeGroupable`, just one warns.
    // The later one determines the list, and its callback receives the section itself, hence "g".
    expect(warn).toHaveBeenCalledOnce();
    expect(group.getPreferredSections()).toEqual(["g"]);
    // No field was declared, so "action" comes from making the section groupable.
    expect(group.fields.map((field) => field.name)).toEqual(["action"]);
    expect(group.sectionToAppend).toBeInstanceOf(SectionText);
    expect(tagOf(group.toHtml(4))).toBe(
      '<section data-x-id="4" data-type="g" data-group="true" class="can-collapse group-parent">',
    );
  });
});

describe("rendering", () => {
  it("takes its id from the editor, and none when there is none", () => {
    const section = new SectionText();
    let id = 4;
    // Counts up before it returns, so the two renderings with an editor get 5 and 6: one id is
    // drawn for each. An id of 0 counts as none, like a missing argument.
    const editor = { _getNextSectionId: () => ++id };
    const tags = [section.toHtml(editor), section.toHtml(editor), section.toHtml(0), section.toHtml()].map(
      tagOf,
    );
    expect(tags.map((tag) => /data-x-id="(\d*)"/.exec(tag)![1])).toEqual(["5", "6", "", ""]);
  });

  // The levels change at 10 and at 20, and 19 is still "warn". It is given as text to show that
  // numeric strings are ranked, too.
  it.each([
    [undefined, ""],
    [0, ""],
    [5, "normal"],
    [10, "warn"],
    ["19", "warn"],
    [20, "important"],
  ])("draws the priority %s as %j", (priority, level) => {
    const html = new Section("x", "X").setProp("priority", priority).toHtml(1);
    // The space in the pattern keeps it from matching the `data-priority` attribute; it finds only
    // a class such as "priority warn". No match becomes "", the expected level of an absent
    // priority.
    expect(/priority (\w+)/.exec(html)?.[1] ?? "").toBe(level);
    expect(tagOf(html).includes("data-priority")).toBe(level !== "");
  });

  it("writes properties and reads them from the element; empty ones are gone", () => {
    const section = new Section("x", "X").collapsible(true, true);
    // `sys: false` and `parent: 0` count as empty and leave no attribute, and `type` adds none
    // beside the `data-type` that is there anyway. The quote in `objId` would end the attribute
    // early if it weren't escaped.
    section.setProps({ type: "x", objId: 'a"b', data: { a: [1] }, sys: false, parent: 0, comment: "áno" });
    const element = parseHtml(section.toHtml(1)).getElementsByTagName("section")[0]!;
    expect(element.getAttributeNames()).toEqual([
      "data-x-id",
      "data-type",
      "class",
      "data-obj-id",
      "data-data",
      "data-comment",
    ]);
    // Reading reverses the writing: the quote is back, and `data` is an object again, not its JSON
    // text.
    expect([section.getProp("objId", element), section.getProp("data", element)]).toEqual([
      'a"b',
      { a: [1] },
    ]);
    // A function, because the setters below change the element in place and the icons must be read
    // anew afterwards.
    const icons = () => Array.from(element.getElementsByTagName("i"), (icon) => icon.textContent);
    expect(icons()).toEqual(["comment", "remove_circle", "add_circle"]);
    // With an element given, the setters update the page without a new rendering: the empty
    // comment takes its icon and attribute away, and priority 20 brings its own icon.
    section.setComment("", element);
    section.setPriority(20, element);
    expect(icons()).toEqual(["priority_high", "remove_circle", "add_circle"]);
    expect(element.getAttribute("data-comment")).toBeNull();
    expect(section.reset().toHtml(2)).not.toContain("obj-id");
    // A page reads such a comment as a list.
    expect(section.setProp("comment", [5, "x"]).toHtml(1)).toContain('data-comment="[5,&quot;x&quot;]"');
  });

  it.each([
    [{ text: "A", width: false }, '<label class="section-label has-info">A:</label>'],
    [
      { text: 'A "b"', width: 40 },
      '<label class="section-label truncate has-info" title="A &quot;b&quot;" style="width:40ch">A "b":</label>',
    ],
    [{ text: "", width: 40 }, ""],
  ] as const)("labels %j", ({ text, width }, label) => {
    // An empty text yields no label at all, even with an info and a width set. With a width, the
    // full text is repeated in `title`, where its quotes are escaped.
    const section = new Section("x", text).info("i");
    if (width) section.title().setMaxText(width);
    expect(section.title().toHtml()).toBe(label);
  });
});

describe("last values", () => {
  const history = {
    r: { id: 1, order: 0, props: { type: "r" }, value: { a: { value: "včera", props: { id: 3 } } } },
  };

  it("come from the newest section of the kind, asked for once in a rendering", () => {
    // Answers false for a kind without history, the same value that `findLastValue` gives when
    // there is no host.
    const find = vi.fn((code: "r") => history[code] ?? false);
    const section = new Section("r", "R", "", [
      new Field("a"),
      new Field("b").setDefault("dnes"),
    ]).useLastValue();
    section.setContext({ appData: { editorHelpers: () => ({ findLastSectionInHistory: find }) } });
    // The history knows only `a`, whose stored id comes along as `data-id`. `b` has no last value
    // and falls back to its default.
    expect(section.toHtml(1).match(/data-name.*?<\/div>/g)).toEqual([
      'data-name="a" data-id="3">včera</div>',
      'data-name="b">dnes</div>',
    ]);
    // Two fields want a last value, yet the host is asked once. The second rendering asks again,
    // so the answer isn't kept beyond one `toHtml` and newer history can show up.
    expect(find).toHaveBeenCalledOnce();
    section.toHtml(1);
    expect(find).toHaveBeenCalledTimes(2);
  });

  it("are none without a host", () => {
    expect(new Section("r", "R").findLastValue("a")).toBe(false);
  });
});

describe("evaluation", () => {
  it("hides fields with their labels, and other sections, by the data of this one", () => {
    const section = new Section("x", "X", "", [
      new Field("a"),
      new Field("b", "B").showIf((data) => data["a"]!.value === "1"),
      new FieldHtml("c").showIf((data) => data["b"] !== undefined),
    ]).showIf(9, (data) => data["a"]!.value === "1");
    // Section 2 has the same definition as section 1 and must stay untouched; section 9 is the
    // target of the section-level rule.
    const html = [section.toHtml(1), section.toHtml(2)].join("") + new SectionText().toHtml(9);
    const editor = fakeEditor([section], html);
    const [first, second, other] = editor.sections();
    // Collects the names of the tags marked hidden, in document order. A field with a label, like
    // `b`, adds two, and one without, like `c`, a single div.
    const hidden = () => [...first!.outerHTML.matchAll(/<(\w+)[^>]*hidden/g)].map((match) => match[1]);

    section.evaluateFields(first!);
    // `a` is empty, so `b` disappears with its label, and section 9 too. `c` is still shown,
    // because `b` was visible when the evaluation began.
    expect([hidden(), other!.classList.contains("hidden")]).toEqual([["label", "div"], true]);
    // `b` was hidden when this evaluation began, so the rule of `c` does not see it.
    findFieldElement(first!, "a")!.textContent = "1";
    section.evaluateFields(first!);
    expect([hidden(), other!.classList.contains("hidden")]).toEqual([["div"], false]);
    expect(second!.outerHTML).not.toContain("hidden");
  });

  it("lets each validator see what the ones before it found, in its own section only", () => {
    const seen: unknown[] = [];
    // The first validator sets or clears the error on the definition, the second records what
    // `data` then says. It is passed in an array, the other form that `validate` takes.
    const section = new Section("x", "X", "", [new Field("a")])
      .validate((data, definition: Section) =>
        definition.byName("a").setError(data["a"]!.value ? false : "chýba"),
      )
      .validate([(data, _definition, changed) => seen.push([data["a"]!.error, changed])]);
    // The second section is written by hand to hold a value, since the definition would draw `a`
    // empty again.
    const editor = fakeEditor(
      [section],
      `${section.toHtml(1)}<section data-x-id="2" data-type="x"><div data-name="a">1</div></section>`,
    );
    const [first, second] = editor.sections();
    for (const element of [first!, second!]) {
      // Both elements share one definition, so each is entered before its own evaluation.
      editor.enter(element);
      section.evaluateValidate(element, true);
    }
    // The second entry is false, not "chýba": the error found in the first element didn't stick to
    // the shared field. The `true` passed to `evaluateValidate` arrives as `changed`.
    expect(seen).toEqual([
      ["chýba", true],
      [false, true],
    ]);
    expect([first!, second!].map((element) => element.outerHTML.includes("data-error"))).toEqual([
      true,
      false,
    ]);
  });

  it("offers the actions that the section's data allow", () => {
    const section = new Section("x", "X", "", [new Field("a").setDefault("1")]).addActions([
      { label: "vždy", event: "e" },
      { label: "dva", event: "e", isAvailable: (data) => data["a"]!.value === "2" },
    ]);
    const element = parseHtml(section.toHtml(1));
    // `a` holds its default "1", so the action that asks for "2" is left out. An action without
    // `isAvailable` is offered regardless.
    expect(section.getActions(element).map((action) => action.label)).toEqual(["vždy"]);
  });
});
