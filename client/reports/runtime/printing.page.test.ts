import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import type { PartPrinted } from "../../../shared/types/desktop.ts";
import { bundleForPage, openBrowser } from "../../../test/browser.ts";

declare const report: typeof import("./printing.ts") & typeof import("./main-window.ts");
/** What the page asked for, in order, and what stands in for whoever answers. */
declare let asked: unknown[];
declare function answer(payload: PartPrinted): void;

let browser: Browser;
let scripts: string;
let page: Page;
beforeAll(async () => {
  // The second argument is the global name by which the joined script below reads a bundle. A
  // hyphen can't stand in an identifier, so "main-window" becomes `mainwindow`.
  const bundles = ["printing", "main-window"].map((name) =>
    bundleForPage(`${import.meta.dirname}/${name}.ts`, name.replace("-", "")),
  );
  [browser, scripts] = await Promise.all([
    openBrowser(),
    Promise.all(bundles).then(
      (codes) => `${codes.join("\n")}; var report = { ...printing, ...mainwindow }; var asked = [];`,
    ),
  ]);
});
afterAll(() => browser?.close());
beforeEach(async () => {
  await page?.close();
  page = await browser.newPage();
});

/**
 * Two separators make three parts: "a", "bc" and "d". The text of a separator is the question
 * asked after the part before it.
 */
const PARTS = `<p>a</p><div class="__print_wait">Otočte papier</div><p>b</p><p>c</p>
  <div class="__print_wait">Vložte modrý</div><p>d</p>`;
const open = (body: string, before: string) =>
  page.setContent(`<body>${body}<script>${before}</script><script>${scripts}</script>`);

/** The host as the page knows it. It answers when the test says so. */
const HOST = `
  const listeners = {};
  window.olvaDesktop = {
    send: (channel, payload) => asked.push([channel, payload]),
    sendSync: (channel, payload) => (asked.push([channel, payload]), { posTop: 12 }),
    on: (channel, listener) => ((listeners[channel] = listener), () => delete listeners[channel]),
  };
  window.answer = (payload) => listeners["ui-print-wait-next"](payload);
  window.close = () => asked.push("close");`;
/**
 * Reads the class that marks what is left out of the print, not the computed style. Some tests
 * paste its source into a script of the page, so it must not use anything from outside itself.
 */
const visible = () => [...document.querySelectorAll("p:not(.__no_print)")].map((p) => p.textContent).join("");

it("prints part by part through the desktop, and stops when the next one is declined", async () => {
  const job = { src: "recept", autoPrint: true, printerProfile: { printerId: "HP" } };
  const opts = { deviceName: "HP" };
  // Part numbers start at 1, and the message is the question that leads to the following part; the
  // last part has null.
  const part = (partIdx: number, message: string | null) => [
    "qzPrintPaged",
    { partIdx, partsCount: 3, message, opts },
  ];
  // Answers the part that is waiting, then gives what is visible and what was asked last. With
  // `cancel` the loop ends there and the window closes.
  const next = async (partIdx: number, cancel = false) => {
    await page.evaluate((payload) => answer({ winName: "print", partsCount: 3, ...payload }), {
      partIdx,
      cancel,
    });
    return [await page.evaluate(visible), await page.evaluate(() => asked.at(-1))];
  };
  const start = async () => {
    await open(PARTS, HOST);
    // `void` keeps the promise from `evaluate`: it settles only after the last answer, which the
    // test gives later, so waiting for it here would hang.
    await page.evaluate((job) => void report.handleAutoPrint(job), job);
    // The first request comes only after the page's images and fonts have been waited for.
    await page.waitForFunction(() => asked.length === 1);
    expect(await page.evaluate(visible)).toBe("a");
    expect(await page.evaluate(() => asked)).toEqual([part(1, "Otočte papier")]);
  };
  await start();
  expect(await next(1)).toEqual(["bc", part(2, "Vložte modrý")]);
  expect(await next(2)).toEqual(["d", part(3, null)]);
  expect(await next(3)).toEqual(["d", "close"]);
  await start();
  expect(await next(1, true)).toEqual(["a", "close"]);
});

it("prints a page without separators at once, and nothing unless the job says so", async () => {
  await open("<p>a</p>", HOST);
  const asks = (job: object) =>
    page.evaluate(async (job) => {
      asked = [];
      await report.handleAutoPrint({ src: "potvrdenie", ...job });
      return asked;
    }, job);
  expect(await asks({ autoPrint: false })).toEqual([]);
  // Anything truthy in `autoPrint` prints. An empty printer id gives no `deviceName`, and offsets
  // in the profile aren't sent. With the desktop a page without separators doesn't close its
  // window, hence no "close" here.
  expect(await asks({ autoPrint: "x", printerProfile: { printerId: "", x: 1 } })).toEqual([
    ["qzPrintAll", {}],
  ]);
  const printerProfile = { printerId: "HP" };
  expect(await asks({ autoPrint: 1, printerProfile })).toEqual([["qzPrintAll", { deviceName: "HP" }]]);
});

it("prints itself in a browser, with the stamp and a question before each further part", async () => {
  await page.route("http://stamp/", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 300));
    const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="70" height="9"/>';
    await route.fulfill({ contentType: "image/svg+xml", body: svg });
  });
  // `push` returns the new length, which decides the answer: the first question is entry 2, and 2
  // < 4 agrees; the second is entry 4 and declines, so "d" isn't printed.
  await open(
    `<img src="http://stamp/">${PARTS}`,
    `const stamp = document.images[0];
     window.print = () => asked.push([stamp.width, (${visible})()]);
     window.confirm = (question) => asked.push(question) < 4;
     window.close = () => asked.push("close");`,
  );
  await page.evaluate(() => report.handleAutoPrint({ src: "recept", autoPrint: true }));
  expect(await page.evaluate(() => asked)).toEqual([
    [70, "a"],
    "Otočte papier",
    [70, "bc"],
    "Vložte modrý",
    "close",
  ]);
  // Declining left "a" and "d" marked as not printed. Without separators the page is printed as it
  // stands, with those marks untouched, so only "bc" shows.
  const whole = await page.evaluate(async () => {
    asked = [];
    for (const separator of document.querySelectorAll(".__print_wait")) separator.remove();
    await report.handleAutoPrint({ src: "recept", autoPrint: true });
    return asked;
  });
  expect(whole).toEqual([[70, "bc"], "close"]);
});

it("goes through the same parts when the user prints, and feeds no paper for an empty one", async () => {
  // The leading separator makes part 1 empty: its question is asked, but nothing is printed before
  // it. `confirm` returns the length of the list, at least 1, and so agrees.
  await open(
    `<div class="__print_wait">Vložte modrý</div>${PARTS}`,
    `window.print = () => asked.push((${visible})());
     window.confirm = (question) => asked.push(question);
     window.close = () => asked.push("close");`,
  );
  const parts = ["Vložte modrý", "a", "Otočte papier", "bc", "Vložte modrý", "d"];
  await page.evaluate(() => report.printPage({ src: "recept" }));
  expect(await page.evaluate(() => asked)).toEqual(parts);
  // Unlike automatic printing, a print by the user ends with all parts visible again.
  expect(await page.evaluate(visible)).toBe("abcd");

  // By the window's menu the browser prints without asking the page.
  await page.evaluate(() => {
    asked = [];
    report.printByCommand({ src: "recept" });
    dispatchEvent(new Event("beforeprint"));
  });
  // The handler asked the question of the empty part 1 and went on to part 2, so the browser would
  // now print "a".
  expect(await page.evaluate(visible)).toBe("a");
  await page.evaluate(() => dispatchEvent(new Event("afterprint")));
  await page.waitForFunction(() => asked.length > 4);
  // "a" is missing from the list because the browser's own command prints it, not `window.print`.
  // The other four entries follow from a timer after `afterprint`, so the wait is for five in all.
  expect(await page.evaluate(() => asked)).toEqual([parts[0], ...parts.slice(2)]);

  // Declined, it leaves the window as it was, and asks nothing more.
  await page.evaluate(() => {
    asked = [];
    // A length is never 0 after a push, so this declines.
    window.confirm = (question) => asked.push(question) === 0;
    dispatchEvent(new Event("beforeprint"));
  });
  expect(await page.evaluate(visible)).toBe("");
  await page.evaluate(() => dispatchEvent(new Event("afterprint")));
  await expect.poll(() => page.evaluate(visible)).toBe("abcd");
  expect(await page.evaluate(() => asked)).toEqual(parts.slice(0, 1));
});

it("moves the print by the printer's profile, and only where that says so", async () => {
  await open("", "");
  const rules = (printerProfile: object | undefined) =>
    page.evaluate((printerProfile) => {
      // The styles of the call before must go, or the query below would find the old rule first.
      for (const style of document.querySelectorAll("style")) style.remove();
      report.handlePrintOffset({ src: "x", ...(printerProfile && { printerProfile }) });
      return document.querySelector("style")?.textContent;
    }, printerProfile);
  expect(await rules({ x: 2, y: -1.5 })).toBe("@page { margin-left: 2mm; margin-top: -1.5mm;}");
  // An offset of 0 still writes a rule; only an undefined one is skipped.
  expect(await rules({ y: 0 })).toBe("@page { margin-top: 0mm;}");
  expect(await rules({ printerId: "HP" })).toBeUndefined();
  expect(await rules(undefined)).toBeUndefined();
});

/**
 * Runs in the page for both kinds of main window, so its values are written out here and repeated
 * below for the expectations.
 */
const calls = () => {
  asked = [];
  report.uiOpenPatient("Breza Milan");
  report.uiOpenPatient({ patientId: "p1", sessionId: "hr1", mode: "history" });
  report.uiOpenDocById("hr1", "rProper");
  report.uiSaveToDisk([{ fn: "a.csv", content: "1;2" }], "hotovo");
  report.uiDispatchUiMessage("text");
  report.uiUpdateCurrentPatientInfo({ print: 1 });
  return asked;
};
const visit = { patientId: "p1", sessionId: "hr1", mode: "history" };
const info = { data: { print: 1 } };

it("asks the main window through the desktop by events", async () => {
  await open("", HOST);
  const search = { followParams: false, context: false, contextParams: false, follow: "open-demographics" };
  expect(await page.evaluate(calls)).toEqual([
    ["qzDispatchSearch", { query: "Breza Milan", ...search }],
    ["qzDispatchSearch", { query: visit, ...search }],
    ["qzOpenDocById", { docId: "hr1", targetMode: "rProper" }],
    ["qzSaveToDisk", { files: [{ fn: "a.csv", content: "1;2" }], finalMessage: "hotovo" }],
    ["qzDispatchUiMessage", { text: "text", id: null, processId: null }],
    ["qzMsgPrint2Ui", { action: "SAGA_PATIENT_INFO_UPDATE", payload: info }],
  ]);
});

it("calls the window that opened it in a browser, and shows it where the user goes on there", async () => {
  // Without a desktop host the calls go to `window.opener`, replaced here by a recorder. It drops
  // undefined arguments but keeps null, so omitted optional ones don't disturb the comparison.
  await open(
    "",
    `const hear = (name) => (...values) => asked.push([name, ...values.filter((value) => value !== undefined)]);
     const names = ["qzDispatchSearch", "qzOpenDocById", "qzSaveToDisk", "qzDispatchUiMessage", "qzMsgPrint2Ui"];
     const main = Object.fromEntries(names.map((name) => [name, hear(name)]));
     Object.defineProperty(window, "opener", { value: { ...main, focus: () => asked.push("focus") } });`,
  );
  const search = ["open-demographics", false, false, false];
  // The same calls arrive with positional arguments instead of one object. The focus follows
  // searching, opening a document and saving, but not the two messages at the end.
  expect(await page.evaluate(calls)).toEqual([
    ["qzDispatchSearch", "Breza Milan", ...search],
    "focus",
    ["qzDispatchSearch", visit, ...search],
    "focus",
    ["qzOpenDocById", "hr1", "rProper"],
    "focus",
    ["qzSaveToDisk", [{ fn: "a.csv", content: "1;2" }], "hotovo"],
    "focus",
    ["qzDispatchUiMessage", "text", null, null],
    ["qzMsgPrint2Ui", "SAGA_PATIENT_INFO_UPDATE", info],
  ]);
});
