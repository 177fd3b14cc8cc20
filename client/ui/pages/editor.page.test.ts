/*
 * Drives the form pages of a running client through a browser and checks what each caller is told
 * when its form goes away. A script put into the page publishes small callers on window.ui; the
 * tests start them from outside, press keys, and read the answers from an array that lives in the
 * page. The doctor's window is opened once and shared, so an answer left unread or a form left
 * open reaches the next test that looks. The reload test stands last, because the callers do not
 * survive a reload.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import type { SectionsResult } from "../commands/sections-editor.ts";

const library = `/@fs${join(import.meta.dirname, "../../../lib/qzeditors")}`;
/** What callers do: each asks for a form, notes its answer, and leaves. */
const callers = `
  import { router } from "/commands/router.ts";
  import { SectionsEditor } from "/commands/sections-editor.ts";
  import { prompt } from "/libs/prompt.ts";
  import { PrintConfigurator } from "/prints/print-configurator.ts";
  import { sectionsToJSON } from "${library}/data/index.ts";
  import { Field, FieldList, FieldN } from "${library}/fields/index.ts";
  import { Section } from "${library}/sections/index.ts";

  const fixed = { disableInsertSection: true, disableRemoveSection: true, disableMoveSection: true };
  const kinds = [{ id: 1, label: "skrátený" }, { id: 2, label: "úplný" }];
  const sections = () => [
    new Section("print", "Tlač", "", [new Field("text", "Text"), new FieldList("kind", "Druh", "", kinds)]),
  ];
  const answers = [];
  const ask = async (title, options = {}) => {
    const answer = await SectionsEditor.open({ ...fixed, sections: sections(), title, ...options });
    answers.push([title, answer]);
    SectionsEditor.leave();
  };
  const askAgain = async () => {
    await ask("prvý");
    await ask("druhý");
  };
  const kept = [];
  const askAndKeep = (title) =>
    ask(title, { keep: ({ print }) => () => kept.push([title, print?.[0].value.text?.value]) });
  const print = async (title, hasOptions) => {
    const editorDef = () => {
      const own = hasOptions ? sections() : [];
      return { ...fixed, title, sections: own, value: sectionsToJSON(own) };
    };
    const actions = [{ label: "Vytlačiť", icon: "print", action: "print", keyShortcut: "ctrl+p", isDefault: true }];
    answers.push([title, await new PrintConfigurator(editorDef, title).open(actions, { enablePrinterProfile: true })]);
  };
  Object.assign(window.ui, { answers, ask, askAgain, askAndKeep, kept, print, prompt, router });
`;

let practice: Practice;
let doctor: PracticeWindow;

/**
 * Each window needs its own callers, because window.ui and the arrays on it belong to one page.
 */
async function openWindow(username?: string): Promise<PracticeWindow> {
  const window = await practice.openWindow(username);
  await prepare(window);
  return window;
}
async function prepare({ page }: PracticeWindow): Promise<void> {
  await page.addScriptTag({ type: "module", content: callers });
  // A module runs after its imports have loaded, which can be later than addScriptTag returns.
  // Object.assign is the script's last statement and sets all names together, so once print is
  // there the others are too.
  await page.waitForFunction(() => window.ui["print"]);
}

const heading = (window: PracticeWindow) => window.page.locator(".editor-page h2");
/**
 * The heading alone is not enough. Keys go to whatever has the focus, so a test that typed before
 * the focus had moved into the form would write into the page behind it.
 */
const isShown = async (window: PracticeWindow, title: string) => {
  await heading(window).getByText(title, { exact: true }).waitFor();
  await window.page.waitForFunction(() => document.activeElement?.closest(".editor-page"));
  await window.press().pause();
};
const isOn = (window: PracticeWindow, title: string) =>
  window.page.locator(".top-bar h1").getByText(title, { exact: true }).waitFor();
/**
 * The void matters: a caller's promise lasts until its form is answered, and evaluate would wait
 * for it, so the test could not go on to press the key that closes the form. Arguments are
 * serialised on their way to the page, hence functions cannot be passed here.
 */
const call = (window: PracticeWindow, name: string, ...args: unknown[]) =>
  window.page.evaluate(([caller, given]) => void window.ui[caller as string](...(given as [])), [name, args]);
/** What the callers got since the last look. */
const answers = (window: PracticeWindow): Promise<[string, SectionsResult][]> =>
  window.page.evaluate(() => window.ui["answers"].splice(0));
/**
 * The two ways to end without a result: away when another form, the browser's history or the menu
 * takes the page, cancelled when Escape is pressed in the form itself.
 */
const away = { wasCancelled: true, wasNavigatedAway: true };
const cancelled = { wasCancelled: true, wasNavigatedAway: false };

beforeAll(async () => {
  // HELLO is the message the first test dispatches to set the plugin off.
  const subscribeTo = { HELLO: null, UI_HEALTH_CARD_CODE_SUBMIT: null };
  practice = await openPractice({ plugins: { karta: { subscribeTo, data: ["_input"] } } });
  doctor = await openWindow();
  await doctor.open(practice.patients[0]!.id);
});
afterAll(async () => {
  await practice.close();
  // Stands after the close, so that a failed check cannot leave the practice running. It covers
  // what all tests did in the doctor's window.
  expect(doctor.faults).toEqual([]);
});

it("asks for a code in the middle of a sentence, which goes on where it was", async () => {
  const codes = () => {
    const log = join(practice.server.root, "karta.log");
    // A log that does not exist yet reads as empty, so polling can begin before the first code is
    // written.
    return existsSync(log) ? readFileSync(log, "utf8") : "";
  };
  await doctor.type("Pacient dnes");
  await doctor.dispatch("sagaRealtimeMessageSend", { msg: "HELLO", data: {} });
  await doctor.page.getByRole("alertdialog").waitFor();
  await doctor.press().read().press("Tab", "Enter");
  await doctor.page.getByText("Zadajte SMS kod pre ziskanie").waitFor();
  await doctor.page.waitForFunction(() => document.activeElement?.closest(".editor-page"));
  await doctor.type("4711").press("Control+Enter");
  await doctor.inEditor();
  await doctor.type(" prisiel");
  // Nothing is clicked after the form has closed, so the text joins up only if both the focus and
  // the caret came back to the end of "Pacient dnes".
  expect(await doctor.caret()).toBe("t:Pacient dnes prisiel");
  // The whole log is compared: a code handed over twice would give two lines and fail.
  await expect.poll(codes).toBe("4711\n");
});

describe("each caller gets one answer, and the right page stands there", () => {
  beforeEach(async () => {
    await doctor.open(practice.patients[0]!.id);
  });
  // The number of answers is polled first, because reading them empties the array: a look taken
  // too early would remove some and leave the rest for a later test. Called without arguments it
  // checks that no caller has got anything.
  const isBack = async (...expected: [string, object][]) => {
    await doctor.inEditor();
    await expect.poll(() => doctor.page.evaluate(() => window.ui["answers"].length)).toBe(expected.length);
    expect(await answers(doctor)).toEqual(expected);
    expect(doctor.page.url()).toContain("#/patient");
  };

  it("with what was typed before the form was there", async () => {
    // Compared again at the end, to show that the digits went into the form and not into the
    // visit.
    const written = await doctor.lines();
    await doctor.page.evaluate(() => {
      // Opens the form and then blocks the page's thread for 200 ms, so that the next keys are
      // pressed while nothing can be drawn yet.
      const askAndWork = () => {
        void window.ui["ask"]("prvý");
        for (const end = performance.now() + 200; performance.now() < end; );
      };
      // capture runs this before the handlers further down the page, and once keeps the digits
      // that follow from opening a second form.
      document.addEventListener("keydown", askAndWork, { capture: true, once: true });
    });
    // The keys are sent without waiting for one another; awaiting Shift could last until the page
    // is free again, and the digits would come too late to test anything. Shift sets the caller
    // off without writing a character.
    await Promise.all(["Shift", "4", "2"].map((key) => doctor.page.keyboard.press(key)));
    await isShown(doctor, "prvý");
    await expect.poll(() => doctor.page.locator(".editor-page [data-name=text]").textContent()).toBe("42");
    await doctor.press("Escape");
    await isBack(["prvý", cancelled]);
    expect(await doctor.lines()).toEqual(written);
  });

  it("when two forms are opened at once", async () => {
    // Both calls are made in one evaluate, so the second comes before the page has had a chance to
    // show the first form.
    await doctor.page.evaluate(() => {
      void window.ui["ask"]("prvý");
      void window.ui["ask"]("druhý");
    });
    await isShown(doctor, "druhý");
    await doctor.press("Escape");
    await isBack(["prvý", away], ["druhý", cancelled]);
  });

  it("when another one takes its place, also in the browser's history", async () => {
    await call(doctor, "ask", "prvý");
    await isShown(doctor, "prvý");
    await call(doctor, "ask", "druhý");
    await isShown(doctor, "druhý");
    // The second form replaces the first and is not stacked on top of it.
    expect(await heading(doctor).count()).toBe(1);
    await doctor.type("x").press("Control+Enter");
    await isBack(["prvý", away], ["druhý", expect.objectContaining({ wasCancelled: false, opts: {} })]);
  });

  it("when its caller opens another one at once", async () => {
    // ask does not wait for leave(), so the second form is opened right behind it. Leaving the
    // first must not take the second away.
    await call(doctor, "askAgain");
    await isShown(doctor, "prvý");
    await doctor.press("Escape");
    await isShown(doctor, "druhý");
    // Gives a late departure of the first form time to do its harm, if there is any, before Escape
    // answers the second.
    await doctor.press().pause(300);
    await doctor.press("Escape");
    await isBack(["prvý", cancelled], ["druhý", cancelled]);
  });

  it("when the browser goes back", async () => {
    await call(doctor, "ask", "prvý");
    await isShown(doctor, "prvý");
    await doctor.page.goBack();
    await isBack(["prvý", away]);
    await doctor.page.goForward();
    // With no answers expected, the check below passes at once, so this pause is what gives a form
    // brought back by the forward step time to show itself.
    await doctor.press().pause(200);
    await isBack();
  });

  it("when the menu leads away; its address is passed over on the way back", async () => {
    await call(doctor, "ask", "prvý");
    await isShown(doctor, "prvý");
    await doctor.press("Alt+m").pause(100);
    await doctor.page.getByRole("menuitem", { name: "Nápoveda" }).click();
    await isOn(doctor, "Nápoveda");
    // Taken here because the help page is showing, not the patient that isBack looks for; isBack
    // then expects nothing more.
    expect(await answers(doctor)).toEqual([["prvý", away]]);
    // A single step back leads from help to the patient, although the form was open between the
    // two.
    await doctor.page.goBack();
    await isBack();
  });
});

it("keeps once what its caller wants to keep, also when it is left before it is shown", async () => {
  // Empties the array as it reads, so each look shows what was kept since the last one, and
  // anything kept twice appears twice.
  const kept = () => doctor.page.evaluate(() => window.ui["kept"].splice(0));
  await doctor.open(practice.patients[0]!.id);
  await call(doctor, "askAndKeep", "prvý");
  await isShown(doctor, "prvý");
  await doctor.type("slovo");
  await call(doctor, "ask", "druhý");
  await isShown(doctor, "druhý");
  // The word is kept when another form takes the place; the second form was opened without keep
  // and adds nothing.
  expect(await kept()).toEqual([["prvý", "slovo"]]);
  await doctor.press("Escape");
  await doctor.inEditor();
  await doctor.page.evaluate(() => {
    // The form is asked for and left in the same turn. Its keep function still runs once, and
    // finds no text: the value is undefined.
    void window.ui["askAndKeep"]("tretí");
    void window.ui["router"].navigate("help");
  });
  await isOn(doctor, "Nápoveda");
  await doctor.press().pause(300);
  expect(await kept()).toEqual([["tretí", undefined]]);
  await call(doctor, "askAndKeep", "štvrtý");
  await isShown(doctor, "štvrtý");
  await doctor.press("Escape");
  await isOn(doctor, "Nápoveda");
  // Escape is a plain cancel, after which nothing is kept.
  expect(await kept()).toEqual([]);
  await answers(doctor);
  // The tests below start from the editor and do not open a patient themselves.
  await doctor.open(practice.patients[0]!.id);
});

describe("its keys", () => {
  it("close an open list first, and take over what is typed", async () => {
    await call(doctor, "ask", "kľúče");
    await isShown(doctor, "kľúče");
    // Tab moves from the text to the list field, where the dropdown opens.
    await doctor.type("a < b").press("Tab").pause(200);
    const list = doctor.page.locator(".editor-dropdown");
    await list.waitFor();
    await doctor.press("Escape");
    await list.waitFor({ state: "detached" });
    // The first Escape went to the list alone: the caller has no answer, so the form is still
    // open.
    expect(await answers(doctor)).toEqual([]);
    await doctor.press("Shift+Tab", "End").type("!").press("Control+Enter");
    await doctor.inEditor();
    const [[, { output }]] = (await answers(doctor)) as [[string, SectionsResult]];
    // The value is kept as HTML, so the typed "a < b" with "!" added at its end comes out as "a
    // &lt; b!".
    expect(output?.["print"]?.[0]?.value["text"]).toMatchObject({ value: "a &lt; b!" });
  });

  it("are those of the caller's actions, the default one first", async () => {
    await doctor.page.evaluate(() => {
      // Built inside the page, since functions do not pass through evaluate. Two actions share
      // ctrl+del, and the unavailable one comes first, so the key works only if that one is passed
      // over.
      const actions = [
        { label: "Uložiť", action: "save", keyShortcut: "shift+enter" },
        { label: "Nikdy", action: "never", keyShortcut: "ctrl+del", isAvailable: () => false },
        {
          label: "Zmazať",
          keyShortcut: "ctrl+del",
          isDefault: true,
          // An action given as a function settles the form itself. The output is keyed by section
          // name, so "print" in output is true and the answer carries removed: true.
          action: (resolve: (result: object) => void, _reject: unknown, output: object) =>
            resolve({ wasCancelled: true, removed: "print" in output }),
        },
      ];
      void window.ui["ask"]("akcie", { actions, hasOk: false, hasCancel: false });
    });
    await isShown(doctor, "akcie");
    // With hasOk and hasCancel off, neither key may close the form; if one did, the answer at the
    // end would be another one.
    await doctor.press("Escape", "Control+Enter");
    // Zmazať is given last but is the default, so it comes first; the s flag lets the pattern run
    // over line breaks between the buttons.
    expect(await doctor.page.locator(".editor-page footer").innerText()).toMatch(/Zmazať.*Uložiť$/s);
    await doctor.press("Control+Delete");
    await doctor.inEditor();
    expect(await answers(doctor)).toEqual([["akcie", { wasCancelled: true, removed: true }]]);
  });
});

describe("a question over the page", () => {
  const question = () => doctor.page.getByText("Naozaj?", { exact: true });
  const ask = async () => {
    await call(doctor, "prompt", { body: "Naozaj?" });
    // The focus leaves the buttons.
    await question().click();
  };
  const isAnswered = () => question().waitFor({ state: "detached" });

  it("takes Escape and Ctrl+Enter before the form behind it", async () => {
    await call(doctor, "ask", "vzadu");
    await isShown(doctor, "vzadu");
    // Each key answers the question and stops there: the form behind gets neither a cancel nor an
    // OK.
    for (const key of ["Escape", "Control+Enter"]) {
      await ask();
      await doctor.press(key);
      await isAnswered();
      expect(await answers(doctor)).toEqual([]);
    }
    // The focus has to return to the form before Escape can reach it.
    await isShown(doctor, "vzadu");
    await doctor.press("Escape");
    await doctor.inEditor();
    expect(await answers(doctor)).toEqual([["vzadu", cancelled]]);
  });

  it("lets no key close or make a record; other keys of the page run on", async () => {
    const isAsking = () => doctor.page.getByText("Kontrola dekurzu").count();
    const lines = await doctor.lines();
    await ask();
    // The pause gives a check or a new record time to appear, since the next line proves an
    // absence.
    await doctor.press("F6", "Alt+Shift+x", "Alt+Insert").pause(300);
    expect([await isAsking(), await doctor.lines()]).toEqual([0, lines]);
    await doctor.press("Control+k");
    await expect.poll(isAsking).toBe(1);
    // Two layers are open now. The first Escape closes the check, the second answers the question
    // below it.
    await doctor.press("Escape").pause(50);
    await doctor.press("Escape");
    await isAnswered();
    await doctor.inEditor();
  });
});

describe("the printer's panel", () => {
  const field = (window: PracticeWindow, name: string) => window.page.getByLabel(name, { exact: true });
  // The order is the one the comparisons below rely on: shift to the right, shift down, printer,
  // profile.
  const values = async (window: PracticeWindow) =>
    Promise.all(
      ["mm doprava", "mm dole", "pomenovanie tlačiarne v operačnom systéme", "profil"].map((name) =>
        field(window, name).inputValue(),
      ),
    );
  const rows = (window: PracticeWindow) => window.page.locator(".actions-dropdown li");

  it("keeps a profile for all workstations; whoever is no admin chooses only", async () => {
    await call(doctor, "print", "Potvrdenie", true);
    await isShown(doctor, "Potvrdenie");
    // Counts at once, while the input still has the focus.
    await doctor.press("Alt+Escape").type("2,5").press("Tab", "Tab").type("HP & syn").press("Tab");
    // Tab leads on from the profile's name to the button that saves, and Enter presses it. The
    // signs & and < in the names show that they are handled as text, not as markup.
    await doctor.type("Sklad <1>").press("Tab", "Enter");
    await doctor.settled();
    // Two steps back from the button reach the printer's name. X replaces it for this print
    // without being saved, so the stored profile keeps the old name.
    await doctor.press("Shift+Tab", "Shift+Tab").type("X").press("Control+p");
    await doctor.inEditor();
    // The typed "2,5" becomes the number 2.5, and the shift that was skipped stays null.
    const profile = { printId: "Potvrdenie", profileId: "Sklad <1>", printerId: "X", x: 2.5, y: null };
    const [[, result]] = (await answers(doctor)) as [[string, SectionsResult]];
    expect(result).toMatchObject({ print: true, opts: { printerProfile: profile } });

    const nurse = await openWindow("sestra");
    await call(nurse, "print", "Potvrdenie", false);
    await isShown(nurse, "Potvrdenie");
    // The profile the doctor used is not chosen for her; she has to pick it from the list.
    expect(await values(nurse)).toEqual(["", "", "", ""]);
    await nurse.press("Tab", "Tab", "Tab", "F2");
    await expect.poll(() => rows(nurse).allInnerTexts()).toEqual(["Sklad <1>"]);
    expect(await rows(nurse).locator(".remove").count()).toBe(0);
    await nurse.press("ArrowDown", "Enter");
    // She gets the saved printer, not the X of the doctor's last print. The shift that was left
    // empty shows as 0.
    await expect.poll(() => values(nurse)).toEqual(["2.5", "0", "HP & syn", "Sklad <1>"]);
    expect(await nurse.page.getByRole("button", { name: "uložiť" }).count()).toBe(0);
    await nurse.press("Escape");
    await nurse.page.locator(".editor-page").waitFor({ state: "detached" });
    // Checked here, because the check at the end of the file looks at the doctor's window only.
    expect(nurse.faults).toEqual([]);
    await nurse.page.context().close();
  });

  it("shows the chosen profile as it is now, and forgets one that is deleted", async () => {
    await call(doctor, "print", "Potvrdenie", true);
    await isShown(doctor, "Potvrdenie");
    // Needs the profile saved by the test before. The fields show what is stored, so the X used
    // for one print is gone.
    expect(await values(doctor)).toEqual(["2.5", "0", "HP & syn", "Sklad <1>"]);
    await field(doctor, "profil").focus();
    await doctor.press("Control+Space");
    await rows(doctor).waitFor();
    await doctor.press("ArrowDown", "Control+Delete");
    await doctor.settled();
    // Deleting empties the printer and the profile's name, while the two shifts stay in their
    // fields.
    expect(await values(doctor)).toEqual(["2.5", "0", "", ""]);
    await doctor.press("Control+Space").pause(50);
    expect(await rows(doctor).count()).toBe(0);
    await doctor.press("Escape");
    await doctor.inEditor();
  });
});

it("is no place to reload: the start page opens, and the login stays", async () => {
  await call(doctor, "ask", "prvý");
  await isShown(doctor, "prvý");
  await doctor.page.reload();
  // The top bar shows the help page, so the reload led neither back to the form nor to a login.
  await isOn(doctor, "Nápoveda");
});
