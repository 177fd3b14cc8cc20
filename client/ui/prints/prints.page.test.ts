/*
 * Drives prints in a real browser, from the keys a doctor presses to the window that opens, with a
 * practice's server behind it. The tests share one practice and one doctor's window, so settings
 * saved or windows left open by one are there for the next. reportAfter runs some keys, takes the
 * window they open and reads both its print job and the text it shows. Since reports looks at all
 * the windows beside the main one, a test has to close what it opened before it ends.
 */
import type { Page } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import type { PrintWindow } from "../../../shared/types/desktop.ts";
import type { PrintJob } from "../../../shared/types/print.ts";
import { type Desktop, installDesktop } from "../../../test/desktop.ts";
import {
  openPractice,
  type Practice,
  type PracticeKeys,
  type PracticeWindow,
} from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

let practice: Practice;
let doctor: PracticeWindow;
/**
 * An unknown name gives an empty id and no error here; the test then fails only where it uses the
 * patient.
 */
const patientCalled = (lastName: string): string =>
  practice.patients.find((one) => one.lastName === lastName)?.id ?? "";

shareForTries(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
  return () => practice.close();
});
// Looked at once, after the last test, so a fault found here does not say which test caused it.
afterAll(() => expect(doctor.faults).toEqual([]));

/** All but the main window. */
const reports = () => doctor.page.context().pages().slice(1);
/**
 * The default is read at each call, so doctor may still be unset when this line runs.
 */
const find = (words: string, window = doctor): PracticeKeys => window.press("Control+p").type(words).found();

interface Report {
  page: Page;
  text: string;
  job: PrintJob;
}
/** The report window that these keys open, once its page has drawn itself. */
async function reportAfter(keys: () => PromiseLike<unknown>, window = doctor): Promise<Report> {
  // The window passed has to be the one that gets the keys, as the new page is awaited from there.
  const page = await window.windowAfter(keys);
  // A complete document is not enough: it can still show the spinner, and the text read then would
  // lack the report.
  await page.waitForFunction(() => document.readyState === "complete" && !document.querySelector(".spinner"));
  // The job comes over as a serialized copy, so it can still be examined when the window is
  // closed.
  const job = await page.evaluate(() => (globalThis as unknown as { qzprint: PrintJob }).qzprint);
  // Runs of white space become one space, so a test can look for "Breza Milan" however the markup
  // breaks its lines.
  return { page, job, text: (await page.locator("body").textContent())?.replace(/\s+/g, " ") ?? "" };
}
const closeByKey = async ({ page }: Report) => {
  // The window may be gone before the key press is answered, and then press rejects. That is no
  // failure: the poll below decides whether it closed.
  await page.keyboard.press("Escape").catch(() => {});
  await expect.poll(reports).toEqual([]);
};

it("prints a visit by keyboard alone: it is written, printed, mended and printed again", async () => {
  await doctor.open(patientCalled("Breza"));
  await doctor.type("Kasel").press("F1").type("pot.").type("Bol vysetreny");
  // Without a pause anywhere, while the list is being searched.
  const first = await reportAfter(() => doctor.press("Control+p").type("potv").press("Enter"));
  expect(first.text).toContain("Breza Milan");
  expect(first.text).toContain("Bol vysetreny");
  await closeByKey(first);
  // Here the search is finished, but its results are wiped from the store before Enter. The row in
  // the line has to print all the same.
  const late = await reportAfter(async () => {
    await find("potv");
    // As while the answer is on its way.
    await doctor.page.evaluate(`import("/reducers/search.ts").then(({ redSearchEmit, redSearchSaveUi }) => {
      ui.Store.instance.dispatch(redSearchEmit({}));
      ui.Store.instance.dispatch(redSearchSaveUi({ clear: true }));
    })`);
    await doctor.press("Enter");
  });
  expect(late.text).toContain("Bol vysetreny");
  await closeByKey(late);

  // The editor must have the focus again before anything is typed, or the word would not reach the
  // record.
  await doctor.inEditor();
  await doctor.type(" dnes");
  // The same row, still in the line: it prints what the record says now.
  const second = await reportAfter(() => doctor.press("Alt+h").found().press("Enter"));
  expect(second.text).toContain("Bol vysetreny dnes");

  // A new print takes the place of the last one.
  const finding = await reportAfter(() => find("nalez").press("Enter"));
  expect(finding.text).toContain("Kasel");
  // The window of the second print was not closed above, so two would be counted here if the
  // finding had not replaced it. The poll gives the old one time to go.
  await expect.poll(() => reports().length).toBe(1);
  await closeByKey(finding);

  // These rows are another patient's.
  await doctor.open(patientCalled("Orech"));
  await doctor.type("Zdravy");
  const other = await reportAfter(() => doctor.press("Alt+h").found().press("Enter"));
  expect(other.text).toContain("Orech");
  // This word stands in the first patient's record; on this paper it would mean that the row kept
  // its old data.
  expect(other.text).not.toContain("Kasel");
  await closeByKey(other);
});

it("says in its window that a report did not load", async () => {
  // Routes would keep real report windows from loading.
  const report = await doctor.page.evaluate<string>(
    `import("/prints/run/report-window.ts").then(({ renderReportHTML }) =>
      renderReportHTML("http://127.0.0.1:9/potvrdenie.report.js", {}))`,
  );
  // The test needs the script's address above to answer nothing, so the page has to notice by
  // itself that its report is missing.
  const page = await doctor.page.context().newPage();
  // Set before the HTML is written, because inline scripts run while document.write parses them
  // and would not see a later value.
  await page.evaluate("qzprintData = {}");
  // The HTML goes in as an argument, so its quotes and script tags need no escaping. Without
  // document.close the page would go on loading for ever.
  await page.evaluate((html) => {
    document.write(html);
    document.close();
  }, report);
  await page.getByText("Zostava sa nenačítala.").waitFor();
  // Escape has to work even though the report's own script never ran.
  await page.keyboard.press("Escape").catch(() => {});
  await expect.poll(reports).toEqual([]);
});

it("keeps copies and printer profile, and prints with them from then on", async () => {
  await doctor.open(patientCalled("Breza"));
  await doctor.type("Platil").press("F1").type("b-pd.");
  // The first form is still on its way, for long on a busy workstation: its figure would be the sum of the receipt.
  await doctor.page.evaluate(`import("/prints/print-configurator.ts").then(({ PrintConfigurator }) => {
    const { loadValue } = PrintConfigurator.prototype;
    PrintConfigurator.prototype.loadValue = async function () {
      PrintConfigurator.prototype.loadValue = loadValue;
      await new Promise((go) => setTimeout(go, 3000));
      return this.loadValue();
    };
  })`);
  // The replaced loadValue puts the original back on its first call, so this opening alone is held
  // up, for three seconds. The 77 typed meanwhile has to turn up in the form once it opens.
  await find("prijm").press("Control+Shift+p").type("77");
  await doctor.page.locator(".editor-page .dekurz", { hasText: "77" }).waitFor();
  await doctor.press("Escape").inEditor();
  // The figure was meant for the form, which Escape has cancelled, so the record behind it must
  // not have received it.
  expect((await doctor.lines()).join()).not.toContain("77");

  const settings = () => find("prijm").press("Control+Shift+p").inForm();
  const untouched = await reportAfter(() => settings().press("Control+p"));
  // Confirming an untouched form saves it too. A printer profile without offsets then has to count
  // as none, hence false, and the copies stay at one.
  expect(untouched.job).toMatchObject({ printerProfile: false, data: { copiesCount: 1 } });
  await closeByKey(untouched);

  // The 3 goes to the copies, where the form opens. Alt+Escape leads on to the printer profile,
  // where 4 becomes the left offset and, after Tab, -5 the top one.
  const keys = () =>
    settings().type("3").press("Alt+Escape").type("4").press("Tab").type("-5").press("Control+p");
  const set = { printerProfile: { x: 4, y: -5 }, data: { copiesCount: 3 } };
  const first = await reportAfter(keys);
  expect(first.job).toMatchObject(set);
  // Copies are drawn as sheets of the page itself, so three copies are three sheets.
  expect(await first.page.locator(".sheet").count()).toBe(3);
  await closeByKey(first);
  // Enter alone opens no form, so these values can come only from what was saved.
  const again = await reportAfter(() => find("prijm").press("Enter"));
  expect(again.job).toMatchObject(set);
  await closeByKey(again);
  const saved = await doctor.page.evaluate(
    `import("/prints/index.ts").then((prints) => prints.default.exportPrintProfiles())`,
  );
  // The export is keyed by title. Potvrdenie was never set up, so it is listed with null for both
  // parts.
  expect(saved).toMatchObject({
    "Príjmový doklad": { docId: "Príjmový doklad", printerProfile: set.printerProfile },
    Potvrdenie: { configJson: null, printerProfile: null },
  });
});

/** Gives the doctor a stamp, and a laboratory's login, as his settings would; the server then takes so long for it. */
const giveStamp = (delay = 0, { page } = doctor) =>
  page.evaluate(`(async () => {
    const { cuUpdated, selCurrentUser } = await import("/reducers/current-user.ts");
    const { save } = await import("/sagas/apis/hx-files.ts");
    const picture = document.createElement("canvas");
    const form = new FormData();
    form.set("file", await new Promise((resolve) => picture.toBlob(resolve)), "peciatka.png");
    const { result } = await (await save({ container: "testContainer" }, form)).json();
    const user = structuredClone(selCurrentUser(ui.Store.instance.getState()));
    const { info } = user.identities[user.ci];
    info.stamp = "hx://" + result.files.file[0].name;
    info.config = { ...info.config, synlab: { enable: 1, username: "lipa", passkey: "tajne" } };
    user.ispzsInstallId = "1234567";
    ui.Store.instance.dispatch(cuUpdated({ user }));
    const { fetch } = window;
    window.fetch = async (...args) => {
      if (String(args[0]).includes("/download/")) await new Promise((go) => setTimeout(go, ${delay}));
      return fetch(...args);
    };
  })()`);

it("goes by what was chosen in its own form, though another window saved one that was open at the same time", async () => {
  // Both load before either saves, then the first stores index 0 and the second index 1.
  // storeValue reads the current revision just before it writes, so the second write is no
  // conflict. Were it refused all the same, isUnsaved would keep getConfigJson from loading index
  // 0 over it.
  const chosen = await doctor.page.evaluate(
    `import("/prints/print-configurator.ts").then(async ({ PrintConfigurator }) => {
      const windows = [1, 2].map(() => new PrintConfigurator(() => ({}), "two windows"));
      for (const one of windows) await one.loadValue();
      for (const [index, one] of windows.entries()) await one.storeValue({ _: { index } }, null);
      return (await windows[1].getConfigJson()).value;
    })`,
  );
  expect(chosen).toEqual({ _: { index: 1 } });
});

it("prints texts that look like a page's own, and the stamp itself, but no password", async () => {
  const id = patientCalled("Orech");
  // The name holds a closing script tag, markup, an apostrophe, an ampersand and a quotation mark:
  // each would break the page or change its text if it were put in unescaped.
  const lastName = `</script><b>O'Rech & "syn"`;
  await practice.call("PATCH", `/patients/${id}`, { lastName });
  await giveStamp();
  // The name was changed on the server directly, so the patient has to be loaded again for this
  // window to know it.
  await doctor.open(id, "session", { reload: true });
  await doctor.type("Text");
  const report = await reportAfter(() => find("nalez").press("Enter"));
  expect(report.text).toContain(lastName);
  const { stamp, config } = report.job.data?.u?.identity ?? {};
  // The settings hold only a reference to the stored file. The job must carry the picture itself,
  // and the 20 further characters show that the data is not empty.
  expect(stamp).toMatch(/^data:image\/png;base64,.{20}/);
  expect(config).toMatchObject({ synlab: { enable: 1, username: "lipa" } });
  // The whole job is searched, as the passkey could also stand somewhere other than in this
  // config.
  expect(JSON.stringify(report.job)).not.toContain("tajne");
  await closeByKey(report);
});

it("names on a finding the doctor of the visit, with his own stamp, and on a certificate the one who gives it", async () => {
  const { id = "", code } = practice.patients.find(({ lastName }) => lastName === "Topoľ") ?? {};
  const [own, colleague] = ["MUDr. Katarína Lipová", "MUDr. Peter Javor, PhD."];
  // Her practice had another provider code then.
  const visits = [
    ["A90002001@P90001020101", colleague],
    ["A90001020@P90001019101", own],
  ];
  for (const [ownerId, name] of visits) {
    const pot = [
      { id: 1, order: 0, props: { type: "pot" }, value: { text: { value: "Bol tu", props: {} } } },
    ];
    // The colleague's visit is posted first and hers second, so hers is the newer one and comes
    // first in the history. The order expected below depends on that.
    const time = new Date().toISOString();
    const visit = {
      type: "examination",
      time,
      state: 1,
      code,
      owner: `${name} [101]`,
      ownerId,
      data: { pot },
    };
    await practice.call("POST", `/patients/${id}/hrs`, visit);
  }
  // The nurse has the identities of both, the doctor her own.
  for (const user of ["sestra", "doktor"]) {
    const window = await practice.openWindow(user);
    // Only the identity that is current in this window gets a stamp; the colleague's stays without
    // one.
    await giveStamp(0, window);
    await window.open(id, "history");
    const signed: unknown[] = [];
    for (const place of [0, 1]) {
      await window.page.locator(".history-header").nth(place).click();
      // Nothing on the page is waited for here; the pause gives the clicked visit time to become
      // the chosen one.
      await window.press().pause(300);
      for (const words of ["lekarska sprava", "cely dekurz", "potvrdenie"]) {
        const report = await reportAfter(() => find(words, window).press("Enter"), window);
        const { name, stamp } = report.job.data?.u?.identity ?? {};
        expect(report.text).toContain(name);
        // Whether there is a stamp is enough: it shows if the identity was changed together with
        // its stamp or in name only.
        signed.push([name, Boolean(stamp)]);
        // closeByKey watches the windows beside doctor's page, not those of this user, so the
        // report is closed directly.
        await report.page.close();
      }
    }
    const [byHer, byHim] = [
      [own, true],
      [colleague, false],
    ];
    // Three papers for each of two visits. Hers bear her name and stamp throughout. Of the
    // colleague's, the report and the full record bear his name and no stamp, while the
    // certificate bears hers with the stamp. The user is passed as the message, to tell whose
    // round failed.
    expect(signed, user).toEqual([byHer, byHer, byHer, byHim, byHim, byHer]);
    await window.page.close();
  }
}, 180_000);

it("stores a new record before its finding, which bears a number made from that; not while the server is away", async () => {
  await giveStamp();
  await doctor.open(patientCalled("Klenová"));
  await doctor.type("Text");
  const stored = await reportAfter(() => find("nalez").press("Enter"));
  // The time stamp stands in the data only if the record was stored before the job was put
  // together.
  expect(stored.job.data?.s?.ts).toMatch(/^\d{4}-/);
  // The fixed part ends in the install id that giveStamp sets, 1234567, so the stamp has to be
  // given first. Eleven digits follow it.
  expect(stored.text).toMatch(/027001234567\d{11}/);
  await closeByKey(stored);

  // Earlier tests have written to this patient, and only a record not stored yet shows what
  // happens without the server. The patient is opened before the line is cut, while he can still
  // be loaded.
  await doctor.open(patientCalled("Breza"), "session", { forcePrepareNewSession: true });
  practice.line.cut();
  await doctor.type("Text");
  const alone = await reportAfter(() => find("nalez").press("Enter"));
  expect(alone.text).toContain("Breza");
  // The paper is printed all the same, only without the number.
  expect(alone.text).not.toContain("027001234567");
  practice.line.mend();
  await closeByKey(alone);
  // With the line mended the record can be stored at last; waiting for it leaves nothing unsaved
  // to the next test.
  await doctor.saved();
});

it("opens the window with the next key when its data came too late for the browser", async () => {
  await doctor.open(patientCalled("Breza"));
  // Eight seconds are longer than a browser lets a key press count as permission to open a window.
  await giveStamp(8000);
  // The real open still does the work; the wrapper only reports whether a window came of it.
  await doctor.page.evaluate(() => {
    const { open } = window;
    window.open = (...wanted) => {
      const opened = open(...wanted);
      console.debug(opened ? "window opened" : "window refused");
      return opened;
    };
  });
  await doctor.type("Text");
  // Whatever a test asks the page counts as a key: it has to tell by itself.
  const refusal = doctor.page.waitForEvent("console", (line) => line.text() === "window refused");
  // The console is listened to before the key is pressed, so the refusal cannot slip by unheard.
  await find("nalez").press("Enter");
  await refusal;
  await doctor.page.getByText("Prehliadač nedovolil otvoriť okno tlače.").waitFor();
  // Nobody has read it sooner.
  await doctor.page.waitForTimeout(500);
  // The message has to wait for a key: as long as none is pressed, no window may open by itself.
  expect(reports()).toEqual([]);
  // Enter is a new key press, so the browser allows the window now, and the data has already
  // arrived.
  const report = await reportAfter(() => doctor.press("Enter"));
  expect(report.text).toContain("Breza");
  await closeByKey(report);
  await doctor.inEditor();
});

it("prints a template as the open patient's record would have it", async () => {
  await doctor.open(patientCalled("Breza"));
  await doctor.type("Kasel");
  // The placeholder has to be filled from the open patient, so the printed text becomes "Diéta pre
  // Breza".
  const content =
    '<section data-type="t"><div class="FieldHtml" data-name="t">Diéta pre {{ p.priezvisko }}</div></section>';
  const data = { action: "template_to_print", template: { title: "Diéta", content } };
  // No key starts this print: the event that the editor would send is published directly.
  // JSON.stringify turns the data into a literal that can stand in the evaluated source.
  const report = await reportAfter(() =>
    doctor.page.evaluate(
      `import("/libs/events.ts").then((all) => all.publish(all.EDITOR_FIELD_ACTION, ${JSON.stringify({ data })}))`,
    ),
  );
  expect(report.text).toContain("Milan Breza");
  expect(report.text).toContain("Diéta pre Breza");
  // The open record gives the patient but not its own text, which is no part of the template.
  expect(report.text).not.toContain("Kasel");
  await closeByKey(report);
});

/** Entries as other parts of the list will have them, and what came of each. */
const entries = `
  import { searchPrints } from "/prints/run/search.ts";
  import { sectionsToJSON } from "/@fs${import.meta.dirname}/../../../lib/qzeditors/data/index.ts";
  const editorDef = (title) => ({ title, sections: [], value: sectionsToJSON([]) });
  const src = "opis";
  const list = [
    {
      title: "Bez obdobia",
      setup: { editorDef, storageKey: true },
      payloadSlim: { src, mergeDataOnExecFn: () => Promise.reject(new Error("Neznáme obdobie <b>")) },
    },
    { title: "Len na serveri", hasNoPage: true, payloadSlim: { mergeDataOnExecFn: () => false } },
    {
      title: "Karta",
      enableExport: true,
      payloadSlim: {
        src,
        _includeHistory: true,
        _dataToHtml: true,
        mergeDataOnExecFn: (item, data) => {
          // As continued cards do it: only the newest records, and a text for each.
          data.sessions.length = 2;
          return { rows: [1, 2], reloadCurrentPatientIfExists: true };
        },
      },
    },
  ];
  const found = searchPrints(list, { words: [] }).items;
  window.ui.entry = (title) => found.find(({ displayName }) => displayName === title);
`;

it("does what an entry's data step says: end quietly, fail, or print all records of the patient", async () => {
  const { page } = doctor;
  const start = (title: string, name = "actionFn") =>
    page.evaluate(
      ([wanted, fn]) => {
        // The second argument opens the entry's settings. An entry without a setupFn passes
        // undefined instead.
        const item = window.ui["entry"](wanted);
        return item[fn as string](item, item.setupFn && (() => item.setupFn(item, [])));
      },
      [title, name],
    );
  await doctor.open(patientCalled("Breza"));
  await doctor.type("Najnovsi");
  await page.addScriptTag({ type: "module", content: entries });
  // A module script runs asynchronously, so adding it does not mean that entry is there yet.
  await page.waitForFunction(() => window.ui["entry"]);

  const card = await reportAfter(() => start("Karta", "exportFn"));
  const { sessions = [], ...data } = card.job.data ?? {};
  expect(data).toMatchObject({ export: true, rows: [1, 2], p: { lastName: "Breza" } });
  // The step cut the sessions to two, and the newest comes first, so the text just typed is in the
  // first one. Each has had its content made into HTML.
  expect(sessions.map(({ content }) => content)).toEqual([
    expect.stringContaining("Najnovsi"),
    expect.stringContaining("<section"),
  ]);
  await closeByKey(card);
  // The step shortens the list of sessions it is given, and contents are added to them. The store
  // must still have at least three records, none with a content, or the print would have changed
  // what the application works with.
  const isStoreChanged = await page.evaluate(() => {
    const { Store, selCurrentPatientSessionsItems } = window.ui;
    const records: object[] = Object.values(selCurrentPatientSessionsItems(Store.instance.getState()));
    return records.length < 3 || records.some((record) => "content" in record);
  });
  expect(isStoreChanged).toBe(false);

  await start("Len na serveri");
  await doctor.open(patientCalled("Klenová"));
  // The entries were found while Breza was open, so this one still belongs to him and must not
  // print the records of Klenová.
  await start("Karta");
  await page.getByText("Pacient, ktorého záznamy sa majú tlačiť, už nie je otvorený.").waitFor();
  await start("Bez obdobia");
  // The tag is found as plain text, so the message of an error is shown escaped.
  await page.getByText("Neznáme obdobie <b>").waitFor();
  // An entry with settings opens its form after the failure, where the choice can be mended.
  await page.locator(".editor-page h2", { hasText: "Bez obdobia" }).waitFor();
  expect(reports()).toEqual([]);
  await doctor.press("Escape");
  await doctor.inEditor();
});

it("hands the desktop a window with its own data for each print, and does what report windows ask", async () => {
  let desktop = {} as Desktop;
  const window = await practice.openWindow("doktor", async (page) => {
    desktop = await installDesktop(page);
  });
  const opened = async () => {
    const messages = (await desktop.got()).filter(([channel]) => channel === "ui-print-open");
    return messages.map(([, payload]) => payload as PrintWindow);
  };
  await window.open(patientCalled("Breza"));
  await window.type("Prvy");
  // The next patient is opened without waiting for this print, so its data must not come from
  // whoever is open later.
  await find("nalez", window).press("Enter");
  await window.open(patientCalled("Klenová"));
  await window.type("Druhy");
  await find("opis", window).press("Enter");
  const windows: PrintWindow[] = [];
  // push returns the new length, so the poll adds up what each look brings until both are there.
  // That needs got to hand over each message only once.
  await expect.poll(async () => windows.push(...(await opened()))).toBe(2);
  const [first, second] = windows;
  expect([first?.data, second?.data]).toMatchObject([
    { p: { lastName: "Breza" } },
    { p: { lastName: "Klenová" } },
  ]);
  expect(first?.page).toMatch(/src="http:[^"]+\/data\/reports\/nalez\.report\.js"/);
  // The patient travels in data alone; the page is only the frame that loads the report's script.
  expect(first?.page).not.toContain("Breza");
  expect(first?.opts).toMatchObject({ name: "print", role: "printable", printerProfile: false });

  await desktop.say("qzGetTemplates", { tags: ["?"] });
  await desktop.say("qzPrintPaged", { partIdx: 1, partsCount: 2, message: "Otočte papier", opts: {} });
  await desktop.say("ui-print-wait-next", { winName: "print", partIdx: 1, partsCount: 2 });
  await desktop.say("qzDispatchSearch", { query: "@pacient Breza" });
  // The last of the four messages shows on the screen, so waiting for it gives the others time to
  // be handled.
  await window.page.getByText("Breza Milan").waitFor();
  // Other messages and their order do not matter. A question is answered on its own channel name
  // with "re:" before it.
  expect(await desktop.got()).toEqual(
    expect.arrayContaining([
      ["re:qzGetTemplates", []],
      ["ui-print-wait", { winName: "print", partIdx: 1, partsCount: 2, message: "Otočte papier", opts: {} }],
      ["ui-print-wait-next", { winName: "print", partIdx: 1, partsCount: 2 }],
    ]),
  );
  // The check after all tests looks at the doctor's window alone, so this one has to be checked
  // here.
  expect(window.faults).toEqual([]);
  await window.page.context().close();
});
