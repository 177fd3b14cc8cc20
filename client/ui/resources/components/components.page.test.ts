/*
 * Drives the menus, dialogs and fields of a development page in a real browser, mostly by
 * keyboard. One browser, one source server and one page serve all tests, so what a test leaves in
 * a field or in the output is still there for the next one, and their order matters. Choices are
 * read back from the page's output element, the stored birth date from its printed JSON. An
 * uncaught error of the page fails the test after which it is found.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, describe, expect, it } from "vitest";
import { openBrowser, openContext } from "../../../../test/browser.ts";
import { serveSources } from "../../../../test/ui-sources.ts";

let browser: Browser;
let page: Page;
let sources: Awaited<ReturnType<typeof serveSources>>;
/**
 * Never emptied: after one error of the page, the check behind each later test fails too.
 */
const faults: string[] = [];

beforeAll(async () => {
  [browser, sources] = await Promise.all([openBrowser(), serveSources("http://127.0.0.1:9")]);
  page = await (await openContext(browser)).newPage();
  page.on("pageerror", (error) => faults.push(error.message));
  await page.goto(`${sources.url}dev/components.html`);
  // Waits until the page has drawn its buttons; loading alone doesn't promise that.
  await page.getByText("Ponuka", { exact: true }).waitFor();
});
afterAll(async () => {
  // Either may be undefined here when the start has failed.
  await browser?.close();
  await sources?.close();
});
afterEach(() => expect(faults).toEqual([]));

const chosen = () => page.locator("output").textContent();
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * The row that shows the typed text has no label, so it isn't counted among the entries.
 */
const rows = () => page.locator(".editor-dropdown li:not(.hidden) .label").allTextContents();
const selected = () => page.locator(".editor-dropdown li.selected .label").textContent();
/**
 * The menu closes in a later turn than the key that ends it, so the output is read only after the
 * list has left the page.
 */
const closed = () => page.locator(".editor-dropdown").waitFor({ state: "detached" });

describe("action menu", () => {
  const open = async (name: string) => {
    await page.getByText(name, { exact: true }).click();
    await page.locator(".actions-dropdown").waitFor();
  };

  it("runs an entry by arrows and Enter, by its own key, and none after Escape", async () => {
    await open("Ponuka");
    await press("ArrowDown", "ArrowDown", "Enter");
    await closed();
    expect(await chosen()).toBe("História");
    await open("Ponuka");
    await press("Control+p");
    await closed();
    expect(await chosen()).toBe("Tlač");
    await open("Ponuka");
    // Escape comes with "História" selected; the output still holds "Tlač" from the run before.
    await press("ArrowDown", "ArrowDown", "Escape");
    await closed();
    expect(await chosen()).toBe("Tlač");
  });

  // "Vybrať" has Enter as its own key. That counts only while no row is selected; after one
  // ArrowDown, Enter runs "Tlač" instead.
  it("gives Enter to the selected row, though an entry names it as its key", async () => {
    await open("Ponuka");
    await press("ArrowDown", "Enter");
    await closed();
    expect(await chosen()).toBe("Tlač");
    await open("Ponuka");
    await press("Enter");
    await closed();
    expect(await chosen()).toBe("Vybrať");
  });

  it("runs an entry once, however soon its key is pressed again", async () => {
    // The first pair goes through the selection of a row, the second through the entry's own key.
    // Each way has its own check that the menu is already closing.
    for (const keys of [
      ["ArrowDown", "Enter", "Enter"],
      ["Control+p", "Control+p"],
    ]) {
      // The busy loop holds the page for 400 ms, so that both keys can be waiting when it ends and
      // the second comes before the timer that closes the menu.
      await page.evaluate(`import("/resources/components/action-dropdown.ts").then(({ actionDropdown }) => {
        window.runs = 0;
        // It would open its own menu by a key that comes when this one has closed.
        document.activeElement.blur();
        const entry = { label: "Uhradiť", keyShortcut: "ctrl+p", callback: () => { runs += 1; } };
        actionDropdown.open(document.querySelector("button"), [entry]);
        // The page works when the keys come.
        setTimeout(() => { for (const end = Date.now() + 400; Date.now() < end; ); }, 20);
      })`);
      // Sent together: waiting for the first key to be handled would give the menu time to close.
      await Promise.all(keys.map((key) => page.keyboard.press(key)));
      await closed();
      expect(await page.evaluate("runs")).toBe(1);
    }
  });

  it("leaves a letter that comes right behind Enter to the field from which it was opened", async () => {
    // All three keys are dispatched in one turn, so the menu is still open, though closing, when
    // "s" comes. dispatchEvent returns false for a prevented event, hence true here means that the
    // menu took the key.
    const isTaken = await page.evaluate(`import("/resources/components/action-dropdown.ts").then(
      ({ actionDropdown }) => {
        const field = document.querySelector("button");
        actionDropdown.open(field, [{ label: "Nemecko", callback() {} }], { search: true });
        return ["ArrowDown", "Enter", "s"].map(
          (key) => !field.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true })),
        );
      },
    )`);
    await closed();
    expect(isTaken).toEqual([true, true, false]);
  });

  // "ziaq" fits no row, so the rows found for "zia" stay, while the search row shows all that was
  // typed. Four Backspaces empty the search and bring back all five entries.
  it("filters by the visible text without accents, and keeps the last list when nothing fits", async () => {
    await open("Ponuka s hľadaním");
    await page.keyboard.type("zia");
    expect(await rows()).toEqual(["Žiadanka"]);
    await page.keyboard.type("q");
    expect(await rows()).toEqual(["Žiadanka"]);
    expect(await page.locator(".actions-dropdown .search").textContent()).toBe("ziaq");
    await press("Backspace", "Backspace", "Backspace", "Backspace");
    expect(await rows()).toHaveLength(5);
    // "v" and "g" stand in the markup of every icon.
    await page.keyboard.type("vg");
    expect(await rows()).toEqual(["Vybrať", "Starý vzor"]);
    await press("Escape");
    await closed();
  });

  // With nothing selected yet, ArrowUp goes to the last row.
  it("removes what may be removed", async () => {
    await open("Ponuka");
    await press("ArrowUp");
    expect(await selected()).toBe("Starý vzor");
    await press("Control+Delete");
    await closed();
    expect(await chosen()).toBe("zmazaný");
  });
});

it("opens the context menu at the pointer, inside the window", async () => {
  await page.mouse.click(300, 120, { button: "right" });
  const box = await page.locator(".context-menu").boundingBox();
  // Only the corner is compared; the size of the menu is left open.
  expect(box).toMatchObject({ x: 300, y: 120 });
  await page.locator(".context-menu").getByText("Žiadanka").click();
  await closed();
  expect(await chosen()).toBe("Žiadanka");
});

describe("questions", () => {
  const ask = async () => {
    await page.getByText("Otázka").click();
    // Keys go to the focused element, so none may be sent before a button of the dialog has the
    // focus.
    await page.waitForFunction(() => document.activeElement?.matches("[role=dialog] button"));
  };

  it("confirm by the focused button, and Escape cancels", async () => {
    await ask();
    await press("Escape");
    await expect.poll(chosen).toBe("zrušené");
    await ask();
    await press("Tab", "Enter");
    // The page writes "null" for a confirmed question, and the answer arrives after the key: hence
    // the polling.
    await expect.poll(chosen).toBe("null");
  });

  it("hear their keys wherever the focus is, and keep it", async () => {
    await ask();
    // A click on the plain text of the dialog takes the focus off its buttons.
    await page.getByText("Zmazať?").click();
    await press("Shift+Tab");
    expect(await page.evaluate(() => document.activeElement?.textContent?.trim())).toBe("Potvrdiť");
    await page.getByText("Zmazať?").click();
    await press("Escape");
    await expect.poll(chosen).toBe("zrušené");
    await ask();
    // Somebody behind takes the focus, and then nobody has it.
    await page.getByLabel("Mesto").evaluate((element) => element.focus());
    const inDialog = () => page.evaluate(() => document.activeElement?.closest("[role=dialog]") !== null);
    // Focus taken by another field has to be back at once; after a blur it may come a little
    // later, so that is polled.
    expect(await inDialog()).toBe(true);
    await page.evaluate(() => (document.activeElement as HTMLElement).blur());
    await expect.poll(inDialog).toBe(true);
    await press("Tab", "Tab", "Tab", "Tab", "Control+Enter");
    await expect.poll(chosen).toBe("null");
  });

  it("give the focus back before another key can come", async () => {
    await ask();
    // Awaiting null runs only microtasks. A focus given back by a timer would come too late for
    // this loop and fail the test.
    const place = await page.evaluate(async () => {
      const key = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
      document.activeElement?.dispatchEvent(key);
      // All of them belong to the turn of that key.
      for (let step = 0; step < 50; step++) await null;
      return document.activeElement?.textContent?.trim();
    });
    expect(place).toBe("Otázka");
  });

  it("ask for a text, which Enter confirms, changed or not", async () => {
    await page.getByRole("button", { name: "Text" }).click();
    await page.waitForFunction(() => document.activeElement?.matches("[role=dialog] input"));
    await press("Enter");
    await expect.poll(chosen).toBe('{"data":{"value":"a"}}');
  });

  it("are not answered by the key that opened them while it is held down", async () => {
    await page.getByRole("button", { name: "Text" }).focus();
    // Playwright marks each further "down" of a held key as a repeat, as a keyboard does.
    await page.keyboard.down("Enter");
    await page.waitForFunction(() => document.activeElement?.matches("[role=dialog] input"));
    // In the text, and on both buttons.
    for (let place = 0; place < 3; place++) {
      await page.keyboard.down("Enter");
      await press("Tab");
    }
    expect(await page.getByRole("dialog").count()).toBe(1);
    await page.keyboard.up("Enter");
    await press("Escape");
    await expect.poll(chosen).toBe("zrušené");
  });

  it("ask for a date, where Enter only takes over what was typed", async () => {
    await page.getByRole("button", { name: "Dátum" }).click();
    await page.waitForFunction(() => document.activeElement?.matches("[role=dialog] input"));
    await page.keyboard.type("1.7.26");
    await press("Enter");
    await expect.poll(() => page.getByRole("dialog").locator("input").inputValue()).toBe("01.07.2026");
    await press("Tab", "Tab", "Enter");
    // Midnight of 1 July in local summer time, two hours ahead of UTC, is 22:00 of 30 June there.
    await expect.poll(chosen).toBe('{"data":{"value":"2026-06-30T22:00:00.000Z"}}');
  });
});

describe("date field", () => {
  const field = () => page.getByLabel("Dátum narodenia");
  // Takes the raw JSON, so a text keeps its quotes and an empty date reads as null without them.
  const value = async () => /"birthDate": (.*),/.exec((await page.locator("pre").textContent()) ?? "")?.[1];
  const leave = () => press("Tab");

  it("changes nothing when it is only looked at", async () => {
    await field().focus();
    await press("Enter");
    await leave();
    expect([await field().inputValue(), await value()]).toEqual(["16.02.1976", '"1976-02-16T00:00:00.000Z"']);
  });

  // A birth date is stored as midnight UTC of the typed day. 31 February isn't moved into March:
  // the text stays and the value becomes null.
  it("keeps a typed day as that day, and an unreadable text in its place with the reason", async () => {
    await field().fill("1/7/76");
    await leave();
    expect([await field().inputValue(), await value()]).toEqual(["01.07.1976", '"1976-07-01T00:00:00.000Z"']);
    await field().fill("31.2.76");
    await leave();
    expect([await field().inputValue(), await value()]).toEqual(["31.2.76", "null"]);
    await page.getByText("Údaj musí byť dátum.").waitFor();
    await field().fill("1.7.76");
    await leave();
    expect(await page.getByText("Údaj musí byť dátum.").count()).toBe(0);
  });

  // Starts from 1 July 1976, which the test before has left in the field; one ArrowRight makes it
  // the 2nd.
  it("takes a day from the calendar and gets the focus back", async () => {
    await field().focus();
    await press("Control+Space", "ArrowRight", "Enter");
    expect(await field().inputValue()).toBe("02.07.1976");
    expect(await field().evaluate((element) => element === document.activeElement)).toBe(true);
    await press("Control+Space", "Escape");
    expect(await page.locator(".date-picker").count()).toBe(0);
    const moment = page.getByLabel("Termín");
    await moment.fill("5.3.26 14:30");
    await press("Control+Space", "ArrowRight", "Enter");
    // Choosing another day leaves the typed time of 14:30 as it was.
    await expect.poll(() => moment.inputValue()).toBe("06.03.2026 14:30");
  });
});

it("finds an entry of a long list by typing", async () => {
  const select = page.getByLabel("Mesto");
  await select.focus();
  await page.keyboard.type("zil");
  expect(await rows()).toEqual(["Žilina"]);
  await press("Enter");
  // The field's value is the code of the town, not the label that was searched.
  await expect.poll(() => select.inputValue()).toBe("za");
});

it("reads the history mask as it was written, or not at all", async () => {
  await page.getByText("Maska histórie").click();
  const text = page.getByLabel("Maska histórie");
  expect(await text.inputValue()).toBe(JSON.stringify({ "*": { hide: true }, r: { hide: true } }, null, 2));
  const read = async (written: string) => {
    await text.fill(written);
    await page.getByText("Prečítať").click();
    return chosen();
  };
  // The readings run one after the other, since both use the same field and output.
  expect([await read('{"r": {}}'), await read("{")]).toEqual(['{"r":{}}', "null"]);
});
