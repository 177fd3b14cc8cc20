/*
 * Types into the text section of an editor in a browser page and checks what becomes of shortcuts,
 * line breaks and formatting. A shortcut is a section's code with a closing sign: a full stop
 * inserts the section, a colon also searches its history, and "#" inserts a template. The tests
 * share one page and begin anew with `start`. Expected lines give the section's code and then its
 * text, with "|" between lines.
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
 * The markup itself, as closing line breaks and bold do not show in `lines()`.
 */
const html = () =>
  editor.page.evaluate(() => window.shown.editor.elEdit.querySelector("div[data-name=t]")?.innerHTML);
const pickerIsOpen = () => editor.page.evaluate(() => document.querySelector(".editor-dropdown") !== null);

describe("a shortcut at the end of a text", () => {
  // Each string of the second column is typed as a line of its own. A shortcut counts when it
  // fills the last line: that line goes, and the text section goes with it if nothing else is
  // left, so "vd." alone gives just "vd:".
  it.each<[string, string[], string[]]>([
    ["alone takes the place of the text section", ["vd."], ["vd:"]],
    ["counts in capitals too", ["VD."], ["vd:"]],
    ["as the last line goes, and the rest stays", ["a", "b", "vd."], ["t: a|b", "vd:"]],
    ["is text when nothing has it", ["xyz."], ["t: xyz."]],
    ["is text behind other words", ["a vd."], ["t: a vd."]],
  ])("%s", async (_, lines, expected) => {
    await editor.start();
    for (const [at, line] of lines.entries()) {
      if (at) await editor.press("Enter");
      await editor.type(line);
    }
    expect(await editor.lines()).toEqual(expected);
  });

  // Bold is never switched off here, so the shortcut itself is typed as formatted text.
  it("counts behind formatted lines too", async () => {
    await editor.start();
    await editor.press("Control+b").type("a").press("Enter").type("vd.");
    expect(await editor.lines()).toEqual(["t: a", "vd:"]);
  });

  // "vd." is typed in front of "b", then "r." on a new line above it. Neither stands at the end of
  // the text, so both stay.
  it("is text with something behind the caret, or on another line than the last", async () => {
    await editor.start();
    await editor.type("b").press("Home").type("vd.").press("Home").press("Enter").press("ArrowUp").type("r.");
    expect(await editor.lines()).toEqual(["t: r.|vd.b"]);
  });

  it("works in any text that closes its section, and searches the history with a colon", async () => {
    await editor.start();
    // The section `lv` is inserted and its last field entered, to show that the shortcut is not
    // bound to the text section. The listener records which section asked for its history.
    await editor.page.evaluate(() => {
      const shown = window.shown.editor;
      shown.insertSection("lv");
      shown.focusSection(shown.getCurrentSection()!, "last");
      shown.elEdit.addEventListener("multi-editor:open-section-history-search", (event) => {
        const { instance } = (event as CustomEvent).detail;
        window.shown.events.push({ name: `history ${instance.code}`, detail: null });
      });
    });
    await editor.events();
    await editor.type("vd:");
    // The first three characters are the section's code and colon; the rest does not matter here.
    expect((await editor.lines()).map((line) => line.slice(0, 3))).toEqual(["lv:", "vd:"]);
    expect(await editor.events()).toContain("history vd");
    expect(await editor.page.evaluate(() => window.shown.searches.length)).toBe(1);
  });

  it("inserts a template with its sign", async () => {
    await editor.start();
    await editor.type("a").press("Enter").type("tk#");
    // The template arrives after the typing is done, so the sections are read a little later.
    await editor.page.waitForTimeout(50);
    expect(await editor.lines()).toEqual([
      "t: a",
      "t: Kontrola krvného tlaku, bez ťažkostí.",
      "vv: [62] Cielené vyšetrenie, 1",
    ]);
  });

  // A sign with no code before it stays in the text while the picker is open.
  it("that is missing opens the picker", async () => {
    await editor.start();
    await editor.type(".");
    expect([await pickerIsOpen(), await editor.lines()]).toEqual([true, ["t: ."]]);
  });
});

describe("text of several lines", () => {
  // The last break closes the text and is no line of its own: "a", an empty line, "xb" and the new
  // empty line make four lines with four breaks. After everything is deleted, the closing break is
  // there again behind "c".
  it("always ends with one line break, and takes a new line anywhere", async () => {
    await editor.start();
    await editor.type("ab").press("ArrowLeft", "Enter", "Enter").type("x").press("End", "Enter");
    expect(await html()).toBe("a<br><br>xb<br><br>");
    expect(await editor.caret()).toBe("t.t:axb");
    await editor.press("Control+a", "Backspace").type("c");
    expect(await html()).toBe("c<br>");
  });

  it("is formatted by its keys, which do nothing in other fields", async () => {
    await editor.start();
    await editor.type("a ").press("Control+b").type("b").press("Control+b").type(" c");
    expect(await html()).toBe("a <b>b</b> c<br>");
    // The instruction of a prescription is a field without formatting, so Control+b must leave no
    // tag around the "x".
    await editor.page.evaluate(() => {
      const shown = window.shown.editor;
      shown.insertSection("r");
      shown.focusEditable(shown.elEdit.querySelector("[data-name=instruction]") as HTMLElement);
    });
    await editor.press("Control+b").type("x");
    expect(await editor.page.locator("[data-name=instruction]").innerHTML()).toBe("x");
  });

  // Alt+l locks the section; neither the line break nor the "x" typed after it may get in.
  it("takes no line break while it is locked", async () => {
    await editor.start();
    await editor.type("a").press("Alt+l", "Enter").type("x");
    expect((await editor.lines())[0]).toBe("t: a");
  });
});
