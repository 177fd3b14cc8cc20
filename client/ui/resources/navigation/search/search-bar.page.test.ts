/*
 * Drives the search bar of the running app in a real browser, against a server process of its own.
 * One page is signed in once and shared by the tests, which type and click as a user does and read
 * rows, menus and focus from the DOM. Where keys are not enough, they reach into the page through
 * window.ui, which holds the app's store, action creators and selectors. State carries over: the
 * patient whom one test opens is the current one in the next, and some tests go on with a list
 * left open, so their order matters.
 */
import type { Browser, Locator, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, describe, expect, it } from "vitest";
import { buildCast } from "../../../../../demo/cast.ts";
import { openBrowser, openContext } from "../../../../../test/browser.ts";
import { type ServerProcess, startServerProcess } from "../../../../../test/server-process.ts";
import { exposeModules, serveSources } from "../../../../../test/ui-sources.ts";

// biome-ignore lint/suspicious/noExplicitAny: exports of several modules of the page
type Ui = { [name: string]: any };

let server: ServerProcess;
let sources: Awaited<ReturnType<typeof serveSources>>;
let browser: Browser;
let page: Page;
/**
 * Nothing empties this list, so after one uncaught error in the page the later tests fail as well.
 * Look at the first that failed.
 */
const faults: string[] = [];

beforeAll(async () => {
  [server, browser] = await Promise.all([startServerProcess(), openBrowser()]);
  // The sources are served on top of the server's address, so this has to wait for the server; the
  // browser does not depend on it and starts alongside.
  sources = await serveSources(server.url);
  page = await (await openContext(browser)).newPage();
  // Listens before the first page is loaded, so that errors thrown during loading count too.
  page.on("pageerror", (error) => faults.push(error.message));
  await page.goto(sources.url);
  await page.getByLabel("Meno").fill("doktor");
  await page.getByLabel("Heslo").fill("heslo");
  await page.keyboard.press("Enter");
  // The top bar stands for a finished login. Before that there is no point in reaching for the
  // store.
  await page.locator(".top-bar.topBarNormal").waitFor();
  await exposeModules(page, [
    "/features/store-adaptor.ts",
    "/libs/events.ts",
    "/reducers/app.ts",
    "/reducers/patient.ts",
    "/reducers/search.ts",
    "/sagas/apis/hx-patient.ts",
    "/sagas/apis/templates.ts",
  ]);
  // The default export of masks.ts gets a name of its own, because ui.default is what the
  // templates are put through. Spreading the old window.ui keeps the modules exposed above.
  await page.addScriptTag({
    type: "module",
    content: 'import masks from "/sagas/apis/masks.ts"; window.ui = { ...window.ui, masks };',
  });
  // A module script runs some time after its tag is added, so its effect is waited for.
  await page.waitForFunction("window.ui.masks");
});
// Closes in reverse order of dependence: the page's browser, the sources, then the server they
// rest on. The question marks let this run when the setup failed halfway and some of the variables
// were not set.
afterAll(async () => {
  await browser?.close();
  await sources?.close();
  await server?.remove();
});
afterEach(() => expect(faults).toEqual([]));

/**
 * Looks again and again until the matcher passes. It suits values that follow a key with some
 * delay; a plain expect is used where the value must already be right, or must not have changed.
 */
const eventually = <T>(look: () => Promise<T>) => expect.poll(look);
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const line = (): Locator => page.locator(".editor-single-line");
/**
 * Waited for before typing, since keys go to whatever has the focus at that moment.
 */
const hasFocus = () =>
  page.waitForFunction(() => document.activeElement?.classList.contains("editor-single-line"));
/**
 * Gives the rows in the order shown, and an empty array at once when there are none; it does not
 * wait for rows.
 */
const names = () => page.locator(".result-name b").allTextContents();
/**
 * Unlike names, this waits for a focused row to exist, and it throws if two rows have the focus.
 */
const focused = () => page.locator(".qz-focused .result-name b").textContent();
const isClosed = () => page.locator(".search-results").waitFor({ state: "detached" });
/**
 * Leaves out entries that are hidden, so a test sees just what the user is offered.
 */
const menu = () => page.locator(".actions-dropdown li:not(.hidden) .label:visible").allTextContents();
/**
 * The creator is passed by its name, because functions cannot be handed over to the page. The
 * payload has to be plain data for the same reason.
 */
const dispatch = (creator: string, payload?: unknown) =>
  page.evaluate(
    ([name, data]) => {
      const { ui } = globalThis as unknown as { ui: Ui };
      ui["Store"].instance.dispatch(ui[name as string](data));
    },
    [creator, payload],
  );
/**
 * Gives undefined while no patient is open.
 */
const currentPatient = () =>
  page.evaluate(() => {
    const { ui } = globalThis as unknown as { ui: Ui };
    return ui["selCurrentPatient"](ui["Store"].instance.getState())?.lastName as string | undefined;
  });

/** While a patient loads, the page takes no keys. */
const isFree = () =>
  page.waitForFunction(() => {
    const { ui } = globalThis as unknown as { ui: Ui };
    const state = ui["Store"].instance.getState();
    return ui["selHotkeysEnabled"](state) && ui["selBusy"](state).active === 0;
  });

/** Opens the line, whose old text is selected, and types. */
async function type(text: string): Promise<void> {
  // The order matters: Alt+h would be lost while the page takes no keys, and the text would go
  // elsewhere before the line has the focus.
  await isFree();
  await press("Alt+h");
  await hasFocus();
  // A page that has just opened may want the focus too; hands are slower than that.
  await page.waitForTimeout(50);
  await page.keyboard.type(text);
}

/** Types, and waits for the answer to just these words: until then, rows of earlier ones are shown. */
async function find(text: string): Promise<string[]> {
  const word = text.split(" ").at(-1) as string;
  // Starts to listen before the typing, or a quick answer could be missed.
  const answer = page.waitForResponse((response) => new RegExp(`multi\\?.*${word}\\b`).test(response.url()));
  await type(text);
  await answer;
  // The answer has reached the browser, but the store may not have taken it in yet. Words that
  // find nothing would wait here until the time runs out.
  await page.waitForFunction(() => {
    const { ui } = globalThis as unknown as { ui: Ui };
    const search = ui["selSearchState"](ui["Store"].instance.getState());
    return search.get("status") === "processed" && search.get("results").length > 0;
  });
  return names();
}

const cast = buildCast();
const orech = cast.find(({ lastName }) => lastName === "Orech");
const breza = cast.find(({ lastName }) => lastName === "Breza");

describe("a patient", () => {
  // Three ways to the same kind of row: beginnings of names without accents, the birth number
  // alone, and a named parameter.
  it.each([
    ["krizov lubom", "Krížovničková-Ďurďovičová Ľubomíra Žofia"],
    [String(orech?.["rc"]), "Orech Viktor"],
    ["tel=0900001001", "Púpavová Ela"],
  ])("is found by %s", async (text, name) => {
    await type(text);
    await eventually(names).toEqual([name]);
    await press("Escape");
    await isClosed();
  });

  it("opens by Enter, also when that comes before the rows, unless there are several", async () => {
    await type("orech");
    await eventually(names).toEqual(["Orech Viktor"]);
    // Selects the words in the open bar, so that the next ones replace them without closing it.
    await page.keyboard.press("Control+a");
    await page.keyboard.type("smrek jan");
    // Two patients fit, so this Enter must open neither of them; the list stays for the user to
    // choose from.
    await press("Enter");
    await eventually(names).toEqual(["Smrek Ján", "Smrek Ján"]);
    // Holds only as long as no earlier test has opened a patient, so tests that open one belong
    // after this.
    expect(await currentPatient()).toBeUndefined();
    await page.keyboard.press("Control+a");
    await page.keyboard.type("klenova");
    // Nothing is waited for between these keys and the text. They must be kept until Klenová is
    // loaded, and "Kasel" must then end up in her record, not in the search line.
    await press("Enter", "F1");
    await page.keyboard.type("Kasel");
    await isClosed();
    await eventually(currentPatient).toBe("Klenová");
    await eventually(() => page.locator(".session .dekurz").textContent()).toContain("Kasel");
  });

  it("opens by one click on the key that the row shows", async () => {
    expect(await find("orech")).toEqual(["Orech Viktor"]);
    // A click needs exactly one match, so the words have to find a single row.
    await page.locator(".result-key").click();
    await isClosed();
    await eventually(currentPatient).toBe("Orech");
  });

  it("is put on the waiting list by a key that comes before the rows", async () => {
    await type("breza");
    await press("Alt+c");
    await isClosed();
    const year = String(breza?.["birthDate"]).slice(0, 4);
    await eventually(() => page.locator(".patient-line").allTextContents()).toContain(`Breza M, ${year}`);
    // The focus goes on to the reason, which can then be typed straight away.
    await eventually(() => page.evaluate(() => document.activeElement?.matches(".reason"))).toBe(true);
  });

  it("has its menu, and is selected, by keys that come before the rows", async () => {
    await type("breza");
    await press("Alt+a");
    await eventually(menu).toContain("Zaradiť do čakárne");
    await press("Escape");
    // Escape has closed the menu but not the bar. Without this wait, Control+a could be pressed
    // before the line has its focus back.
    await hasFocus();
    await press("Control+a");
    await page.keyboard.type("orech");
    await press("Alt+Space");
    await eventually(() => page.locator(".result.selected .result-name b").allTextContents()).toEqual([
      "Orech Viktor",
    ]);
    // Drops the selection first, then closes the bar.
    await press("Alt+Shift+Space", "Escape");
    await isClosed();
  });

  it("is made from the line, goes on with the address, and is found at once", async () => {
    await type("skúšobná eva 855212/1239 +421905123456");
    await press("Control+Insert");
    await page.waitForTimeout(50);
    // At 40 ms a key, these 21 characters take about 0.8 s, so the typing runs on while the new
    // patient is being made and shown. All of it must arrive in the street field, in order.
    await page.keyboard.type("Lipova 4, druhy vchod", { delay: 40 });
    await isClosed();
    await eventually(currentPatient).toBe("Skúšobná");
    await eventually(() => page.getByLabel("Ulica a číslo").inputValue()).toBe("Lipova 4, druhy vchod");
    expect(await page.getByLabel("Rodné číslo", { exact: true }).inputValue()).toBe("855212/1239");
    // Found without accents, and without any wait for the new patient to become searchable.
    await type("skusobna");
    await eventually(names).toEqual(["Skúšobná Eva"]);
    await press("Escape");
    await isClosed();
  });

  it("is found by the line that had found nobody, and taken by a key that comes before the rows", async () => {
    const newcomer = "novacikova iva 905212/1235";
    await type(newcomer);
    // The empty answer has to be seen first: the point is that the same words, asked again later,
    // are not answered with it.
    await page.locator(".search-results").getByText("neboli nájdené").waitFor();
    await press("Control+Insert");
    await eventually(currentPatient).toBe("Novacikova");
    // The keys are off while the new patient loads, and again while he is left for the waiting
    // room, hence the same wait on both sides of F7.
    await isFree();
    await press("F7");
    await page.locator(".page-stack").waitFor();
    await isFree();
    await type(newcomer);
    await press("Alt+c");
    await isClosed();
    // The year comes from the birth number: 905212 begins with 90, which gives 1990.
    await eventually(() => page.locator(".patient-line").allTextContents()).toContain("Novacikova I, 1990");
  });

  it("is looked for again by Enter when the server could not be asked before", async () => {
    await page.route("**/search/multi?*", (route) => route.abort());
    await type("orech");
    await page.locator(".search-results").getByText("Nastal problém so serverom").waitFor();
    await page.unroute("**/search/multi?*");
    // The words have not changed since the failed request, so Enter itself has to send them again,
    // and then open the one patient found.
    await press("Enter");
    await eventually(currentPatient).toBe("Orech");
    await isClosed();
  });

  it("is opened by a search that asks for it, in a closed bar", async () => {
    // Without isOpen the bar stays shut, and follow names what is to be done with the patient
    // found. The no-break space ends the query just as the line itself does after a chosen scope.
    await dispatch("sagaSearchEmit", { query: `rc=${orech?.code}\u00a0`, follow: "initCurrentPatient" });
    await eventually(currentPatient).toBe("Orech");
  });

  // Runs the work while each search request is held back for 800 ms, so that there is time to do
  // something else before the answer comes.
  const slowly = async (work: () => Promise<void>) => {
    await isFree();
    await page.route("**/search/multi?*", async (route) => {
      await page.waitForTimeout(800);
      await route.continue();
    });
    await work();
    // Longer than the 800 ms of delay, so the late answer has come and had its effect. Sooner, a
    // check that the patient is still the same would prove nothing.
    await page.waitForTimeout(2000);
    await page.unroute("**/search/multi?*");
    await isFree();
  };

  it("gives way to the one who was opened while he was looked for", async () => {
    // The patient left open by the tests before, Orech, is the one to be switched to.
    const { id } = (await page.evaluate(() => {
      const { ui } = globalThis as unknown as { ui: Ui };
      return ui["selCurrentPatient"](ui["Store"].instance.getState());
    })) as { id: string };
    await slowly(async () => {
      await dispatch("sagaSearchEmit", { query: "klenova\u00a0", follow: "initCurrentPatient" });
      // The search is on its way after 100 ms and is answered after 800 ms at the earliest, so the
      // switch falls in between.
      await page.waitForTimeout(100);
      await dispatch("sagaSwitchCurrentPatient", { patientId: id, changeMode: "session" });
    });
    expect(await currentPatient()).toBe("Orech");
  });

  it("stays closed when the search that was to open him was left before it ended", async () => {
    // As a patient's name in a printed list does it.
    const follow = { isOpen: true, focusEditor: true, follow: "initCurrentPatient" };
    await slowly(async () => {
      await dispatch("sagaSearchEmit", { query: "klenova\u00a0", ...follow });
      // Escape must reach the line, and must do so before the delayed answer.
      await hasFocus();
      await press("Escape");
      await isClosed();
    });
    expect(await currentPatient()).toBe("Orech");
  });

  it("is only shown when he was found by what was typed while the search was to open somebody else", async () => {
    const follow = { isOpen: true, focusEditor: true, follow: "initCurrentPatient" };
    await slowly(async () => {
      await dispatch("sagaSearchEmit", { query: "klenova\u00a0", ...follow });
      await hasFocus();
      // The order to open belonged to the search for Klenová. Once other words are typed it must
      // not pass to whoever they find.
      await press("Control+a");
      await page.keyboard.type("breza");
    });
    expect(await currentPatient()).toBe("Orech");
    expect(await names()).toEqual(["Breza Milan"]);
    await press("Escape");
    await isClosed();
  });

  it("tells more when asked", async () => {
    await find("klenova");
    // Waits until the bar offers to tell more; the shortcut does the same as this button.
    await page.getByRole("button", { name: "Zistiť viac" }).waitFor();
    await press("Control+Shift+x");
    await page.locator(".result-props", { hasText: "posledná návšteva" }).waitFor();
    await press("Escape");
    await isClosed();
  });
});

describe("the list", () => {
  it("is walked by keys, round its ends", async () => {
    await type("* ");
    // Enough rows for a page of ten to be walked without meeting the end.
    await eventually(async () => (await names()).length).toBeGreaterThan(25);
    const all = await names();
    await press("ArrowUp");
    expect(await focused()).toBe(all.at(-1));
    await press("ArrowDown", "ArrowDown");
    expect(await focused()).toBe(all[1]);
    // A page is ten rows: from row 1 to row 11, counted from 0.
    await press("PageDown");
    expect(await focused()).toBe(all[11]);
    // The first press goes back to row 1, the second stops at row 0. Arrows go round the ends,
    // pages do not.
    await press("PageUp", "PageUp");
    expect(await focused()).toBe(all[0]);
    // The list is left open on purpose: the next two tests go on with it.
    await press("Control+End");
    expect(await focused()).toBe(all.at(-1));
  });

  it("stays on the row that was walked to when more is told about the patients", async () => {
    // The arrows are pressed while the further details are still being fetched. When the rows are
    // renewed with them, the focus must remain on row 2 and not jump back to the first.
    await press("Control+Home", "Control+Shift+x", "ArrowDown", "ArrowDown");
    await page.locator(".result-props", { hasText: "posledná návšteva" }).first().waitFor();
    expect(await focused()).toBe((await names())[2]);
  });

  it("offers what can be done with a row, and gives the keys back afterwards", async () => {
    await press("Control+Home");
    await eventually(focused).toBe((await names())[0]);
    await press("Alt+a");
    await eventually(menu).toContain("Zaradiť do čakárne");
    await press("Escape");
    await page.locator(".actions-dropdown").waitFor({ state: "detached" });
    await hasFocus();
    await press("ArrowDown");
    expect(await focused()).toBe((await names())[1]);
    // By mouse the menu opens as well, and stays.
    await page.locator(".result-menu").first().click();
    // A menu that shuts itself again after the click would be gone by now.
    await page.waitForTimeout(300);
    expect(await menu()).toContain("Zaradiť do čakárne");
    // Both are sent without waiting in between: one is for the menu, the other for the list.
    await Promise.all([press("Escape"), press("Escape")]);
    await isClosed();
  });

  it("shows a drug in full; the line is selected again afterwards", async () => {
    await type("@liek ibal");
    await eventually(async () => (await names())[0]).toContain("IBALIN");
    await press("Alt+Enter");
    await page.getByRole("dialog").getByText("ibuprofenum", { exact: true }).waitFor();
    await press("Escape");
    // With its words selected, the line can be typed over at once after the detail is closed.
    await page.waitForFunction(() => getSelection()?.toString().includes("ibal"));
    await press("Escape");
    await isClosed();
  });

  it.each(["@liek ibalin", "@tlac prehl"])(
    "stays on the row that was walked to when the same words, typed anew, are found again: %s",
    async (text) => {
      // Keeps the present rows and waits until the store holds another, non-empty list. The lists
      // are compared by identity, since the same words bring rows with the same content.
      const newRows = async (work: () => Promise<void>) => {
        const rows = "ui.selSearchState(ui.Store.instance.getState()).get('results')";
        await page.evaluate(`ui.former = ${rows}`);
        await work();
        await page.waitForFunction(`${rows} !== ui.former && ${rows}.length`);
      };
      await newRows(() => type(text));
      const [, second] = await names();
      // The text ends up as it was but is asked for anew, and the arrow comes before the new rows
      // do. The focus must be on the second row once they have arrived.
      await newRows(() => press("x", "Backspace", "ArrowDown"));
      expect(await focused()).toBe(second);
      await press("Escape");
      await isClosed();
    },
  );

  it("shows one detail, that of the last row asked for, however slow the answers are", async () => {
    const [, second] = await find("@liek ibal");
    let isShown = () => {};
    // Holds back the first detail until isShown is called. The promise sets isShown at once, so
    // the empty function above is not the one that gets called.
    const late = new Promise<void>((resolve) => {
      isShown = resolve;
    });
    let asked = 0;
    await page.route("**/codesystem/liek/entity/*", async (route) => {
      // Only the first request waits; the second, for the next row, passes and is answered first.
      if (++asked === 1) await late;
      await route.continue();
    });
    await press("Alt+Enter", "ArrowDown", "Alt+Enter");
    await page.getByRole("dialog").first().waitFor();
    // Set up before the release, so that the held answer cannot slip by unseen.
    const answer = page.waitForResponse("**/codesystem/liek/entity/*");
    isShown();
    await answer;
    // Time for the late detail to open a second dialog or to replace the first, if it wrongly
    // could.
    await page.waitForTimeout(200);
    await page.unroute("**/codesystem/liek/entity/*");
    expect(await page.getByRole("dialog").count()).toBe(1);
    expect(await page.getByRole("dialog").textContent()).toContain(second);
    await press("Escape");
    await hasFocus();
    await press("Escape");
    await isClosed();
  });
});

it("selects its line also when it opens as soon as it has closed", async () => {
  await type("klenova");
  await page.evaluate(async () => {
    const { ui } = globalThis as unknown as { ui: Ui };
    const { instance: store } = ui["Store"];
    store.dispatch(ui["redSearchSaveUi"]({ isOpen: false }));
    // Two microtasks let promise callbacks of the closing run, but no timer and no repaint. The
    // bar thus opens again while delayed work of the closing may still be due.
    await new Promise<void>((done) => queueMicrotask(() => queueMicrotask(done)));
    store.dispatch(ui["sagaSearchEmit"]({ isOpen: true, focusEditor: true }));
  });
  await page.waitForFunction(() => getSelection()?.toString() === "klenova");
  // Looks a second time, because something late could still take the selection away.
  await page.waitForTimeout(30);
  expect(await page.evaluate(() => getSelection()?.toString())).toBe("klenova");
  await press("Escape");
  await isClosed();
});

it("gives the focus back to where it came from", async () => {
  await press("F7");
  await page.locator(".top-bar h1", { hasText: "Čakáreň" }).waitFor();
  // The patient who was open is still being left, which takes the focus for a moment.
  await isFree();
  await page.getByLabel("Vybrať identitu").focus();
  await type("nova");
  await press("Escape");
  await page.waitForFunction(() => document.activeElement?.classList.contains("user-avatar"));
});

it("completes scopes and their parameters", async () => {
  await type("x");
  // Typing a letter and deleting it leaves an empty line, and there F2 offers the scopes. Their
  // number changes when a scope is added.
  await press("Backspace", "F2");
  await eventually(async () => (await menu()).length).toBe(21);
  await page.keyboard.type("lieky");
  await press("Enter");
  await eventually(() => line().textContent()).toBe("@liek\u00a0");
  await hasFocus();
  // After a scope, the same key offers the parameters of that scope. A chosen one ends in "="
  // without a space, so that its value can follow directly.
  await press("F2");
  await eventually(async () => (await menu()).join()).toContain("500*");
  await page.keyboard.type("atc");
  await press("Enter");
  await eventually(() => line().textContent()).toBe("@liek\u00a0atc=");
  await hasFocus();
  await page.keyboard.type("M01AE01");
  await eventually(async () => (await names())[0]).toContain("IBALIN");
  await press("Escape");
  await isClosed();
});

it("shows each drug with its name and strength also in half a window", async () => {
  const whole = page.viewportSize()!;
  await page.setViewportSize({ width: 683, height: 768 });
  await type("@liek ramipril");
  await eventually(async () => (await names()).length).toBeGreaterThan(1);
  // Collects the names that are cut off, reach beyond the window or lack a strength such as "5
  // mg". Their texts are returned, so that a failure tells which drugs they are.
  const unread = await page.locator(".result-name").evaluateAll((all) =>
    all
      .filter((name) => {
        const { right } = name.getBoundingClientRect();
        return (
          name.scrollWidth > name.clientWidth || right > innerWidth || !/\d mg/.test(name.textContent ?? "")
        );
      })
      .map(({ textContent }) => textContent),
  );
  expect(unread).toEqual([]);
  await press("Escape");
  await isClosed();
  // The page is shared, so later tests need the old size back.
  await page.setViewportSize(whole);
});

describe("by mouse", () => {
  it("the closed line is written anew", async () => {
    await type("@tlac vysetren");
    await press("Escape");
    await isClosed();
    // The button is held for 80 ms, as by a hand. The old words must be selected afterwards, or
    // "klenova" would be added to them and find something else.
    await line().click({ position: { x: 60, y: 10 }, delay: 80 });
    await hasFocus();
    await page.keyboard.type("klenova");
    await eventually(names).toEqual(["Klenová Božena"]);
    await press("Escape");
    await isClosed();
  });

  it("a row is ticked, and seen so", async () => {
    await type("smrek jan");
    await eventually(names).toEqual(["Smrek Ján", "Smrek Ján"]);
    const box = page.locator(".result-check input").first();
    await box.click();
    await page.locator(".result.selected").waitFor();
    // The row's class and the box's own state are checked separately, as one could change without
    // the other.
    expect(await box.isChecked()).toBe(true);
    await box.click();
    await page.locator(".result.selected").waitFor({ state: "detached" });
    expect(await box.isChecked()).toBe(false);
    await press("Escape");
    await isClosed();
  });
});

describe("a field that searches", () => {
  const results = [{ classId: "psc", itemId: "psc/1", displayName: "Skôr zvolené", expandHistory: true }];
  // Opens the bar on behalf of a field. The token tells whose answer comes back, the results are
  // rows to show before anything is typed, and follow is off because the choice goes to the field.
  const open = (token: number) =>
    dispatch("sagaSearchEmit", {
      query: "@mesto\u00a0",
      token,
      isOpen: true,
      focusEditor: true,
      follow: false,
      results,
    });
  // Takes out what was heard since the last call, so each check sees just its own answers, and an
  // unexpected extra one makes it fail.
  const answers = () =>
    page.evaluate(() =>
      (globalThis as unknown as { heard: { token: number; item?: object }[] }).heard.splice(0),
    );

  beforeAll(() =>
    page.evaluate(() => {
      const { ui } = globalThis as unknown as { ui: Ui };
      const heard: unknown[] = [];
      Object.assign(globalThis, { heard });
      ui["subscribe"]("search_result_selected", ({ token, item }: object & Ui) =>
        heard.push({ token, item }),
      );
    }),
  );

  it("offers its earlier values first, and gets what is chosen", async () => {
    await open(1);
    await eventually(focused).toBe("Skôr zvolené");
    await press("Enter");
    await isClosed();
    expect(await answers()).toMatchObject([{ token: 1, item: { displayName: "Skôr zvolené" } }]);

    await open(2);
    await hasFocus();
    await page.keyboard.type("zvolen");
    // This Enter comes before the rows and does not choose: the bar stays open, and the later
    // Enter gives the one answer.
    await press("Enter");
    await eventually(async () => (await names())[0]).toBe("Zvolen");
    // Nobody has read it sooner: a quicker Enter was one that was pressed twice.
    await page.waitForTimeout(500);
    await press("Enter");
    await isClosed();
    expect(await answers()).toMatchObject([{ token: 2, item: { displayName: "Zvolen", classId: "psc" } }]);
  });

  // The clicks are wrapped in functions because this table is built before the setup has assigned
  // the page.
  it.each<[string, () => Promise<void>]>([
    ["is double clicked", () => page.locator(".result").first().dblclick()],
    ["shows the clicked key", () => page.locator(".result-key").click()],
  ])("gets the row that %s", async (_way, choose) => {
    await open(6);
    await eventually(focused).toBe("Skôr zvolené");
    await choose();
    await isClosed();
    expect(await answers()).toMatchObject([{ token: 6, item: { displayName: "Skôr zvolené" } }]);
  });

  it("gets nothing by a double click whose first press has opened the list under the mouse", async () => {
    // The click count is given by hand, so that the browser takes the two presses as one double
    // click although the list opens between them.
    const pressOnce = async (clickCount: number) => {
      await page.mouse.down({ clickCount });
      await page.mouse.up({ clickCount });
    };
    await page.mouse.move(640, 95);
    await pressOnce(1);
    await open(7);
    await eventually(focused).toBe("Skôr zvolené");
    // Makes sure that a row has come to lie under the mouse; otherwise the second press would test
    // nothing.
    const under = await page.evaluate(() => document.elementFromPoint(640, 95)?.closest(".result") !== null);
    await pressOnce(2);
    await press("Escape");
    await isClosed();
    // The one answer is the null of Escape, so the double click has chosen no row.
    expect([under, await answers()]).toEqual([true, [{ token: 7, item: null }]]);
  });

  it("gets the service whose whole code was typed, also when Enter comes before the rows", async () => {
    await open(5);
    await eventually(focused).toBe("Skôr zvolené");
    await page.keyboard.press("Control+a");
    await page.keyboard.type("@vykon 62");
    await press("Enter");
    await isClosed();
    // Must be exactly "62", not a longer code that begins so. A code typed in full is enough for
    // the early Enter to choose.
    expect(await answers()).toMatchObject([{ token: 5, item: { displayCode1: "62" } }]);
  });

  it("hears of Escape, and of nothing once the page has closed the bar", async () => {
    await open(3);
    await eventually(focused).toBe("Skôr zvolené");
    await press("Escape");
    await isClosed();
    expect(await answers()).toEqual([{ token: 3, item: null }]);

    await open(4);
    await eventually(focused).toBe("Skôr zvolené");
    // Closed by the page and not by the user, so token 4 gets no answer, not even null. The
    // patient chosen next must not be sent to it either.
    await dispatch("redSearchSaveUi", { isOpen: false });
    await isClosed();
    await type("klenova");
    await press("Enter");
    await isClosed();
    await eventually(currentPatient).toBe("Klenová");
    expect(await answers()).toEqual([]);
  });
});

it("a button that is clicked beside the open list gets what is typed next", async () => {
  await type("klenova");
  await press("Enter");
  // Measured while the list is closed. The click below goes by position, since a click on the
  // button itself would first wait until nothing covers it.
  const button = await page.getByRole("button", { name: "Tlač", exact: true }).boundingBox();
  await type("smrek jan");
  await eventually(names).toEqual(["Smrek Ján", "Smrek Ján"]);
  await page.mouse.click(button!.x + 9, button!.y + 9);
  await eventually(() => line().textContent()).toContain("@tlac");
  await hasFocus();
  await page.keyboard.type("informovany");
  await eventually(names).toEqual(["Informovaný súhlas - jednoduchý"]);
  await press("Escape");
  await isClosed();
});

describe("templates", () => {
  it("come from the server and go there", async () => {
    const url = `${server.dbUrl}/amb-templates`;
    const headers = { "content-type": "application/json" };
    const body = JSON.stringify({ title: "Skúška chrípky", shortcut: "ch", tags: ["skúšobný"] });
    // Written straight to the database, past the app, so that the app can have it from the server
    // only.
    expect((await fetch(`${url}/t1`, { method: "PUT", headers, body })).status).toBe(201);
    await page.evaluate(async () => {
      const { ui } = globalThis as unknown as { ui: Ui };
      await ui["initTemplates"]();
      await ui["default"].put({ title: "Skúška angíny", description: "s výterom" });
    });
    // The new template reaches the server some time after it was put, so the server is asked
    // repeatedly.
    await expect
      .poll(async () =>
        (await (await fetch(`${url}/_all_docs?include_docs=true`)).text()).includes("Skúška angíny"),
      )
      .toBe(true);
  });

  it("are found, and several of them selected", async () => {
    await type("@vzor stitky=skúšobný ");
    await eventually(names).toEqual(["Skúška chrípky"]);
    await press("Control+a");
    await page.keyboard.type("@vzor skuska ");
    await eventually(names).toEqual(["Skúška angíny", "Skúška chrípky"]);
    // Ticks both rows, then opens the menu for the whole selection, which offers other actions
    // than that of a single row.
    await press("Alt+Space", "ArrowDown", "Alt+Space", "Alt+Shift+a");
    await eventually(menu).toEqual(["exportovať", "zmazať", "zrušiť výber"]);
    await press("Escape");
    await hasFocus();
    await press("Alt+Shift+Space");
    await eventually(() => page.locator(".result.selected").count()).toBe(0);
    await press("Escape");
    await isClosed();
  });
});

it("finds masks by their new names, and deletes them", async () => {
  await page.evaluate(async () => {
    const { masks } = (globalThis as unknown as { ui: Ui }).ui;
    const { id, rev } = await masks.put({ title: "Len lieky", description: "predpísané" });
    // With the id and revision of the first put this renames the mask instead of adding another.
    // Its old title must then no longer be found, so "lieky" finds nothing.
    await masks.put({ _id: id, _rev: rev, title: "Recepty", description: "predpísané" });
    await masks.put({ title: "Výkony" });
  });
  await type("@maska lieky");
  await press("Enter");
  await page.getByText("neboli nájdené žiadne dokumenty").waitFor();
  await press("Control+a");
  await page.keyboard.type("@maska predp");
  await press("Enter");
  await eventually(names).toEqual(["Recepty"]);
  // Deletes the mask in the focused row, Recepty, so that of the two only Výkony is left for the
  // last search.
  await press("Control+Delete");
  await press("Control+a");
  await page.keyboard.type("@maska ");
  await eventually(names).toEqual(["Výkony"]);
  await press("Escape");
  await isClosed();
});

describe("the speed dial of the page", () => {
  const ran = () => page.evaluate(() => (globalThis as unknown as { ran: string[] }).ran.splice(0).join());
  const isOpen = () => page.locator(".speed-dial-actions-dropdown").waitFor();
  const isShut = () => page.locator(".speed-dial-actions-dropdown").waitFor({ state: "detached" });

  beforeAll(async () => {
    await isFree();
    await press("F7");
    await page.locator(".top-bar h1", { hasText: "Čakáreň" }).waitFor();
    await page.evaluate(() => {
      // Here page is a copy of the window's properties, not the Playwright page. The new array is
      // therefore put back on globalThis; both names lead to the same array, which must be emptied
      // in place and not replaced.
      const { ui, ...page } = globalThis as unknown as { ui: Ui; ran: string[] };
      page.ran = [];
      Object.assign(globalThis, { ran: page.ran });
      const item = (label: string, keyShortcut?: string, more = {}) => ({
        label,
        keyShortcut,
        action: () => void page.ran.push(label),
        ...more,
      });
      // The first two share a shortcut, but the first is not available, so Control+q must run the
      // second. The items hold functions, so they are made inside the page and not passed in
      // through dispatch.
      const items = [
        item("neponúkané", "ctrl+q", { isAvailable: () => false }),
        item("prvé", "ctrl+q", { icon: "print" }),
        item("zriedkavé", "ctrl+shift+q", { tags: "special" }),
        item("posledné"),
      ];
      ui["Store"].instance.dispatch(ui["sagaSetSpeedDialItems"]({ items }));
    });
  });

  it("runs what is chosen or pressed, also what it hides", async () => {
    // The special item runs by its shortcut although the menu does not show it.
    await press("Control+q", "Control+Shift+q");
    expect(await ran()).toBe("prvé,zriedkavé");
    await press("Alt+Shift+a");
    await isOpen();
    expect(await menu()).toEqual(["prvé", "posledné", expect.stringContaining("viac akcií ...")]);
    // The menu opens with no entry focused: the first arrow goes to "prvé", the second to
    // "posledné".
    await press("ArrowDown", "ArrowDown", "Enter");
    await isShut();
    expect(await ran()).toBe("posledné");
    // A click on the button runs the first available item; the menu that the mouse has opened is
    // closed by Escape.
    await page.locator(".top-bar .speed-dial-button").click();
    expect(await ran()).toBe("prvé");
    await press("Escape");
    await isShut();
  });

  it("shows the hidden ones to the mouse, too", async () => {
    // The click in the test before has left the mouse on the button, and hovering needs it to come
    // in from outside.
    await page.mouse.move(300, 300);
    await page.locator(".top-bar .speed-dial-button").hover();
    await isOpen();
    await page.getByText("viac akcií").click({ delay: 50 });
    await eventually(menu).toEqual(["prvé", "zriedkavé", "posledné"]);
    await press("Escape");
    await isShut();
  });

  it("shows the hidden ones when asked, until it closes", async () => {
    await press("Alt+Shift+a");
    await isOpen();
    await press("Control+Space");
    await eventually(menu).toEqual(["prvé", "zriedkavé", "posledné"]);
    await press("Control+Space");
    await eventually(menu).toEqual(["prvé", "posledné", expect.stringContaining("viac akcií ...")]);
    await press("Control+Space");
    await eventually(menu).toContain("zriedkavé");
    await press("Escape");
    await isShut();
    // Opened afresh, the menu must have forgotten that the hidden entries were shown.
    await press("Alt+Shift+a");
    await isOpen();
    expect(await menu()).not.toContain("zriedkavé");
    await press("Escape");
    await isShut();
  });

  it("is empty on the next page", async () => {
    await press("F8");
    await page.locator(".top-bar h1", { hasText: "Kalendár" }).waitFor();
    // The items belonged to the page that was left, so their shortcut must run nothing here.
    await press("Control+q");
    expect(await ran()).toBe("");
  });
});
