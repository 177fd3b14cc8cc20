/** An ordinary laptop: no number pad, and a window of little room, which enlarged letters make even smaller. */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, describe, expect, it } from "vitest";
import { localIso } from "../../../shared/time-helper.ts";
import { content, section, vd, vv } from "../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let doctor: PracticeWindow;
let page: Page;

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
  page = doctor.page;
});
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

/**
 * The exclamation mark only quiets the compiler: a surname that is not among the practice's
 * patients fails where its id is read.
 */
const called = (name: string) => practice.patients.find(({ lastName }) => lastName === name)!;
/**
 * Keeps the appointment in the future, whatever the day of the run.
 */
const nextYear = new Date().getFullYear() + 1;

/** A new visit with the caret in it. */
async function begin(): Promise<void> {
  // The tests share this patient. An earlier visit has to be ended before the record is opened, or
  // its lines would be among those that a test compares as a whole.
  await practice.endVisits(doctor, called("Breza"));
  await doctor.open(called("Breza").id);
}
/**
 * Waits for the save first, as the record is read from the server and not from the page. State 0
 * leaves out the examination that the test of allergies stores with state 1 under the same user.
 */
const visit = async () => {
  await doctor.saved();
  return (await practice.records(called("Breza").id)).find(({ state, u }) => state === 0 && u === "doktor")!;
};
const birthDate = async () => (await practice.call("GET", `/patients/${called("Breza").id}`)).birthDate;
const menu = () => page.locator(".actions-dropdown");

describe("digits of the upper row, which writes them with Shift,", () => {
  it("are the day of an appointment over whose calendar they are typed", async () => {
    await begin();
    await doctor.type("obj.").press("Tab", "Tab", "F2");
    await page.locator(".date-picker").waitFor();
    // Day, month and year are typed without any separator: 1501 and the year become the 15th of
    // January.
    await doctor.press().typeAbove(`1501${nextYear}`).press("Enter");
    const { time } = (await visit()).data!["obj"]![0]!.value;
    expect(localIso(new Date(time!.props!["propValue"] as string))).toContain(`${nextYear}-01-15`);
  });

  it("are a birth date", async () => {
    await doctor.open(called("Breza").id, "demographics");
    await page.getByLabel("Dátum narodenia").focus();
    // The whole old date is selected first, so the digits replace it. 17031968 is stored as
    // 1968-03-17.
    await doctor.press("Control+a", "Control+Space").typeAbove("17031968").press("Enter");
    await doctor.saved();
    expect(await birthDate()).toBe("1968-03-17");
  });

  it("choose from a menu", async () => {
    await begin();
    // The pause gives a digit that wrongly reached the text time to show up. The line must still
    // be "Bolesti", without a 1 behind it.
    await doctor.type("Bolesti").press("Alt+i").listed().typeAbove("1").press().pause(100);
    expect([await menu().count(), await doctor.lines()]).toEqual([0, ["t: Bolesti"]]);
  });

  it("are the whole dose and the whole number of packs to which keys lead", async () => {
    await begin();
    await doctor.press().add("r", "perind").press("Control+Space");
    await page.getByRole("dialog", { name: "Dávkovanie" }).waitFor();
    // Alt+s leads to the dose a second time, and the 3 has to replace the 1 that is there. Were it
    // added to it, the schedule would begin with 13 and not match ^3-0-0.
    await doctor.press("Alt+s").type("1").press("Alt+s").typeAbove("3");
    const packs = page.getByLabel("Počet balení");
    const isThere = () => packs.evaluate((input) => input === document.activeElement);
    // Goes on by Tab until the number of packs has the focus. The limit of 30 ends the loop if the
    // focus never gets there, and the comparison of the quantity fails then.
    for (let tabs = 0; tabs < 30 && !(await isThere()); tabs++) await doctor.press("Tab");
    await doctor.press().typeAbove("2").press("Control+Enter").inEditor();
    const { qty, schedule } = (await visit()).data!["r"]![0]!.value;
    expect([qty!.value, schedule!.value]).toEqual(["2", expect.stringMatching(/^3-0-0/)]);
  });
});

describe("a menu that was opened by keyboard", () => {
  it.each([
    ["Alt+i", "x"],
    ["Alt+Shift+s", "Shift+X"],
  ])("%s closes for a letter that says nothing to it: %s", async (key, letter) => {
    await begin();
    await doctor.type("Bolesti ").press(key).listed().press(letter);
    // The letter that closed the menu isn't lost, it is written behind the text. `at(-1)` takes it
    // from the name of the key: "Shift+X" gives "X".
    expect([await menu().count(), await doctor.lines()]).toEqual([0, [`t: Bolesti ${letter.at(-1)}`]]);
  });
});

describe("behind a click on a calendar's icon", () => {
  // Limited to icons that are visible. Playwright refuses a click when several elements match, so
  // a second visible icon would fail here.
  const icon = () => page.locator('[aria-label="Otvoriť kalendár"]:visible').click();

  it("a typed date is the visit's, and words go on in the record", async () => {
    await begin();
    await doctor.type("Bolesti");
    // The words are typed right behind each click, without a click back into the text. A digit
    // could be meant for the calendar, so Escape closes it before the 3.
    await icon();
    await doctor.type(" hlavy");
    await icon();
    await doctor.press("Escape").type(" 3");
    await icon();
    // The pattern takes the day 1 alone and not 10 or 21, and `first` settles it if the calendar
    // shows another 1.
    await page.locator(".date-picker .days button", { hasText: /^1$/ }).first().click();
    await doctor.type(" dni");
    // The focus is with the message then.
    await page.evaluate(() => window.ui["qzDispatchUiMessage"]("Nová správa"));
    await page.getByRole("option", { name: "Nová správa" }).click();
    await icon();
    // Date and time in one go: 02012024 and 8:15 become 2024-01-02T08:15. The line compared next
    // shows that none of these digits got into the record.
    await doctor.press().typeAbove("02012024").type(" 8:15").press("Enter");
    expect(await doctor.lines()).toEqual(["t: Bolesti hlavy 3 dni"]);
    expect(localIso(new Date((await visit()).time!))).toContain("2024-01-02T08:15");
  });

  it("a typed date is the birth date, wherever the caret was", async () => {
    await doctor.open(called("Breza").id, "demographics");
    const number = page.getByLabel("Rodné číslo", { exact: true });
    // Kept for the comparison below. The caret stands in this field when the icon is clicked, and
    // digits of the date must not end up in it.
    const before = await number.inputValue();
    await number.click();
    await icon();
    await doctor.type("7.3.1982").press("Enter");
    expect(await number.inputValue()).toBe(before);
    await doctor.saved();
    expect(await birthDate()).toBe("1982-03-07");
  });
});

describe("a small window", () => {
  const size = (width: number, height: number) => page.setViewportSize({ width, height });
  // All tests use the same page, so the size has to be put back for whichever comes next.
  afterEach(() => size(1280, 800));
  // An element that isn't visible has no box. The null then fails the test where a measure is read
  // from it.
  const box = async (selector: string) => (await page.locator(selector).first().boundingBox())!;
  // Text that is cut off is wider inside than its element, which scrollWidth against clientWidth
  // tells. For no elements at all `every` is true, so what is measured must already be on the
  // page.
  const isWhole = (selector: string) =>
    page.locator(selector).evaluateAll((all) => all.every((one) => one.scrollWidth <= one.clientWidth));

  it("tells two people in the waiting room apart", async () => {
    // Surname and birth date are the same, and both first names begin with A, so only the whole
    // name tells them apart. Each person is a pair of query and data, from which
    // `Object.fromEntries` makes the object to be sent.
    const people = ["Adam", "Andrej"].map((firstName, order) => {
      const query = `@pacient kod=${order}`;
      return [
        query,
        { query, code: `${order}`, firstName, lastName: "Hruška", birthDate: "2021-05-01", order },
      ];
    });
    await practice.call("POST", "/stacks/start-new", { patients: Object.fromEntries(people) });
    await doctor.press("F7");
    await size(911, 430);
    await page.locator(".patient-line", { hasText: "Hruška Andrej" }).waitFor();
    expect(await isWhole(".patient-line .name b")).toBe(true);
  });

  it("names the patient over his history, and shows the button of his views", async () => {
    await doctor.open(called("Dubový").id, "history");
    await size(728, 350);
    await doctor.press("Alt+Shift+PageDown");
    // It is enough that the legend is in the page, it need not be visible in so small a window.
    await page.locator(".legend", { hasText: "(všetko)" }).waitFor({ state: "attached" });
    const [header, name, button] = [
      await box(".patient-header"),
      await box(".patient-header h2"),
      await box(".mode-button"),
    ];
    expect(name.width).toBeGreaterThan(100);
    // The right edge of the button must lie within that of the header, otherwise it would stick
    // out.
    expect(button.x + button.width).toBeLessThanOrEqual(header.x + header.width);
  });

  it("shows the allergies beside the drugs that are found", async () => {
    // An hour back, so that the examination with the allergy lies before the visit begun below.
    const time = new Date(Date.now() - 3_600_000).toISOString();
    const data = content(section("aa", { text: "Penicilín" }), vd("I10"), vv("62"));
    const record = {
      ownerId: "A90001020@P90001020101",
      u: "doktor",
      time,
      type: "examination",
      state: 1,
      data,
    };
    await practice.call("POST", `/patients/${called("Breza").id}/hrs`, record);
    await size(728, 350);
    await begin();
    await page.locator(".summary .chip", { hasText: "Penicilín" }).waitFor();
    await doctor.type("r.").found().type("perind").found();
    const [results, allergy] = [
      await box(".search-results"),
      await box(".summary .chip:has-text('Penicilín')"),
    ];
    // The results have to end where the allergy begins, or before: nothing of the chip may be
    // covered from the left.
    expect(results.x + results.width).toBeLessThanOrEqual(allergy.x);
    expect(await isWhole(".result-name")).toBe(true);
    await doctor.press("Escape");
  });

  it("has room for what is searched also while the server can't be reached", async () => {
    await doctor.open(called("Borievková").id);
    await size(768, 1024);
    practice.line.cut();
    // Typing starts only when the window has noticed the break, so the search is made without a
    // server from its first key.
    await page.getByText("Spojenie so serverom je prerušené").waitFor();
    await doctor.type("vd.").press().pause(300).type("M54");
    const line = page.locator(".search-bar .editor-single-line").first();
    expect(await line.textContent()).toBe("@diagnoza\u00a0M54");
    expect((await line.boundingBox())!.width).toBeGreaterThan(80);
    practice.line.mend();
    // The window has to be connected again before the next test opens a patient.
    await page.getByText("Spojenie so serverom je prerušené").waitFor({ state: "detached" });
    await doctor.press("Escape");
  });

  // One window is wide and low, the other narrow and high, so room may be short in either
  // direction.
  it.each([
    [1093, 500],
    [768, 1024],
  ])("of %i × %i shows results of the laboratory, and how to leave them", async (width, height) => {
    await doctor.open(called("Dubový").id);
    await size(width, height);
    await doctor.press("Alt+s");
    expect((await box(".overview-table")).height).toBeGreaterThan(150);
    // Playwright clicks only what is visible and not covered. A button out of reach fails after
    // two seconds instead of the longer usual wait.
    await page.getByRole("button", { name: "Zrušiť" }).click({ timeout: 2000 });
    await page.getByRole("dialog").waitFor({ state: "detached" });
  });
});
