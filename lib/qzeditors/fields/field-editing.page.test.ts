/*
 * Drives the editor in a browser page by keys and clicks, and checks that what a field asked for
 * outside itself comes back to the right place. Searches, the calendar, the number sequence and
 * the dosage wizard answer later, when the caret, the section or the whole record may have
 * changed. The tests share one page, and each begins with `start`, which gives the editor new
 * content. `window.shown` holds what the page recorded: searches, events and opened wizards.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";
import type { FieldMedicationSchedule } from "./index.ts";

let site: EditorSite;
let editor: EditorDriver;
/**
 * Uncaught errors of the page fail no single test; they gather here and are compared after the
 * last one.
 */
const faults: string[] = [];
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
  editor.page.on("pageerror", (error) => faults.push(error.stack ?? error.message));
});
afterAll(async () => {
  // The site is missing if `beforeAll` failed, hence the question mark.
  await site?.close();
  expect(faults).toEqual([]);
});

const section = (type: string, id: number, name: string, cssClass: string, value = "") =>
  `<section data-type="${type}" data-x-id="${id}"><aside></aside><label class="section-label">${type}:</label><div class="${cssClass}" data-name="${name}">${value}</div></section>`;
/**
 * The second prescription is filled, so an answer that lands in the wrong section shows up as a
 * change to TRITACE.
 */
const prescriptions =
  section("r", 1, "id", "FieldSearch hasActions") +
  section("r", 2, "id", "FieldSearch hasActions", "TRITACE");

const queries = () => editor.page.evaluate(() => window.shown.searches.map(({ query }) => query));
/**
 * The function runs in the page and sees nothing of this scope, so the name is handed over as an
 * argument. In the result `data-prop-value` is called `propValue`.
 */
const attributes = (name: string) =>
  editor.page.evaluate(
    (wanted) => ({ ...document.querySelector<HTMLElement>(`[data-name="${wanted}"]`)!.dataset }),
    name,
  );

describe("a search", () => {
  it("answers the prescription that asked, though the caret is in another one", async () => {
    await editor.start(prescriptions);
    await editor.press("Control+Space", "Alt+ArrowDown").choose("paralen");
    expect(await editor.lines()).toEqual(["r: [94156] PARALEN 500 tbl 30x500 mg", "r: TRITACE"]);
  });

  it("never answers in the record of the next patient", async () => {
    await editor.start(prescriptions);
    await editor.press("Control+Space");
    // The HTML and the section ids are the same as before; what differs is the record, named by
    // the last argument. A place remembered by section id alone would wrongly take the answer.
    await editor.page.evaluate((html) => window.shown.editor.setValue(html, false, "2"), prescriptions);
    await editor.choose("paralen");
    expect(await editor.lines()).toEqual(["r:", "r: TRITACE"]);
  });

  // Loading puts new elements in place of the old ones, so the answer has to find its section
  // again. In the second half Control+Delete removes the section that asked, and the answer is
  // dropped instead of going to the next one.
  it("answers in the same record after it was loaded again, and not in a section that is gone", async () => {
    await editor.start(prescriptions);
    await editor.press("Control+Space");
    await editor.page.evaluate(
      (html) => window.shown.editor.setValue(html, false, "record 1"),
      prescriptions,
    );
    await editor.choose("paralen");
    expect((await editor.lines())[0]).toBe("r: [94156] PARALEN 500 tbl 30x500 mg");
    await editor.start(prescriptions);
    await editor.press("Control+Space", "Control+Delete").choose("paralen");
    expect(await editor.lines()).toEqual(["r: TRITACE"]);
  });

  // The searches add up in the page, so the last query is the one just opened. The first ends with
  // the chosen diagnosis I10, and the second asks for the history of `td`.
  it("opens with the present value, or the section's history", async () => {
    await editor.start();
    await editor.type("vd.").choose("I10").press("Alt+ArrowUp", "Control+Shift+Space");
    expect((await queries()).at(-1)).toMatch(/^@diagnoza .*I10$/);
    await editor.press("Control+End").type("xtd.");
    expect((await queries()).at(-1)).toBe("@zz t=s s=td");
  });

  // Enter takes an entry of the list and leads on to a search, which `choose` answers.
  it("gives a list its value, and the way on", async () => {
    await editor.start();
    await editor.type("od.").press("ArrowDown", "ArrowDown", "Enter").choose("novakova");
    expect((await editor.lines())[0]).toMatch(/^od: .*Nováková/);
  });
});

describe("a date", () => {
  const date = () => editor.page.evaluate(() => document.querySelector("[data-name=from]")!.textContent);
  const open = async (typed: string) => {
    await editor.start(section("td", 1, "from", "FieldDate hasActions"));
    await editor.type(typed).press("F2");
  };

  // From 15 March, ArrowDown goes a week on to the 22nd, ArrowRight to the 23rd and PageDown to 23
  // April. Its local midnight is 22:00 UTC of the day before.
  it("is chosen by arrows, from the day that was typed", async () => {
    await open("150324");
    await editor.press("ArrowDown", "ArrowRight", "PageDown", "Enter");
    expect(await date()).toBe("23.04.2024");
    expect((await attributes("from"))["propValue"]).toBe("2024-04-22T22:00:00.000Z");
  });

  // Moving in the calendar writes nothing until a day is chosen, so Escape leaves the 15th. The
  // button empties the field and returns the caret to it, which is why typing can go on at once.
  it("stays when the calendar is closed, and goes with its button", async () => {
    await open("150324");
    await editor.press("ArrowDown", "Escape");
    expect(await date()).toBe("15.03.2024");
    await editor.press("F2");
    await editor.page.getByText("vymazať").click();
    expect(await date()).toBe("");
    await editor.type("1.2.24").press("Tab");
    expect(await date()).toBe("01.02.2024");
  });
});

describe("a number of a sequence", () => {
  // `splice(0)` empties the recorded events, so each call returns what came since the call before.
  const numbers = () =>
    editor.page.evaluate(() =>
      window.shown.events
        .splice(0)
        .flatMap(({ name, detail }) =>
          name === "dispatch-sequence-change" ? [(detail as { value: { value: string } }).value.value] : [],
        ),
    );

  it("comes from the practice, and is told to it only when the doctor wrote it", async () => {
    await editor.start();
    await editor.type("pn.").pause(10);
    await editor.page.locator("[data-name=id]").click();
    await editor.press("F2").pause(10);
    const number = await editor.page.locator("[data-name=id]").textContent();
    expect(number).toMatch(/^\d+$/);
    expect(await numbers()).toEqual([]);
    // From here on the request for a number is answered with an empty list, and F2 has to leave
    // the present number standing.
    await editor.page.evaluate(() => {
      window.shown.editor.injected!.appData!["postSequence"] = async () => [];
    });
    await editor.press("F2").pause(10);
    expect(await editor.page.locator("[data-name=id]").textContent()).toBe(number);
    await editor.press("End").type("7").press("Tab");
    expect(await numbers()).toEqual([`${number}7`]);
  });
});

describe("a dosage", () => {
  const schedule = () =>
    editor.page.evaluate(() => document.querySelector("[data-name=schedule]")!.textContent);

  it("is checked when it is left empty, and comes from the wizard to where it was asked for", async () => {
    await editor.start();
    await editor.type("r.").choose("paralen").press("Tab");
    expect((await attributes("schedule"))["error"]).toContain("Chyba zápisu dávkovania");
    await editor.press("Shift+Tab").type("2-0-0").press("F2");
    // Just the id and the typed parts are picked, as the field object itself cannot be carried out
    // of the page intact.
    const [wizard] = await editor.page.evaluate(() =>
      window.shown.wizards.map(({ field, sectionData }) => ({
        id: field._usedWizardId,
        typed: (sectionData as { schedule: { props: { parts: { morning: number } } } }).schedule.props.parts,
      })),
    );
    expect(wizard).toMatchObject({ id: "MedicationSchedule", typed: { morning: 2 } });
    // The caret leaves the dosage before the wizard answers, so the result has to go to the field
    // that asked, not to the caret.
    await editor.press("Control+End");
    // The empty noon becomes 0 between filled parts, the empty bedtime is left out, and a unit or
    // way of null adds no text: "1-0-1, denne".
    await editor.page.evaluate(() => {
      const { field } = window.shown.wizards[0]!;
      (field as FieldMedicationSchedule).editorSubmitted({
        type: "PEV1",
        parts: { morning: "1", noon: "", evening: "1", sleepTime: "" },
        unit: { id: null, t: null },
        period: { id: "D", t: "denne" },
        way: { id: null, t: null },
      });
    });
    expect(await schedule()).toBe("1-0-1, denne");
  });
});
