/*
 * Drives the patient summary in a real browser and checks its chips, menus, messages and dialogs.
 * The tests share one practice, one window and the desktop installed in it. A test picks a patient
 * by last name, usually posts records with `write`, opens the patient and reads the panel. Chips
 * arrive after the opening, so the tests wait for a chip or poll before they check that something
 * is absent. Extra windows play other users or a plain browser, and are closed by the test that
 * opened them.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import { formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import { content, type FieldDraft, type SectionDraft, section, vv } from "../../../../test/builders.ts";
import { type Desktop, installDesktop } from "../../../../test/desktop.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";
import { shareForTries } from "../../../../test/tries.ts";

/**
 * Filled by the opening callback further down. The helpers read them when they are called, not
 * when they are defined, so they may stand before it.
 */
let practice: Practice;
let window: PracticeWindow;
let page: Page;
let desktop: Desktop;

/**
 * The name must be one of the practice's patients: the `!` hides an undefined from the compiler,
 * and the test would then fail at the first use of `id`.
 */
const patient = (lastName: string) => practice.patients.find((one) => one.lastName === lastName)!;
/** Closed an hour ago. */
const addRecord = (patientId: string, data: object) => {
  const owner = { ownerId: "A90001020@P90001020101", u: "doktor" };
  const time = new Date(Date.now() - 3_600_000).toISOString();
  // `state: 1` sets the record apart from the one being written, which a later test finds by its
  // falsy state.
  const record = { ...owner, time, type: "examination", state: 1, data };
  return practice.call("POST", `/patients/${patientId}/hrs`, record);
};
/**
 * Gives back the server's reply, whose `id` some tests keep to recognise the record later.
 */
const write = (patientId: string, ...sections: SectionDraft[]) => addRecord(patientId, content(...sections));
/**
 * The date is past on whatever day the tests run. The tests pass 20 where a warning dialog is
 * expected, 10 for an entry among the messages, and 0 where a chip is enough.
 */
const planned = (text: string, priority: number) =>
  section("p", {
    text,
    priority: ["", { propValue: priority }],
    at: ["", { propValue: "2024-01-02T08:00:00.000Z" }],
  });

/**
 * Reads what stands there at this moment and does not wait: a panel that is still loading gives an
 * empty list, too.
 */
const chips = (of = page) => of.locator(".summary .chip").allInnerTexts();
/**
 * A string matches as a part of the chip's text, so "Posl" finds "Posl.:". A pattern serves where
 * the beginning matters.
 */
const chip = (text: string | RegExp, of = page) => of.locator(".summary .chip", { hasText: text });

shareForTries(async () => {
  practice = await openPractice();
  // The desktop is installed through this callback, for this window. Those that tests open without
  // it behave as a plain browser.
  window = await practice.openWindow("doktor", async (opened) => {
    desktop = await installDesktop(opened, { "documents-is-active": true });
  });
  page = window.page;
  return () => practice.close();
});
// Faults that the shared window has gathered fail the run even if no single test noticed them.
afterAll(() => expect(window.faults).toEqual([]));

it("shows each patient's own chips and messages, whoever was open before", async () => {
  // One patient stays without records and one gets a record that the summary fails on, so the
  // round below also passes through an empty and a failed panel.
  const [blank, faulty] = [patient("Bukový"), patient("Orech")];
  // The texts carry the patient's id, so a chip tells by itself whose it is.
  const others = practice.patients.filter(({ id }) => id !== blank.id);
  await Promise.all(
    others.map(({ id }) => write(id, section("aa", { text: `Alergia-${id}` }), planned(`Odber-${id}`, 10))),
  );
  // `pn` is an object here, where sections are otherwise lists of entries. The panel has to report
  // the failure and still show this patient's allergy and message.
  await addRecord(faulty.id, { pn: { id: 1 } });
  // At each frame, what stands there is compared with the patient whose name stands beside it.
  await page.evaluate((blankId) => {
    // Inside `evaluate`, `window` is the browser's own, not the `PracticeWindow` above. The
    // function cannot see the test's variables, so the id is handed in as an argument.
    const { Store, selCurrentPatientId } = window.ui;
    const strange: string[] = [];
    const look = (): void => {
      const text = document.querySelector(".right-panel")?.textContent ?? "";
      const id = selCurrentPatientId(Store.instance.getState());
      // The group takes the 36 characters behind the hyphen: "Alergia-" followed by an id gives
      // that id as `named`.
      for (const [, named] of text.matchAll(/(?:Alergia|Odber)-([\w-]{36})/g))
        if (named !== id) strange.push(named!);
      if (text.includes("nemá záznamy") && id !== blankId) strange.push(`no records of ${id}`);
      requestAnimationFrame(look);
    };
    look();
    // The page keeps the same array that the loop goes on filling, so the last line of the test
    // reads what was gathered over the whole round.
    Object.assign(window, { strange });
  }, blank.id);
  for (const { id } of practice.patients) {
    await window.open(id, "demographics");
    if (id === blank.id) {
      // The message comes first: without this wait the empty list of chips could just mean that
      // nothing has been drawn yet.
      await page.getByText("Pacient zatiaľ nemá záznamy").waitFor();
      expect(await chips()).toEqual([]);
      continue;
    }
    await chip(`Alergia-${id}`).waitFor();
    await page.locator(".messages", { hasText: `Odber-${id}` }).waitFor();
    if (id === faulty.id) await page.locator(".summary.state-failed").waitFor();
  }
  expect(await page.evaluate("window.strange")).toEqual([]);
});

it("closes the menu of a patient's chips when another program opens the next one", async () => {
  await window.open(patient("Malinová").id);
  await chip("Posl").waitFor();
  await window.press("Alt+Shift+KeyS");
  const menu = page.locator(".actions-dropdown li", { hasText: "Prehľad dát pacienta" });
  await menu.waitFor();
  // `count` does not wait, so the menu has to be gone by the time the next patient is open. Its
  // entries belong to the former patient's chips.
  await window.open(patient("Javorina").id);
  expect(await menu.count()).toBe(0);
});

it("opens its menu before another key can come, which would be written into the record", async () => {
  await window.open(patient("Dubový").id);
  const isOpen = await page.evaluate(async () => {
    const key = { key: "S", code: "KeyS", altKey: true, shiftKey: true, bubbles: true, cancelable: true };
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", key));
    // All of them belong to the turn of that key.
    for (let step = 0; step < 50; step++) await null;
    return document.querySelector(".actions-dropdown") !== null;
  });
  expect(isOpen).toBe(true);
  // The window is shared, so the menu must not stay open for the next test.
  await window.press("Escape");
});

it("warns of something urgent when the doctor pauses, and takes no letter from him", async () => {
  const { id } = patient("Malinová");
  await write(id, planned("Zavolať pred operáciou", 20));
  await window.open(id);
  const words = "pacientka prichádza na kontrolu a cíti sa dobre";
  // 47 characters, 60 ms apart, take almost three seconds, and the warning must hold back all that
  // time. The wait after the count then covers the pause in which it appears.
  await page.keyboard.type(words, { delay: 60 });
  const warning = page.getByRole("dialog", { name: undefined }).filter({ hasText: "Upozornenie" });
  expect(await warning.count()).toBe(0);
  await warning.waitFor();
  expect(await warning.innerText()).toContain("Zavolať pred operáciou");
  // Who thought for a moment and types on without looking up has to see it, too.
  await window.type(" a ide").pause(100);
  expect(await warning.count()).toBe(1);
  await window.press().read().press("Escape").inEditor().type(", ide domov");
  // The letters typed while the warning was open are in the record: " a ide" comes from before
  // Escape, ", ide domov" from after it.
  await expect.poll(() => window.lines()).toEqual([`t: ${words} a ide, ide domov`]);
});

it("marks a planned item as done for all windows, and follows what is written", async () => {
  const { id } = patient("Javorina");
  const { id: hrId } = await write(id, planned("Poslať výpis", 0));
  await window.open(id);
  const other = await practice.openWindow();
  await other.open(id);
  await chip("Poslať výpis", other.page).waitFor();

  await chip("Poslať výpis").click({ button: "right" });
  await page.locator(".actions-dropdown li", { hasText: "Poslať výpis" }).click();
  await page.locator(".actions-dropdown li", { hasText: "Vybavené" }).click();
  // Nobody touched the other window, so its chip goes away just because the change reaches it
  // there.
  await chip("Poslať výpis", other.page).waitFor({ state: "detached" });
  await chip("Poslať výpis").waitFor({ state: "detached" });
  const record = (await practice.records(id)).find((one) => one.id === hrId);
  // A missing `done` makes an invalid date, whose text differs from today's, so the comparison
  // fails as it should. The day is enough, as the exact moment is not known here.
  const done = record?.data?.["p"]?.[0]?.value["done"]?.props?.["propValue"] as string;
  expect(new Date(done).toDateString()).toBe(new Date().toDateString());

  // From here on the open record is followed: a pressure typed in the editor has to become a chip
  // without the patient being opened again.
  await window.inEditor();
  await window.type("zfp.").type("135/85").press("Tab");
  await chip("135/85mmHg").waitFor();
  await other.page.close();
});

it("writes a certificate anew, with a number and dates of its own", async () => {
  const { id } = patient("Šípková");
  const day: FieldDraft = ["04.01.2024", { propValue: "2024-01-04T08:00:00.000Z", expr: "=dnes" }];
  // These fields fare differently in the copy: the number comes out empty, the date becomes
  // today's instead of 04.01.2024, and the verdict is taken over as it was.
  const certificate = { EC: "202401-008", sposobily: ["spôsobilý", { propValue: 1 }], datum: day } as const;
  await write(id, section("t-drzanie-zbrane", certificate));
  await window.open(id);
  await chip("ZBRAŇ").click({ button: "right" });
  await page.locator(".actions-dropdown li", { hasText: "Vložiť do dekurzu" }).click();
  const today = formatDateTime(new Date(), "DD.MM.YYYY");
  await expect
    .poll(async () => {
      // The falsy state picks the record being written, not the closed one with the old
      // certificate. Until it is saved the chain gives undefined and the poll tries again.
      const written = (await practice.records(id)).find(({ state }) => !state)?.data?.["t-drzanie-zbrane"];
      return written?.map(({ value }) => [
        value["EC"]?.value ?? "",
        value["datum"]?.value,
        value["sposobily"]?.value,
      ]);
    })
    .toEqual([["", today, "spôsobilý"]]);
});

it("goes on warning of a positive stool test when an old colonoscopy is written down", async () => {
  const { id } = patient("Klenová");
  await write(id, vv("159a"));
  await window.open(id);
  await chip("pozit.").waitFor();
  await window.type("pv.").press("Control+Space").listed();
  await page.locator(".editor-dropdown").getByText("Kolonoskopia").click();
  await window.type("5.4.2020").press("Tab");
  // The typed 5.4.2020 shows as 05.04.20. Once this chip is there the summary has taken in the new
  // entry, so the check after it does not look at the former state.
  await chip(/KOLONO\s*05\.04\.20/).waitFor();
  expect(await chips()).toContainEqual(expect.stringContaining("pozit."));
});

it("shows the allergies of a patient from another program, whatever types it writes", async () => {
  const visit = (day: number, state: unknown, ...sections: SectionDraft[]) => ({
    ...{ ownerId: "A90001020@P90001020101", type: "examination", state, data: content(...sections) },
    time: `2026-03-0${day}T08:00:00.000Z`,
  });
  // States are strings here and one text is a list that begins with a number; both must still
  // become chips. The later visit, with state "2", denies allergies, yet "penicilín" is what has
  // to show.
  const data = [
    visit(
      1,
      "1",
      section("aa", { text: "penicilín" }),
      section("p", { text: [2027 as unknown as string, {}] }),
    ),
    visit(2, "2", section("aa", { text: "neguje alergie" })),
  ];
  const person = {
    code: "CUDZI1",
    firstName: "Eva",
    lastName: "Prenesená",
    billTo: "25",
    __: { hrs: { data } },
  };
  await window.open(await practice.call("POST", "/patients/import", { data: person }));
  await chip("penicilín").waitFor();
  await chip("2027").waitFor();
  // What the editor offers for the section has to agree with the chip: F1 brings the same allergy,
  // not the later denial.
  await window.type("aa.").press("F1");
  await expect.poll(() => window.lines()).toContain("aa: penicilín");
});

it("works with the groups of the identity that the capitation chose", async () => {
  const nurse = await practice.openWindow("sestra");
  const { page: hers } = nurse;
  // The script is passed as text, so that the import is resolved in the page and acts on the store
  // in use there.
  await hers.evaluate(`import("/reducers/current-user.ts").then(({ cuChangeIdentity }) =>
    window.ui.Store.instance.dispatch(cuChangeIdentity("A90002001@P90001020101")))`);
  await nurse.open(patient("Klenová").id);
  const groups = () => hers.locator(".summary-group .marker").allInnerTexts();
  // Waiting for a chip of this patient gives the next line its worth: in an empty panel the marker
  // would be absent anyway.
  await chip("I50.0", hers).waitFor();
  expect(await groups()).not.toContain("S");
  await nurse.open(patient("Dubový").id);
  await expect.poll(groups).toContain("S");
  await chip(/^HYPER/, hers).waitFor();
  await hers.close();
});

it("runs no markup of contacts, appointments and results, and shows none of its tags", async () => {
  const { id } = patient("Cukor");
  // As markup, the image cannot load and its handler sets `window.hacked`. The tags around it show
  // whether any are displayed as text.
  const evil = (text: string) => `<b>${text}</b><img src="x" onerror="window.hacked = true">`;
  await write(
    id,
    section("ko", { meno: evil("Eva"), tel: evil("0900"), adresa: evil("Ulica") }),
    section("zfp", { weight: evil("81") }),
    section("lv", { id: evil("Glukóza"), value: evil("7,1"), comment: evil("nalačno") }),
    planned(evil("Odber krvi"), 20),
  );
  // 86,400,000 ms is one day, so the appointment is still ahead.
  const start = new Date(Date.now() + 86_400_000).toISOString();
  await practice.call("POST", "/appointments/calendar", {
    type: "K",
    patient: "Cukor",
    ref: { source: "patient", patientId: id },
    start,
    end: start,
    title: evil("Cukor"),
    description: evil("Nalačno"),
  });
  await window.open(id);
  await chip("Eva, 0900").waitFor();
  const seen = async () => (await page.locator("body").innerText()).replace(/\s+/g, " ");
  const warning = page.locator(".chip-dialog");
  await warning.waitFor();
  // Catches a tag such as "<b", its escaped form, or the handler's name in the visible text. The
  // dialog is awaited before this, so its text is looked at, too.
  expect(await seen()).not.toMatch(/<\w|&lt;|onerror/);
  const isClosed = () => page.getByRole("dialog").waitFor({ state: "detached" });
  await window.press().read().press("Escape");
  await isClosed();
  await chip("Eva").click();
  await page.locator(".contacts").getByText("Ulica").waitFor();
  await window.press("Escape");
  await isClosed();
  await window.press("Alt+Shift+KeyS").listed();
  // The open menu hears this key, too.
  await window.press("Alt+KeyS");
  await page.locator(".overview").getByText("Glukóza").first().waitFor();
  // Text and canvas are both awaited, otherwise the second look could pass on a view that is half
  // drawn.
  await page.locator(".overview canvas").waitFor();
  expect(await seen()).not.toMatch(/<\w|&lt;|onerror/);
  // Checked at the end, when the warning, the contacts and the overview have all been shown.
  expect(await page.evaluate("window.hacked")).toBeUndefined();
  await window.press("Escape");
});

/** A hand that drags this file onto the summary: it lets go where `end` says so. */
async function drag(at: Page, path: string, { modifiers = 0, end = "drop" as "drop" | "dragOver" } = {}) {
  const box = (await at.locator(".summary-content").boundingBox())!;
  // The DevTools protocol lets the drag carry a path on the disk, which the upload message has to
  // name.
  const session = await at.context().newCDPSession(at);
  const data = { items: [], files: [path], dragOperationsMask: 17 };
  const types = ["dragEnter", "dragOver", "drop"] as const;
  // For "drop" the index is 2 and all three events are sent; for "dragOver" it is 1, so entering
  // and hovering are sent and the file is not let go.
  for (const type of types.slice(0, types.indexOf(end) + 1))
    await session.send("Input.dispatchDragEvent", { type, x: box.x + 20, y: box.y + 10, modifiers, data });
}

function droppedFile(name: string): string {
  // Each call makes a directory of its own, so equal names do not collide.
  const path = join(mkdtempSync(join(tmpdir(), "olva-drop-")), name);
  writeFileSync(path, "x");
  return path;
}

it("hands dropped files and links to the patient's folder, and shows what it holds then", async () => {
  const { id, code } = patient("Smrek");
  await window.open(id);
  await chip("Posl").waitFor();
  // Takes away what opening the patient has sent. `got` gives what came since it was last asked,
  // which is why the second drop below is expected alone.
  await desktop.got();
  const path = droppedFile("nález.pdf");
  const uploads = async () => (await desktop.got()).filter(([channel]) => channel === "documents-upload");
  const upload = { code, data: [path], type: 1, move: true };
  await drag(page, path);
  await expect.poll(uploads).toEqual([["documents-upload", upload]]);
  // The same drop with this modifier is reported with `move: false`; the rest of the message stays
  // equal.
  await drag(page, path, { modifiers: 2 });
  await expect.poll(uploads).toEqual([["documents-upload", { ...upload, move: false }]]);
  // An answer for somebody else is none.
  await desktop.say("re:documents-refresh", { code: "x", data: { count: 9 } });
  await desktop.say("re:documents-upload", { code: code!, data: { count: 4, lastFile: Date.now() } });
  await expect.poll(chips).toContainEqual(expect.stringMatching(/^4\//));
});

it("takes no photograph in a browser, where there is no folder for it", async () => {
  const browser = await practice.openWindow("doktor");
  await browser.open(patient("Smrek").id);
  await chip("Posl", browser.page).waitFor();
  // Not awaited yet: the promise settles with the drag that follows, so waiting here would never
  // end.
  const offered = browser.page.evaluate(
    () =>
      new Promise((answer) =>
        window.addEventListener("dragover", (event) =>
          answer([event.dataTransfer?.dropEffect, document.querySelectorAll(".dndover").length]),
        ),
      ),
  );
  await drag(browser.page, droppedFile("IMG_0001.jpg"), { end: "dragOver" });
  expect(await offered).toEqual(["none", 0]);
  await browser.page.close();
});

it("opens the newest laboratory result by a double click on its chip, or on its message", async () => {
  const { id } = patient("Klenová");
  // The two results lie a month apart by the date in their section, while their records are
  // written moments apart.
  const result = (day: string) =>
    write(id, section("b-lv", { date: ["", { propValue: `${day}T08:00:00.000Z` }] }, { priority: 20 }));
  await result("2026-01-05");
  const { id: newest } = await result("2026-02-05");
  // The key of the history entry that holds the focus; undefined while the focus is elsewhere, so
  // the poll goes on.
  const shown = () =>
    page.evaluate(() => document.activeElement?.closest<HTMLElement>(".history-entry")?.dataset["key"]);
  const message = page.getByRole("option").filter({ hasText: "Laboratórne výsledky" });
  for (const announced of [chip("Výsledky"), message]) {
    await window.open(id);
    await announced.dblclick();
    await expect.poll(shown).toBe(newest);
  }
});
