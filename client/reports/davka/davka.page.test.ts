/** The claims viewer with a small month: what it shows, opens, and sends back. */
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { ClaimsError, ClaimsFile, ClaimsViewData } from "../../../shared/types/claims-view.ts";
import { copiedBy } from "../../../test/keyboard.ts";
import { openPrinter, openReport } from "../../../test/report-window.ts";

let context: BrowserContext;
/**
 * Calls that the page made to the world outside, in order. It is shared by all tests and emptied
 * by open, so a test must not run beside another one here.
 */
let asked: unknown[][];
beforeAll(async () => {
  context = await openPrinter();
  await context.exposeFunction("ask", (call: unknown[]) => asked.push(call));
  // Runs before the scripts of the page, so the viewer finds the replaced window functions from
  // the start.
  await context.addInitScript(() => {
    const { ask } = globalThis as unknown as { ask(call: unknown[]): void };
    const main = ["qzOpenDocById", "qzMsgPrint2Ui"].map((name) => [
      name,
      (...args: unknown[]) => ask([name, ...args]),
    ]);
    // The viewer talks to the window that opened it. Here that is an object which records the two
    // messages and ignores focus.
    Object.defineProperty(window, "opener", { value: { ...Object.fromEntries(main), focus: () => {} } });
    // Recorded but not carried out, so the page remains open for the checks that follow.
    window.close = () => ask(["close"]);
    window.open = (url) => {
      ask(["open", url]);
      return null;
    };
  });
});
afterAll(() => context?.browser()?.close());

/**
 * The severity is set only when given, because its absence is a case of its own. An error without
 * a row gets the visit "snull". The comment contains markup on purpose: it must appear as plain
 * text.
 */
const error = (message: string, row: number | null, severity?: number): ClaimsError => ({
  message,
  row,
  sessionId: `s${row}`,
  comment: "Novák <b>",
  ...(severity !== undefined && { severity }),
});
/**
 * Two leading lines, then the rows. The second row alone has the flag 1 in its reference, so its
 * visit opens differently from the others. The names contain an unclosed tag, to show that cells
 * are not read as markup.
 */
const report = (reportKey: string, zp: string, doctor: string, errors: ClaimsError[], count = 6) => ({
  reportKey,
  fileName: `${reportKey}.001`,
  errors,
  content: [
    `|N|751a|${zp}|`,
    `|${doctor}|P90001020101|`,
    ...Array.from(
      { length: count },
      (_, row) => `s${row + 1}/A@P/${row === 1 ? 1 : 0}|${row + 1}|<i>Novák ${row + 1}|62`,
    ),
  ],
});
const longest =
  "rovnaký kód pacienta má aj iná karta, preto sa táto nevykáže. Opravte kód pacienta, alebo zmažte kartu, ktorá je navyše.";
/**
 * One message with two comments and no visit. The errors are therefore told apart by the comment
 * and both have to be listed.
 */
const empty: ClaimsFile = {
  title: "Prázdna",
  globalErrors: ["Biela", "Dlhá"].map((comment) => ({ message: longest, comment })),
  reports: [],
};
/**
 * Reports a and b share insurer, kind and doctor and so fall into one group; c has another insurer
 * and 5000 rows. The two global errors are identical and should be shown as one.
 */
const performances: ClaimsFile = {
  title: "Výkony v ambulancii všeobecného lekára",
  globalErrors: [
    error("neznámy <strong>lekár</strong>", null),
    error("neznámy <strong>lekár</strong>", null),
  ],
  columnLabels: {
    identity: ["charakter", "typ", "poisťovňa-pobočka"],
    header: ["lekár", "pzs"],
    data: [["[1] riadok", "poradie"], "[2] meno poistenca", "[3] výkon"],
    groupBy: ["zp", "charakter"],
    identityDef: ["charakter", "", "zp"],
    headerDef: ["lekar-kod", "pzs-kod"],
  },
  reports: [
    report("a", "2400", "A1020", [
      error("chýba <strong>dg</strong>", 2, 1),
      error("chýba <strong>dg</strong>", 2, 1),
      error("chýba <strong>dg</strong>", 5, 1),
      error("tip", null, 0),
      error("bez váhy", 3),
    ]),
    report("b", "2400", "A1020", []),
    report("c", "2521", "A2030", [], 5000),
  ],
  money: [
    { src: [{ reportKey: "a" }], r: { total: "10.10" } },
    { src: [{ reportKey: "a" }, { reportKey: "b" }], r: { total: 0.2 } },
  ],
};
const cells = (level: number, label: string) =>
  Array.from({ length: 5 }, (_, place) => `<td>${place === level ? label : ""}</td>`).join("");
/**
 * The level of a row is seen from which of its five cells has the label. The image in it would
 * call ask if the overview were inserted without cleaning.
 */
const outline = [0, 1, 2, 3, 4, 0]
  .map(
    (level) =>
      `<tr>${cells(level, `úroveň ${level}<img src=x onerror=ask([1])>`)}<td class="debug">x</td></tr>`,
  )
  .join("");
const faOpts = { datumOdoslania: "01.04.2019", dniSplatnosti: "14", lekarId: null };
const payload = { contextId: "auto", obdobie: "2019/03" };
/**
 * Whatever is given replaces fields of the month itself. One doctor has a short name; the other
 * lacks it and has markup in the full name.
 */
const month = (more: object = {}): ClaimsViewData => ({
  davka: {
    monthId: "2019/03",
    _final: false,
    _nextSequence: "20190042",
    _nextSequenceInfo: { pattern: "2019####", nPart: "0042" },
    overview: { main: `<table class="pivot"><tr class="header"><td>poisťovňa</td></tr>${outline}</table>` },
    files: [performances, { type: "fa0" }, empty],
    ...more,
  },
  "config-pzs": {
    P90001020101: { name: "Ambulancia" },
    "A1020@P90001020101": { code: "A1020", name: "MUDr. Lipa", pzs: "P90001020101", shortName: "Lipa" },
    "A2030@P90001020101": { code: "A2030", name: "MUDr. <b>Dub", pzs: "P90001020101" },
  },
  currentLekarId: "A1020",
  dispatch: {
    reset: { action: "RESET", payload },
    finalize: { action: "FINALIZE", payload: { ...payload, faOpts } },
    zip: { action: "ZIP", payload: { ...payload, faOpts } },
    remoteZp: { action: "REMOTE", payload },
  },
});

/**
 * Empties the record of calls before the page loads, so calls made while it starts are seen too.
 * It returns once the viewer is no longer busy.
 */
async function open(more?: object): Promise<Page> {
  asked = [];
  const page = await openReport(context, { src: "davka", data: month(more) });
  await page.locator("main:not(.busy)").waitFor();
  return page;
}
/**
 * Waits until the grid has the focus, so that keys pressed right afterwards reach it.
 */
async function go(page: Page, menu: string): Promise<void> {
  await page.locator("nav button", { hasText: menu }).focus();
  await page.keyboard.press("Enter");
  await page.locator("main:not(.busy) .grid:focus").waitFor();
}
/**
 * One key after the other, since a later key depends on what the earlier one has moved or opened.
 */
const press = async (page: Page, ...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/** What a page asks of the main window may come later than the answer to its key. */
const asks = (calls: unknown[][]) => expect.poll(() => asked).toEqual(calls);
const rows = (page: Page) => page.locator(".grid-row").allInnerTexts();

it("the overview opens level by level, by keys", async () => {
  const page = await open();
  // At first just the two rows of level 0 are visible. Opening the first adds its level 1, and
  // opening that adds level 2, which makes four.
  const shown = () => page.locator(".pivot tr:not(.header):visible").count();
  expect(await shown()).toBe(2);
  await press(page, "Enter", "ArrowDown", "Enter");
  expect(await shown()).toBe(4);
  expect(await page.locator(".switch:visible").allInnerTexts()).toEqual(["", "-", "-", "+", "-"]);
  // Closing the top row hides what was opened beneath it as well, not merely the next level.
  await press(page, "ArrowUp", "Enter");
  expect(await shown()).toBe(2);
  expect(await page.locator("img").count()).toBe(0);
  await press(page, "Tab");
  // Shows that the handler in the labels did not run, as it would have left a call.
  expect(asked).toEqual([]);
  await page.close();
});

it("a kind of batches with errors is seen before the month is closed, one with mere tips is not", async () => {
  // Its single error has severity 0. Without an urgent mark of its own it must be missing from the
  // list below.
  const onlyTips = {
    ...performances,
    title: "Dispenz",
    reports: [report("d", "2400", "A1020", [error("tip", 1, 0)])],
  };
  const page = await open({ files: [performances, onlyTips] });
  expect(await page.locator("nav .urgent").allInnerTexts()).toEqual([
    "Globálne chyby",
    "Výkony v ambulancii",
  ]);
  await page.close();
});

it("a batch leads to its errors and to the visits behind them", async () => {
  const page = await open();
  // The portal button alone must ask nothing of the main window.
  await page.locator("[data-do=portal]").click();
  expect(asked).toEqual([]);
  await go(page, "Výkony v ambulancii ");
  expect(await page.locator("nav button").last().innerText()).toBe("Výkony v ambulancii");
  // What the closing lists last stands first; both files of one doctor can be opened.
  expect(await rows(page)).toEqual([
    expect.stringMatching(/^1\s+Lipa \[A020@P101\]\s+6\s+0\s+0\.20$/),
    expect.stringMatching(/^2\s+Lipa \[A020@P101\]\s+6\s+5\s+10\.30$/),
  ]);
  await press(page, "Enter");
  await page.getByText("dávka neobsahuje chyby").waitFor();
  // Without errors there is no second view to switch to.
  expect(await page.locator("[data-do=switch]").count()).toBe(0);
  // Showing all doctors brings back the list. The select has taken the focus, so the grid needs it
  // again before the keys.
  await page.locator("[data-filter=lekar]").selectOption("-all-");
  await page.locator(".grid").focus();
  await press(page, "ArrowDown", "Enter");
  const box = page.locator(".errors");
  expect((await box.innerText()).replace(/\s+/g, " ")).toContain(
    "chyby: 3x chýba dg, 1x bez váhy tipy: 1x tip",
  );
  expect(await page.locator(".file").innerText()).toContain("DÔVERA (2400) Lipa typ N [chyby: 5]");
  // Reads colour and hint from the rows: e for an error, w for a warning.
  const marks = await page
    .locator(".grid-row")
    .evaluateAll((all) =>
      all.map((row) => [
        row.classList.contains("error") ? "e" : row.classList.contains("warning") ? "w" : "",
        row.title,
      ]),
    );
  // Row 2 has the same message twice and the hint repeats it. Row 3 has an error without severity,
  // hence the w, although the summary counts it among the errors. The tip has no row and marks
  // none.
  expect(marks).toEqual([
    ["", ""],
    ["e", "chýba dg, chýba dg"],
    ["w", "bez váhy"],
    ["", ""],
    ["e", "chýba dg"],
    ["", ""],
  ]);
  expect((await rows(page))[0]).toContain("<i>Novák 1");
  await press(page, "Enter", "ArrowDown", "Enter");
  // The visit with the flag 1 opens as "rProper", the other one as "history".
  const visits = [
    ["qzOpenDocById", "s1", "history"],
    ["qzOpenDocById", "s2", "rProper"],
  ];
  await asks(visits);
  await page.locator("[data-do=switch]").focus();
  await press(page, "Enter");
  await page.locator(".grid:focus").waitFor();
  // In the list of errors the first is that of row 2, with its comment as plain text. The button
  // now offers the way back to the file.
  expect((await rows(page))[0]).toMatch(/chýba dg\s+Novák <b>/);
  expect(await page.locator("[data-do=switch]").innerText()).toBe("Zobraz súbor");
  await press(page, "Enter");
  // The record is not emptied in between, so the expected calls grow with it.
  visits.push(["qzOpenDocById", "s2", "rProper"]);
  await asks(visits);

  await go(page, "Globálne chyby");
  // One that was found twice, and those of two patients in a kind without files.
  expect(await rows(page)).toHaveLength(3);
  const text = page.getByText(longest).first();
  // Equal widths mean that the long message is wrapped and not cut off.
  expect(await text.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
  await press(page, "Enter");
  // A global error opens its visit too, as "history", since no row tells that it was claimed
  // otherwise.
  await asks([...visits, ["qzOpenDocById", "snull", "history"]]);
  await page.close();
});

it("a batch that is no insurer's goes by its own name", async () => {
  // The identity line does name an insurer, 2500, but the grouping fields lack zp. So the title of
  // the kind has to stand where insurer and doctor would be.
  const insurance: ClaimsFile = {
    title: "Sociálna poisťovňa",
    columnLabels: {
      identity: ["ičo", "poisťovňa-pobočka"],
      header: ["id. pzs", "kód pzs"],
      data: ["[1] riadok"],
      groupBy: [],
      identityDef: ["ičo", "zp"],
      headerDef: ["pzs-id", "pzs-kod"],
    },
    reports: [
      {
        reportKey: "sp",
        fileName: "",
        errors: [],
        content: ["|90001020|2500|", "|P90001|P90001020101|", "s1/A@P/0|1"],
      },
    ],
  };
  const page = await open({ files: [insurance] });
  await go(page, "Sociálna poisťovňa");
  expect((await rows(page))[0]).toMatch(/^1\s+Sociálna poisťovňa\s+1\s/);
  await press(page, "Enter");
  await page.locator(".file").waitFor();
  // Takes a picture only when LOOK names a folder; the result of the test does not depend on it.
  if (process.env["LOOK"]) await page.screenshot({ path: `${process.env["LOOK"]}/soc.png` });
  expect(await page.locator(".file").innerText()).toBe("Hlavičky súboru: Sociálna poisťovňa");
  await page.close();
});

it("of thousands of rows only those in sight are drawn, and they are copied as a table", async () => {
  const page = await open();
  await go(page, "Výkony v ambulancii ");
  // Picks a group by its label, which joins the name of the insurer and the word for the kind of
  // patients. It leaves the batch with 5000 rows.
  await page.locator("[data-filter=zp]").selectOption({ label: "VšZP N - SK poistenci" });
  await page.locator(".grid").focus();
  // Opens the batch, goes to its last row and extends the selection upwards by one, so rows 4999
  // and 5000 are selected.
  await press(page, "Enter", "End", "Shift+ArrowUp");
  expect(await page.locator(".grid-row").count()).toBeLessThan(80);
  expect((await rows(page)).at(-1)).toContain("Novák 5000");
  // Cells are parted by tabs and rows by line breaks. The markup in the names is copied as it
  // stands.
  expect(await copiedBy(page, () => press(page, "Control+c"))).toBe(
    "4999\t<i>Novák 4999\t62\n5000\t<i>Novák 5000\t62",
  );
  await page.close();
});

// The letter in "4a3" has to be dropped, which leaves 43. If the number is untouched, setSequence
// must not be sent at all.
it.each([
  ["nobody touched it: the server goes on counting", undefined, {}],
  ["the doctor typed another", "4a3", { setSequence: "43" }],
])("closes the month with its invoice number: %s", async (_, typed, sent) => {
  const page = await open();
  const input = page.locator("#setSequence");
  expect(await page.locator(".close").innerText()).toMatch(/^číslo FA: 2019/);
  expect(await input.inputValue()).toBe("0042");
  if (typed) {
    await input.focus();
    // Selects the old number, so that typing replaces it.
    await press(page, "Control+a");
    await page.keyboard.type(typed);
  }
  await page.locator("[data-do=finalize]").focus();
  // The second Enter stands for an impatient user: the month must be closed once only, as the
  // exact list of calls below shows.
  await press(page, "Enter", "Enter");
  await expect.poll(() => asked.at(-1)).toEqual(["close"]);
  // A typed number goes out in two places, in the payload itself and in its invoice options.
  expect(asked).toEqual([
    ["qzMsgPrint2Ui", "FINALIZE", { ...payload, faOpts: { ...faOpts, ...sent }, ...sent }],
    ["close"],
  ]);
  await page.close();
});

it("asks before a month is closed without visits that could still be paid", async () => {
  // A file without reports whose global errors each name a visit that will not be claimed.
  const named = (context: string, ...visits: string[]): ClaimsFile => ({
    title: context,
    header: { context },
    globalErrors: visits.map((sessionId) => ({ message: "nevykáže sa", sessionId })),
    reports: [],
  });
  const paid = { message: "už vykázaný", sessionId: "s9", severity: 0 };
  // Neither should lead to a question: the first names no visit, and the second has severity 0.
  const globalErrors = [{ message: "bez dekurzu" }, paid];
  const ofRows = { ...performances, header: { context: "751a" }, globalErrors };
  const next = new Date();
  // Sets the day together with the month. From the 31st, raising the month alone could skip a
  // short month.
  next.setMonth(next.getMonth() + 1, 15);
  const monthId = `${next.getFullYear()}/${String(next.getMonth() + 1).padStart(2, "0")}`;
  // The second case names three visits, but s1 twice, so the question speaks of 2. The first has
  // the context "kap" and asks nothing; the third asks because its month lies ahead.
  const cases: [what: object, told: string | undefined][] = [
    [{ files: [ofRows, named("kap", "s1")] }, undefined],
    [{ files: [named("753a", "s1", "s2", "s1")] }, "nebudú celé zaplatené: 2."],
    [{ files: [ofRows], monthId }, `Mesiac ${monthId} sa ešte neskončil.`],
  ];
  for (const [what, told] of cases) {
    const page = await open(what);
    const questions: string[] = [];
    page.on("dialog", async (dialog) => {
      questions.push(dialog.message());
      // Refuses the first question and agrees to the second, so one page shows both outcomes.
      await (questions.length === 1 ? dialog.dismiss() : dialog.accept());
    });
    const finalize = page.locator("[data-do=finalize]");
    await finalize.press("Enter");
    if (told) {
      expect(questions).toEqual([expect.stringContaining(told)]);
      // After the refusal nothing may have been sent, and the window must not have closed.
      expect(asked).toEqual([]);
      await finalize.press("Enter");
    }
    await expect.poll(() => asked.map(([name]) => name)).toEqual(["qzMsgPrint2Ui", "close"]);
    expect(questions).toHaveLength(told ? 2 : 0);
    await page.close();
  }
});

it("a closed month can be saved and handed in, but not closed again", async () => {
  // A closed month has no next invoice number, so the field for it and the button for closing are
  // gone.
  const page = await open({ _final: true, _nextSequence: false, _nextSequenceInfo: undefined });
  expect(await page.locator("main button").allInnerTexts()).toEqual([
    "Portál",
    "Uložiť všetko",
    "El. podanie",
  ]);
  // Each request makes all files anew, and asks for a folder.
  await page.getByText("Uložiť všetko").dblclick();
  await page.getByText("El. podanie").click();
  // Takes the name of the action, or of the call where there is none. The double click gives a
  // single ZIP, and the window closes after the electronic submission, not after saving.
  await expect.poll(() => asked.map((call) => call[1] ?? call[0])).toEqual(["ZIP", "REMOTE", "close"]);
  await page.close();
});
