/** Somebody writes, and his other hand has the mouse. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { strike } from "../../../test/keyboard.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

/**
 * The tests share one practice and one window and run in order, so text, messages and the
 * pointer's place outlast a test. `begin` clears the way for those that call it.
 */
let practice: Practice;
let doctor: PracticeWindow;
let page: Page;

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
  page = doctor.page;
});
// The faults collected in the window are asked for once, behind the last test, so one that came up
// in the middle fails the file without naming its test.
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

/**
 * A last name that the practice doesn't have gives undefined despite the `!`, and the test then
 * breaks at `.id`.
 */
const called = (name: string) => practice.patients.find(({ lastName }) => lastName === name)!;
const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** "Bolesti hlavy" stands in a new visit, with the caret behind it. */
async function begin(): Promise<void> {
  // The pointer is still where the last test left it. Resting on a button such as the views, it
  // could open a menu over the new visit.
  await page.mouse.move(300, 300);
  // The old visits end first, or opening the patient would lead back to text from the test before
  // and the exact lines expected below would not match.
  await practice.endVisits(doctor, called("Breza"));
  await doctor.open(called("Breza").id);
  await doctor.type("Bolesti hlavy");
  // Two messages are needed: one test closes the first and then checks that the second has stayed.
  // Both texts begin with "a", so they are told apart by "prva" and "druha".
  for (const name of ["prva", "druha"]) {
    await page.evaluate((text) => window.ui["qzDispatchUiMessage"](`a ${text} správa`, text), name);
  }
}

const printer = ".top-bar .speed-dial-button";
const views = ".mode-button";
/**
 * Gives the point at the fraction `x` of the element's width and at half its height. A box at 100
 * with a width of 200 gives 280 for 0.9, which lies behind a short text. An element that isn't
 * visible has no box, and the call throws.
 */
const at = async (selector: string, x = 0.5) => {
  const box = (await page.locator(selector).first().boundingBox())!;
  return [box.x + box.width * x, box.y + box.height / 2] as const;
};
const clickAt = async (selector: string, x?: number) => page.mouse.click(...(await at(selector, x)));
/**
 * Comes from 60 pixels left and 40 below in 8 steps, so the page sees a moving pointer and not a
 * jump. With a `rest` of 0 it goes on to the other side; otherwise it stays on the element while
 * the test types.
 */
async function cross(selector: string, rest: number): Promise<void> {
  const [x, y] = await at(selector);
  await page.mouse.move(x - 60, y + 40);
  await page.mouse.move(x, y, { steps: 8 });
  await wait(rest);
  if (!rest) await page.mouse.move(x + 60, y + 40, { steps: 8 });
}

describe("what is written goes on behind it", () => {
  // What each row does with the mouse or a key must leave the same result: the words typed
  // afterwards stand in the old line. They begin with a blank, which would press a button that has
  // the focus, and end in digits.
  it.each<[string, () => Promise<unknown>]>([
    ["the pointer crosses the printer", () => cross(printer, 0)],
    ["the pointer rests on the printer", () => cross(printer, 1000)],
    ["the pointer crosses the views", () => cross(views, 0)],
    ["the pointer rests on the views", () => cross(views, 1000)],
    ["a click on the hint below", () => clickAt(".status-text", 0.9)],
    ["a click between the keys below", () => page.mouse.click(3, 790)],
    ["a click on the top bar", () => clickAt(".top-bar h1", 0.9)],
    ["a click on the right panel", () => clickAt(".summary .panel-heading")],
    ["a click on the patient's name", () => clickAt(".patient-header h2", 0.05)],
    [
      "a double click on the patient's name",
      () => page.locator(".patient-header h2").dblclick({ position: { x: 20, y: 10 } }),
    ],
    ["a click on the insurer", () => clickAt(".patient-header .chip:last-of-type")],
    ["a click on a value of the summary", () => page.locator(".summary .chip").first().click()],
    ["a click on a message", () => page.getByRole("option").first().click()],
    ["a message's menu", () => page.getByRole("option").first().click({ button: "right" })],
    ["a message's ×", () => page.locator(".messages .remove").first().click()],
    [
      "the main menu",
      async () => {
        await page.getByLabel("Hlavné menu").first().click();
        await page.locator(".side-menu").waitFor();
        await page.keyboard.press("Escape");
      },
    ],
    ...["Alt+h", "Control+p"].map((key): [string, () => Promise<unknown>] => [
      `a search by ${key} that is clicked away`,
      async () => {
        // The search is opened by a key, so no mousedown has noted the text. `onFocusin` takes it
        // from `left` when the search line gets the focus, and the click that closes the search
        // leads back there.
        await page.keyboard.press(key);
        await page.locator(".search-bar.open").waitFor();
        await page.mouse.click(60, 600);
      },
    ]),
    ["a menu from which nothing is chosen", () => page.getByLabel("Typ záznamu").click()],
    [
      "another kind of record",
      async () => {
        await page.getByLabel("Typ záznamu").click();
        await page.locator(".actions-dropdown li").nth(1).click();
      },
    ],
    [
      "the payer's dialog",
      async () => {
        await page.locator(".payer").click();
        await page.getByRole("dialog").waitFor();
        await page.keyboard.press("Escape");
        // As long as a dialog's frame is in the document, `isBehindPanel` counts the text as
        // covered and the next letters would not be led to it.
        await page.getByRole("dialog").waitFor({ state: "detached" });
      },
    ],
  ])("%s", async (_name, move) => {
    await begin();
    await move();
    await doctor.type(" a unavený 12");
    await wait(100);
    // Asked once and not polled: after 100 ms the whole sentence has to be there, in one line and
    // with nothing beside it.
    expect(await doctor.lines()).toEqual(["t: Bolesti hlavy a unavený 12"]);
  });
});

// The caret goes back behind "hlav", Enter breaks the line there and "12" follows. `lines` shows
// no break between "hlav" and "12y", so the `br` elements are counted as well.
it("an Enter behind a menu that has opened under the pointer begins a line, and chooses nothing", async () => {
  await begin();
  await cross(views, 500);
  // The menu has to be open before the keys come, or the test would pass without a menu that could
  // take the Enter.
  await page.locator(".actions-dropdown").waitFor();
  await doctor.press("ArrowLeft", "Enter").type("12");
  await expect.poll(() => doctor.lines()).toEqual(["t: Bolesti hlav12y"]);
  expect(await page.locator(".session .dekurz div[data-name] br").count()).toBe(2);
});

it("a selected word is replaced, and one that is selected elsewhere can be copied", async () => {
  await begin();
  // Selects "hlavy". The mousedown keeps a copy of that range and `goOn` puts it back, so "brucha"
  // replaces the word instead of standing behind it.
  await doctor.press("Control+Shift+ArrowLeft");
  await clickAt(".patient-header h2", 0.05);
  await doctor.type("brucha");
  // The double click selects text outside the record, so `isSelecting` keeps the mouseup from
  // giving the focus back. The selection lives on for Control+C, and the next blank leads back to
  // the text.
  await page.locator(".patient-header h2").dblclick({ position: { x: 20, y: 10 } });
  expect(await page.evaluate(() => String(getSelection()).trim())).toBe("Milan");
  await page.keyboard.press("Control+c");
  await doctor.type(" ");
  await page.locator(".patient-header h2").dblclick({ position: { x: 20, y: 10 } });
  // For a paste `goOn` moves the focus, but the key isn't stopped: the browser itself then pastes
  // into the record, and not where the name was selected.
  await page.keyboard.press("Control+v");
  await doctor.type("1");
  // Runs of white space count as one blank, and `\s` also matches the no-break spaces that
  // editable text may hold.
  expect((await doctor.lines()).join().replace(/\s+/g, " ")).toBe("t: Bolesti brucha Milan1");
});

it("an accent finds its letter behind a message", async () => {
  await begin();
  await page.getByRole("option").first().click();
  // The accent and its letter come as two keys. The first one brings the focus back and is left to
  // the browser, which can then join both in the text.
  await strike(page, [..." ďalej"], () => 80);
  await expect.poll(() => doctor.lines()).toEqual(["t: Bolesti hlavy ďalej"]);
});

it("behind a closed message, Backspace and Delete work in the text, and the next message stays", async () => {
  await begin();
  await page.locator(".messages .remove").first().click();
  const left = page.getByRole("option", { name: "a druha správa" });
  // Backspace takes the "y" and brings the focus back, the arrow goes before the "v" and Delete
  // takes that: "hla", then "12". Had a key gone to the list of messages, the second one might be
  // missing below.
  await doctor.press("Backspace", "ArrowLeft", "Delete").type("12");
  await expect.poll(() => doctor.lines()).toEqual(["t: Bolesti hla12"]);
  expect(await left.count()).toBe(1);
});

it("F1 begins a line behind a clicked message, too", async () => {
  await begin();
  await page.getByRole("option").first().click();
  await doctor.press("F1").type("12");
  await expect.poll(() => doctor.lines()).toEqual(["t: Bolesti hlavy", "t: 12"]);
});

it("a clicked box is cleared by a space, and letters go on in the text beside it", async () => {
  await begin();
  await doctor.press("Control+l");
  const dialog = page.getByRole("dialog");
  const code = dialog.locator("input.input");
  await code.click();
  await doctor.type("12");
  const box = dialog.getByRole("checkbox");
  await box.check();
  // The box and the input stand in the same dialog, so `isTicking` leaves the blank to the box,
  // which is cleared. The "3" means nothing to a box and goes to the input: "12" becomes "123".
  await doctor.press("Space").type("3");
  expect([await box.isChecked(), await code.inputValue()]).toEqual([false, "123"]);
  await doctor.press("Escape");
});

it("a visit that was ticked in the history stays so, and the space behind it stands in the text", async () => {
  await begin();
  await doctor.open(called("Breza").id, "split");
  await doctor.press("End");
  const box = page.getByLabel("Vybrať dekurz").first();
  await box.click();
  // This box belongs to no form around the text, so the blank is written and the tick stays,
  // unlike in the dialog of the test before.
  await doctor.type(" a 12");
  await expect.poll(() => doctor.lines()).toEqual(["t: Bolesti hlavy a 12"]);
  expect(await box.isChecked()).toBe(true);
});

it("who goes on by keys from what he has clicked writes nowhere else", async () => {
  await begin();
  await page.getByRole("option").first().click();
  // The arrow moves the focus from the clicked row to something else. `onFocusin` sees a target
  // that wasn't clicked and forgets the text, so the "a" has nowhere to go.
  await doctor.press("ArrowDown").type("a");
  await page.getByLabel("Typ záznamu").click();
  await doctor.press("Escape", "Tab").type("1");
  expect(await doctor.lines()).toEqual(["t: Bolesti hlavy"]);
});

it("nothing is written to the patient whose line was left for another one's", async () => {
  await doctor.press("F7");
  const lines = page.locator(".patient-line");
  for (const lastName of ["Breza", "Orech"]) {
    // Control+A replaces what the search line may still hold from the patient before.
    await doctor.press("Alt+h").found().press("Control+a").type(lastName).found().press("Alt+c");
    await lines.filter({ hasText: lastName }).waitFor();
  }
  const reason = lines.filter({ hasText: "Breza" }).locator("input");
  await reason.click();
  await doctor.type("kontrola");
  await page.locator(".messages .panel-heading").click();
  await doctor.type(" 1");
  // The mousedown falls on a line that doesn't contain the noted input, so the place is forgotten
  // and the "2" is lost rather than added to the other patient's reason.
  await lines.filter({ hasText: "Orech" }).locator(".name").click();
  await doctor.type("2");
  expect(await reason.inputValue()).toBe("kontrola 1");
});

it("a line of a form keeps its caret, too", async () => {
  await begin();
  const summary = page.getByLabel("Zhrnutie");
  await summary.click();
  // The caret stands between "boles" and "t". An input keeps it by itself, and `goOn` restores a
  // range only for editable text, so "1" and "2" come there one behind the other.
  await doctor.type("bolest").press("ArrowLeft");
  await clickAt(".patient-header h2", 0.05);
  await doctor.type("1");
  await page.getByRole("option").first().click();
  await doctor.type("2");
  expect(await summary.inputValue()).toBe("boles12t");
  expect(await doctor.lines()).toEqual(["t: Bolesti hlavy"]);
});

it("a key that is shown can be clicked: the caret stays, and F6 closes the visit once", async () => {
  await begin();
  await page.locator(".key-legend", { hasText: "F1" }).dblclick();
  expect(await doctor.lines()).toEqual(["t: Bolesti hlavy", "t:"]);
  await doctor.press().add("vd", "I10").press("F1").add("vv", "62");
  await page.locator(".key-legend", { hasText: "F6" }).dblclick();
  await page.getByRole("button", { name: "Potvrdiť" }).click();
  const { id } = called("Breza");
  const states = async () =>
    (await practice.records(id)).filter(({ u }) => u === "doktor").map(({ state }) => state);
  // Just one record of the doctor, in state 1: the second click of the pair has neither closed the
  // visit again nor begun another one.
  await expect.poll(states).toEqual([1]);
});

it("a double click on what opens the search leaves it open", async () => {
  await doctor.settled();
  await begin();
  for (const opener of [page.locator(printer), page.locator(".key-legend", { hasText: "F5" })]) {
    await opener.dblclick();
    await doctor.press().found();
    await page.mouse.click(60, 600);
    // The second opener has to find the search closed, or its double click would prove nothing.
    await page.locator(".search-bar.open").waitFor({ state: "detached" });
  }
});

it("the form of an appointment is not confirmed by a space of its note, and books by a click on its key", async () => {
  await doctor.settled();
  await doctor.press("F8");
  const slot = page.locator('.cal-slot[data-time="10:00:00"]');
  await slot.scrollIntoViewIfNeeded();
  const { y } = (await slot.boundingBox())!;
  // The height comes from the row of ten o'clock and the horizontal place from the third lane, as
  // `nth` counts from 0. The 5 pixels keep the click inside the row.
  await page.mouse.dblclick((await at(".cal-lane[data-date] >> nth=2"))[0], y + 5);
  await page.locator('.appointment-edit [data-name="text"]').click();
  await doctor.type("prvá");
  await cross(printer, 300);
  // The blank at the beginning is what matters: it must go into the note and not press a button of
  // the form.
  await doctor.type(" kontrola po úraze");
  await expect
    .poll(() => page.locator('.appointment-edit [data-name="text"]').textContent())
    .toBe("prvá kontrola po úraze");
  await page.locator(".key-legend", { hasText: /Objednať$/ }).click();
  await page.locator(".page-calendar").waitFor();
  const booked = () => practice.call("GET", "/appointments");
  await expect
    .poll(booked)
    .toContainEqual(expect.objectContaining({ description: "prvá kontrola po úraze" }));
});
