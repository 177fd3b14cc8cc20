/*
 * Presses keys in a browser page and compares what the record and the caret look like afterwards.
 * One site and one page serve all tests, and each test begins with `start`, which gives the editor
 * a record of its own. The results are read as short strings: a line such as "t: a" is a section's
 * kind and its values, and a caret such as "t.t:abc" is the kind, the field and the text before
 * the caret. Where those strings can't tell two places apart, the test looks into the page itself.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";

let site: EditorSite;
let editor: EditorDriver;
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
});
// If opening the site failed, `site` is still unset, and the first error should be the one that is
// reported.
afterAll(() => site?.close());

/**
 * The break at the end belongs to a text field's markup and doesn't show in `lines`, which gives
 * just "t: a".
 */
const text = (id: number, content: string) =>
  `<section data-type="t" data-x-id="${id}"><aside></aside><div class="FieldHtml" data-name="t">${content}<br></div></section>`;
/**
 * The caret starts in the first of them, which is why the tables below press Alt+ArrowDown first
 * to reach "b".
 */
const THREE = text(1, "a") + text(2, "b") + text(3, "c");

const priorities = () =>
  editor.page.evaluate(() =>
    [...window.shown.editor.elEdit.children].map((section) => section.getAttribute("data-priority")),
  );

describe("sections", () => {
  // The caret stands in the second of three texts.
  it.each<[string, string[], string[], string]>([
    ["a new one behind", ["Control+Insert"], ["t: a", "t: b", "t:", "t: c"], "t.t:"],
    ["by its other key", ["F1"], ["t: a", "t: b", "t:", "t: c"], "t.t:"],
    ["before", ["Control+Shift+Insert"], ["t: a", "t:", "t: b", "t: c"], "t.t:"],
    ["at the end", ["Control+End"], ["t: a", "t: b", "t: c", "t:"], "t.t:"],
    ["duplicated", ["Control+KeyD"], ["t: a", "t: b", "t:", "t: c"], "t.t:"],
    ["removed", ["Control+Delete"], ["t: a", "t: c"], "t.t:"],
    ["several removed", ["Alt+KeyO", "Alt+KeyO", "Control+Delete"], ["t: a"], "t.t:"],
    ["moved up", ["Control+ArrowUp"], ["t: b", "t: a", "t: c"], "t.t:"],
    ["moved down", ["Control+ArrowDown"], ["t: a", "t: c", "t: b"], "t.t:"],
    ["by the user's own key", ["Control+Digit2"], ["t: a", "t: b", "r: 1, 0, 1, nie", "t: c"], "r.id:"],
  ])("%s", async (_, keys, lines, caret) => {
    await editor.start(THREE);
    // In the row that removes several, Alt+O pressed twice selects "b" and "c", so a single
    // Ctrl+Delete leaves only "a".
    await editor.press("Alt+ArrowDown", ...keys);
    expect(await editor.lines()).toEqual(lines);
    expect(await editor.caret()).toBe(caret);
  });

  it("raise their priority with the keypad's plus, and lower it with its minus", async () => {
    await editor.start(THREE);
    // No arrow comes first, so it is the first section that changes. The others keep null, which
    // means no attribute at all.
    await editor.press("Control+NumpadAdd", "Control+NumpadAdd", "Control+NumpadAdd");
    expect(await priorities()).toEqual(["20", null, null]);
    await editor.press("Control+NumpadSubtract");
    expect(await priorities()).toEqual(["10", null, null]);
  });
});

it("leaves keys whose action is switched off to the page, and keeps them from the browser", async () => {
  const switches = ["disableInsertSection", "disableRemoveSection", "disableMoveSection"];
  const off = Object.fromEntries(switches.map((option) => [option, true]));
  const heard: string[] = [];
  await editor.page.exposeFunction("hear", (key: string) => heard.push(key));
  // Earlier than the editor's, as the page's own listener is.
  await editor.page.evaluate(() => {
    addEventListener("keydown", (event) => {
      const { hear } = window as unknown as { hear(key: string): void };
      if (event.key === "Control" || event.defaultPrevented) return;
      // Keys that were already prevented on arrival are skipped above. The rest are looked at
      // again once all listeners have run, so "true" means that the key came through to the page
      // and was still kept from the browser.
      setTimeout(() => hear(`${event.key} ${event.defaultPrevented}`));
    });
  });
  await editor.start(text(1, "jeden dva"), off);
  await editor.press("Control+Delete", "Control+ArrowDown", "Control+KeyD", "Control+Digit1", "F1");
  // Names follow the keyboard layout and not the key's position: Digit1 gives "+" here.
  expect(heard).toEqual(["Delete true", "ArrowDown true", "d true", "+ true", "F1 true"]);
  expect(await editor.lines()).toEqual(["t: jeden dva"]);
  // Emptied in place, because the function exposed to the page goes on pushing into this same
  // array.
  heard.length = 0;
  await editor.start(THREE);
  await editor.press("Control+Delete");
  // With removing switched on, the editor has prevented the key before the page's listener sees
  // it, so nothing is noted.
  expect(heard).toEqual([]);
});

it("inserts by Ctrl and a digit while a picker is open, and keeps other keys for the picker", async () => {
  await editor.start(text(1, "a"));
  await editor.press("End", "Enter", "Control+Space").type("xyz").press("Backspace", "Tab", "PageDown");
  // The bar stands for the line break made by Enter. What is typed while the picker is open goes
  // into the text, and Backspace takes the "z" back; Tab and PageDown change nothing in the
  // record.
  expect(await editor.lines()).toEqual(["t: a|xy"]);
  await editor.press("Control+Digit1");
  expect(await editor.lines()).toEqual(["t: a|xy", "vd:"]);
});

// Sections never merge by deleting at their edges, and one that loses its last letter stays as an
// empty one. A selection takes whole sections only when it reaches into the content of the next
// one; even after deleting all, one empty text is left to write into.
describe("deleting", () => {
  it.each<[string, string[], string[]]>([
    ["at the start of a text", ["Backspace"], ["t: a", "t: b", "t: c"]],
    ["at the end of a text", ["End", "Delete"], ["t: a", "t: b", "t: c"]],
    ["its only letter", ["End", "Backspace"], ["t: a", "t:", "t: c"]],
    ["its only letter before it", ["Delete"], ["t: a", "t:", "t: c"]],
    [
      "with Ctrl or Shift, nothing",
      ["End", "Control+Backspace", "Shift+Backspace"],
      ["t: a", "t: b", "t: c"],
    ],
    ["the selected text alone", ["Shift+End", "Delete"], ["t: a", "t:", "t: c"]],
    [
      "a selection up to the next section stays before it",
      ["Shift+ArrowDown", "Backspace"],
      ["t: a", "t:", "t: c"],
    ],
    ["one with a letter of it takes both", ["Shift+ArrowDown", "Shift+ArrowRight", "Backspace"], ["t: a"]],
    ["all", ["Control+KeyA", "Backspace"], ["t:"]],
  ])("%s", async (_, keys, lines) => {
    await editor.start(THREE);
    await editor.press("Alt+ArrowDown", ...keys);
    expect(await editor.lines()).toEqual(lines);
    // The caret still stands in a field.
    await editor.type("x");
    expect((await editor.lines()).join()).toContain("x");
  });
});

it("loses no letter that follows a move of the caret at once", async () => {
  await editor.start(text(1, "a"));
  const { keyboard } = editor.page;
  // Each letter is put before all the others, so the order is reversed: "ea", "dea", "cdea",
  // "bcdea". A letter typed before the caret had really moved would stand in the wrong place.
  for (const letter of "edcb") {
    await keyboard.press("Control+Home");
    await keyboard.type(letter);
  }
  expect(await editor.lines()).toEqual(["t: bcdea"]);
});

it("goes from field to field with the arrows at the ends of a text", async () => {
  await editor.start(text(1, "ab<br>cd") + text(2, "ef"));
  // The first press goes from "ab" to "cd" within the text, and only the second one leaves it.
  await editor.press("ArrowDown", "ArrowDown");
  expect(await editor.caret()).toBe("t.t:");
  // Both sections are of the same kind, so the caret's string would be equal in either; the id
  // tells which one it is.
  expect(await editor.page.evaluate(() => window.shown.editor.getCurrentSection()?.dataset["xId"])).toBe("2");
  await editor.press("ArrowLeft");
  expect(await editor.page.evaluate(() => window.shown.editor.getCurrentSection()?.dataset["xId"])).toBe("1");
  // The four steps pass "a", "b", the line break and "c", so ArrowLeft had put the caret at the
  // start of the first text.
  await editor.press("ArrowRight", "ArrowRight", "ArrowRight", "ArrowRight");
  expect(await editor.caret()).toBe("t.t:abc");
});

it("writes into the field that it entered, also where no caption parts it from the one before", async () => {
  const field = (name: string, value: string) => `<div class="Field" data-name="${name}">${value}</div>`;
  await editor.start(
    `<section data-type="ol" data-x-id="1"><aside></aside>${field("sn", "Prehliadka")}${field("qty", "2")}${field("text", "ks")}</section>`,
  );
  // Tab enters a field so that typing replaces its value: "2" becomes "3" and "ks" becomes "hod".
  // Writing into the field before would change "Prehliadka" instead.
  await editor.press("Tab").type("3").press("Tab").type("hod");
  expect(await editor.lines()).toEqual(["ol: Prehliadka, 3, hod"]);
});

it("leaves the editor for the next place to write into", async () => {
  await editor.start(THREE);
  await editor.page.evaluate(() => {
    // There is an input before the editor and a textarea behind it, so the result also shows the
    // direction: forward, not back.
    document.body.classList.add("qz-content");
    document.body.prepend(document.createElement("input"));
    document.body.append(document.createElement("textarea"));
  });
  await editor.press("Alt+Escape");
  expect(await editor.page.evaluate(() => document.activeElement?.tagName)).toBe("TEXTAREA");
});
