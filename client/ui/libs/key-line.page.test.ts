/** Keys by the clock: a quick hand doesn't wait for the program. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { PrintJob } from "../../../shared/types/print.ts";
import { type Desktop, installDesktop } from "../../../test/desktop.ts";
import { dictate, strike, writeOnScreen } from "../../../test/keyboard.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let doctor: PracticeWindow;
let desktop: Desktop;
let page: Page;
/** OLVA_TRIES=20 before the command goes each road so often. */
const tries = Number(process.env["OLVA_TRIES"] ?? 1);
/**
 * The whole group below runs once for each of these gaps, so its tests must leave nothing behind
 * that `begin` doesn't clear.
 */
const rhythms = [25, 80, 150];

const called = (name: string) => practice.patients.find(({ lastName }) => lastName === name)!;
const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
const name = () => page.locator(".patient-header h2").textContent();
const question = () => page.getByRole("dialog");

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow("doktor", async (empty) => {
    // `desktop` is set while the window is being opened, so nothing may use it before `beforeAll`
    // is over.
    desktop = await installDesktop(empty);
  });
  page = doctor.page;
});
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

/** The patient is written about, and nothing else is. */
async function begin(lastName: string): Promise<void> {
  // As long as `isHandAtRest` waits below: the keys of the test before must not count as typing
  // that is still going on.
  await wait(700);
  // The visits of all patients end, because the tests write for the next patient as well, and his
  // lines are expected from an empty visit.
  await practice.endVisits(doctor, ...practice.patients);
  await doctor.open(called(lastName).id);
  // "Zdravy" is the mark of this patient's record. Where a test later finds `t: Zdravy` alone,
  // nothing was added to it. It is saved first, so that reopening the patient shows it.
  await doctor.type("Zdravy");
  await doctor.saved();
  // The answer is dropped on purpose: print jobs from earlier tests must not be counted by
  // `printed`.
  await desktop.got();
}
/** He waits as the first one. */
const letWait = (lastName: string) =>
  page.evaluate(
    (patient) => window.ui["createCbAddPatientFromStoreToStack"](patient, false, false, true)(),
    called(lastName),
  );
/**
 * The last names on the jobs sent to print, in their order. A job without a patient gives
 * undefined, so it would not pass for one that names the right patient.
 */
const printed = async () =>
  (await desktop.got())
    .filter(([channel]) => channel === "ui-print-open")
    .map(([, job]) => (job as PrintJob).data?.p?.lastName);

async function copy(text: string): Promise<void> {
  // Without these permissions the browser may refuse the page its clipboard, and the paste would
  // have nothing to insert.
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  await page.evaluate((copied) => navigator.clipboard.writeText(copied), text);
}

/**
 * The number comes digit by digit with an Enter behind it, as keys for `strike`. It is a function
 * because the patients are known only after `beforeAll`, while the tables of tests are built when
 * the module loads.
 */
const code = () => [...called("Orech").code!, "Enter"];

describe.each(rhythms)("with %i ms between the keys", (rhythm) => {
  const keys = (...all: string[]) => strike(page, all, () => rhythm);
  // With more tries the whole road is repeated, from `begin` on, so a fault that shows up only now
  // and then has more chances.
  const often = async (road: () => Promise<void>) => {
    for (let at = 0; at < tries; at++) await road();
  };

  // The rows are three ways to ask for a print of the first patient. Their keys are functions as
  // well, though only for the same form as `code`.
  it.each<[string, () => string[]]>([
    ["an export", () => ["Control+p", ..."ambulantna", "Control+e"]],
    ["a print", () => ["Control+p", ..."lekarska", "Enter"]],
    ["a print with its options", () => ["Control+p", ..."lekarska", "Control+Shift+p", "Control+p"]],
  ])("the next patient is called behind %s, and written about", async (_name, first) =>
    often(async () => {
      await begin("Breza");
      // Nothing is awaited between the print and the call of the next patient. The print has to
      // keep the patient it was asked for, and "Kasel" has to wait until the next record can take
      // it.
      await keys(...first(), "Alt+h", ...code(), ..."Kasel");
      await expect.poll(() => doctor.lines()).toEqual(["t: Kasel"]);
      expect(await name()).toContain("Orech");
      await expect.poll(printed).toEqual(["Breza"]);
    }),
  );

  it("letters with an accent stand with the next patient, too", async () =>
    often(async () => {
      await begin("Breza");
      // Answers come 150 ms later, so the first letters are struck while the patient is still
      // being searched or loaded. An accent and its letter must stay together while they wait. The
      // delay ends only when the last key has been struck.
      practice.line.slow(150);
      await keys("Alt+h", ..."orech", "Enter", ..."ďalej kód");
      practice.line.slow(0);
      await expect.poll(() => doctor.lines()).toEqual(["t: ďalej kód"]);
      expect(await name()).toContain("Orech");
    }));

  it("what is pasted stands where it was meant to, between the words around it", async () =>
    often(async () => {
      await begin("Breza");
      await copy("z listu");
      practice.line.slow(200);
      // The keys of a third patient follow directly, so the sentence with the paste has to be
      // finished in the second record before that one is left.
      const next = ["Alt+h", ...called("Malinová").code!, "Enter", ..."Kasel"];
      await keys("Alt+h", ...code(), ..."prve ", "Control+v", ..." potom", ...next);
      await expect.poll(() => doctor.lines()).toEqual(["t: Kasel"]);
      practice.line.slow(0);
      expect(await name()).toContain("Malinová");
      await doctor.open(called("Orech").id);
      // The pasted words stand between "prve " and " potom". Had the paste run ahead of the
      // waiting letters or fallen behind them, the order would differ.
      expect(await doctor.lines()).toEqual(["t: prve z listu potom"]);
    }));

  it("Enter takes the drug that was highlighted, though it was named further", async () =>
    often(async () => {
      await begin("Breza");
      await keys("F1", ..."r.amlo");
      // What he often takes was there before.
      await doctor.press().found();
      const row = page.locator(".qz-focused .result-name b");
      // The row has to be highlighted before more is typed: this is the look at the list that
      // gives the later Enter its meaning.
      await expect.poll(() => row.textContent()).toMatch(/^AMLOVITA/);
      // "amlo" becomes "amlovita 5" and Enter follows before a new list can be read. The drug that
      // was highlighted is taken, and the dose goes behind it in the same line.
      await keys(..."vita 5", "Enter", ..."1-0-0");
      await expect
        .poll(() => doctor.lines())
        .toEqual(["t: Zdravy", expect.stringMatching(/^r: \[19063\].*1-0-0/)]);
    }));

  // The opposite of the test above: here the Enter comes in one breath with the name, before
  // anybody can have read a row. It must take nothing, and the dose struck behind it must not be
  // added to the name.
  it("without a look at the list, Enter takes no drug, and its line keeps what was named", async () =>
    often(async () => {
      await begin("Breza");
      await keys("F1", ..."r.paramal 500", "Enter", ..."2-0-2");
      const line = page.locator(".editor-single-line").first();
      // Long enough for the rows to come and for a late Enter to take one. After that the line
      // must still end in "paramal 500".
      await wait(1500);
      expect(await line.textContent()).toMatch(/paramal 500$/);
      // By now the list has been there to be read, so the same keys take the drug and write the
      // dose.
      await keys("Enter", ..."2-0-2");
      await expect
        .poll(() => doctor.lines())
        .toEqual(["t: Zdravy", expect.stringMatching(/^r: \[65545\].*2-0-2/)]);
    }));

  it("the next patient is called while the program works", async () =>
    often(async () => {
      await begin("Breza");
      // The first key, here F9, makes the program busy for 500 ms, and `once` leaves the later
      // keys alone. They are therefore struck while it works. The script is a string, because its
      // module path has a meaning only inside the page.
      await page.evaluate(`import("/commands/busy.ts").then(({ Busy }) => {
        addEventListener("keydown", () => {
          Busy.instance.on();
          setTimeout(() => Busy.instance.off(), 500);
        }, { once: true });
      })`);
      await keys("F9", "Alt+h", ...code(), ..."Kasel");
      await expect.poll(() => doctor.lines()).toEqual(["t: Kasel"]);
      expect(await name()).toContain("Orech");
    }));

  it("a print behind a patient's name is his", async () =>
    often(async () => {
      await begin("Breza");
      // F5 comes right behind the Enter that calls the patient, when his record can hardly be
      // open. The print still has to be his and not that of the patient who is leaving.
      await keys("Alt+h", ..."orech", "Enter", "F5", ..."lekarska", "Enter");
      await expect.poll(printed).toEqual(["Orech"]);
    }));

  // The second row adds words with blanks. A blank would press the button that has the focus, and
  // so close a visit whose check nobody has read.
  it.each([
    ["", []],
    [" by the words behind the key", [..."ani nema "]],
  ])("a visit is not closed unread%s", async (_name, words) =>
    often(async () => {
      await begin("Breza");
      // F6 asks before it closes the visit, and the keys go on at once. They call the next patient
      // and write for him, while the question stays open.
      await keys("F6", ...words, "Alt+h", ...code(), ..."Kasel");
      await question().getByText("výkon").first().waitFor();
      // A closing that was only delayed would show by now. State 0 with the doctor as author is
      // the visit that is still open, and there must be exactly one.
      await wait(1000);
      const records = await practice.records(called("Breza").id);
      expect(records.filter(({ state, u }) => state === 0 && u === "doktor")).toHaveLength(1);
      // This Enter answers the question that has stood there for a second. Only then are the next
      // patient's lines looked at.
      await page.keyboard.press("Enter");
      await expect.poll(() => doctor.lines()).toEqual(["t: Kasel"]);
      expect(await name()).toContain("Orech");
    }),
  );

  it("a print is found by the beginning of its title", async () =>
    often(async () => {
      await begin("Breza");
      // Typed without accents and only as far as "zdravotnej". The form that opens shows by its
      // name which print was found, before the second round sends the same one by Enter.
      await keys("Control+p", ..."prehlad zdravotnej", "Control+Shift+p");
      await page.getByRole("form", { name: "Prehľad zdravotnej starostlivosti" }).waitFor();
      await page.keyboard.press("Escape");
      await doctor.inEditor();
      await keys("Control+p", ..."prehlad zdravotnej", "Enter");
      await expect.poll(printed).toEqual(["Breza"]);
    }));

  it("F7 and Enter open who waits first", async () =>
    often(async () => {
      await begin("Breza");
      // The next patient becomes the first one in the waiting room, so F7 and Enter need no arrow
      // to reach him.
      await letWait("Orech");
      await keys("F7", "Enter", ..."Kasel");
      await expect.poll(() => doctor.lines()).toEqual(["t: Kasel"]);
      expect(await name()).toContain("Orech");
    }));
});

// The words come by `writeOnScreen` and not as struck keys, while the server answers 400 ms late.
// So the order has to hold for text that arrives without ordinary key presses, too.
it("a tablet's keyboard writes the dose behind the drug, and the complaint with the next patient, on a slow line", async () => {
  await begin("Breza");
  practice.line.slow(400);
  await doctor.press("F1").type("r.").found();
  await writeOnScreen(page, "amlovita", 100);
  // The drug has to be highlighted before " 5" is added, as in the test with the keyboard:
  // otherwise the Enter would be one without a look.
  await expect.poll(() => page.locator(".qz-focused .result-name b").textContent()).toMatch(/^AMLOVITA/);
  await writeOnScreen(page, " 5", 100);
  await doctor.press("Enter");
  await writeOnScreen(page, "1-0-0", 100);
  await expect
    .poll(() => doctor.lines())
    .toEqual(["t: Zdravy", expect.stringMatching(/^r: \[19063\].*1-0-0/)]);
  await doctor.press("Alt+h");
  await writeOnScreen(page, "Orech", 100);
  await doctor.press("Enter");
  await writeOnScreen(page, "Tab užíva tri dni.", 100);
  practice.line.slow(0);
  await expect.poll(() => doctor.lines()).toEqual(["t: Tab užíva tri dni."]);
  expect(await name()).toContain("Orech");
});

describe("work that hangs", () => {
  /** What is asked for there gets its answer only when the test says so. */
  const stall = async (address: string) => {
    // The empty function only satisfies the type. The promise runs its callback at once, so
    // `answer` is the real one before a request can arrive.
    let answer = (): void => {};
    const answered = new Promise<void>((resolve) => {
      answer = resolve;
    });
    // Requests to this address are held here until the test calls `answer`. By then the page may
    // have given one up, so a failing `continue` is swallowed.
    await page.route(address, async (route) => {
      await answered;
      await route.continue().catch(() => {});
    });
    return async () => {
      answer();
      // Waits for the handlers that are still at work, and then gives the page half a second to do
      // something with the late answer. Otherwise the test would look too early to notice it.
      await page.unrouteAll({ behavior: "wait" });
      await wait(500);
    };
  };

  it.each([
    ["a search", "**/search/multi?*"],
    ["a patient's loading", "**/api/patients/*"],
  ])(
    "%s is given up by Escape, once the wheel is shown, and its late answer opens nothing",
    async (_name, address) => {
      await begin("Breza");
      // What was found before would be there at once.
      await doctor.dispatch("redSearchSaveUi", { clear: true, query: "" });
      const answer = await stall(address);
      // The Escape at the end comes 25 ms behind the last letter, as part of the same rush. The
      // one that gives the work up follows two seconds after the wheel has appeared.
      await strike(page, ["Alt+h", ...code(), ..."Kasel", "Escape"], () => 25);
      await page.locator(".busy-spinner").waitFor();
      await wait(2000);
      await page.keyboard.press("Escape");
      await page.locator(".busy-spinner").waitFor({ state: "detached" });
      await answer();
      // The answer has arrived by now, but the words typed behind the call must not be written for
      // anybody.
      expect(await doctor.lines()).not.toContain("t: Kasel");
      // The same road with another patient shows that nothing of the abandoned work is left in the
      // queue: the call and its words go through as usual.
      await strike(page, ["Alt+h", ...called("Malinová").code!, "Enter", ..."Teplota"], () => 25);
      await expect.poll(() => doctor.lines()).toEqual(["t: Teplota"]);
      expect(await name()).toContain("Malinová");
    },
  );
});

// An accented letter is two keys, and whatever moves the focus between them can break the pair.
// One row takes the focus away and returns it; the other puts it into the record with the caret at
// its end.
it.each([
  ["takes the focus away", "focus.blurActiveElement() && focus.returnFocus()"],
  [
    "gives the focus to the record",
    `document.querySelector(".session .dekurz").focus();
    getSelection().modify("move", "forward", "documentboundary")`,
  ],
])("an accent finds its letter, though the program %s between the two", async (_name, move) => {
  await begin("Breza");
  await page.evaluate(`import("/commands/busy.ts").then(({ Busy }) => Busy.instance.on(false))`);
  let isLetterDue = true;
  // The function that gives the pause is also the place to act between two keys. The flag lets the
  // move happen once, behind the accent, and 300 ms leave it time to finish before the letter
  // comes.
  await strike(page, ["ó"], () => {
    if (isLetterDue) void page.evaluate(`import("/libs/focus.ts").then((focus) => { ${move} })`);
    isLetterDue = false;
    return 300;
  });
  await page.evaluate(`import("/commands/busy.ts").then(({ Busy }) => Busy.instance.off())`);
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravyó"]);
});

// The pauses put the number directly behind F7, a moment later, and long after the waiting room
// has opened. Its Enter must open none of the patients in the list in either case.
it.each([0, 60, 1500])(
  "a card that is read in the waiting room, %i ms behind F7, opens none of those who wait",
  async (pause) => {
    await begin("Breza");
    await letWait("Malinová");
    await strike(page, ["F7"], () => pause);
    // 4 ms between the keys is faster than a hand can type; a reader sends a number like this.
    await strike(page, code(), () => 4);
    await wait(1500);
    // The waiting patient's line has the focus, so the Enter of the card could have opened it.
    // That it is still there shows that the Enter was taken for the card's.
    expect(await page.locator(".patient-line:focus").allTextContents()).toEqual([
      expect.stringContaining("Malinová"),
    ]);
    // Nothing more waits for its end.
    await strike(page, ["Enter"], () => 0);
    await expect.poll(name).toContain("Malinová");
    expect(await doctor.lines()).not.toContain(expect.stringMatching(/\d/));
  },
);

it("takes one number for a key that is held down", async () => {
  await begin("Breza");
  await doctor.press("F1").type("pn.").pause(300);
  const asked: string[] = [];
  // The listener only collects addresses that contain "/sequences", so other traffic of the page
  // doesn't count.
  page.on("request", (request) => request.url().includes("/sequences") && asked.push(request.url()));
  // Pressing a key again without letting it go sends repeats, as a keyboard does for a held key.
  // Twenty of them may ask for one number at most, because each request could use one up.
  for (let turn = 0; turn < 20; turn++) await page.keyboard.down("F2");
  await page.keyboard.up("F2");
  await wait(1000);
  expect(asked.length).toBeLessThan(2);
  await doctor.press("Escape");
});

it("writes no lines into the record that was opened by an Enter that is still held down", async () => {
  await begin("Breza");
  await strike(page, ["Alt+h", ...called("Orech").code!], () => 25);
  // The key stays down while the patient opens. The repeats further below therefore belong to the
  // Enter that called him, though the record has the focus by then.
  await page.keyboard.down("Enter");
  await expect.poll(name).toContain("Orech");
  await doctor.inEditor();
  for (let turn = 0; turn < 5; turn++) await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await doctor.type("Kasel");
  // `innerText` shows line breaks, so an empty line above "Kasel" would fail here.
  expect(await page.locator(".session [data-name=t]").innerText()).toMatch(/^Kasel/);
});

it("opens nothing unasked under typing hands", async () => {
  await begin("Breza");
  await doctor.press("F8");
  await page.locator(".page-calendar .cal-lane").first().waitFor();
  const form = page.getByText("Termín sa neuložil");
  const data = { title: "Kontrola", start: "2027-03-05T08:00:00+01:00", end: "2027-03-05T08:10:00+01:00" };
  // The unsaved appointment would open its form by itself. Typing starts directly afterwards, and
  // the form has to wait until the search is closed by Escape.
  await doctor.dispatch("redKeepUnsavedAppointment", { data });
  await strike(page, ["Alt+h", ..."breza milan kontrola"], () => 120);
  expect(await form.count()).toBe(0);
  // The whole text is in the search line, so no letter was lost to the form while it was held
  // back.
  expect(await page.locator(".editor-single-line").first().textContent()).toBe("breza milan kontrola");
  await page.keyboard.press("Escape");
  await form.waitFor();
  await page.keyboard.press("Escape");
  await form.waitFor({ state: "detached" });
});

it("opens no question in the middle of a dictated sentence", async () => {
  await begin("Breza");
  // The split is made before each blank and keeps it: " a", " bez", " teploty", " od", " rana".
  // The pieces come 400 ms apart, and the question is sent 200 ms after the start, in the gap
  // behind the first one.
  const words = dictate(page, " a bez teploty od rana".split(/(?= )/), 400);
  await wait(200);
  await doctor.dispatch("redAddUiMessage", { text: "Chce pacient riešiť úhradu dlhu?", dialog: {} });
  await words;
  // Checked as soon as the last word has come. The question has to appear afterwards by itself, or
  // it would have been lost instead of held back.
  expect(await page.getByRole("alertdialog").count()).toBe(0);
  await page.getByRole("alertdialog").waitFor();
  expect(await doctor.lines()).toEqual(["t: Zdravy a bez teploty od rana"]);
  await doctor.press().read().press("Enter");
});

it("leaves nothing of a dictated sentence where several lines were selected for it", async () => {
  await begin("Breza");
  // A second line is begun, so the selection covers two sections and the dictated text has no
  // single place to go.
  await doctor.press("F1").type("Kasle").press("Control+Home", "Control+a");
  await dictate(page, ["Pacient na ", "odber krvi."], 60);
  await doctor.press().pause(50);
  // Both lines still stand as they were, one directly behind the other. Neither piece of the
  // sentence has replaced or joined them.
  expect(await page.locator(".session .dekurz").textContent()).toBe("ZdravyKasle");
});

it("a login that runs out in the middle of a sentence is asked for behind it", async () => {
  await begin("Breza");
  const words = strike(page, [..." boli ho hlava od rana"], () => 80);
  await wait(400);
  // The token is replaced by one that the server refuses, and a call makes the program notice it
  // in the middle of the typing. The call's own failure is of no interest here and is swallowed.
  await page.evaluate(`import("/sagas/apis/endpoint.ts").then(({ apiS, configureEndpoint }) => {
    configureEndpoint({ token: "old" });
    return apiS.call("GET", "patients").catch(() => {});
  })`);
  await words;
  // The question is awaited only behind the last letter. If it came earlier, part of the sentence
  // would land in its field.
  await question().getByText("Prihláste sa znova.").waitFor();
  await doctor.type("heslo").press("Enter");
  await question().waitFor({ state: "detached" });
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy boli ho hlava od rana"]);
  // Saving has to work again with the new login, and the text typed meanwhile is part of what is
  // saved.
  await doctor.saved();
});

it("the patient of the next ticket opens when the hand rests, though he was found later than it began", async () => {
  await begin("Breza");
  practice.line.slow(600);
  await page.evaluate(
    (payload) => window.ui["Store"].instance.dispatch({ type: "REMOTE_OPEN_NEW_PATIENT", payload }),
    { code: called("Orech").code },
  );
  // With answers 600 ms late, the search for the ticket's patient and his loading reach into the
  // sentence that begins here.
  await wait(800);
  await strike(page, [..." a bez teploty, plucka ciste"], () => 80);
  practice.line.slow(0);
  // Asked directly behind the last key: the hand has only just stopped, so the first patient must
  // still be open. The poll after it waits for the change.
  expect(await name()).toContain("Breza");
  await expect.poll(name).toContain("Orech");
  await doctor.open(called("Breza").id);
  expect(await doctor.lines()).toEqual(["t: Zdravy a bez teploty, plucka ciste"]);
});

it("the last ticket's patient waits for the drug that is being chosen", async () => {
  await begin("Breza");
  await doctor.press("F1").type("r.amlo").found();
  // Two tickets come while the list of drugs is open. Neither may close it, and the second one
  // replaces the first, so the patient in between is not opened at all.
  for (const ticket of ["Malinová", "Orech"]) {
    await page.evaluate(
      (payload) => window.ui["Store"].instance.dispatch({ type: "REMOTE_OPEN_NEW_PATIENT", payload }),
      { code: called(ticket).code },
    );
    await wait(1500);
  }
  await strike(page, ["Enter", ..."1-0-0"], () => 80);
  await expect.poll(name).toContain("Orech");
  // The new visit is empty, so the dose struck just before the change was not carried over. The
  // drug and its dose are found in the old record below.
  expect(await doctor.lines()).toEqual(["t:"]);
  await doctor.open(called("Breza").id);
  expect(await doctor.lines()).toEqual(["t: Zdravy", expect.stringMatching(/^r: \[19063\].*1-0-0/)]);
});

// With 350 ms the pauses are part of the sentence; with a whole second the question may appear
// between two words. The text has to come out the same.
it.each([350, 1000])(
  "a question that nobody asked for takes no word, with pauses of %i ms between them",
  async (pause) => {
    await begin("Breza");
    const words = "boli ho hlava od rana";
    const asked = page.getByRole("alertdialog");
    await copy(", vcera");
    const actions = [{ code: "UI_GET_DEBT", title: "Áno" }];
    await doctor.press("F1");
    await doctor.dispatch("redAddUiMessage", {
      text: "Chce pacient riešiť úhradu dlhu?",
      dialog: {},
      actions,
    });
    let at = 0;
    // `at` follows the letters: a blank is given the long pause and a letter 80 ms.
    await strike(page, [...words], () => (words[at++] === " " ? pause : 80));
    await asked.waitFor();
    await wait(1000);
    // The question is on the screen now, and a paste and more words come over it. Both belong to
    // the record, and the blanks among them must not press its button.
    await strike(page, ["Control+v", ..." a dnes"], () => 80);
    await wait(1000);
    // After a second of rest the Enter is meant for the question, and it closes it without
    // breaking the line.
    await page.keyboard.press("Enter");
    await asked.waitFor({ state: "detached" });
    await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy", `t: ${words}, vcera a dnes`]);
  },
);

it("Enter takes no drug that was only offered before anything was named", async () => {
  await begin("Breza");
  // The drug is prescribed once and the visit ended, so in the next visit it is offered as
  // something the doctor has taken before.
  await doctor.press("F1").add("r", "paramal capiky");
  await begin("Breza");
  // An impatient hand presses it twice: the rows may stand there by then, but nobody has read them.
  await strike(page, ["F1", ..."r.paramal", "Enter", "Enter", ..."2-0-2"], () => 120);
  // The highlighted row is the drug from the earlier visit, so both Enters had something they
  // could have taken. None of it may be in the record.
  await expect.poll(() => page.locator(".qz-focused .result-name b").textContent()).toMatch(/ČAPÍKY/);
  expect((await doctor.lines()).join()).not.toContain("PARAMAL");
  await doctor.press("Escape");
});

it("a warning takes the letters for its menu, and no others, also when a message was clicked before", async () => {
  await begin("Breza");
  await doctor.dispatch("redAddUiMessage", { id: "clicked", text: "Nové výsledky" });
  // The click makes the program remember the text as the place to go on. The warning that opens
  // next must not be bypassed by this when its own menu is used.
  await page.getByRole("option", { name: "Nové výsledky" }).click();
  await page.evaluate(`import("/reducers/patient-actions.ts").then(({ sagaShowChipDetailDialog: show }) => {
    const entry = (label) => ({ label, callback: () => { window.chosen = label; } });
    const items = [{ label: "Alergia", actions: [entry("otvoriť"), entry("skryť")] }];
    window.ui.Store.instance.dispatch(show({ isUnasked: true, model: { items } }));
  })`);
  await question().waitFor();
  // Before the menu is open the letters belong to the record, though the dialog lies over it. Once
  // it is open, "skr" finds its entry and Enter chooses it.
  await strike(page, [..." a kasel"], () => 80);
  await question().getByLabel("Možnosti").click();
  await strike(page, [..."skr", "Enter"], () => 80);
  await question().waitFor({ state: "detached" });
  expect(await page.evaluate("window.chosen")).toBe("skryť");
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy a kasel"]);
});

it("who closes a report himself loses no letter; behind one that has closed by itself, a sentence has no place", async () => {
  await begin("Breza");
  // No driver gives the focus away: `prints/run/windows.page.test.ts` has real windows.
  const comeBack = () => page.evaluate(() => dispatchEvent(new Event("focus")));
  // The report has the keys from here on, and the focus event tells the page that its window has
  // them again. Nobody has closed the report himself, so the words and the F6 that follow are
  // dropped as typed blindly.
  await desktop.say("qzLendKeys", {});
  await comeBack();
  await strike(page, [..."nikam", "F6", ..."nikam"], () => 80);
  // The rest ends the sentence that had no place. What comes next is a new one and is written: "
  // a".
  await wait(700);
  await strike(page, [..." a"], () => 80);
  await desktop.say("qzLendKeys", {});
  await comeBack();
  // This time the keys are taken back by the doctor himself, so the letters count from the first
  // one on. " a" and "no" together give "Zdravy ano".
  await desktop.say("qzTakeKeysBack", {});
  await strike(page, [..."no"], () => 80);
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy ano"]);
});

it("deletes one letter for a key that is held down while the program works, and no more when it is let go", async () => {
  await begin("Breza");
  await page.evaluate(`import("/commands/busy.ts").then(({ Busy }) => Busy.instance.on())`);
  // One press and four repeats come while the program is busy. If each of them waited for its
  // turn, five letters would go: one is taken from "Zdravy", and the "e" gives "Zdrave".
  for (let turn = 0; turn < 5; turn++) await page.keyboard.down("Backspace");
  await page.keyboard.up("Backspace");
  await page.evaluate(`import("/commands/busy.ts").then(({ Busy }) => Busy.instance.off())`);
  await doctor.type("e");
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdrave"]);
});

it("who has written on over the check before closing takes it back by Escape, and loses no further word", async () => {
  await begin("Breza");
  await doctor.press("F6");
  await question().waitFor();
  // "ano" is typed into nothing: it neither answers the check nor appears in the record. Escape
  // takes the closing back, and what is typed from then on has to be written in full.
  await strike(page, [..."ano", "Escape"], () => 80);
  await question().waitFor({ state: "detached" });
  await doctor.settled();
  await strike(page, [..." a unaveny"], () => 80);
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy a unaveny"]);
});

describe("a visit that is still open", () => {
  /** The open patient waits as the first one, and behind him the next. */
  async function beginWithNext(): Promise<void> {
    // Each call puts its patient in the first place, so the order here decides: the open patient
    // stands first and the next one second. The tests therefore need an arrow to reach the next
    // one.
    await begin("Breza");
    await letWait("Orech");
    await letWait("Breza");
  }
  const isHandAtRest = () => wait(700);
  // The data of all the patient's records as one string, so a word is found whatever section or
  // visit it has strayed into.
  const writtenFor = async (lastName: string) =>
    JSON.stringify((await practice.records(called(lastName).id)).map(({ data }) => data));

  const service = ["F1", ..."vv.62", "Enter"];
  // The diagnosis is confirmed before its list can be read, so that Enter takes nothing. The keys
  // behind it were meant for a visit that goes on and is closed; none of them may act on one that
  // is still stuck in its first line.
  it.each<[number, string[]]>([
    [80, [...service, "F6", "Enter", "F7", "Enter"]],
    [120, [...service, "F6", "Enter", "F7", "Enter"]],
    [200, [...service, "F6", "Enter", "F7", "Enter"]],
    [120, ["F6", "Enter", "F7", "ArrowDown", "Enter"]],
  ])(
    "gets no word of the next patient where its end was typed over a list, with %i ms between the keys: %s",
    async (rhythm, end) => {
      await beginWithNext();
      const keys = (...all: string[]) => strike(page, all, () => rhythm);
      await keys("F1", ..."vd.d50", "Enter", ...end, ..."s.kasle");
      await expect.poll(() => page.locator(".search-results .result").count()).toBeGreaterThan(1);
      // The line still ends in what was typed first. The service, the closing and the next
      // patient's complaint have left no trace in it.
      expect(await page.locator(".editor-single-line").first().textContent()).toMatch(/\sd50$/);
      await isHandAtRest();
      // After a look at the list the same plan works: Enter takes the diagnosis, F7 and an arrow
      // lead to the second patient, and his complaint is written for him.
      await keys("Enter", "F7", "ArrowDown", "Enter", ..."s.kasle");
      await expect.poll(() => doctor.lines()).toEqual(["s: kasle"]);
      expect(await name()).toContain("Orech");
      await doctor.open(called("Breza").id);
      // He goes on in the line that he had begun.
      expect(await doctor.lines()).toEqual(["t: Zdravy", expect.stringMatching(/^vd: .*D50/), "t:"]);
    },
  );

  // The visit that was just left stands first in the waiting room, so a quick Enter would open it
  // again and take a complaint meant for somebody else. The rows repeat this behind a report and
  // with slow saving.
  it.each<[string, () => unknown]>([
    ["", () => {}],
    [" behind a report that has closed by itself", () => desktop.say("qzLendKeys", {})],
    [" while it is still saved", () => practice.line.slow(1000)],
  ])(
    "does not come back by F7 and Enter in one breath%s, but does for who has looked",
    async (_name, before) => {
      await beginWithNext();
      await before();
      // It matters for the row that has lent the keys; the others get the same event, so the three
      // runs differ only in what `before` does.
      await page.evaluate(() => dispatchEvent(new Event("focus")));
      await strike(page, ["F7", "Enter", ..."s.kasle"], () => 120);
      practice.line.slow(0);
      await isHandAtRest();
      await page.locator(".page-stack").waitFor();
      await doctor.settled();
      // The list has been looked at by now, so this Enter means its first line. The record opens
      // without the words that were struck too early.
      await strike(page, ["Enter"], () => 120);
      await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy"]);
      expect(await name()).toContain("Breza");
    },
  );

  it.each([
    ["a number", () => ["Alt+h", ...code()]],
    ["the waiting room", () => ["F7", "ArrowDown", "Enter"]],
  ])(
    "gets no word of the one who is called by %s over a question that nobody asked for",
    async (_name, call) => {
      await beginWithNext();
      await doctor.dispatch("redAddUiMessage", { text: "Chce pacient riešiť úhradu dlhu?", dialog: {} });
      const asked = page.getByRole("alertdialog");
      await asked.waitFor();
      await isHandAtRest();
      // The call and the complaint are typed while the question is open. They have to pass it and
      // reach the next patient, and nothing of the complaint may stay with the first one.
      await strike(page, [...call(), ..."Boli ho hrdlo.", "Escape"], () => 80);
      await expect.poll(() => doctor.lines()).toEqual(["t: Boli ho hrdlo."]);
      expect(await name()).toContain("Orech");
      expect(await writtenFor("Breza")).not.toContain("Boli");
    },
  );
});

it("a function key that is hit twice inserts one template, and asks once before closing", async () => {
  await begin("Breza");
  await page.evaluate(`import("/sagas/apis/templates.ts").then(({ default: all }) => {
    const eczema = { id: 1, order: 0, props: { type: "vd" }, value: { id: { value: "[L20.9] Ekzém" } } };
    return all.put({ title: "Ekzém", shortcut: "2", data: { vd: [eczema] } });
  })`);
  await strike(page, ["Control+F2", "Control+F2"], () => 110);
  await wait(700);
  expect((await doctor.lines()).filter((line) => line.startsWith("vd: "))).toHaveLength(1);
  // The second F6 comes 110 ms after the first and must not answer the check that the first has
  // opened. The Enter further down closes the visit, and the next patient can be called behind it.
  await strike(page, ["F6", "F6"], () => 110);
  await wait(300);
  await strike(page, ["Enter", "Alt+h", ...code(), ..."Kasel"], () => 80);
  await expect.poll(() => doctor.lines()).toEqual(["t: Kasel"]);
  expect(await name()).toContain("Orech");
});

it("F7 leads back to the waiting room also right behind a click there, when it has led there before", async () => {
  await begin("Breza");
  await letWait("Orech");
  await doctor.press("F7");
  practice.line.slow(400);
  // The double click opens the patient on a slow line, and F7 follows while he is still loading.
  // The late answer must not cover the waiting room again, so his line is looked for two seconds
  // later.
  await page.locator(".patient-line .name", { hasText: "Orech" }).dblclick();
  await strike(page, ["F7"], () => 100);
  practice.line.slow(0);
  await wait(2000);
  expect(await page.locator(".patient-line", { hasText: "Orech" }).count()).toBe(1);
});

it("who has written on over a question, and then reads it and presses Enter, is heard at once", async () => {
  await begin("Breza");
  await doctor.open(called("Breza").id, "history");
  await doctor.dispatch("redAddUiMessage", { text: "Chce pacient riešiť úhradu dlhu?", dialog: {} });
  const asked = page.getByRole("alertdialog");
  await asked.waitFor();
  await wait(700);
  // These letters go to the search for a print, over a question that has been open for a while.
  // They must not make the question deaf for the Enter that comes after a pause of 900 ms.
  await strike(page, ["Control+p", ..."nalez"], () => 80);
  await wait(900);
  await page.keyboard.press("Enter");
  await asked.waitFor({ state: "detached" });
  await strike(page, ["Alt+h", ...code(), ..."Kasel"], () => 80);
  await expect.poll(() => doctor.lines()).toEqual(["t: Kasel"]);
  expect(await name()).toContain("Orech");
});

it("an accent finds its letter over a question, too", async () => {
  await begin("Breza");
  await doctor.dispatch("redAddUiMessage", { text: "Chce pacient riešiť úhradu dlhu?", dialog: {} });
  const asked = page.getByRole("alertdialog");
  await asked.waitFor();
  // Three accents, each a key of its own before its letter, come while the question has just
  // appeared. They have to reach the record in pairs.
  await strike(page, [..." hematóm, ďalej kód"], () => 80);
  await doctor.press().read().press("Escape");
  await asked.waitFor({ state: "detached" });
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy hematóm, ďalej kód"]);
});

it("a blank answers a question that was read, and none that has only just come", async () => {
  await begin("Breza");
  const asked = page.getByRole("alertdialog");
  const ask = async () => {
    await doctor.dispatch("redAddUiMessage", { text: "Chce pacient riešiť úhradu dlhu?", dialog: {} });
    await asked.waitFor();
  };
  await ask();
  // The question has only just come, so the blank belongs to the sentence and the question stays
  // open.
  await strike(page, [..." a"], () => 80);
  expect(await asked.count()).toBe(1);
  await doctor.press().read().press("Escape");
  await asked.waitFor({ state: "detached" });
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy a"]);
  await wait(700);
  await ask();
  await wait(1500);
  // Here it has stood for a second and a half, and the same key answers it. The blank is then not
  // written as well: "a" and "no" join to "ano", and not to "a no".
  await page.keyboard.press("Space");
  await asked.waitFor({ state: "detached" });
  await strike(page, [..."no"], () => 80);
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy ano"]);
});

it("a sentence behind a colon stands in its section, unless the section's history knows it", async () => {
  await begin("Breza");
  // Somebody who "prichádza na kontrolu" is known there.
  await strike(page, ["F1", ..."S: prichadza s hrdlom", "Enter", ..." a usami"], () => 80);
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy", "s: prichadza s hrdlom a usami"]);
  await strike(page, ["F1", ..."EKG: sinusovy rytmus, bez zmien."], () => 80);
  await doctor.press().found().press("Enter").inEditor();
  await strike(page, [..." Ani"], () => 80);
  const written = ["t: Zdravy", "s: prichadza s hrdlom a usami", "ekg: sinusovy rytmus, bez zmien. Ani"];
  await expect.poll(() => doctor.lines()).toEqual(written);
  // For this one the section's history has an entry. The quick Enter, F6 and " dobra" come before
  // it can be read and must do nothing; after 700 ms a single Enter takes the entry in place of
  // the typed word.
  await strike(page, ["F1", ..."o:hybnost", "Enter", "F6", "Enter", ..." dobra"], () => 80);
  await doctor.press().found().press().pause(700).press("Enter").inEditor();
  await expect.poll(() => doctor.lines()).toEqual([...written, "o: Zlepšený, hybnosť voľná."]);
});

it("what is written behind a colon stays there when the next key ends the sentence", async () => {
  await begin("Breza");
  const written = ["t: Zdravy"];
  // The last one says what an earlier visit says, too.
  const sentences: [text: string, line: string, ...keys: string[]][] = [
    ["S: dyzuria", "s: dyzuria", "F1", "Control+Delete"],
    ["TO: tri dni", "to: tri dni", "Alt+h", ...code()],
    ["Z: bez liekov", "z: bez liekov", "F7"],
    ["O: hybnost", "o: hybnost", "F8"],
  ];
  for (const [text, line, ...keys] of sentences) {
    await strike(page, ["F1", ...text, ...keys], () => 80);
    await wait(1000);
    written.push(line);
    // The patient may have been left by those keys, so he is opened again. `written` grows by one
    // line a turn, and a sentence lost or written twice shows at once.
    await doctor.open(called("Breza").id);
    await expect.poll(() => doctor.lines()).toEqual(written);
  }
  await strike(page, ["F1", ..."Odp: pitny rezim"], () => 80);
  const summary = page.getByPlaceholder("Zhrnutie");
  // A click into another field ends the sentence as well. It stays in its section, and the letters
  // that follow go to the summary alone.
  await summary.click();
  await strike(page, [..."BPH"], () => 80);
  written.push("odp: pitny rezim");
  await expect.poll(() => doctor.lines()).toEqual(written);
  expect(await summary.inputValue()).toBe("BPH");
  const field = (text: string) => page.locator(".session .FieldHtml", { hasText: text });
  await field("pitny rezim").click();
  await strike(page, ["F1", ..."Th: pokoj"], () => 80);
  // The click leaves the search line while "Th: pokoj" is still in it, and leads to a line written
  // earlier. Both have to come true: the new line is kept, and the caret is where the click was.
  await field("tri dni").click({ delay: 100 });
  await doctor.press("End").type(" boli");
  // Index 2 is "to: tri dni", behind "t: Zdravy" and "s: dyzuria", so it becomes "to: tri dni
  // boli".
  written[2] += " boli";
  written.push("th: pokoj");
  await expect.poll(() => doctor.lines()).toEqual(written);
  // The line still has those words when it is opened for something else.
  for (const key of ["Enter", "F7"]) {
    // The search line opens with the old words in it. Enter or F7 must not write them as a second
    // line.
    await doctor.press("Alt+h").found().press(key).pause(1000);
    await doctor.open(called("Breza").id);
    expect(await doctor.lines()).toEqual(written);
  }
});

it("what has only searched the history is not written when the next key or click leaves it", async () => {
  await begin("Breza");
  const text = page.locator(".session .FieldHtml", { hasText: "Zdravy" });
  const click = (button: "left" | "right") => text.click({ button, position: { x: 5, y: 8 } });
  // F3 looks in the history and "R:" names a section that takes drugs. "angina" was only a
  // question, and "xyzal" no chosen drug, so neither may be written when F1 or a click leaves the
  // line.
  await strike(page, ["F3", ..."angina", "F1", ..."R: xyzal"], () => 80);
  await click("left");
  await strike(page, ["F3", ..."angina"], () => 80);
  await page.getByPlaceholder("Zhrnutie").click();
  await click("left");
  // The drug's section may stay, but the lookahead refuses a line that has the typed name in it.
  const written = ["t: Zdravy", expect.stringMatching(/^r:(?!.*xyzal)/)];
  await expect.poll(() => doctor.lines()).toEqual(written);
  // The menu of the right button is for another text than the one that is being written.
  await strike(page, ["F1", ..."S: dyzuria"], () => 80);
  // The right button opens a menu for the first text while the last one is still in the search
  // line. The sentence has to be written to its own section, and the clicked text must stay
  // unchanged.
  await click("right");
  await page.locator(".editor-dropdown, .actions-dropdown").first().waitFor();
  await expect.poll(() => doctor.lines()).toContain("s: dyzuria");
  expect(await doctor.lines()).toContain("t: Zdravy");
  await doctor.press("Escape");
});

it("F1 leaves a field that has only come next, and looks for its value", async () => {
  await begin("Breza");
  // Tab keeps "na TURP" as the first value and goes on to the next field, where "urol" is looked
  // up. After its Enter another field comes up empty; F1 leaves it so, and the expected line ends
  // behind the specialty.
  await strike(page, ["F1", ..."vl.na TURP", "Tab", ..."urol"], () => 80);
  await doctor.press().found().press("Enter").found();
  await strike(page, ["F1", ..."o.bez nalezu"], () => 80);
  await expect
    .poll(() => doctor.lines())
    .toEqual(["t: Zdravy", "vl: na TURP, [012] urológia", "o: bez nalezu"]);
});

it("Control+A in the line of a field leaves its scopes", async () => {
  await begin("Breza");
  // The selection covers the name but not the field before it. So "paramal 500" replaces "paralen"
  // and is still looked for among the drugs, as the number in the result shows.
  await strike(page, ["F1", ..."r.paralen", "Control+a", ..."paramal 500"], () => 80);
  await doctor.press().found().press().read().press("Enter").inEditor();
  await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy", expect.stringMatching(/^r: \[65545\]/)]);
});

it("who has called the next patient by then is told whose prescription has to be printed", async () => {
  await begin("Breza");
  // The setting is changed in the store of this page only, by copying the user and his preferences
  // around the one new value.
  await page.evaluate(`import("/reducers/current-user.ts").then(({ cuUpdated, selCurrentUser }) => {
    const { instance: store } = window.ui.Store;
    const user = selCurrentUser(store.getState());
    store.dispatch(cuUpdated({ user: { ...user, prefs: { ...user.prefs, hr_show_recept_warning: 1 } } }));
  })`);
  const warning = question().getByText("Je nutné vytlačiť recept!");
  const close = async () => {
    await doctor.press("F1").add("r", "paramal 500").type("1-0-1").press("F6");
    await question().getByRole("button", { name: "Pokračovať" }).waitFor();
  };
  await close();
  // The warning comes when the next patient has already been called. It therefore has to name the
  // one it is about; without a call, further down, the same warning leaves the name out.
  await strike(page, ["Enter", "Alt+h", ...code()], () => 80);
  const { birthDate } = called("Breza");
  const born = new Date(birthDate!).getFullYear();
  await expect.poll(() => warning.textContent()).toBe(`Breza Milan ${born}: Je nutné vytlačiť recept!`);
  expect(await name()).toContain("Orech");
  await doctor.press().read().press("Enter").inEditor();
  await close();
  await doctor.press("Enter");
  await expect.poll(() => warning.textContent()).toBe("Je nutné vytlačiť recept!");
  await doctor.press().read().press("Enter");
});

describe("a hand that hunts for its letters", () => {
  /** From one to the next; the same for each try. */
  const gaps = [450, 900, 300, 650, 850];
  // The gaps go round by index, so the sixth key has 450 ms again. Each call begins with the first
  // gap, which keeps the rhythm the same from run to run.
  const slowly = (...all: string[]) => {
    let at = 0;
    return strike(page, all, () => gaps[at++ % gaps.length]!);
  };
  const comeBack = () => page.evaluate(() => dispatchEvent(new Event("focus")));

  it("doesn't close a visit while it calls the next patient", async () => {
    await begin("Breza");
    // With gaps of up to 900 ms the question has time to look as if it had been read. The words
    // and the Enter behind the name still belong to the next patient, and the check is answered
    // only by the Enter after the long wait.
    await slowly(..." a bez teploty", "F6", "Alt+h", ..."orech", "Enter", ..."kasle od vcera");
    await wait(2000);
    await question().getByText("výkon").first().waitFor();
    await page.keyboard.press("Enter");
    await expect.poll(() => doctor.lines()).toEqual(["t: kasle od vcera"]);
    expect(await name()).toContain("Orech");
  });

  it("is not interrupted by a question, which then waits for its answer", async () => {
    await begin("Breza");
    await slowly(..." a bez");
    await doctor.dispatch("redAddUiMessage", { text: "Chce pacient riešiť úhradu dlhu?", dialog: {} });
    const asked = page.getByRole("alertdialog");
    const words = slowly(..." teploty od rana");
    let isOver = false;
    // The flag is set when the last letter has been struck. The test waits for the question at the
    // same time, so the flag tells whether it came during the sentence or behind it.
    void words.then(() => {
      isOver = true;
    });
    await asked.waitFor();
    expect(isOver).toBe(true);
    await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy a bez teploty od rana"]);
    await doctor.press().read().press("Enter");
    await asked.waitFor({ state: "detached" });
  });

  it("opens no visit again that it has just left, and writes nothing into it", async () => {
    await begin("Breza");
    await letWait("Orech");
    await letWait("Breza");
    await slowly(..." a bez teploty");
    // 1100 ms between F7 and Enter would be a look at the list for a quick hand. For this one it
    // is not, so the visit it has just left must not open, and "kasle" goes nowhere.
    await strike(page, ["F7", "Enter"], () => 1100);
    await slowly(..."kasle");
    await wait(2000);
    await page.locator(".page-stack").waitFor();
    await doctor.settled();
    await page.keyboard.press("Enter");
    await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy a bez teploty"]);
  });

  it("leaves nothing to the patient before when a report has taken the call of the next one", async () => {
    await begin("Breza");
    await slowly(..." a bez teploty");
    await desktop.say("qzLendKeys", {});
    await comeBack();
    // Its last letters are heard here; the first of them was still to be found.
    await wait(600);
    // The "k" went to the report. What is left is no word for this patient, and the next patient's
    // name and number have not been given, so it must be dropped.
    await slowly(..."asle od vcera");
    // So is this one, while Shift is held.
    await page.keyboard.down("Shift");
    // Longer than the longest of the gaps: the held Shift has to keep the sentence going, or the
    // "T" would count as a new one and be written.
    await wait(1200);
    await page.keyboard.press("T");
    await page.keyboard.up("Shift");
    await slowly("Alt+h", ...code(), ..."Hrdlo");
    await expect.poll(() => doctor.lines()).toEqual(["t: Hrdlo"]);
    await doctor.open(called("Breza").id);
    expect(await doctor.lines()).toEqual(["t: Zdravy a bez teploty"]);
  });

  it("makes nobody wait who types quickly behind it", async () => {
    await begin("Breza");
    await slowly(..." a bez teploty");
    await doctor.press("F6");
    await question().waitFor();
    // The slow letters have taught the program long pauses, and now the hand is quick. The 820 ms
    // that follow must be enough for the Enter to be heard, though they are shorter than a gap of
    // the slow hand.
    await strike(page, ["Alt+h", ..."orech", "Enter", ..."kasle"], () => 80);
    await wait(820);
    await page.keyboard.press("Enter");
    await expect.poll(() => doctor.lines()).toEqual(["t: kasle"]);
  });
});

describe("a number that is read from a card", () => {
  // One digit a second: here a person looks at the card for each of them. The pauses are longer
  // than a rest, so they must not split the number.
  const digits = () => strike(page, called("Orech").code!.split(""), () => 1000);
  // The report takes the keys, the window gets the focus back, and half a second goes by before
  // the first digit.
  const comeBack = async () => {
    await desktop.say("qzLendKeys", {});
    await page.evaluate(() => dispatchEvent(new Event("focus")));
    await wait(500);
  };

  it("answers no question by its Enter, nor does a blank that is typed over one", async () => {
    await begin("Breza");
    // The check is open when the search is called over it. The digits, the Enter and the complaint
    // with its blank all belong to the next patient, so the question has to be there at the end.
    await strike(page, ["F6", "Alt+h"], () => 1000);
    await digits();
    await strike(page, ["Enter", ..."kasle"], () => 80);
    await wait(1000);
    await strike(page, [..." od vcera"], () => 80);
    await wait(1000);
    expect(await question().count()).toBe(1);
    await page.keyboard.press("Enter");
    await expect.poll(() => doctor.lines()).toEqual(["t: kasle od vcera"]);
    expect(await name()).toContain("Orech");
  });

  it("leaves nothing to the patient before when a report has taken the key before it", async () => {
    await begin("Breza");
    await comeBack();
    // The key that calls the search went to the report, so the digits arrive without it. They and
    // the words behind their Enter must not be written to the open patient; the second, complete
    // call then works.
    await digits();
    await strike(page, ["Enter", ..."kasle od vcera", "Alt+h", ...code(), ..."Hrdlo"], () => 80);
    await expect.poll(() => doctor.lines()).toEqual(["t: Hrdlo"]);
    await doctor.open(called("Breza").id);
    expect(await doctor.lines()).toEqual(["t: Zdravy"]);
  });

  it("behind a report, is kept for who goes on with the same patient", async () => {
    await begin("Breza");
    await comeBack();
    // This begins with digits like a patient's number, but goes on as text and has no Enter behind
    // it. It is written in full, directly behind "Zdravy", as no blank was typed.
    await strike(page, [..."120/80, pulz 72"], () => 80);
    await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy120/80, pulz 72"]);
    await comeBack();
    // Two digits alone could still be the beginning of a number. When nothing follows, they are
    // written: "72" and "38" stand together as "7238".
    await strike(page, [..."38"], () => 80);
    await expect.poll(() => doctor.lines()).toEqual(["t: Zdravy120/80, pulz 7238"]);
    await comeBack();
    await strike(page, [..."16/5"], () => 80);
    // A click ends the wait for more digits. F7 then leaves the patient, and the reading has to be
    // in his record when he is opened again.
    await page.locator(".patient-header h2").click();
    await doctor.press("F7");
    await doctor.open(called("Breza").id);
    expect(await doctor.lines()).toEqual(["t: Zdravy120/80, pulz 723816/5"]);
    // Who clicks has looked up, and calls nobody by an Enter.
    await comeBack();
    await page.locator(".session [data-name=t]").click();
    // Behind a click the Enter is an ordinary one and breaks the line between "39" and "spal". The
    // break may show as white space or not at all in the joined text, hence `\s*`.
    await strike(page, [..."39", "Enter", ..."spal"], () => 80);
    await expect.poll(() => doctor.lines().then(String)).toMatch(/16\/539\s*spal$/);
  });
});
