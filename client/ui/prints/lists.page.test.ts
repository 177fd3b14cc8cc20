/** The practice on paper, from the search line to the report windows. */
import { readFile, writeFile } from "node:fs/promises";
import type { Dialog, Download, Page } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import { workday } from "../../../demo/calendar.ts";
import { formatDay } from "../../../shared/date-math.ts";
import type { MainWindow } from "../../../shared/types/print.ts";
import { content, hr, type SectionDraft, section, vd, vv } from "../../../test/builders.ts";
import {
  openPractice,
  type Practice,
  type PracticeKeys,
  type PracticeWindow,
} from "../../../test/practice.ts";
import { textOfList, toPdf } from "../../../test/report-window.ts";
import { shareForTries } from "../../../test/tries.ts";

/**
 * One practice and one doctor's window serve all the tests, so records, issued numbers and
 * remembered settings carry over from one test to the next.
 */
let practice: Practice;
let doctor: PracticeWindow;
/**
 * Five minutes past the given hour in local time, so yesterday(9) is looked for as "9:05" in the
 * lists. setDate also steps back over the start of a month.
 */
const yesterday = (hour: number) => {
  const time = new Date();
  time.setDate(time.getDate() - 1);
  time.setHours(hour, 5, 0, 0);
  return time.toISOString();
};

// The visit with I10 and 62 is stored before the doctor's window opens, and the tests of the book
// and of the care overview look for it. The function returned closes the practice.
shareForTries(async () => {
  practice = await openPractice();
  const breza = patientCalled("Breza");
  // The builder's own id is taken out, so the record is posted as a new one.
  const { id: _, ...record } = hr(vd("I10", "Hypertenzia"), vv("62", {}, 1));
  const time = yesterday(9);
  await practice.call("POST", "/hrs", { ...record, patientId: breza.id, code: breza.code, time, state: 1 });
  doctor = await practice.openWindow();
  return () => practice.close();
});
// Checked once after all the tests, so a fault in the doctor's window during any of them counts
// here.
afterAll(() => expect(doctor.faults).toEqual([]));

/**
 * Waits for the results before it hands back the keys, so a following Enter meets a row that is
 * already there.
 */
const find = (words: string, window = doctor): PracticeKeys => window.press("Control+p").type(words).found();

/**
 * Takes the keys as a function, so that windowAfter decides when they are pressed. The window may
 * exist before its content does, hence the wait for the list.
 */
async function reportAfter(keys: () => PromiseLike<unknown>, window = doctor): Promise<Page> {
  const page = await window.windowAfter(keys);
  await page.locator(".list").waitFor();
  return page;
}
/** Its window comes and goes by itself: one that has not gone yet would be taken for the next report. */
async function exportAfter(keys: () => PromiseLike<unknown>): Promise<Download> {
  // The download is awaited before any key is pressed; otherwise a quick one could pass unnoticed.
  const download = doctor.page.waitForEvent("download");
  const window = await doctor.windowAfter(keys);
  // A window that is already closed sends no further close event, and waiting for it would run
  // into the timeout.
  if (!window.isClosed()) await window.waitForEvent("close");
  return download;
}
/**
 * Takes the first patient with that last name. The name must exist in the practice, since a
 * missing one is not caught here.
 */
const patientCalled = (lastName: string) => practice.patients.find((one) => one.lastName === lastName)!;
/** LOOK=folder keeps pictures of the pages. */
const look = async (page: Page, name: string) => {
  const folder = process.env["LOOK"];
  if (!folder) return;
  await page.screenshot({ path: `${folder}/${name}.png` });
  await writeFile(`${folder}/${name}.pdf`, await toPdf(page));
};

it("prints yesterday's visits by keyboard alone, opens one of them, and exports the book", async () => {
  // A function, because the same path through the search line to the settings is walked twice,
  // once to print and once to export.
  const settings = () => find("ambulantna kniha").press("Control+Shift+p").inForm();
  const book = await reportAfter(() => settings().type("=v").press("Tab").type("=v").press("Control+p"));
  expect(await textOfList(book)).toMatch(
    /Milan Breza .* 9:05 Kontakt: .* Dg: I10 Hypertenzia|Dg: I10 Výkony: 62/,
  );
  await look(book, "kniha");
  // To the record's time.
  await book.locator("[data-record]", { hasText: "9:05" }).focus();
  // Enter in the report window has to act in the other one: the record is then looked for on the
  // doctor's page.
  await book.keyboard.press("Enter");
  await doctor.page
    .locator(".patient-name, .session, .history", { hasText: "Hypertenzia" })
    .first()
    .waitFor();
  // No dates are typed this time, yet the visit of Breza must be in the file.
  const download = await exportAfter(() => settings().press("Control+e"));
  const file = await readFile(await download.path(), "utf8");
  // Reading as utf8 keeps the byte order mark, so the pattern can demand it before the first
  // column. Spreadsheets use that mark to recognise the encoding.
  expect(file).toMatch(/^\ufeffDátum;Čas;IČP;/);
  expect(file).toContain(";Milan;Breza;");
});

// The keys go through doctor.press and not through find, so nothing waits for the results or for
// the form.
it("exports, and prints with settings, by keys that come before the list does", async () => {
  const download = await exportAfter(() => doctor.press("Control+p").type("ambulantna").press("Control+e"));
  expect(download.suggestedFilename()).toMatch(/csv$/);

  const keys = () =>
    doctor.press("Control+p").type("ambulantna").press("Control+Shift+p").type("=v").press("Tab").type("=v");
  const book = await reportAfter(() => keys().press("Control+p"));
  expect(await textOfList(book)).toContain("9:05");
});

it("prints the care overview, the patients, and the day of two calendars to be signed", async () => {
  const overview = await reportAfter(() =>
    find("prehlad starostlivosti")
      .press("Control+Shift+p")
      .inForm()
      .type("=v")
      .press("Tab", "Tab", "Space")
      .press("Control+p"),
  );
  expect(await textOfList(overview)).toMatch(
    /pre ZP 25.* I10 1x[\d.]+€ \(62\).* chýba sekcia príjmového dokladu/,
  );
  await look(overview, "prehlad");

  // Enter prints straight away here, without a form, and the list must have exactly one row for
  // each patient of the practice.
  const patients = await reportAfter(() => find("zoznam pacientov").press("Enter"));
  const rows = await patients.locator(".row").allInnerTexts();
  expect(rows.length).toBe(practice.patients.length);
  await look(patients, "pacienti");
  await patients.locator("[data-patient]", { hasText: "Breza" }).first().click();
  // The click in the report opens the patient in the doctor's window. Until his form is there,
  // reading the field may fail; the empty string lets the poll go on.
  await expect
    .poll(() =>
      doctor.page
        .getByLabel("Priezvisko")
        .inputValue()
        .catch(() => ""),
    )
    .toBe("Breza");

  // Nobody comes at the weekend.
  const open = formatDay(workday(new Date()));
  const day = await reportAfter(() =>
    find("kalendar objednavky").press("Enter").inForm().type(open).press("Tab", "Space").press("Control+p"),
  );
  expect(await textOfList(day)).toContain("Podpis");
  await look(day, "objednavky");
});

it("issues no number twice, and asks each time how many", async () => {
  const nurse = await practice.openWindow("sestra");
  // Asks for three numbers in the given window and returns the eight-digit ones found on the
  // printed list.
  const issue = async (window: PracticeWindow) => {
    const page = await reportAfter(async () => {
      await find("posun ciselny", window);
      // Enter runs the first row, so it has to be the right one before the key is pressed.
      await window.page.locator(".result:first-child", { hasText: "Posuň číselný rad" }).waitFor();
      await window.press("Enter");
      await window.press().inForm().press("Tab", "Tab").type("3").press("Control+p");
    }, window);
    return (await textOfList(page)).match(/\d{8}/g) ?? [];
  };
  // Both windows issue at the same time. Three numbers each make six, and a number given to both
  // would leave fewer in the set.
  const numbers = await Promise.all([issue(doctor), issue(nurse)]);
  expect(new Set(numbers.flat()).size).toBe(6);

  // The same row, still in the line.
  await doctor.press("Alt+h").found().press("Enter").inForm();
  const form = doctor.page.locator(".editor-page");
  // Three were asked for last time, but the form must offer one again.
  expect(await form.innerText()).toMatch(/Počet čísiel\s*1\s/);
  const announced = (await form.innerText()).match(/Budúce číslo bude\s*(\d{8})/)?.[1];
  const [next] = [await reportAfter(() => doctor.press("Control+p"))];
  // The list must hold exactly one number, the one the form announced before printing.
  expect((await textOfList(next!)).match(/\d{8}/g)).toEqual([announced]);
  await look(next!, "cisla");

  // The row of the other invoices
  await doctor
    .press("Alt+h")
    .found()
    .press("Enter")
    .inForm()
    .press("Control+Space")
    .listed()
    .press("ArrowDown", "Enter");
  await form.getByText(/Budúce číslo bude S\d{8}/).waitFor();
  await doctor.press("Escape");

  // What only an administrator may do.
  await find("hromadne upravy", nurse);
  expect(await nurse.page.locator(".search-results, body").first().innerText()).not.toContain(
    "Hromadné úpravy",
  );
  // Closes the nurse's context only; the doctor's window is needed by the next tests.
  await nurse.page.context().close();
});

it("moves the chosen one of two sequences with one pattern, forwards and back", async () => {
  const { call } = await practice.server.openWindow("doktor");
  const date = new Date().toISOString();
  // Asks the server directly and keeps the last four digits, so 20260012 would count as 12. Asking
  // takes no number: the expectations below rely on repeated reads being equal.
  const next = async (sequenceName: string) =>
    Number(await call("GET", `/sequences/sequence?${new URLSearchParams({ sequenceName, date })}`)) % 10_000;
  // The sequence is chosen with the given keys in the opened list, then the count is typed. Only
  // this last part runs inside reportAfter, because only the final key opens the window.
  const move = async (downs: string[], count: string) => {
    const form = find("posun ciselny").press("Enter").inForm().press("Control+Space").listed();
    const page = await reportAfter(() =>
      form
        .press(...downs, "Enter")
        .press("Tab")
        .type(count)
        .press("Control+p"),
    );
    await page.close();
  };
  // The starting values are read first, so the numbers issued by earlier tests do not matter.
  const [invoices, receipts] = [await next("fa0"), await next("pd0")];
  await move(["Control+End"], "5");
  expect([await next("fa0"), await next("pd0")]).toEqual([invoices, receipts + 5]);
  await move(["Control+Home"], "2");
  expect([await next("fa0"), await next("pd0")]).toEqual([invoices + 2, receipts + 5]);
  // A negative count moves back: the receipts stood at +5 and end at +2, while the invoices keep
  // their own +2.
  await move(["Control+End"], "-3");
  expect([await next("fa0"), await next("pd0")]).toEqual([invoices + 2, receipts + 2]);
});

it("mends records in bulk: shown first, then for real, with one of them open", async () => {
  const breza = patientCalled("Breza");
  const { id: _, ...record } = hr(section("pl", { id: ["[1] Liek", { id: "1" }], payoff: "0" }));
  const time = yesterday(11);
  const { id } = await practice.call("POST", "/hrs", {
    ...record,
    patientId: breza.id,
    code: breza.code,
    time,
  });
  // Reads the value from the practice's records, not from the screen, so it shows what has really
  // been stored.
  const payoff = async () =>
    (await practice.records(breza.id)).find((one) => one.id === id)?.data?.["pl"]?.[0]?.value["payoff"]
      ?.value;
  // The patient is open with freshly typed text while his other record is changed in bulk; the end
  // of the test checks what became of that text.
  await doctor.open(breza.id);
  await doctor.type("Rozpisane");
  const run = (write: boolean) =>
    reportAfter(() => {
      const keys = find("hromadne upravy").press("Enter").inForm();
      // The second run only goes to the fourth field and ticks it. Dates and the chosen change are
      // not entered again, so it depends on the dry run before it.
      if (write) return keys.press("Tab", "Tab", "Tab", "Space").press("Control+p");
      return keys
        .type("=v")
        .press("Tab")
        .type("=d")
        .press("Tab")
        .listed()
        .press("ArrowDown", "ArrowDown", "Enter")
        .press("Control+p");
    });
  const dry = await run(false);
  expect(await textOfList(dry)).toContain('Výsledky "patchPlPayoffNull"');
  await look(dry, "uprava");
  // The dry run must list rows and still leave the stored value at "0".
  expect(await dry.locator(".row").count()).toBeGreaterThan(0);
  expect(await payoff()).toBe("0");
  // The patient is read anew, and no key counts meanwhile.
  await doctor.settled();
  await run(true);
  // The report can be there before the changed value is seen, so the value is polled until it is
  // empty.
  await expect.poll(payoff).toBe("");
  const texts = (await practice.records(breza.id)).map(({ data }) => JSON.stringify(data));
  // Exactly one record holds the typed text: it was neither lost nor stored twice when the patient
  // was read anew.
  expect(texts.filter((text) => text.includes("Rozpisane"))).toHaveLength(1);
});

it("remembers how far a card is written, with its own patient though the next one is open already", async () => {
  const [breza, orech] = [patientCalled("Breza"), patientCalled("Orech")];
  // Passed as a string, so the page resolves the import and gets the application's own module. A
  // patient with no remembered place counts as 0.
  const placeOf = ({ code }: { code?: string }) =>
    doctor.page.evaluate(
      `import("/sagas/apis/hx-patient.ts").then((api) => api.hxFetchPatientInfo("${code}"))
        .then((info) => Number(info?.print?.["zaznam-vysetrenia"]?.posTop ?? 0))`,
    );
  await doctor.open(breza.id);
  await doctor.type("Na kartu");
  const questions: string[] = [];
  // Without a listener Playwright dismisses dialogs by itself, which would answer no. The listener
  // sits on the context, so it also hears the report window.
  const answer = (dialog: Dialog) => {
    questions.push(dialog.message());
    return dialog.accept();
  };
  doctor.page.context().on("dialog", answer);
  await find("skratene vysetrenie").press("Enter").inForm().press("Control+p");
  await expect.poll(() => placeOf(breza)).toBeGreaterThan(0);
  expect(questions).toEqual(["Sú záznamy vytlačené na karte?"]);
  // Removed before the next test adds its own, since a dialog can be answered only once.
  doctor.page.context().off("dialog", answer);

  await doctor.open(orech.id);
  // As a report window does that was closed late.
  const place = { posTop: 77, lastFromTime: yesterday(9) };
  // Sends the message with the code of Breza while Orech is open. The place must go to the patient
  // named in the message, not to the one on the screen.
  await doctor.page.evaluate(
    ([data, patientCode]) => {
      const main = window as unknown as { qzMsgPrint2Ui(action: string, payload: object): void };
      main.qzMsgPrint2Ui("SAGA_PATIENT_INFO_UPDATE", { data, patientCode });
    },
    [{ print: { "zaznam-vysetrenia": place } }, breza.code] as const,
  );
  await expect.poll(() => placeOf(breza)).toBe(77);
  expect(await placeOf(orech)).toBe(0);
});

it("brings a visit onto the card when it is written, and results when they come", async () => {
  const { id: patientId, code } = patientCalled("Orech");
  // As laboratories deliver: the day's results join in one record.
  const deliver = async (type: string, hour: number, draft: SectionDraft) => {
    // Only the first entry of the drafted section is delivered, and it gets the id 0 within its
    // record.
    const [entry] = content(draft)[draft.code] ?? [];
    const record = { type, time: yesterday(hour), data: { [draft.code]: [{ ...entry, id: 0 }] }, state: 1 };
    const message = { patientCode: code, data: record, pushToExisting: type === "lab-results" };
    await practice.call("POST", "/hrs/byPatientCode", message);
    // Opened anew, he is read from the server.
    await doctor.open(patientCalled("Breza").id);
    await doctor.open(patientId);
  };
  // This visit is written before anything has been printed for Orech, so the first print has to
  // bring it.
  await deliver("examination", 9, section("s", { s: "Predosla" }));
  const context = doctor.page.context();
  const papers: string[] = [];
  // The function reaches every page of the context, also windows opened later, and collects the
  // text of each printed page here in the test.
  await context.exposeFunction("toPaper", (text: string) => papers.push(text));
  // Runs in each document loaded from now on, before its own scripts, so the report window calls
  // this print instead of the browser's.
  await context.addInitScript(() => {
    const { toPaper } = globalThis as unknown as { toPaper(text: string): void };
    window.print = () => toPaper(document.querySelector("main")?.textContent ?? "");
  });
  const accept = (dialog: Dialog) => dialog.accept();
  context.on("dialog", accept);
  const print = async () => {
    const before = papers.length;
    // The wait for the page starts together with the keys, so a window that opens quickly is not
    // missed.
    const [window] = await Promise.all([
      context.waitForEvent("page"),
      find("skratene vysetrenie").press("Enter").inForm().press("Control+p"),
    ]);
    if (!window.isClosed()) await window.waitForEvent("close");
    await doctor.settled();
    // One run must print exactly once. The result then names which of the four texts stand on that
    // last paper.
    expect(papers).toHaveLength(before + 1);
    return ["Predosla", "Dnesna", "HIV", "TSH"].filter((text) => papers.at(-1)?.includes(text));
  };
  // A section that is only begun is no visit yet.
  await doctor.type("s.").inEditor();
  expect(await print()).toEqual(["Predosla"]);
  await doctor.press().inEditor().type("Dnesna");
  // The earlier visit is on the card already, so only the new text may appear.
  expect(await print()).toEqual(["Dnesna"]);
  // Each round must print only the result that has just come, though both join in one record.
  // Their time, 8:05, lies before the visit already printed at 9:05, so going by time alone would
  // leave them out.
  for (const test of ["HIV", "TSH"]) {
    await deliver("lab-results", 8, section("lv", { id: [test, { id: test }], value: "neg" }));
    expect(await print()).toEqual([test]);
  }
  context.off("dialog", accept);
});

// The first word says how Breza is opened, the second how Orech is.
it.each([
  ["record", "record"],
  ["record", "patient"],
  ["patient", "record"],
] as const)(
  "opens the row that was chosen last, however late the answer to the one before: a %s, then a %s",
  async (...links) => {
    const both = [patientCalled("Breza"), patientCalled("Orech")];
    // The function runs in the page and sees none of the test's variables, so the patients and the
    // kinds of links are passed in.
    await doctor.page.evaluate(
      async ([both, links]) => {
        const { fetch } = window;
        window.fetch = async (...request) => {
          // Only the answer about Breza is held back, by a second. Orech is asked for some 200 ms
          // later and can be answered long before it.
          if (String(request[0]).endsWith(`/patients/${both[0]?.id}`))
            await new Promise((resolve) => setTimeout(resolve, 1000));
          return fetch(...request);
        };
        const main = window as unknown as MainWindow;
        for (const [place, { id, code = "" }] of both.entries()) {
          if (links[place] === "record") main.qzOpenDocById(id, "history");
          else main.qzDispatchSearch(code, "open-demographics", false, false, false);
          await new Promise((resolve) => setTimeout(resolve, 200));
        }
        // Lets the delayed answer arrive while the page is still watched: with the two pauses of
        // 200 ms about 1900 ms pass, more than the delay of 1000.
        await new Promise((resolve) => setTimeout(resolve, 1500));
        window.fetch = fetch;
      },
      [both, links] as const,
    );
    await doctor.settled();
    const open = await doctor.page.evaluate(() =>
      window.ui["selCurrentPatientId"](window.ui["Store"].instance.getState()),
    );
    // The late answer about Breza must not replace Orech, who was chosen last.
    expect(open).toBe(both[1]?.id);
  },
);
