/** Many people click everything twice. They get what they pointed at, once, and their next words go there. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, describe, expect, it } from "vitest";
import { startStandIn } from "../demo/services/start.ts";
import { dateToMonthId, monthToString } from "../shared/month.ts";
import { openPractice, type Practice, type PracticeWindow } from "../test/practice.ts";
import { shareForTries } from "../test/tries.ts";

let practice: Practice;
let doctor: PracticeWindow;
let page: Page;

shareForTries(async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-double-click-"));
  const waitingRoom = await startStandIn("ecasenka", folder);
  practice = await openPractice({ settings: waitingRoom.settings });
  doctor = await practice.openWindow();
  page = doctor.page;
  // Closes in the reverse order: the practice uses the settings of the waiting room, and the
  // waiting room was started with the folder.
  return async () => {
    await practice.close();
    await waitingRoom.stop();
    rmSync(folder, { recursive: true });
  };
});
afterAll(() => expect(doctor.faults).toEqual([]));

/**
 * An unknown name gives undefined despite the assertion, and fails where a property of it is first
 * read.
 */
const called = (name: string) => practice.patients.find(({ lastName }) => lastName === name)!;
const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
/**
 * Gives a point in the window and not an element, so that a later press hits whatever lies there
 * by then. An element at x 10 that is 40 wide gives x 30. The wait comes first because an element
 * that is not visible has no box.
 */
const middle = async (element: Locator): Promise<[x: number, y: number]> => {
  await element.waitFor();
  const { x, y, width, height } = (await element.boundingBox())!;
  return [x + width / 2, y + height / 2];
};

/** What the first press closes has gone by the second one. */
async function clickTwice([x, y]: [x: number, y: number], { mouse } = page): Promise<void> {
  await mouse.move(x, y);
  // The count becomes the `detail` of the mouse events, by which `hear` in double-click.ts tells a
  // second press from a first one. The pause after each press gives the page time to close or move
  // what was hit, while the mouse stays where it is.
  for (const clickCount of [1, 2]) {
    await mouse.down({ clickCount });
    await mouse.up({ clickCount });
    await wait(100);
  }
}

const lists = () => page.locator(".editor-dropdown");
const field = (name: string) => page.locator(`.session [data-name="${name}"]`);
const openPatient = () => page.locator(".patient-header h2").textContent();

/** A new visit of his, with these lines. */
async function begin(...texts: string[]): Promise<void> {
  // Visits of his that are still open are ended first, so that opening him starts with an empty
  // record and not with the lines of the test before.
  await practice.endVisits(doctor, called("Breza"));
  await doctor.open(called("Breza").id);
  // The first text goes where the caret already is, as its index 0 is falsy; F1 precedes the later
  // ones. So "Bolesti", "od." becomes: type, F1, type.
  for (const [place, text] of texts.entries()) await doctor.press(...(place ? ["F1"] : [])).type(text);
}

/** Where a word stands in the record. */
const placeOf = (word: string) =>
  page.evaluate((wanted) => {
    // Looks through the text nodes in document order and takes the first occurrence, so a short
    // word such as "y" means the first one in the record. A word that is split between two nodes
    // is not found. The range gives the box of the word alone, not of its whole line.
    const texts = document.createTreeWalker(
      document.querySelector(".session .dekurz")!,
      NodeFilter.SHOW_TEXT,
    );
    while (texts.nextNode()) {
      const at = texts.currentNode.textContent!.indexOf(wanted);
      if (at < 0) continue;
      const range = document.createRange();
      range.setStart(texts.currentNode, at);
      range.setEnd(texts.currentNode, at + wanted.length);
      const { x, y, width, height } = range.getBoundingClientRect();
      return [x + width / 2, y + height / 2] as [number, number];
    }
    throw new Error(`${wanted} is not shown`);
  }, word);

it("a wish's menu opens its patient, and begins no visit for the next one", async () => {
  await doctor.press("F7");
  await page.getByRole("button", { name: "Požiadavky: 2" }).press("Enter");
  const message = page.getByRole("option", { name: "Požiadavky na vystavenie receptu" });
  const viewer = await doctor.windowAfter(() => message.press("Enter"));
  await viewer.locator(".grid:focus").waitFor();
  const [first, second] = await viewer.locator(".grid-row").allInnerTexts();
  expect([first, second]).toEqual([expect.stringContaining("Dubový"), expect.stringContaining("Klenová")]);
  // Taken before the menu opens. If the second press reached her row, a visit would begin and this
  // list would differ at the end.
  const records = await practice.records(called("Klenová").id);
  await viewer.getByText("Jozef").click({ button: "right" });
  await clickTwice(await middle(viewer.getByRole("menuitem", { name: "Editácia údajov pacienta" })), viewer);
  await expect.poll(openPatient).toBe("Jozef Dubový");
  await viewer.close();
  // The comparison has to wait until the window has come to rest and saved, or a visit that begins
  // late would go unnoticed.
  await doctor.settled();
  await doctor.saved();
  expect(await openPatient()).toBe("Jozef Dubový");
  expect(await practice.records(called("Klenová").id)).toEqual(records);
});

it("a menu of the waiting room moves one person, and opens none; a line opens its own", async () => {
  const names = ["Breza", "Slivka", "Agát", "Topoľ", "Orech", "Klenová", "Jedľa"];
  // Replaces the whole queue. The entries are keyed by their query, and `order` follows the
  // position in the given list.
  const queue = (all: string[]) => {
    const entries = all.map((name, order) => {
      const { code, firstName, lastName } = called(name);
      const query = `@pacient kod=${code}`;
      return [query, { query, code, firstName, lastName, reason: "", order, past: false }] as const;
    });
    return practice.call("POST", "/stacks/start-new", { patients: Object.fromEntries(entries) });
  };
  await doctor.press("F7");
  await queue(names);
  const lines = page.locator(".patient-line");
  // The bold text begins with the last name, so its first word is enough to compare with `names`.
  const shown = async () => (await lines.locator("b").allTextContents()).map((name) => name.split(" ")[0]);
  await expect.poll(shown).toEqual(names);
  await lines.nth(1).click({ button: "right" });
  const later = await middle(lists().getByText("Vybav neskôr"));
  // Makes sure that the menu item really lies over a patient's line. Otherwise the second press
  // would have nothing to hit underneath, and the test would pass without proving anything.
  const isAbove = await lines.evaluateAll(
    (all, [x, y]) => document.elementsFromPoint(x, y).some((element) => all.includes(element)),
    later,
  );
  expect(isAbove).toBe(true);
  await clickTwice(later);
  // Slivka has gone from the second place to the third, and the order of the others is as before.
  await expect.poll(shown).toEqual(["Breza", "Agát", "Slivka", ...names.slice(3)]);
  await doctor.settled();
  expect(await page.locator(".page-stack").isVisible()).toBe(true);
  // Somebody comes between the two presses.
  await page.mouse.click(...(await middle(lines.nth(3).locator("b"))));
  // The first press was on Topoľ, in the fourth line. With Dubový in front, and the others back in
  // the order of `names`, the fourth line is now Agát. The second press comes at the same point
  // with a count of 2, but on another row than the first, so nobody is opened.
  await queue(["Dubový", ...names]);
  await expect.poll(async () => (await shown())[0]).toBe("Dubový");
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await doctor.settled();
  expect(await page.locator(".page-stack").isVisible()).toBe(true);
  // Topoľ is in the fifth line by now, and both presses hit the same row, so this one does open.
  await clickTwice(await middle(lines.nth(4).locator("b")));
  await doctor.inEditor();
  expect(await openPatient()).toContain("Topoľ");
});

it("a section that is chosen over another field gets the words that follow", async () => {
  await begin("");
  const size = page.viewportSize()!;
  await page.setViewportSize({ width: 1024, height: 700 });
  await doctor.press("F1", "F2").listed();
  const date = await middle(page.locator(".session-bar .time"));
  const row = lists().locator("li", { hasText: "Záver" });
  // Scrolls the list until the middle of the row is level with the date. With the row at 300, 20
  // high, and the date at 110, it scrolls by 300 + 10 - 110 = 200. The presses at the date then
  // hit the row first, and the date once the list has closed.
  await row.evaluate((element, y) => {
    const { top, height } = element.getBoundingClientRect();
    element.parentElement!.scrollTop += top + height / 2 - y;
  }, date[1]);
  await clickTwice(date);
  await doctor.type("Bez nálezu");
  await expect.poll(() => doctor.lines()).toContain("z: Bez nálezu");
  // The later tests use the same page, so it gets its former size back.
  await page.setViewportSize(size);
});

describe("of a reason", () => {
  it("one remembered doctor is deleted, and not the next one as well", async () => {
    await begin("od.");
    const remembered = () =>
      page.evaluate(() => Object.keys(JSON.parse(localStorage.getItem("expandHistory")!).od));
    // Writes three doctors straight into the storage, so that the list has a row after the one
    // that is deleted. The list is closed and opened again afterwards.
    await page.evaluate(() => {
      const doctors = ["Adamec", "Bielik", "Cibula"].map((value) => [
        value,
        { value: { value, itemId: value } },
      ]);
      localStorage.setItem("expandHistory", JSON.stringify({ od: Object.fromEntries(doctors) }));
    });
    await doctor.press("Escape", "F2").listed();
    // Once Bielik has gone, Cibula moves up under the mouse with a remove button of its own, which
    // the second press must not reach.
    await clickTwice(await middle(lists().locator("li", { hasText: "Bielik" }).locator(".remove")));
    expect(await remembered()).toEqual(["Adamec", "Cibula"]);
    await doctor.press("Escape");
  });

  it("the menu of the right button opens alone", async () => {
    await begin("Bolesti", "od.");
    await doctor.press("Escape");
    // The caret is put into another field first, so that the right button has to bring it to the
    // reason.
    await page.mouse.click(...(await placeOf("Bolesti")));
    await field("reason").click({ button: "right" });
    await expect.poll(() => doctor.caret()).toBe("reason:");
    // A second list might come with some delay. The pause gives it time to appear before the lists
    // are counted.
    await doctor.press().pause(200);
    expect(await lists().count()).toBe(1);
    await lists().getByText("Zduplikuj sekciu").waitFor();
    await doctor.press("Escape", "F2").listed();
    await lists().getByText("kontrola pacienta").click();
    await expect.poll(() => doctor.lines()).toContain("od: kontrola pacienta");
  });
});

it("the menu of a field where nobody has been yet opens alone, and no search over it", async () => {
  await begin("Bolesti", "vd.");
  await doctor.press().found().press("Escape", "F1").type("r.").found().press("Escape");
  await doctor.saved();
  // Leaving for the waiting room and coming back draws the visit anew, so that the two filled
  // fields have not had the caret since. The click into "Bolesti" afterwards keeps it away from
  // them.
  await doctor.press("F7");
  await page.locator(".page-stack").waitFor();
  await doctor.open(called("Breza").id);
  await page.mouse.click(...(await placeOf("Bolesti")));
  const section = (code: string) => page.locator(`.session section[data-type="${code}"]`);
  for (const clicked of [section("vd").locator('[data-name="id"]'), section("r").locator(".section-label")]) {
    await clicked.click({ button: "right" });
    await lists().getByText("Zduplikuj sekciu").waitFor();
    await doctor.press().pause(200);
    // One list, which is the menu, and no open search bar: the field gets the caret from the right
    // button, but its search must stay closed.
    expect([await lists().count(), await page.locator(".search-bar.open").count()]).toEqual([1, 0]);
    await doctor.press("Escape");
  }
});

it("the second press counts for nothing where another window had the first one, and has given way", async () => {
  await begin("Bolesti hlavy");
  const word = await placeOf("hlavy");
  const selected = () => page.evaluate(() => String(getSelection()));
  await page.mouse.click(...(await placeOf("Bolesti")));
  // Stands for the focus going to another window, and makes double-click.ts forget its first
  // press. The next press has a count of 2 and hits plain text, which is null there; null differs
  // from the forgotten undefined, so the press is swallowed and selects nothing.
  await page.evaluate(() => dispatchEvent(new Event("blur")));
  await page.mouse.move(...word);
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await selected()).toBe("");
  // Now the first press is heard here as well. Both find null, which counts as the same place, and
  // the browser selects the word as usual.
  await clickTwice(word);
  expect(await selected()).toBe("hlavy");
});

describe("beside an open search", () => {
  it("a click means what it hits: a word is selected, a letter deleted there", async () => {
    await begin("Bolesti", "Chodí na kontroly", "Pulz 72 za minútu");
    await doctor.press("F1").add("vv", "66");
    await doctor.press("Alt+h").type("nikto taky").found();
    // The double click selects "72", so the typed "66" takes its place.
    await clickTwice(await placeOf("72"));
    await doctor.type("66");
    await doctor.press("Alt+h").found();
    // The first "y" is at the end of "kontroly". Home goes to the beginning of that line, where
    // the capital "C" is deleted and a small one typed. The line with the code has to stay as it
    // was, although it holds a 66 too.
    await page.mouse.click(...(await placeOf("y")));
    await doctor.press("Home", "Delete").type("c");
    const lines = ["t: Bolesti", "t: chodí na kontroly", "t: Pulz 66 za minútu"];
    expect(await doctor.lines()).toEqual([...lines, expect.stringMatching(/^vv: \[66\].*, 1$/)]);
  });

  it("it only gives the caret back to the field that waits", async () => {
    await begin("Bolesti", "Chodí na kontroly", "Pulz 72 za minútu", "vd.");
    await doctor.press().found();
    // Here the search belongs to a field that still waits for its value. The click closes the
    // search, and the caret goes back to that field instead of to the number that was hit.
    await clickTwice(await placeOf("72"));
    await page.locator(".search-bar.open").waitFor({ state: "detached" });
    await expect.poll(() => doctor.caret()).toBe("id:");
  });
});

it("a question that is answered gives back all that was typed over it", async () => {
  await begin("Bolesti");
  const actions = [{ code: "UI_GET_DEBT", title: "Áno" }];
  await doctor.dispatch("redAddUiMessage", { text: "Chce pacient riešiť úhradu dlhu?", dialog: {}, actions });
  await page.getByRole("alertdialog").waitFor();
  // Begins with a space because the words continue the line that is already there.
  const words = " hlavy od rana, tlak meral doma a bol vysoky";
  // Typed key by key while the question is open. The words have to turn up in the record after the
  // answer, complete and in order.
  await page.keyboard.type(words, { delay: 50 });
  await clickTwice(await middle(page.getByRole("button", { name: "Zrušiť" })));
  await expect.poll(() => doctor.lines()).toEqual([`t: Bolesti${words}`]);
});

it("the key at a date shows the calendar, which then turns two months on", async () => {
  await begin("pn.");
  await doctor.press("Tab");
  await clickTwice(await middle(page.locator(".key-legend", { hasText: "F2" })));
  const calendar = page.locator(".date-picker");
  await clickTwice(await middle(calendar.getByText("›")));
  // The field shows a month counted from 1, while Date counts from 0, so `month + 1` is two months
  // on: 3 for March gives 4, which is May. December gives 13, which Date carries over to February
  // of the next year.
  const [, month, year] = (await field("date").innerText()).split(".").map(Number);
  const shown = monthToString(dateToMonthId(new Date(year!, month! + 1)));
  expect(await calendar.locator(".title").innerText()).toBe(shown);
  await doctor.press("Escape");
});
