/*
 * Drives the section operations through a page and checks what is left: the record's lines, the
 * order of its ids, the place of the caret and the events for the host. One page serves all the
 * tests, so every test first loads a record of its own, built from small pieces of markup. Then it
 * acts with keys, as a user would, or calls a method of the editor by its name. Reading the events
 * also takes them away, so an assertion sees those since the last reading.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";

let site: EditorSite;
let editor: EditorDriver;
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
});
afterAll(() => site?.close());

/**
 * The attributes stand behind the id, so a caller may add a class or data of its own. The empty
 * aside has to keep this exact form: a test below swaps it for one with a folding icon by plain
 * text replacement.
 */
const section = (code: string, id: number, fields = "", attributes = "") =>
  `<section data-type="${code}" data-x-id="${id}" ${attributes}><aside></aside>${fields}</section>`;
const text = (id: number, content: string) =>
  section("t", id, `<div class="FieldHtml" data-name="t">${content}<br></div>`);
const lv = (id: number) =>
  section(
    "lv",
    id,
    `<div class="FieldSearch" data-name="id"></div><div class="Field" data-name="value">${id}</div>`,
  );
const appointment = (id: number, objId: string, time = "2026-05-04T07:00:00.000Z") =>
  section(
    "obj",
    id,
    `<div class="FieldDateTime" data-name="time" data-prop-value="${time}">04.05.2026 09:00</div>`,
    `data-obj-id="${objId}"`,
  );
const group = (id: number) =>
  section(
    "b-ine",
    id,
    '<div class="FieldAction" data-name="action"></div>',
    'data-group="true" class="can-collapse group-parent"',
  );

const start = async (html: string, options?: object) => {
  await editor.start(html, options);
  await editor.events();
};
const ids = () =>
  editor.page.evaluate(() =>
    [...window.shown.editor.elEdit.querySelectorAll("section")].map(({ dataset }) => Number(dataset["xId"])),
  );
/** Runs an operation of the editor on the section with that id. */
const run = (operation: string, id?: number) =>
  editor.page.evaluate(
    ([name, wanted]) => {
      const { editor: shown } = window.shown;
      // Without an id the selector looks for "undefined" and finds nothing: the operation gets
      // null and goes by the selection, as moving does.
      const found = shown.elEdit.querySelector(`section[data-x-id="${wanted}"]`);
      (shown as unknown as { [operation: string]: (section: Element | null) => void })[name as string]!(
        found,
      );
    },
    [operation, id],
  );

describe("inserting", () => {
  // The text on both sides of the caret decides. A lone sign before it with nothing behind counts
  // as unwritten and is replaced; after Home nothing stands before the caret, but "text" stands
  // behind it, so the new section goes after.
  it.each([
    ["an empty text is replaced", "", [], ["vd:"]],
    ["so is a lone trigger sign", "", ["."], ["vd:"]],
    ["a written text stays", "text", ["End"], ["t: text", "vd:"]],
    ["also with the caret at its start", "text", ["Home"], ["t: text", "vd:"]],
  ])("%s", async (_, content, keys, lines) => {
    await start(text(1, content));
    for (const key of keys) await editor.press(key);
    await editor.press("Control+Digit1");
    expect(await editor.lines()).toEqual(lines);
  });

  it("adds what belongs behind a group only at the end of the record", async () => {
    await start(text(1, "a"));
    // The dot ends the shortcut, and the line it was typed in goes away with it. The closing text
    // is a follower that the group brings because nothing stands behind it; the caret returns from
    // there to the group's title.
    await editor.press("End").press("Enter").type("b-ine.");
    expect(await editor.lines()).toEqual(["t: a", "b-ine:", "t:"]);
    expect(await editor.caret()).toBe("b-ine.title:");
    await editor.press("Control+z");
    expect(await editor.lines()).toEqual(["t: a|b-ine."]);
  });

  it("does nothing in a fixed form, where Tab stays in the last field", async () => {
    await start(text(1, "a"), { disableInsertSection: true, disableRemoveSection: true });
    // Inserting, Tab and removing are tried in turn. Tab finds no further field and enters the
    // last one anew, which is why the caret ends before the a although End had put it behind.
    await editor.press("Control+Digit1", "End", "Tab", "Control+Insert", "Control+Delete");
    expect(await editor.lines()).toEqual(["t: a"]);
    expect(await editor.place()).toBe("t.t:|a");
  });
});

describe("removing", () => {
  it("leaves an empty text behind the last section, and comes back with one step of undo", async () => {
    await start(text(4, "jediný"));
    await editor.press("End", "Control+Delete");
    expect(await editor.lines()).toEqual(["t:"]);
    // With no neighbour left the editor puts in an empty text, so the insertion is reported after
    // the removal.
    expect(await editor.events()).toEqual(["ui-message-clean", "section-removed", "section-inserted"]);
    await editor.press("Control+z");
    expect(await editor.place()).toBe("t.t:jediný|");
    await editor.press("Control+Shift+Z");
    expect(await editor.lines()).toEqual(["t:"]);
  });

  it("leaves the values of the section behind as they are", async () => {
    const type = '<div class="FieldList hasActions" data-name="type" data-prop-value="K">Kontrola</div>';
    await start(text(1, "a") + text(2, "b") + section("obj", 3, type));
    await editor.press("Shift+ArrowDown", "Backspace", "Control+End");
    expect((await editor.content())["obj"]![0]!.value["type"]!.props).toEqual({ propValue: "K" });
  });

  it("takes the members of a folded group along, and reports their appointments", async () => {
    await start(text(1, "a") + group(2) + appointment(3, "x") + text(4, "b") + appointment(5, "y"));
    await run("focusSection", 2);
    await run("collapseSection", 2);
    await run("removeSection", 2);
    expect(await ids()).toEqual([1]);
    const events = await editor.page.evaluate(() =>
      window.shown.events.map(({ name, detail }) => [
        name,
        [detail].flat().map((one) => (one as { data?: { id: number } }).data?.id),
      ]),
    );
    // The head is reported alone; the second event names the members that are appointments, 3 and
    // 5. The text 4 goes too but is not mentioned.
    expect(events.filter(([name]) => name !== "ui-message-clean")).toEqual([
      ["section-removed", [2]],
      ["section-removed-bulk", [3, 5]],
    ]);
  });
});

it("writes nothing into a result that is folded away", async () => {
  const icon = '<aside><i class="section-collapse">-</i></aside>';
  await start(group(1).replace("<aside></aside>", icon) + lv(2) + text(3, "a"));
  await editor.page.locator("[data-name=value]").click();
  await editor.press().pause();
  // The caret stands in the value 2 when its section is hidden. The 9 typed afterwards must
  // neither change that value nor join the a; it becomes a text of its own.
  await editor.page.locator(".section-collapse").click();
  await editor.press().pause().type("9");
  expect((await editor.content())["lv"]![0]!.value["value"]!.value).toBe("2");
  expect(await editor.lines()).toContain("t: 9");
});

it("keeps what was written behind a folded group when the group is removed", async () => {
  await start(group(1) + lv(2));
  await run("focusSection", 1);
  await run("collapseSection", 1);
  // This text is written after the folding, so it is no folded member and outlives the removal,
  // while the lv goes with its head.
  await editor.press("Control+End").type("nové");
  await run("removeSection", 1);
  expect(await editor.lines()).toEqual(["t: nové"]);
});

describe("moving", () => {
  // Group 2 is folded over its member 3, so a move passes both at once: 4 moved up lands before 2,
  // not between 2 and 3, and 1 moved down lands behind 3.
  it.each([
    ["up past a folded group, before its head", 4, "moveSectionUp", [1, 4, 2, 3, 5]],
    ["down past one, behind its last member", 1, "moveSectionDown", [2, 3, 1, 4, 5]],
    ["a folded group with its members", 2, "moveSectionDown", [1, 4, 2, 3, 5]],
    ["not beyond the first", 1, "moveSectionUp", [1, 2, 3, 4, 5]],
    ["nor the last", 5, "moveSectionDown", [1, 2, 3, 4, 5]],
  ])("%s", async (_, id, operation, order) => {
    // The group ends at the next group section.
    const other = group(4);
    await start(text(1, "a") + group(2) + lv(3) + other + text(5, "e"));
    await run("focusSection", 2);
    await run("collapseSection", 2);
    await run("focusSection", id);
    await run(operation);
    expect(await ids()).toEqual(order);
  });
});

describe("undo", () => {
  it("brings sections back to where they were moved from, and there again", async () => {
    await start(text(1, "a") + text(2, "b"));
    await editor.press("Control+ArrowDown", "Control+z");
    expect(await ids()).toEqual([1, 2]);
    await editor.press("Control+Shift+Z");
    expect(await ids()).toEqual([2, 1]);
  });

  it("tells the calendar of appointments that it takes away or brings back, and of no other section", async () => {
    await start(text(1, "a") + appointment(2, "x"));
    await run("focusSection", 2);
    await editor.press("Control+Delete");
    await editor.events();
    await editor.press("Control+z");
    // An appointment brought back by undo is reported as changed, one taken away by redo as
    // removed.
    expect(await editor.events()).toEqual(["section-changed"]);
    await editor.press("Control+Shift+Z");
    expect(await editor.events()).toEqual(["section-removed"]);
    await editor.press("Control+Digit1", "Control+z");
    expect(await editor.events()).toEqual(["section-inserted"]);
  });

  it("tells of an appointment that is left without its time", async () => {
    await start(text(1, "a") + appointment(2, "x"));
    await run("focusSection", 2);
    await editor.press("End", "Shift+Home", "Backspace").type("10:45").press("Alt+ArrowUp");
    expect(await editor.events()).toEqual(["section-changed"]);
    // Two steps back end between the emptying and the typing: the field holds neither 09:00 nor
    // 10:45, and leaving it so has to be reported as well.
    await editor.press("Control+z", "Control+z");
    expect(await editor.lines()).toEqual(["t: a", "obj:"]);
    await editor.press("Alt+ArrowUp");
    expect(await editor.events()).toEqual(["section-changed"]);
  });

  it("may bring back a text that was never taken over; leaving the field takes it over", async () => {
    await start(section("td", 1, '<div class="FieldDate" data-name="from"></div>') + text(2, "a"));
    // Tab turns 1.2.24 into 01.02.2024 and goes on to the text. The two undos take back the
    // written word and then that conversion, which leaves the raw letters until the field is left
    // again.
    await editor
      .press("Tab", "Shift+Tab")
      .type("1.2.24")
      .press("Tab")
      .type("text")
      .press("Control+z", "Control+z");
    expect(await editor.lines()).toEqual(["td: 1.2.24", "t: a"]);
    await editor.press("Tab");
    expect(await editor.lines()).toEqual(["td: 01.02.2024", "t: a"]);
  });
});

describe("what the host asks for", () => {
  const execute = (action: object) =>
    editor.page.evaluate((asked) => window.shown.editor.executeFieldAction(asked), action);

  it("applies a template, a text and a link to a new record, in this order", async () => {
    await start("");
    const template = { content: text(1, "zo vzoru") };
    const sections = { t: "doplnené", link: { label: "ecasenka", ref: "123" } };
    await execute({ data: { action: "apply_dekurz", apply: { template, sections } } });
    expect(await editor.lines()).toEqual(["t: zo vzoru", "t: doplnené", "link: eČasenka, 123"]);
  });

  it("inserts found sections at the field that it names, and does nothing for one that is gone", async () => {
    await start(text(1, "a") + text(2, "b"));
    const found = { id: 9, order: 0, props: { type: "t" }, value: { t: { value: "z histórie" } } };
    const data = { action: "insert_section", section: found };
    await execute({ field: "t", section: 1, data });
    await execute({ field: "t", section: 77, data });
    await execute({ field: "t", data });
    expect(await editor.lines()).toEqual(["t: a", "t: z histórie", "t: b"]);
    // The found section does not bring its id 9 along; in this record it gets 3, the next one
    // free.
    expect(await ids()).toEqual([1, 3, 2]);
  });
});
