/*
 * Drives the history of one patient in an open window by keys, clicks and menus, and reads the
 * outcome from the page. The tests share one practice and one window and run in the order written,
 * so folding, loaded records and the mask carry over: the second test counts on the 81 records
 * that the first one loaded. What the page does after a delay is polled, while plain expectations
 * stand where the result must be there at once. Faults gathered by the window are checked at the
 * very end.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { copiedBy } from "../../../../test/keyboard.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";

let practice: Practice;
let window: PracticeWindow;
/** Twenty years of records. */
let patient: string;

/**
 * The place counts headers of masked records too, and is -1 while no header has the focus.
 */
const focused = () =>
  window.page.evaluate(() =>
    [...document.querySelectorAll(".history-header")].indexOf(document.activeElement as Element),
  );
const lines = () => window.page.locator(".history-entry:not(.masked)").count();
const legend = () => window.page.locator(".legend").textContent();
const record = (place: number) => window.page.locator(".history-entry").nth(place);

beforeAll(async () => {
  practice = await openPractice();
  window = await practice.openWindow();
  patient = practice.patients.find(({ lastName }) => lastName === "Dubový")!.id;
  await window.open(patient, "history");
});
afterAll(async () => {
  // The practice is closed first, so that faults which turn up until then are still compared.
  await practice.close();
  expect(window.faults).toEqual([]);
});

it("is walked through, unfolded and extended by keys", async () => {
  await expect.poll(focused).toBe(0);
  await record(0).getByText("Vykázaný výkon").waitFor();
  // ArrowDown goes from 0 to 1, PageDown five further to 6, and ArrowUp back to 5.
  await window.press("ArrowDown", "PageDown", "ArrowUp");
  expect(await focused()).toBe(5);
  await window.press("Home", "Enter");
  await expect.poll(() => record(0).locator(".history-preview").count()).toBe(0);
  // Counted before the rest is loaded, since the legend has to name this part of the 81.
  const shown = await lines();
  expect(await legend()).toContain(`${shown} z 81`);
  await window.press("Alt+Shift+PageDown");
  await expect.poll(lines).toBe(81);
  expect(await legend()).toContain("81 z 81 (všetko)");
  // PageDown on the last record must stay there: 81 records end at place 80.
  await window.press("End", "PageDown");
  expect(await focused()).toBe(80);
  await window.press("Home", "Control+-");
  await expect.poll(() => window.page.locator(".history-preview").count()).toBe(0);
  await window.press("Control++");
  await expect.poll(() => window.page.locator(".history-preview").count()).toBe(81);
});

it("changes sections of closed records, and is then walked through behind a mask that shows these alone", async () => {
  // Two places with an unmarked one between them, so that the walk behind the mask has something
  // to skip.
  for (const place of [2, 4]) {
    await record(place).scrollIntoViewIfNeeded();
    await record(place).getByText("Subj.:").click({ button: "right" });
    await window.page.getByText("upraviť komentár").click();
    await window.page.getByLabel("komentár").fill("volať");
    await window.press("Enter");
    // Hovering waits for the comment's mark to be rendered, so the change has arrived before the
    // next record is touched.
    await record(place).locator("aside .comment").hover();
    await window.page.locator("#editor-message", { hasText: "volať" }).waitFor();
  }

  // The cursor is put on a record that the mask is going to hide; it then has to move to place 2,
  // the first one left.
  await record(0).locator(".history-header").click();
  await window.dispatch("toggleMaskPanelModes", "withCommentOrPriority" as never);
  await window.press("Alt+f");
  await expect.poll(lines).toBe(2);
  await expect.poll(focused).toBe(2);
  // One step leads from 2 to 4, as the masked record at 3 is passed over.
  await window.press("ArrowDown");
  expect(await focused()).toBe(4);
  await window.press("Alt+f");
  await expect.poll(lines).toBe(81);
});

it("shows what can be done with a record on its text, too, where nothing is selected to be copied", async () => {
  const { page } = window;
  const text = record(0).getByText("Dýchanie čisté").first();
  const change = page.getByText("Upravovať výkazníctvo");
  // A double click selects a word, and with a selection the record's menu must stay away. The
  // plain click further down drops the selection again.
  await text.dblclick();
  await text.click({ button: "right" });
  // An entry that should not come can't be waited for, so the count is taken after a pause.
  await window.press().pause();
  expect(await change.count()).toBe(0);
  await text.click();
  await text.click({ button: "right" });
  await change.click();
  // Where he may only look, he learns where he can write.
  await page.getByText("Vyšetrenie opravíte v histórii").waitFor();
});

it("shows one question's mask for its patient alone", async () => {
  const { page } = window;
  const hidden = () => page.locator(".mask-panel [name=hide]").inputValue();
  // Asks from the menu of a laboratory section for its history, which writes a mask beginning with
  // "*,lv" into the panel.
  const ask = async () => {
    const result = page.locator('.history-entry:not(.masked) [data-type="lv"] .section-label').first();
    await result.scrollIntoViewIfNeeded();
    await result.click({ button: "right" });
    await page.getByText("historické záznamy").click();
    await expect.poll(hidden).toMatch(/^\*,lv/);
  };
  const next = practice.patients.find(({ id }) => id !== patient)!.id;
  // Loads and unfolds all records again, so that counts taken before and after a change of patient
  // can be compared.
  const reopen = async () => {
    await window.open(patient, "history");
    await window.press("Alt+Shift+PageDown", "Control++");
    await expect.poll(legend).toContain("(všetko)");
  };

  // Whatever ran before, also a question that nobody ended.
  await window.open(next, "history");
  // Sets the mode and closes the panel through the store, whichever state the earlier tests left.
  await window.dispatch("toggleMaskPanelModes", "all" as never);
  await window.dispatch("showMaskPanel", false as never);
  // The panel was closed, and comes back to that also after a second question.
  await reopen();
  const shown = await lines();
  await ask();
  await expect.poll(lines).toBeLessThan(shown);
  // The second question comes on top of the first; leaving the patient must lead back to the state
  // before both, not to the first question's mask.
  await ask();
  await window.open(next, "history");
  await expect.poll(() => page.locator(".mask-panel").count()).toBe(0);
  await reopen();
  await expect.poll(lines).toBe(shown);

  // The doctor's own mask is there again, also after a restart in the middle of the question.
  await window.press("Alt+f");
  await page.locator(".mask-panel [name=hide]").fill("r");
  await window.press("Enter");
  await ask();
  await window.open(next, "history");
  await expect.poll(hidden).toBe("r");
  await reopen();
  await ask();
  // The reload comes while the question's mask is in the panel, so the doctor's "r" has to outlast
  // the page.
  await window.reload();
  await window.open(next, "history");
  await window.press("Alt+f");
  await expect.poll(hidden).toBe("r");

  // What he has written into the panel since is his own as well.
  await reopen();
  await ask();
  // Typed while the question's mask is shown, so "vd" takes the place of both that mask and the
  // earlier "r".
  await page.locator(".mask-panel [name=hide]").fill("vd");
  await window.press("Enter");
  await window.open(next, "history");
  await expect.poll(hidden).toBe("vd");
  // Empties the field and presses Alt+f, so that the tests below don't start behind this mask.
  await page.locator(".mask-panel [name=hide]").fill("");
  await window.press("Enter", "Alt+f");
  await reopen();
});

it("stays in the section whose priority is changed by keys", async () => {
  const section = () =>
    window.page.evaluate(() => document.activeElement?.closest("section")?.getAttribute("data-type"));
  await record(0).getByText("Vykázaný výkon").waitFor();
  await record(0).locator(".history-header").click();
  await window.press("ArrowRight", "ArrowDown");
  const type = await section();
  // The comment stands first in the section's menu and the priorities follow, so the arrows lead
  // to a priority.
  await window.press("Enter").listed().press("ArrowDown", "ArrowDown", "Enter");
  await record(0).locator(`section[data-type="${type}"][data-priority]`).waitFor();
  await window.settled();
  // Rendering replaces the section's elements. The pause leaves time for a late replacement, which
  // could take the focus away.
  await window.press().pause(300);
  expect(await section()).toBe(type);
});

it("is copied from as text", async () => {
  await record(0).getByText("Prichádza na kontrolu.").click({ clickCount: 3 });
  const copied = await copiedBy(window.page, () => window.press("Control+Shift+c"));
  expect(copied).toContain("Prichádza na kontrolu.");
});

it("opens a record for writing, also one that is closed", async () => {
  await record(0).locator(".history-header").click();
  await window.press("Alt+Enter");
  await window.inEditor();
  expect((await window.lines()).join()).toContain("Prichádza na kontrolu.");
  await window.press("F6");
  await expect.poll(() => window.page.locator(".history").isVisible()).toBe(true);
  await window.press("Alt+Insert");
  await window.inEditor();
  expect(await window.lines()).toEqual(["t:"]);
});

it("is walked through from a new record while that is being stored", async () => {
  await window.open(patient, "split");
  await window.type("Nový.");
  await record(0).locator(".history-header").click();
  // The key begins with "hr-" until the record is stored and changes then. The cursor has to
  // survive that change, so ArrowDown still goes from 0 to 1.
  expect(await record(0).getAttribute("data-key")).toMatch(/^hr-/);
  await expect.poll(() => record(0).getAttribute("data-key")).not.toMatch(/^hr-/);
  await window.press("ArrowDown");
  expect(await focused()).toBe(1);
});
