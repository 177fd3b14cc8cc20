/*
 * Runs `EditorLineCtl` in a real browser page, because its marks, caret and list hang on the
 * browser's own editing. The module is bundled once into the page as the global `lines`; before
 * every test a new element gets a new `EditorLineCtl` in the global `line`. The tests type with a
 * real keyboard or call the object inside the page, then compare the snapshot of `state`. The page
 * is shared, so a test must start from what `beforeEach` has built.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { bundleForPage, openBrowser, openContext } from "../../test/browser.ts";
import { Keyboard } from "../../test/keyboard.ts";

let browser: Browser;
let page: Page;
let keyboard: Keyboard;
declare const lines: typeof import("./editor-line.ts");
declare let line: import("./editor-line.ts").EditorLineCtl;

beforeAll(async () => {
  browser = await openBrowser();
  page = await (await openContext(browser)).newPage();
  await page.setContent("<body></body>");
  await page.addScriptTag({ content: await bundleForPage(`${import.meta.dirname}/editor-line.ts`, "lines") });
  await page.addStyleTag({ path: `${import.meta.dirname}/styles/dropdown.css` });
  keyboard = new Keyboard(page);
});
afterAll(() => browser?.close());

beforeEach(() =>
  page.evaluate(() => {
    document.body.innerHTML = '<div class="editor-single"><div contenteditable="true"></div></div>';
    const el = document.querySelector<HTMLElement>(".editor-single")!;
    Object.assign(window, {
      line: new lines.EditorLineCtl(el, {}, { dropdownItems: ["@diagnoza", "@lekar", "@liek"] }),
    });
    line.focus();
  }),
);

/**
 * The caret is counted in characters of the whole line, so tags don't count but the blank behind a
 * mark does.
 */
const state = () =>
  page.evaluate(() => ({
    html: line.elEdit!.innerHTML,
    caret: line.getCaretCharacterOffsetWithin(line.elEdit!),
    open: line.dropdown!.isOpen(),
    highlighted: document.querySelector(".editor-dropdown .selected")?.textContent,
  }));

it("makes marks of words with @ while they are typed, and text of them again", async () => {
  await keyboard.type("jan @");
  expect(await state()).toMatchObject({ html: "jan <mark>@</mark>", caret: 5, open: true });
  expect((await state()).highlighted).toBeUndefined();
  await keyboard.type("li");
  expect(await state()).toMatchObject({ caret: 7, open: true, highlighted: "@liek" });
  await keyboard.type(" ");
  expect(await state()).toMatchObject({ html: "jan <mark>@li</mark>&nbsp;", caret: 8, open: false });
  // From 8, three steps left put the caret at 5, right behind "@". Backspace takes that sign, and
  // "li" alone is no mark.
  await keyboard.press("ArrowLeft", "ArrowLeft", "ArrowLeft", "Backspace");
  expect((await state()).html).not.toContain("<mark>");
});

it("completes the mark from its middle, with one blank behind it and the caret after that", async () => {
  // The typed text has 12 characters, so 11 steps left leave the caret at 1, inside the mark. The
  // two typed blanks must become one.
  await keyboard.type("@lek  zilina").press(...Array(11).fill("ArrowLeft"));
  expect(await state()).toMatchObject({ open: true, highlighted: "@lekar" });
  await keyboard.press("ArrowDown", "Enter");
  expect(await state()).toEqual({ html: "<mark>@liek</mark>&nbsp;zilina", caret: 6, open: false });
});

it("parts the next word from a mark whose blank went with a Backspace too many", async () => {
  // The three Backspaces take "b", "a" and the blank, so "ibu" is typed inside the mark. Caret 9
  // is 5 for the word, 1 for the blank put back and 3 for "ibu".
  await keyboard.type("@liek ab").press("Backspace", "Backspace", "Backspace").type("ibu");
  expect(await state()).toEqual({ html: "<mark>@liek</mark>&nbsp;ibu", caret: 9, open: false });
});

it("stays one line; Ctrl+Enter is told to the host", async () => {
  await page.evaluate(() => {
    line.el.addEventListener("ctrlEnter", () => line.el.setAttribute("data-told", "yes"));
  });
  await keyboard.type("ab").press("Enter", "ArrowUp", "Control+Enter").type("c");
  expect((await state()).html).toBe("abc");
  expect(await page.getAttribute(".editor-single", "data-told")).toBe("yes");
  await keyboard.press("Backspace", "Backspace", "Backspace");
  expect((await state()).html).toBe("");
});

it("pastes text as text, of copied sections only their text, and of a broken copy nothing", async () => {
  const paste = (text: string) =>
    page.evaluate(async (pasted) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData("text/plain", pasted);
      line.paste(new ClipboardEvent("paste", { clipboardData }));
      await new Promise((done) => setTimeout(done));
    }, text);
  await paste("a <b onclick=x>@b");
  expect((await state()).html).toBe("a &lt;b onclick=x&gt;@b");
  const section = await page.evaluate(() => line._base64Encode("<section><div>žalúdok</div></section>"));
  await paste(`-olva-${section}`);
  await paste("-olva-§§§");
  // 17 characters of the first paste and 7 of the section make 24; the broken copy adds none.
  expect(await state()).toMatchObject({ html: "a &lt;b onclick=x&gt;@bžalúdok", caret: 24 });
});
