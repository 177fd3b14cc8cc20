import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { bundleForPage, openBrowser, openContext } from "../../test/browser.ts";
import { Keyboard } from "../../test/keyboard.ts";

let browser: Browser;
let page: Page;
let keyboard: Keyboard;
declare const dropdowns: typeof import("./dropdown.ts");
declare let list: import("./dropdown.ts").Dropdown<string>;
declare let told: unknown[];

beforeAll(async () => {
  browser = await openBrowser();
  page = await (await openContext(browser)).newPage();
  await page.setContent("<body></body>");
  // As in every page that opens such lists.
  const doubleClick = `${import.meta.dirname}/../../client/double-click.ts`;
  await page.addScriptTag({ content: await bundleForPage(doubleClick, "doubleClick") });
  await page.addScriptTag({
    content: await bundleForPage(`${import.meta.dirname}/dropdown.ts`, "dropdowns"),
  });
  await page.addStyleTag({ path: `${import.meta.dirname}/styles/dropdown.css` });
  keyboard = new Keyboard(page);
});
afterAll(() => browser?.close());

beforeEach(() =>
  page.evaluate(() => {
    if ("list" in window) list.close();
    Object.assign(window, { told: [] });
    document.body.innerHTML = '<input id="context" style="position: fixed; left: 20px; top: 20px">';
  }),
);

const FRUIT = ["jablko", "hruška", "jahoda", "višňa", "malina"];

interface Options {
  items?: (string | import("./dropdown.ts").DropdownItem<string>)[];
  mode?: "filter";
  closeOnEsc?: boolean;
  closeOnOutsideClick?: boolean;
}

/** The context is an editable element, as in the editors. */
const open = (options: Options = {}, found?: { [text: string]: number[] }) =>
  page.evaluate(
    async ([given, foundFor]) => {
      const context = document.createElement("div");
      context.contentEditable = "true";
      context.style.cssText = "position: fixed; left: 300px; top: 100px; width: 200px; height: 20px";
      document.body.append(context);
      context.focus();
      const dropdown = new dropdowns.Dropdown<string>({
        ...(given as import("./dropdown.ts").DropdownOptions<string>),
        onSelect: (value) => told.push(value),
        onDelete: (value) => told.push(`-${value}`),
        onClose: () => told.push("closed"),
        ...(foundFor && {
          itemSearch: (element) => ({ indexes: foundFor[element.textContent ?? ""] ?? [] }),
        }),
      });
      Object.assign(window, { list: dropdown });
      dropdown.open(context);
      await new Promise((done) => setTimeout(done));
    },
    [options, found] as const,
  );

const rows = () =>
  page.evaluate(() =>
    [...document.querySelectorAll(".editor-dropdown li:not(.hidden)")].map(
      (row) => (row.classList.contains("selected") ? "> " : "") + row.querySelector("a")!.textContent,
    ),
  );

it("highlights the first item that begins with the typed text, and hides nothing", async () => {
  await open({ items: FRUIT });
  await keyboard.type("JAH");
  expect(await rows()).toEqual(["jablko", "hruška", "> jahoda", "višňa", "malina"]);
});

it.each([false, true])(
  "hears the key after the one that opens it, however soon (first: %s)",
  async (hearsKeysFirst) => {
    await page.evaluate((first) => {
      const dropdown = new dropdowns.Dropdown<string>({
        items: ["prvá", "druhá"],
        hearsKeysFirst: first,
        onSelect: (value) => told.push(value),
      });
      Object.assign(window, { list: dropdown });
      const context = document.getElementById("context") as HTMLElement;
      const press = (key: string) =>
        context.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
      context.addEventListener("keydown", () => dropdown.open(context), { once: true });
      for (const key of ["ArrowDown", "ArrowDown", "ArrowDown", "Enter"]) press(key);
    }, hearsKeysFirst);
    expect(await page.evaluate(() => told)).toEqual(["druhá"]);
  },
);

it("goes round at both ends, by Ctrl+Home and Ctrl+End too, and chooses with Enter", async () => {
  await open({ items: FRUIT });
  await keyboard.press("ArrowUp", "ArrowDown", "Control+End", "ArrowUp", "Enter");
  await keyboard.press("Control+Home", "Enter", "Shift+ArrowDown", "Escape");
  expect(await page.evaluate(() => told)).toEqual(["višňa", "jablko"]);
});

describe("while it filters", () => {
  it("shows what was found, prefers what begins with the text, and highlights nothing that isn't", async () => {
    await open({ items: FRUIT, mode: "filter" }, { "": [0, 1, 2, 3, 4], m: [1, 4], mx: [] });
    await keyboard.type("m");
    expect(await rows()).toEqual(["hruška", "> malina"]);
    await keyboard.type("x").press("Enter");
    expect(await rows()).toEqual(["hruška", "malina"]);
    // Chosen by hand a row stays so, whatever key follows.
    await keyboard.press("ArrowDown", "ArrowDown", "Control", "Shift");
    expect(await rows()).toEqual(["hruška", "> malina"]);
    await keyboard.press("Enter");
    expect(await page.evaluate(() => told)).toEqual(["malina"]);
  });

  it("searches for the last letters before a key that comes right behind them", async () => {
    await open({ items: FRUIT, mode: "filter" }, { "": [0, 1, 2, 3, 4], m: [1, 4], mx: [], v: [3] });
    await page.evaluate(() => {
      const context = document.activeElement!;
      const enter = () =>
        context.dispatchEvent(
          new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
        );
      for (const text of ["m", "mx", "v"]) {
        context.textContent = text;
        enter();
      }
    });
    expect(await page.evaluate(() => told)).toEqual(["malina", "višňa"]);
  });

  it("leaves the highlight where the user put it, unless it is hidden", async () => {
    await open({ items: FRUIT, mode: "filter" }, { "": [0, 1, 2, 3, 4], x: [1, 2], xy: [2, 3] });
    await keyboard.press("ArrowDown", "ArrowDown").type("x");
    expect(await rows()).toEqual(["hruška", "> jahoda"]);
    await keyboard.type("y");
    expect(await rows()).toEqual(["> jahoda", "višňa"]);
  });
});

it("removes what may be removed; the other items keep their values", async () => {
  const removable = { removable: true };
  const items = FRUIT.map((key, index) => ({ key, value: key, options: index === 1 ? removable : {} }));
  await open({ items });
  await keyboard.press("ArrowDown", "Control+Delete", "ArrowDown", "Control+Delete");
  expect(await rows()).toEqual(["> jablko", "jahoda", "višňa", "malina"]);
  await keyboard.press("ArrowDown", "Enter");
  expect(await page.evaluate(() => told)).toEqual(["-hruška", "jahoda"]);
});

it("chooses at the press, so that the text keeps its caret, and closes by a click or Escape if it may", async () => {
  await open({ items: FRUIT, closeOnOutsideClick: true });
  await page.click("text=hruška");
  expect(await page.evaluate(() => [told, document.activeElement?.tagName])).toEqual([
    ["hruška", "closed"],
    "DIV",
  ]);
  await open({ items: FRUIT });
  await keyboard.press("Escape");
  expect(await page.evaluate(() => list.isOpen())).toBe(true);
  await page.evaluate(() => list.close());
  await open({ items: FRUIT, closeOnEsc: true });
  await keyboard.press("Escape");
  expect(await page.evaluate(() => list.isOpen())).toBe(false);
});

it("chooses nothing by the second press of the double click that has opened it under the mouse", async () => {
  const box = async () => (await page.locator("text=hruška").boundingBox())!;
  await open({ items: FRUIT });
  const { x, y } = await box();
  await page.evaluate(() => list.close());
  await page.mouse.click(x + 5, y + 5);
  await open({ items: FRUIT, closeOnOutsideClick: true });
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await page.evaluate(() => [list.isOpen(), told])).toEqual([true, ["closed"]]);
  await page.mouse.click(x + 5, y + 5);
  expect(await page.evaluate(() => told)).toEqual(["closed", "hruška", "closed"]);
});

it("takes only its own handlers away when it closes", async () => {
  await open({ items: FRUIT });
  await page.evaluate(async () => {
    const other = new dropdowns.Dropdown({ items: ["iné"] });
    other.open(document.body);
    await new Promise((done) => setTimeout(done));
    other.close();
  });
  await keyboard.press("ArrowDown", "Enter");
  expect(await page.evaluate(() => told)).toEqual(["jablko"]);
});

it("opens inside the window wherever its place is", async () => {
  const boxes = await page.evaluate((items) => {
    const context = document.querySelector<HTMLElement>("#context")!;
    const boxAt = (left: number, top: number, options: object, point: boolean) => {
      Object.assign(context.style, { left: `${left}px`, top: `${top}px`, width: "100px", height: "20px" });
      const dropdown = new dropdowns.Dropdown({ items, adjustExactPosition: 25, ...options });
      dropdown.open(context, point ? { left, top } : undefined);
      const { left: x, top: y, right, bottom } = (dropdown.$dropdown as HTMLElement).getBoundingClientRect();
      dropdown.close();
      return { x, y, right, bottom };
    };
    const advanced = { advancedPositionCalculation: true };
    return {
      point: boxAt(100, 100, {}, true),
      pointAtCorner: boxAt(1270, 780, {}, true),
      element: boxAt(100, 100, advanced, false),
      elementAtCorner: boxAt(1100, 750, advanced, false),
      plain: boxAt(100, 100, {}, false),
      leftwards: boxAt(300, 100, { position: { horizontal: "left" } }, false),
    };
  }, FRUIT);
  expect(boxes.point).toMatchObject({ x: 100, y: 125 });
  expect(boxes.pointAtCorner).toMatchObject({ right: 1270, bottom: 780 });
  expect(boxes.element.x).toBe(100);
  expect(boxes.element.y).toBeGreaterThanOrEqual(120);
  expect(boxes.elementAtCorner.bottom).toBe(750);
  expect(boxes.elementAtCorner.right).toBeGreaterThan(1190);
  expect(boxes.elementAtCorner.right).toBeLessThan(1280);
  expect(boxes.plain.x).toBe(100);
  expect(boxes.leftwards.right).toBeGreaterThanOrEqual(400);
});
