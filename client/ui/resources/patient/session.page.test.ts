/*
 * Plays a doctor at the keyboard of a running practice and checks what the editor shows against
 * what the server has stored. The tests share one practice and one window, so each begins by
 * opening a patient of its own or one whose earlier content it allows for. Typing goes through the
 * window helper or straight through the page's keyboard; the stored side is read back through
 * calls to the practice. Where the order of answers matters, a route delays, holds or aborts a
 * request, and it is taken away again before the next test. Where a second user, another clock or
 * a crash is needed, another window is opened.
 */
import type { Page } from "playwright-core";
import { afterAll, describe, expect, it } from "vitest";
import { base64Encode, PASTE_PREFIX } from "../../../../lib/qzeditors/clipboard-text.ts";
import { formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import type { DekurzJSON, SectionEntry } from "../../../../shared/types/record.ts";
import { strike } from "../../../../test/keyboard.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";
import { shareForTries } from "../../../../test/tries.ts";

let practice: Practice;
/**
 * In the test's own code this hides the browser's global of the same name. Inside a function given
 * to `page.evaluate` the same word means the page's global, as that function runs in the browser
 * and sees none of these variables; what it needs is passed as an argument.
 */
let window: PracticeWindow;
let page: Page;
/**
 * Index of the next unused patient. Tests that need the code and the name, too, take the patient
 * from the list and raise the index themselves, so both ways have to go on counting here.
 */
let lastPatient = 0;
/** One whom no test has used yet. */
const nextPatient = () => practice.patients[lastPatient++]!.id;

/**
 * Finds the doctor's record that is still open, with state 0. It is undefined until the first
 * save, and closed records made by `addRecord` are passed over because their state is 1.
 */
const openRecord = async (patientId: string) =>
  (await practice.records(patientId)).find(({ state, u }) => state === 0 && u === "doktor");
/**
 * Reads only the first text section, as the server has it. The stored value is markup: "Prve
 * slovo" comes back as "Prve slovo<br>", which is why the expected values end that way.
 */
const text = (data: DekurzJSON | undefined) => data?.["t"]?.[0]?.value["t"]?.value;
/**
 * Gives one entry for each section in the order of the page, and an empty string where there is no
 * comment. Comparing the whole list therefore also checks how many sections there are and which of
 * them has the comment.
 */
const comments = () =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>(".session section[data-type]")].map(
      ({ dataset }) => dataset["comment"] ?? "",
    ),
  );
/** A closed record from earlier days. */
const addRecord = (patientId: string, ...sections: Pick<SectionEntry, "props" | "value">[]) => {
  // Sections are filed under their type in lists of one, so a second section of the same type in
  // one call would replace the first. A call with z and vd gives z the id 1 and order 0, and vd
  // the id 2 and order 1. Ids begin with 1 because the editor treats a single section numbered 0
  // in its own way.
  const data: DekurzJSON = {};
  for (const [at, section] of sections.entries()) {
    data[section.props.type] = [{ ...section, id: at + 1, order: at }];
  }
  const owner = { ownerId: "A90001020@P90001020101", u: "doktor" };
  const record = { ...owner, time: "2024-05-06T08:00:00.000Z", type: "examination", state: 1, data };
  return practice.call("POST", `/patients/${patientId}/hrs`, record);
};

shareForTries(async () => {
  practice = await openPractice();
  // There are hardly more patients than tests.
  lastPatient = 0;
  // The window is opened once for the run and stays open from test to test. What one test leaves
  // in it, such as a dialog, a panel or a route, would meet the next one.
  window = await practice.openWindow();
  page = window.page;
  return () => practice.close();
});
// Checked once, after the last test, and for the shared window alone. Windows that a test opens
// for itself don't count here.
afterAll(() => expect(window.faults).toEqual([]));

describe("what is typed", () => {
  it("takes the place of the invitation to write", async () => {
    // The invitation is drawn by the style sheet and is no text of the record, so it can be read
    // only from the computed style of the pseudo-element. The locator has to match exactly one
    // field, which holds for a new record with its single empty section.
    const invitation = () =>
      page.locator(".session section > div").evaluate((field) => getComputedStyle(field, "::before").content);
    await window.open(nextPatient());
    expect(await invitation()).toContain("Píšte");
    await window.type("K");
    expect(await invitation()).toBe("none");
    await window.press("Backspace");
    expect(await invitation()).toContain("Píšte");
  });

  it("stays with its caret and its undo steps while the new record gets its id", async () => {
    const patient = nextPatient();
    await window.open(patient);
    await window.type("Prve slovo");
    await window.saved();
    const { id, data } = (await openRecord(patient))!;
    expect(text(data)).toBe("Prve slovo<br>");
    // Typed after the save without touching the caret. `takeOverId` only renames the record that
    // the editor shows; were the editor filled again instead, the caret and the undo steps would
    // be lost here.
    await window.type(" a druhe");
    expect(await window.caret()).toBe("t:Prve slovo a druhe");
    await window.saved();
    // Two words were typed before the save and two after it. Three steps back leave only "Prve",
    // so the last of them takes back a word from before the record had its id.
    await window.press("Control+z", "Control+z", "Control+z");
    expect(await window.lines()).toEqual(["t: Prve"]);
    await window.saved();
    // The id is compared with that of the first save: the later text has to go into the same
    // record, not into a second one.
    const stored = await openRecord(patient);
    expect([stored?.id, text(stored?.data)]).toEqual([id, "Prve<br>"]);
  });

  it("has its caret again after a look elsewhere, and after calls about other patients", async () => {
    const patient = nextPatient();
    const caller = practice.patients[0]!.id;
    await window.open(patient);
    // Two steps to the left put the caret inside the word, before "en". At the end or the
    // beginning it could have come back by chance.
    await window.type("z.").type("Bez zmien").press("ArrowLeft", "ArrowLeft");
    await page.getByLabel("Zhrnutie").focus();
    await window.press("Escape").inEditor();
    expect(await window.caret()).toBe("z:Bez zmi");
    await window.press("Alt+h").type("x").press("Escape").inEditor();
    expect(await window.caret()).toBe("z:Bez zmi");
    await window.press("Alt+k", "Alt+h");
    await page.locator(".session").waitFor({ state: "detached" });
    await window.settled();
    await window.press("Alt+k", "Alt+v").inEditor();
    expect(await window.caret()).toBe("z:Bez zmi");
    // What was begun in the morning is finished in the afternoon.
    for (const { id } of practice.patients.slice(-21)) await window.open(id);
    // The visits opened in between are noted in front of this one in `left`. Its place is still
    // found, as 21 of them are far below the limit of 200.
    await window.open(patient);
    expect(await window.caret()).toBe("z:Bez zmi");
    // Now the caret stands in a new section without any text. The letter typed after the return
    // has to land there, which shows that a place in an empty section is kept, too.
    await window.press("End", "F1");
    await window.open(caller);
    await window.open(patient);
    await window.type("k");
    expect(await window.lines()).toEqual(["z: Bez zmien", "t: k"]);
  });

  it("goes on with the first letter after a search was closed, or has found something", async () => {
    // A fast hand on a slow computer: the next keys wait already when the page hears of the first.
    const pressAtOnce = async (...keys: string[]) => {
      // The listener blocks the page for 200 ms at the first key only, as it removes itself after
      // one call. It listens in the capture phase on the document, so the page is busy before
      // handlers on inner elements get that key, and the following keys queue up behind it.
      await page.evaluate(() => {
        const work = () => {
          for (const end = performance.now() + 200; performance.now() < end; );
        };
        document.addEventListener("keydown", work, { capture: true, once: true });
      });
      // The presses are sent together instead of one after the other. Awaited singly, the second
      // key would come only after the page had dealt with the first, and nothing would be left to
      // queue.
      await Promise.all(keys.map((key) => page.keyboard.press(key)));
      await window.press().pause(300);
    };
    await window.open(nextPatient());
    await window.type("z.").type("Bez zmien").press("Control+p").pause(500);
    await page.locator(".editor-single-line:focus").waitFor();
    await pressAtOnce("Escape", "y");
    expect(await window.caret()).toBe("z:Bez zmieny");
    await window.press("F1").type("vv.").found().type("60").found();
    await pressAtOnce("Enter", "3", "F1", "x");
    expect(await window.lines()).toEqual(["z: Bez zmieny", "vv: [60] Komplexné vyšetrenie, 3", "t: x"]);
  });

  it("goes on at the same place when the view that is open is asked for again", async () => {
    const patient = nextPatient();
    await window.open(patient);
    // Asks for a view and then waits until the page has settled, plus 50 ms, so that a late change
    // of focus would show before the next letter is typed.
    const ask = async (...keys: string[]) => {
      await window.press(...keys);
      await window.settled();
      await window.press().pause(50);
    };
    await window.type("Bolest").press("F1").type("hlavy").press("ArrowLeft", "ArrowLeft");
    await ask("Alt+k", "Alt+v");
    await window.type("X");
    await ask("Alt+k", "Alt+r");
    await window.type("Y");
    await ask("Alt+k", "Alt+r");
    expect(await window.caret()).toBe("t:hlaXY");
    // One step takes back "hlavy" together with the X and the Y set into it, and leaves the
    // section empty. The repeated requests for the view have thus neither cleared the undo steps
    // nor added any.
    await window.press("Control+z");
    expect(await window.lines()).toEqual(["t: Bolest", "t:"]);
    const summary = page.getByLabel("Zhrnutie");
    await summary.focus();
    await window.type("ab").press("ArrowLeft");
    await ask("Alt+k", "Alt+r");
    // The caret stood between "a" and "b" in the summary. The result "a-b" shows that the field
    // kept both the focus and the position, and that the editor did not take them.
    await window.type("-");
    expect(await summary.inputValue()).toBe("a-b");
    await ask("Alt+k", "Alt+u");
    const note = page.getByLabel("Poznámka", { exact: true });
    await note.fill("cd");
    await ask("Alt+k", "Alt+u");
    await window.type("e");
    expect(await note.inputValue()).toBe("cde");
  });

  it("begins while the patient still opens, and loses no letter", async () => {
    await window.saved();
    const { code, lastName } = practice.patients[lastPatient++]!;
    await window.press("Alt+h").type(`${code} `).found();
    await page.locator(".result", { hasText: lastName! }).first().waitFor();
    // The answer for a patient is held back by 300 ms. The keys below are typed in that time,
    // before there is a record to receive them.
    await page.route("**/api/patients/*", async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 300));
      await route.continue();
    });
    await page.keyboard.press("Enter");
    // These calls don't wait for the record. The waiting keys have to be replayed in order,
    // editing keys included: "Pacienti", Backspace and " kasle." make "Pacient kasle.", Enter
    // begins the next section, and "r.parac" opens a drug section and searches in it.
    await page.keyboard.type("Pacienti");
    await page.keyboard.press("Backspace");
    await page.keyboard.type(" kasle.");
    await page.keyboard.press("Enter");
    await page.keyboard.type("r.parac");
    await expect.poll(() => window.lines()).toEqual(["t: Pacient kasle.", expect.stringMatching(/^r:/)]);
    await expect.poll(() => page.locator(".editor-single-line").first().textContent()).toContain("parac");
    await window.press("Escape");

    // Nobody who types asked for this one, and no window knows him yet.
    const pushed = { code: "8206035002", firstName: "Ján", lastName: "Novotný", billTo: "25" };
    await practice.call("POST", "/patients", pushed);
    const push = { type: "REMOTE_OPEN_NEW_PATIENT", payload: { code: pushed.code } };
    // The wait is set up before the action is dispatched, as a request sent at once would
    // otherwise be missed. It resolves when the request leaves, so the next keys fall into the
    // time in which the patient is loading.
    const opening = page.waitForRequest(/\/api\/patients\/[^/?]+$/);
    await page.evaluate((action) => window.ui["Store"].instance.dispatch(action), push);
    await opening;
    await page.keyboard.type("Zly text");
    await window.settled();
    await window.inEditor();
    // The new record holds only its empty section: what was typed while a patient came unasked is
    // not written about him.
    expect(await window.lines()).toEqual(["t:"]);
    // Who types on without a pause still means the former one.
    await window.press().pause(700);
    // Waits for handlers that still hold a request before the route is gone. Otherwise a delayed
    // answer could reach into the next test.
    await page.unrouteAll({ behavior: "wait" });
  });

  it("keeps its order with commands while the patient still opens, and a next search stays out of the record", async () => {
    await page.route("**/api/patients/*", async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 300));
      await route.continue();
    });
    // Returns right after Enter, while the answer for the patient is still delayed. What the
    // caller presses next therefore meets a record that is not there yet.
    const ask = async ({ code, lastName }: Practice["patients"][number]) => {
      await window.press("Alt+h").pause(300).type(`${code} `);
      await page.locator(".result", { hasText: lastName! }).first().waitFor();
      await page.keyboard.press("Enter");
    };
    const [first, second] = [practice.patients[lastPatient++]!, practice.patients[lastPatient++]!];
    await ask(first);
    await page.keyboard.type("Kasel");
    await page.keyboard.press("F1");
    await page.keyboard.type("to.Sucho");
    await expect.poll(() => window.lines()).toEqual(["t: Kasel", "to: Sucho"]);

    await ask(second);
    // The search is opened while the second patient loads. Its text has to go into the search line
    // at once, not wait for the record like the keys typed for the first patient.
    await page.keyboard.press("Alt+h");
    await page.keyboard.type("novak");
    await expect.poll(() => page.locator(".editor-single-line").first().textContent()).toBe("novak");
    await window.press("Escape");
    await window.inEditor();
    expect(await window.lines()).toEqual(["t:"]);
    await page.unrouteAll({ behavior: "wait" });
  });

  it("goes on behind a number of a sequence, while the server completes that", async () => {
    const patient = nextPatient();
    await window.open(patient);
    // Gets the function that lets the held request go. Unlike a fixed delay, this leaves the test
    // to decide when the server answers: only after the next section has been written.
    let answer = (): void => {};
    await page.route("**/api/sequences?*", async (route) => {
      await new Promise<void>((resolve) => {
        answer = resolve;
      });
      await route.continue();
    });
    const asked = page.waitForRequest("**/api/sequences?*");
    // F1 leaves the number unfinished, and the server completes it: "A78" becomes "A000078". The
    // answer arrives while the caret is already in the text section, where it has to stay.
    await window.type("pn.").pause(300).type("A78").press("F1");
    await asked;
    await window.type("Odporucam pokoj");
    answer();
    await expect
      .poll(() => window.lines())
      .toEqual([expect.stringMatching(/^pn: A000078, /), "t: Odporucam pokoj"]);
    expect(await window.caret()).toBe("t:Odporucam pokoj");
    await page.unrouteAll({ behavior: "wait" });
    await window.saved();

    // Corrected in the closed visit to an old one, it leaves the numbers of the next sick leaves alone.
    const { id } = (await openRecord(patient))!;
    // Closes the visit directly on the server. The practice's last patient is opened next, so that
    // the closed visit is fetched anew rather than taken from what the window still shows.
    await practice.call("PATCH", `/hrs/${id}`, { state: 1 });
    await window.open(practice.patients.at(-1)!.id);
    await window.open(patient, "history");
    await page.evaluate((visitId) => window.ui["createCbNavigateToEditClosedDekurz"](visitId)(), id);
    await page.locator(".session .dekurz [data-type=pn] [data-name=id]").click();
    // Selects the whole number and types another one over it. "A12" is completed to "A000012", and
    // leaving the field with Control+End is what starts that.
    await window.press("End", "Shift+Home", "Backspace").type("A12").press("Control+End").type(".");
    await expect.poll(async () => (await window.lines())[0]).toMatch(/^pn: A000012, /);
    await window.saved();
    // If no sequence has that name, taking the first entry apart fails and the test with it. The
    // counter has to read 78 still: the older number 12 must neither set it back nor raise it.
    const [{ n }] = (await practice.call("GET", "/sequences?pzsId=P90001020101")).filter(
      ({ name }: { name?: string }) => name === "pn-cislo",
    );
    expect(n).toBe(78);
  });

  it("is saved and left before the record is changed from outside", async () => {
    const patient = nextPatient();
    await window.open(patient);
    await window.type("Bolest hlavy");
    // The callback runs when the editors have been left. Read at that moment, both the selected
    // session in the store and the key of the model have to be null, and the text has to be on the
    // server already.
    const left = await page.evaluate(async () => {
      const { createCbLeaveEditors, selCurrentPatientSessionId, sessionDataModel, Store } = window.ui;
      await new Promise<void>((resolve) => createCbLeaveEditors(resolve)());
      return [selCurrentPatientSessionId(Store.instance.getState()), sessionDataModel.refKey];
    });
    expect([left, text((await openRecord(patient))?.data)]).toEqual([[null, null], "Bolest hlavy<br>"]);
    await page.locator(".top-bar h1", { hasText: "Čakáreň" }).waitFor();
    await window.open(patient);
    expect(await window.lines()).toEqual(["t: Bolest hlavy"]);
  });

  it("stays stored when all of it is deleted, and nobody takes it for gone", async () => {
    const [{ id: patient, lastName }, next] = practice.patients as [
      Practice["patients"][number],
      { id: string },
    ];
    await window.open(patient);
    await window.type("Kasel 3 dni");
    await window.saved();
    // The pause is longer than the 800 ms after which the editor is read. By then
    // `pushEditorToModel` has found it empty, has kept the stored text and has noted that the
    // record was emptied.
    await window.press("Control+Delete").pause(900);
    expect(await window.lines()).toEqual(["t:"]);

    // Closing shows what would be closed.
    await window.press("F6");
    // `restoreEmptied` fills the editor again and tells so in an ordinary message. The dialog
    // belongs to the other case, in which the record is left, hence the count of 0 below.
    await page.locator(".messages").getByText("Vyšetrenie nemôže ostať prázdne").waitFor();
    expect(await window.lines()).toEqual(["t: Kasel 3 dni", "t:"]);
    expect(await page.getByRole("alertdialog").count()).toBe(0);

    await window.inEditor();
    // Pressed twice, as there are two sections now: the restored one and the empty one behind it.
    await window.press("Control+Delete", "Control+Delete");
    expect(await window.lines()).toEqual(["t:"]);
    await window.open(next.id);
    // `fill` notices that another record comes and calls `tellOfEmptied`. The dialog names the
    // former patient, because the page behind it shows the next one already.
    await page.getByRole("alertdialog").getByText(lastName!).waitFor();
    await window.press().read().press("Enter");
    await page.getByRole("alertdialog").waitFor({ state: "detached" });
    expect(text((await openRecord(patient))?.data)).toBe("Kasel 3 dni<br>");
  });

  it("stays stored in a closed record, too, which shows it again before it is left", async () => {
    const patient = nextPatient();
    const value = { barcode: { value: "250000000001" } } as unknown as SectionEntry["value"];
    const { id } = await addRecord(patient, { props: { type: "xr" }, value });
    await window.open(patient, "session", { sessionId: id, allowEditClosed: true });
    await window.press("Control+Delete");
    expect(await window.lines()).toEqual(["t:"]);
    await window.press("F6");
    await page.locator(".messages").getByText("Vyšetrenie nemôže ostať prázdne").waitFor();
    expect(await window.lines()).toContain("xr: 250000000001");
    // The first F6 has put the content back, and `write` has cleared the mark of an emptied
    // record. The second one finds nothing to restore and goes on to the history.
    await window.press().read().press("F6");
    await page.waitForURL(/patient\/history/);
  });

  it("is finished before a patient comes that another program asks for", async () => {
    const [patient, pushed] = [nextPatient(), practice.patients.at(-1)!];
    await window.open(patient);
    await window.type("Bolest ");
    const push = { type: "REMOTE_OPEN_NEW_PATIENT", payload: { code: pushed.code } };
    await page.evaluate((action) => window.ui["Store"].instance.dispatch(action), push);
    // On a busy machine, keys that wait for the page would come like those of somebody who has paused.
    await strike(page, [..."hlavy ".repeat(20)], () => 30);
    await page.locator(".patient-header h2", { hasText: pushed.lastName! }).waitFor();
    // The 20 repeated words were typed after the other program had asked. They all have to stand
    // in the former patient's record, down to the space before the closing break.
    expect(text((await openRecord(patient))?.data)).toBe(`Bolest ${"hlavy ".repeat(20)}<br>`);
  });

  it("stays when somebody else comments the same section", async () => {
    const patient = nextPatient();
    await window.open(patient);
    await window.type("z.").type("Zdravy").press("F1").type("Text lekara");
    await window.saved();
    const { id: hrId, data } = (await openRecord(patient))!;
    // The X may still be unread by the model when the comment arrives. It has to survive the
    // refill, which merges what was typed with what came from the server.
    await window.press("ArrowLeft", "ArrowLeft").type("X");
    const bulkPayload = [
      { action: "sectionComment", hrId, sectionId: data?.["t"]?.[0]?.id, payload: { text: "od sestry" } },
    ];
    await practice.call("POST", "/hrs/alter", { bulkPayload, speakToUi: true });
    // Waits until the comment is visible, so the Y is typed after the editor has taken the change
    // from outside. Typed earlier, it would prove nothing about the caret after that.
    await expect.poll(comments).toContain("od sestry");
    await window.type("Y");
    expect(await window.caret()).toBe("t:Text lekaXY");
    await window.saved();
    expect(text((await openRecord(patient))?.data)).toBe("Text lekaXYra<br>");
  });

  it("stays when another window writes into the same sentence", async () => {
    const patient = nextPatient();
    await window.open(patient);
    await window.type("Kasle. ");
    await window.saved();
    const other = await practice.openWindow();
    await other.open(patient);
    // Both begin from "Kasle. ". The first window writes behind it, where its caret stands, and
    // the other one before it, as a record just opened has its caret at the beginning. The merged
    // text is "Od rana. Kasle. Bez teploty. ".
    await Promise.all([window.type("Bez teploty. "), other.type("Od rana. ")]);
    await other.saved();
    await window.saved();
    await window.type("Spi dobre.");
    await window.saved();
    expect(text((await openRecord(patient))?.data)).toBe("Od rana. Kasle. Bez teploty. Spi dobre.<br>");
    // The other window goes on behind its own first words, though text was added to the sentence
    // since. "Pije. " therefore lands between "Od rana. " and "Kasle.", not at the beginning or
    // the end.
    await other.type("Pije. ");
    await other.saved();
    const words = "Od rana. Pije. Kasle. Bez teploty. Spi dobre.";
    expect(text((await openRecord(patient))?.data)).toBe(`${words}<br>`);
    expect(await other.lines()).toEqual([`t: ${words}`]);
    await other.page.context().close();
  });

  it("is on the server up to the last seconds when the browser dies in the middle of a sentence", async () => {
    const patient = nextPatient();
    const other = await practice.openWindow();
    await other.open(patient);
    const stored = async () => text((await openRecord(patient))?.data) ?? "";
    // He never rests, and all the same it is saved again and again.
    for (let [typed, awaited, saves] = [0, 0, 0]; saves < 2; typed++) {
      // A word every 100 ms keeps moving the 800 ms delay. Only the limit of 3000 ms, counted from
      // the first unread change, lets the text reach the model at all.
      await other.type(`slovo${typed} `).pause(100);
      if (!(await stored()).includes(`slovo${awaited} `)) continue;
      // The next word to look for is one that has not been typed yet. Finding it proves another
      // save, whereas a word already typed could have come with the first.
      awaited = typed + 1;
      saves++;
    }
    const before = await stored();
    const session = await other.page.context().newCDPSession(other.page);
    // The crash may leave this call without an answer or reject it, so it is not awaited and its
    // error is dropped.
    void session.send("Page.crash").catch(() => {});
    // The break is cut off because more words may have been stored between the two reads, and then
    // it no longer follows directly on the earlier text.
    expect(await stored()).toContain(before.replace("<br>", ""));
  });

  it("is saved to the last letter when the page is loaded anew, in one record", async () => {
    const patient = nextPatient();
    // The later words are typed first. After the reload the caret is at the beginning, so the
    // second round writes "prve slova, " in front of "druhe slova". No round waits for a save
    // before it reloads.
    for (const words of ["druhe slova", "prve slova, "]) {
      await window.open(patient);
      await window.type(words);
      await window.reload();
      await expect.poll(async () => text((await openRecord(patient))?.data)).toContain(words);
    }
    expect(text((await openRecord(patient))?.data)).toBe("prve slova, druhe slova<br>");
    const isOfToday = ({ state }: { state?: number }) => state === 0;
    // Two loads of the page have to share one record. A window that missed the record of the first
    // round would have made a second open one.
    expect((await practice.records(patient)).filter(isOfToday)).toHaveLength(1);
  });

  it("is not written again by being looked at", async () => {
    const patient = nextPatient();
    await window.open(patient);
    await window.press().add("vd", "i10").press("Control+End").type("Text");
    await window.saved();
    const before = await openRecord(patient);
    await window.open(nextPatient());
    await window.open(patient);
    // Going through fields changes marks in the markup, so the editor is read again within the
    // pause of 1000 ms. `hasChanged` compares the content without those marks, and the unchanged
    // `_rev` shows that nothing was sent.
    await window.press("Tab", "Tab", "Tab", "Shift+Tab", "Shift+Tab").pause(1000);
    await window.open(nextPatient());
    expect((await openRecord(patient))?.["_rev"]).toBe(before?.["_rev"]);
  });
});

describe("the page answers the editor", () => {
  it("with the search bar, whose result goes into the field that asked", async () => {
    await window.open(nextPatient());
    await window.type("Text").press("F1").add("vd", "i10");
    await expect
      .poll(() => window.lines())
      .toEqual(["t: Text", "vd: [I10] Primárna artériová hypertenzia", "t:"]);
    await window.type("vd.").found();
    // Left without a choice, the search gives the caret back.
    await window.press("Escape").inEditor();
    // The caret is in the empty code field of the diagnosis that began the search, with no text
    // before it.
    expect(await window.caret()).toBe("id:");

    // The telephone rings: the patient who is looked for now is meant for no field.
    const { code, lastName } = practice.patients.find(({ lastName }) => lastName === "Rakytová")!;
    await window.press("End", "F1").type("r.ibalin").found();
    await window.press("Alt+h").type(`${code} `).found().press("Enter");
    await page.locator(".patient-header, header").getByText(lastName!).first().waitFor();
    await window.settled();
    await window.inEditor();
    // The drug search was still open when the next patient was chosen. Neither its section nor the
    // chosen result may appear in his record.
    expect(await window.lines()).toEqual(["t:"]);
  });

  it("with the diagnosis whose code was typed, while the next keys wait for it", async () => {
    // This patient is used by other tests, too, and his record may hold sections already. Hence
    // the caret goes to the end first, and only the last line and the presence of the diagnosis
    // are checked.
    await window.open(practice.patients[0]!.id);
    await window.press("Control+End");
    await page.route("**/search/multi?*", async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 300));
      await route.continue();
    });
    await page.keyboard.type("vd.");
    await window.press().found();
    await page.keyboard.type("i10");
    // Enter comes before the delayed search has answered. The choice has to wait for the result,
    // and F1 and the text after it have to wait for the choice, or "Kasel" would end up in the
    // search line.
    for (const key of ["Enter", "F1"]) await page.keyboard.press(key);
    await page.keyboard.type("Kasel");
    await expect.poll(async () => (await window.lines()).at(-1)).toBe("t: Kasel");
    expect((await window.lines()).join()).toContain("vd: [I10]");
    await page.unrouteAll({ behavior: "wait" });
  });

  it("with sections of earlier records, and with a comment", async () => {
    const patient = nextPatient();
    await addRecord(patient, { props: { type: "z" }, value: { z: { value: "Stary zaver<br>" } } });
    await window.open(patient);
    await window.type("z.").press("F3").found();
    await page.getByText("Stary zaver").first().waitFor();
    await window.press("ArrowUp", "Enter").inEditor();
    await expect.poll(() => window.lines()).toEqual(["z: Stary zaver"]);
    await window.press("End", "Control+m");
    // The dialog takes the focus a moment after the key. Typed sooner, the comment would go into
    // the record.
    await page.waitForFunction(() => document.activeElement?.matches("[role=dialog] input"));
    await window.type("volat").press("Enter");
    await expect.poll(comments).toEqual(["volat"]);
    await window.press().inEditor().type(", kasel");
    expect(await window.lines()).toEqual(["z: Stary zaver, kasel"]);
  });

  it("with ticked sections once, and not again with the next search", async () => {
    const patient = practice.patients[2]!.id;
    for (const code of ["J06", "J03"]) {
      const value = { id: { value: `[${code}] angína`, props: { id: code, idClassid: "diagnoza" } } };
      await addRecord(patient, { props: { type: "vd" }, value });
    }
    await window.open(patient);
    await window.press("Control+End", "F1").type("vd.").found().press("F3").found();
    await page.locator(".result", { hasText: "J03" }).first().waitFor();
    // Alt+Space ticks the section and Enter brings the ticked one. The tick must not outlast that,
    // or the next search below would bring the same section a second time.
    await window.press("Alt+Space", "Enter").inEditor();
    // Enter in the next search may take one that an earlier test has chosen.
    const diagnoses = async () => (await window.lines()).filter((line) => /^vd: \[J/.test(line));
    await expect.poll(diagnoses).toHaveLength(1);
    await window.press("F1").type("vd.").found().press("Enter").pause(500);
    await window.press("Escape").inEditor();
    expect(await diagnoses()).toHaveLength(1);
  });

  it("with a whole earlier visit, written anew: at today's prices, without its appointments", async () => {
    const patient = practice.patients[0]!.id;
    const drug = (id: string, propDpl: number) => ({
      id: { value: `[${id}] liek`, props: { id, idClassid: "liek", propDpl } },
      schedule: { value: "1-0-1", props: {} },
      qty: { value: "2", props: {} },
      payoff: { value: "0,2", props: {} },
    });
    // Each section stands for one rule of taking over: a drug whose price is old, one whose code
    // is not in the list, an appointment, a batch, a task already done and a plain reminder. The
    // last one also holds the word by which the visit is searched.
    const [known, old, order, batch, done, reminder] = [
      { props: { type: "r" }, value: drug("0002", 0.1) },
      { props: { type: "r-p" }, value: drug("99999", 0.1) },
      { props: { type: "obj", objId: "a" }, value: { text: { value: "kontrola", props: {} } } },
      { props: { type: "oc" }, value: { poznamka: { value: "šarža A1", props: {} } } },
      {
        props: { type: "p" },
        value: { text: { value: "hotové", props: {} }, done: { value: "1.1.2024", props: {} } },
      },
      { props: { type: "odp" }, value: { odp: { value: "Pokojovo<br>", props: {} } } },
    ] as Pick<SectionEntry, "props" | "value">[];
    await addRecord(patient, known!, old!, order!, batch!, done!, reminder!);
    await window.open(patient);
    const find = async () => {
      await window.press("Control+End", "F9", "ArrowDown", "Enter").found().type("pokojovo").found();
      await page.locator(".result").first().waitFor();
    };
    const takeOver = async () => {
      await find();
      await window.press("ArrowUp", "Enter").inEditor();
    };
    const codeLists = "**/terminology/codesystem/entities*";
    // Without the code lists the first attempt has to end with a message. It must leave the editor
    // fit for the second attempt, which is made as soon as the route is gone.
    await page.route(codeLists, (route) => route.abort());
    await takeOver();
    await page.locator(".messages").getByText("spojenie so serverom prerušené").waitFor();
    await page.unroute(codeLists);
    await takeOver();
    await expect.poll(async () => (await window.lines()).at(-1)).toBe("odp: Pokojovo");
    // Six sections were stored and four arrive: the appointment and the finished task stay behind.
    // Only the last four lines are read because this patient's record may have had content before.
    const lines = (await window.lines()).slice(-4);
    expect(lines.map((line) => line.split(":")[0])).toEqual(["r", "r-p", "oc", "odp"]);
    // The earlier visit had 0,2, which is a quantity of 2 at 0.1. The line has to show 1,8, so the
    // amount was worked out anew and not copied.
    expect(lines[0]).toMatch(/^r: \[0002] AMOXICILÍN .*, 1-0-1, 2, 1,8,/);
    expect(lines[2]).not.toContain("šarža");
    // The drug with the unknown code is brought along, but its field is marked, so that the doctor
    // sees it needs a look.
    expect(await page.locator(".session [data-type=r-p] [data-name=id][data-error]").count()).toBe(1);
    // Now it stands in the new visit, too, which must not take over itself.
    await window.saved();
    await window.open(practice.patients[1]!.id);
    await window.open(patient);
    await find();
    // The same word now stands in two visits, the earlier one and the one being written. Only the
    // earlier one may be offered.
    expect(await page.locator(".result").count()).toBe(1);
    await window.press("Escape").inEditor();
  });

  it("with a whole earlier visit, and the allergies that were noted since", async () => {
    const card = { code: "9001011239", firstName: "Peter", lastName: "Alergik", billTo: "25" };
    const { id: patient } = await practice.call("POST", "/patients", card);
    // Hides the outer `text` within this test and builds a section instead. The field has the name
    // of the type, except for aa, where it is called "text".
    const text = (type: string, value: string) =>
      ({ props: { type }, value: { [type === "aa" ? "text" : type]: { value, props: {} } } }) as never;
    await addRecord(patient, text("aa", "Neguje<br>"), text("odp", "Spirometria<br>"));
    const { id, ...noted } = await addRecord(patient, text("aa", "PENICILÍN: anafylaxia<br>"));
    // `addRecord` gives its records one fixed time. The second one is moved behind the first, as
    // otherwise neither of the two allergy notes would be the later one.
    await practice.call("PUT", `/patients/${patient}/hrs/${id}`, {
      ...noted,
      time: "2026-12-01T08:00:00.000Z",
    });
    await window.open(patient);
    await window.press("Control+End", "F9", "ArrowDown", "Enter").found().type("spirometria").found();
    await page.locator(".result").first().waitFor();
    await window.press("Enter").inEditor();
    // The visit that is taken over says "Neguje", yet the allergy noted later has to win. The
    // order of sections is left open here.
    await expect
      .poll(() => window.lines())
      .toEqual(expect.arrayContaining(["aa: PENICILÍN: anafylaxia", "odp: Spirometria"]));
  });

  it("with sections that take their time, while the next keys wait for them", async () => {
    const patient = nextPatient();
    const value = { id: { value: "[I10] starý názov", props: { id: "I10", idClassid: "diagnoza" } } };
    await addRecord(patient, { props: { type: "vd" }, value });
    await page.route("**/terminology/codesystem/entities*", async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 300));
      await route.continue();
    });
    await window.open(patient);
    await window.type("vd.").found().press("Escape").inEditor();
    await window.press("F1").type("Kasel").press("Alt+ArrowUp", "F3").found();
    await page.locator(".result", { hasText: "I10" }).first().waitFor();
    await window.press("ArrowUp");
    // Sent without a wait between them, while the code lists take 300 ms. The section has to be in
    // place before F1 and the letter act, so "x" gets a section of its own between the diagnosis
    // and "Kasel".
    for (const key of ["Enter", "Enter", "F1", "x"]) await page.keyboard.press(key);
    const diagnosis = "vd: [I10] Primárna artériová hypertenzia";
    await expect.poll(() => window.lines()).toEqual([diagnosis, "t: x", "t: Kasel"]);
    await page.unrouteAll({ behavior: "wait" });
  });

  it("with a comment, also when somebody else changes the record while it is typed", async () => {
    const patient = nextPatient();
    await window.open(patient);
    await window.type("z.").type("Zaver").press("F1").type("Text");
    await window.saved();
    const { id: hrId, data } = (await openRecord(patient))!;
    await window.press("Control+m");
    await page.waitForFunction(() => document.activeElement?.matches("[role=dialog] input"));
    // The other comment goes to the first section, while the dialog is open for the second. The
    // refill in between must not turn the dialog's comment to the wrong section, which the last
    // comparison of both shows.
    const sectionId = data?.["z"]?.[0]?.id;
    const bulkPayload = [{ action: "sectionComment", hrId, sectionId, payload: { text: "od sestry" } }];
    await practice.call("POST", "/hrs/alter", { bulkPayload, speakToUi: true });
    await expect.poll(comments).toEqual(["od sestry", ""]);
    await window.type("volat").press("Enter");
    await expect.poll(comments).toEqual(["od sestry", "volat"]);
  });

  it("with templates, whose code-list values are those of today", async () => {
    const section = (type: string, order: number, value: SectionEntry["value"]) => [
      { id: order + 1, order, props: { type }, value },
    ];
    const template = {
      _id: "tk",
      title: "Kontrola tlaku",
      shortcut: "tk",
      type: "check",
      summary: "kontrola",
      data: {
        t: section("t", 0, { t: { value: "Kontrola tlaku.<br>" } }),
        vv: section("vv", 1, { id: { value: "[60] starý názov", props: { id: "60", idClassid: "vykon" } } }),
      },
    };
    // Written as a string because the path is one the page loads, not the test. The template goes
    // straight into the page's own collection, so no server has to know it.
    const store = `import("/sagas/apis/templates.ts").then(({ default: all }) => all.put(${JSON.stringify(template)}))`;
    await page.evaluate(store);
    await window.open(nextPatient());
    // The shortcut inserts the template, and the words after "#" go on at its beginning: "Dnes "
    // before "Kontrola tlaku.". The procedure shows its name from the code list instead of the old
    // one in the template.
    await page.keyboard.type("tk#Dnes ");
    await expect
      .poll(() => window.lines())
      .toEqual(["t: Dnes Kontrola tlaku.", "vv: [60] Komplexné vyšetrenie, 1"]);
    // `onTemplate` takes the summary over because the record had none yet. It changes the type,
    // too, which the button below shows.
    expect(await page.getByLabel("Zhrnutie").inputValue()).toBe("kontrola");
    await page.getByRole("button", { name: "Typ záznamu: kontrola" }).waitFor();
  });

  it("with what a switch to the patient brought along", async () => {
    await window.open(nextPatient(), "session", { applyDekurz: { sections: { t: "Z prehľadu" } } });
    await expect.poll(() => window.lines()).toContain("t: Z prehľadu");
  });

  it("with the patient's employer in a sick leave", async () => {
    const patient = nextPatient();
    // The stored employer is markup, with "&amp;" for the sign. Escaped once more on its way into
    // the new field, it would be shown as "&amp;".
    const employer = { zamestnanie: { value: "Pekáreň &amp; syn; vodič" } };
    await addRecord(patient, { props: { type: "b-rd" }, value: employer });
    await window.open(patient);
    await window.type("pn.");
    await expect.poll(async () => (await window.lines())[0]).toContain("Pekáreň & syn");
  });
});

it("hides empty fields until the caret comes, and leads through all of them both ways without a change", async () => {
  const patient = nextPatient();
  const before = await addRecord(
    patient,
    {
      props: { type: "r" },
      value: { id: { value: "Paralen", props: {} }, schedule: { value: "1-0-1", props: {} } },
    },
    { props: { type: "vd" }, value: { id: { value: "[I10] Hypertenzia", props: { id: "I10" } } } },
  );
  await window.open(patient, "session", { sessionId: before.id, allowEditClosed: true });
  // Counts the visible fields of each section. A hidden field still has a small width, so up to 1
  // pixel counts as hidden.
  const shown = () =>
    page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>(".session section")].map(
        (section) =>
          [...section.querySelectorAll<HTMLElement>("[data-name]")].filter(
            ({ offsetWidth }) => offsetWidth > 1,
          ).length,
      ),
    );
  const field = () =>
    page.evaluate(() => document.querySelector<HTMLElement>("[data-name]._focus")?.dataset["name"]);
  /** Until the new line behind the last section, or as many fields. */
  const walk = async (key: string, count = Number.POSITIVE_INFINITY): Promise<(string | undefined)[]> => {
    const seen: (string | undefined)[] = [];
    // Notes the field, presses the key and reads where the focus went. Forwards it ends at the new
    // text line; backwards no such line follows, so the caller has to give a count, or the walk
    // would not stop.
    for (let name = await field(); name !== "t" && seen.length < count; name = await field()) {
      seen.push(name);
      await window.press(key);
    }
    return seen;
  };
  await window.press("Control+Home").pause(100);
  const [drug, diagnosis] = await shown();
  expect([drug! > 8, diagnosis]).toEqual([true, 1]);
  const forwards = await walk("Tab");
  expect(forwards.length).toBeGreaterThan(8);
  expect((await shown())[0]).toBeLessThan(5);
  // The walk forwards ended in the new line behind the last section. One step back is needed to
  // stand on the last field, where the walk backwards begins.
  await window.press("Shift+Tab");
  expect(await walk("Shift+Tab", forwards.length)).toEqual(forwards.toReversed());

  // Lines move only when the second click of a double click has met its word.
  await window.press("Control+Home").pause(500);
  const word = page.locator('.session section[data-type="vd"] [data-name="id"]');
  const { y } = (await word.boundingBox())!;
  await word.click();
  // Read right after the click, the place has to be the same, although the caret has left the drug
  // above. Its empty fields fold away a moment later, and the wait below sees the diagnosis move
  // up.
  expect((await word.boundingBox())!.y).toBe(y);
  await page.waitForFunction((top) => {
    const field = document.querySelector('.session section[data-type="vd"] [data-name="id"]');
    return field!.getBoundingClientRect().top < top;
  }, y);
  await window.saved();
  // The whole record is compared, not just its text. Walking, unfolding and clicking must not have
  // caused a write.
  expect((await practice.records(patient)).find(({ id }) => id === before.id)).toEqual(before);
});

it("dates what is written with the new day when the page was open overnight, and the empty visit, too", async () => {
  const evening = new Date("2027-01-31T17:00");
  // The clock is replaced in this window only and before it is used, so the page believes in an
  // evening while the server and the shared window keep their own time.
  const other = await practice.openWindow("doktor", (opened) => opened.clock.install({ time: evening }));
  const time = other.page.locator(".session input").first();
  const write = async (patient: string, morning: string) => {
    // Moves the date without running the timers in between, much as a page that slept overnight
    // would find it.
    await other.page.clock.setSystemTime(new Date(morning));
    await other.page.locator(".session .dekurz").click();
    await other.type("oc.");
    const today = formatDateTime(new Date(morning), "DD.MM.YYYY");
    await expect.poll(() => other.lines()).toEqual([`oc: ${today}`]);
    await other.saved();
    // Without a record the time would be 0, and the result a day in 1970, which matches neither
    // expectation.
    return new Date((await openRecord(patient))?.time ?? 0).toDateString();
  };
  const [prepared, dated] = [nextPatient(), nextPatient()];
  await other.open(prepared);
  // The field is entered and left unchanged. That must not count as a time the doctor has chosen,
  // so the record still gets the new day.
  await time.click();
  await other.press("Tab");
  expect(await write(prepared, "2027-02-01T07:30")).toBe("Mon Feb 01 2027");
  await other.open(dated);
  // A time that was typed stays, although the record is written only the next morning. The date in
  // the section itself is that of the writing, as `write` checks for both patients.
  await time.fill("31.01.2027 09:00");
  await other.press("Tab");
  expect(await write(dated, "2027-02-02T07:30")).toBe("Sun Jan 31 2027");
  await other.page.context().close();
});

it("reads no record's text under the name of another", async () => {
  // A string again, as the module is loaded by the page. The editor is used without a record
  // model: the same text is asked for under the right name, a wrong one and none, and then again
  // after `setRefId` has renamed it.
  const answers = await page.evaluate(
    `import("/resources/components/editor-multi.ts").then(({ EditorMulti }) => {
      const element = document.createElement("div");
      element.innerHTML = '<div contenteditable="true"></div>';
      document.body.append(element);
      const editor = new EditorMulti();
      editor.setValue('<section data-type="t" data-x-id="1"><div data-name="t">A</div></section>', "hr-1");
      editor.attach(element);
      const read = (id) => {
        try {
          return editor.getValue(id).includes(">A<");
        } catch ({ message }) {
          return message;
        }
      };
      const results = [read("hr-1"), read("hr-2"), read()];
      editor.setRefId("hr-2");
      results.push(read("hr-1"), read("hr-2"));
      editor.detach();
      element.remove();
      return results;
    })`,
  );
  const refusal = "err-editor-mismatch";
  expect(answers).toEqual([true, refusal, refusal, refusal, true]);
});

it("shows a damaged record in the history, and leaves it as it is", async () => {
  const patient = nextPatient();
  // A number stands where a list of sections belongs. `follow` fails on it, and `giveUp` leads to
  // the history instead.
  const record = {
    time: new Date().toISOString(),
    type: "examination",
    state: 0,
    u: "doktor",
    data: { t: 5 },
  };
  const owner = "A90001020@P90001020101";
  const { id } = await practice.call("POST", `/patients/${patient}/hrs`, { ...record, ownerId: owner });
  // Opened in a window of its own, so that whatever the damaged record causes there is not among
  // the faults that are checked at the end for the shared one.
  const other = await practice.openWindow();
  await other.dispatch("sagaSwitchCurrentPatient", { patientId: patient, changeMode: "session" });
  await other.page.waitForURL(/patient\/history/);
  await other.settled();
  await other.page.close();
  expect(await practice.call("GET", `/patients/${patient}/hrs/${id}`)).toMatchObject({ data: { t: 5 } });
});

it("keeps the appointment that a section describes, also when its time is corrected", async () => {
  const patient = nextPatient();
  // Asks for a whole year and keeps this patient's appointments, each as its id and its start down
  // to the minute.
  const appointments = async (): Promise<string[][]> =>
    (await practice.call("GET", "/appointments/query?dateFrom=2031-01-01&dateTo=2031-12-31")).flatMap(
      ({ id, start, ref }: { id: string; start: string; ref: { patientId: string } }) =>
        ref.patientId === patient ? [[id, start.slice(0, 16)]] : [],
    );
  const times = async () => (await appointments()).map(([, start]) => start);
  await window.open(patient);
  await window.type("obj.").press("Tab", "Tab").type("5.1.2031 10:00").press("Control+End");
  await expect.poll(times).toEqual(["2031-01-05T10:00"]);
  await window.press("ArrowUp", "Control+Delete");
  await expect.poll(times).toEqual([]);
  await window.press("Control+z");
  // Undo puts the section back, and the appointment has to return with it, though the calendar had
  // deleted it.
  await expect.poll(times).toEqual(["2031-01-05T10:00"]);

  const [[id] = []] = await appointments();
  const retype = async (typed: string) => {
    await page.locator('.session [data-name="time"]').click();
    await window.press("End", "Shift+Home", "Backspace").type(typed);
  };
  const correct = async (typed: string) => {
    await retype(typed);
    await window.press("Control+End");
  };
  // A time alone keeps the day, a date with a time replaces both, and a word that can't be read
  // leaves the appointment as the row before has put it. The rows build on one another, so their
  // order matters.
  for (const [typed, start] of [
    ["10:45", "2031-01-05T10:45"],
    ["6.1.2031 14.20", "2031-01-06T14:20"],
    ["zajtra", "2031-01-06T14:20"],
  ] as const) {
    await correct(typed);
    // The id is compared, too: a correction has to move the existing appointment, not delete it
    // and make another.
    await expect.poll(appointments).toEqual([[id, start]]);
  }
  await page.getByText('Termín "zajtra" sa nedá prečítať, ostáva 06.01.2031 14:20.').waitFor();
  // Also who goes on to the next patient at once reads it.
  await retype("neskôr");
  await window.open(practice.patients[0]!.id);
  await page.getByText('Termín "neskôr" sa nedá prečítať, ostáva 06.01.2031 14:20.').waitFor();
  await window.open(patient);
  // An emptied time is not an unreadable one. `updateAppointment` finds no value and deletes the
  // appointment.
  await correct("");
  await expect.poll(times).toEqual([]);
});

it("never takes another patient's appointment over with content that is pasted as JSON", async () => {
  const objId = () => page.locator('.session section[data-type="obj"]').getAttribute("data-obj-id");
  const paste = (id: string) =>
    page.locator("#jsonPaste").evaluate(
      (input, json) => {
        // The event is made by hand with its own clipboard data, so the test depends neither on
        // the system's clipboard nor on a permission for it.
        const clipboardData = new DataTransfer();
        clipboardData.setData("text/plain", json);
        input.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
      },
      JSON.stringify({ obj: [{ id: 1, order: 0, props: { type: "obj", objId: id }, value: {} }] }),
    );
  await window.open(nextPatient());
  const togglePanel = () => window.dispatch("sagaHotkeyAction", { action: 3 });
  await togglePanel();
  await paste("cudzi");
  // `paste` has removed the foreign id, and the section has got another. Pasted again, that one is
  // kept, because it belongs to the record already; a new id would cut the section off from its
  // appointment.
  const own = await objId();
  expect(own).toMatch(/./);
  expect(own).not.toBe("cudzi");
  await paste(own!);
  expect(await objId()).toBe(own);
  // The same action closes the panel again, so that the next tests find the window as it was.
  await togglePanel();
});

describe("the bar below", () => {
  it("asks before another kind of document empties the record", async () => {
    const patient = nextPatient();
    await window.open(patient);
    await window.type("Text");
    await window.saved();
    const id = (await openRecord(patient))?.id;
    const choose = async (title: string) => {
      await page.getByRole("button", { name: "Typ záznamu" }).click();
      await page.locator(".actions-dropdown").getByText(title).click();
    };
    await choose("účtovný doklad");
    await page.getByRole("button", { name: "Zrušiť" }).click();
    expect(await window.lines()).toEqual(["t: Text"]);
    await choose("účtovný doklad");
    await page.getByRole("button", { name: "Potvrdiť" }).click();
    await expect.poll(() => window.lines()).toEqual(["t:"]);
    await window.saved();
    const stored = await practice.call("GET", `/patients/${patient}/hrs/${id}`);
    expect(stored).toMatchObject({ type: "accounting-document", data: { _: {} } });
    // Checked apart because `toMatchObject` would accept a leftover text section. It is gone only
    // because `clear` writes the empty content into the model itself; an emptied editor alone
    // would leave the stored text.
    expect(stored.data.t).toBeUndefined();

    // An invoice without a number would have no variable symbol.
    await window.press("Escape").inEditor().type("doklad.").press("Tab", "F6");
    await page.getByText("Doklad nemá číslo.").waitFor();
    await window.press().read().press("Escape");
    await window.inEditor();
    // The record is still open with state 0: the refused closing has changed nothing on the
    // server.
    expect(await practice.call("GET", `/patients/${patient}/hrs/${id}`)).toMatchObject({ state: 0 });
  });

  it("shows the time that a record keeps when its field is emptied", async () => {
    await window.open(nextPatient());
    const time = page.getByLabel("Čas vyšetrenia");
    const shown = await time.inputValue();
    expect(shown).toMatch(/^\d/);
    await time.fill("");
    await window.press("Tab");
    await expect.poll(() => time.inputValue()).toBe(shown);
  });

  it("takes a summary from the clipboard, also from a record", async () => {
    await window.open(practice.patients[0]!.id);
    const summary = page.getByLabel("Zhrnutie");
    await summary.fill("A B");
    // Only the space between the letters is selected, so the paste has to replace it and leave "A"
    // and "B" alone.
    await summary.evaluate((input: HTMLInputElement) => input.setSelectionRange(1, 2));
    const copied = PASTE_PREFIX + base64Encode("<section><div>kontrola &amp; odber</div></section>");
    await summary.evaluate((input, data) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData("text/plain", data);
      input.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
    }, copied);
    await window.press().pause();
    await window.type("!");
    // The tags are gone, the sign is decoded, and the "!" directly behind the pasted words shows
    // where the caret was left.
    expect(await summary.inputValue()).toBe("Akontrola & odber!B");
  });
});
