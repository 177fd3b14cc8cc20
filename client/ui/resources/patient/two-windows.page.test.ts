/** Two people write into one visit at the same moment. */
import type { Page } from "playwright-core";
import { afterAll, beforeEach, expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";
import { shareForTries } from "../../../../test/tries.ts";

let practice: Practice;
let window: PracticeWindow;
let other: PracticeWindow;
let patient: string;
/**
 * Index of the next patient not yet used. It moves on before each test, so that no test finds what
 * another has written.
 */
let lastPatient = 0;

shareForTries(async () => {
  practice = await openPractice();
  // Starts again from the first patient, because the practice has just been opened anew.
  lastPatient = 0;
  [window, other] = [await practice.openWindow(), await practice.openWindow()];
  return () => practice.close();
});
afterAll(() => expect([...window.faults, ...other.faults]).toEqual([]));

/** Nothing that is written there reaches the server before the given function is called. */
async function holdSaves(page: Page): Promise<() => void> {
  // The promise's executor runs at once, so release is already the real resolver when it is
  // returned.
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route("**/patients/*/hrs/*", async (route) => {
    // Only PUT requests wait; reading goes on, so the held window still receives what the other
    // one has saved. After the release the promise stays resolved, and later saves pass without
    // delay.
    if (route.request().method() === "PUT") await released;
    await route.continue();
  });
  return release;
}

/** Codes of diagnoses and procedures, as they stand one below the other. */
const codesIn = (lines: readonly string[]): string[] =>
  lines.flatMap((line) => /^v[dv]: \[(.+?)\]/.exec(line)?.[1] ?? []);
const shown = async (...windows: PracticeWindow[]): Promise<string[][]> =>
  Promise.all(windows.map(async (one) => codesIn(await one.lines())));
/**
 * Reads the open visit from the server and puts diagnoses and procedures into one sequence by
 * their order. Each is written like a line on the screen, so codesIn can read both and the results
 * can be compared directly.
 */
const stored = async (): Promise<string[]> => {
  const record = (await practice.records(patient)).find(({ state, u }) => state === 0 && u === "doktor");
  const { vd = [], vv = [] } = record?.data ?? {};
  const sections = [...vd, ...vv].sort((a, b) => a.order - b.order);
  return codesIn(sections.map(({ props, value }) => `${props.type}: ${value["id"]?.value}`));
};

beforeEach(async () => {
  patient = practice.patients[lastPatient++]!.id;
  await window.open(patient);
  // The first diagnosis is saved before the other window opens the visit, so both begin with the
  // same stored state.
  await window.press().add("vd", "I10");
  await window.saved();
  await other.open(patient);
  for (const one of [window, other]) await one.press("Control+End", "F1").inEditor();
});

it("gives an answer of the search to the section that asked, whatever number it has by then", async () => {
  const release = await holdSaves(window.page);
  await window.type("vv.").found().type("60").found();
  await other.press().add("vd", "J06.9");
  await other.saved();
  // The other diagnosis must have arrived while the search is still open, since it is this arrival
  // that can change the section's number. Only then is the answer chosen with Enter.
  await expect.poll(() => shown(window)).toEqual([["I10", "J06.9"]]);
  await window.press("Enter").inEditor();
  release();
  await window.saved();
  // The procedure belongs below I10, where the search was begun, and not behind the diagnosis that
  // came in meanwhile.
  expect(await stored()).toEqual(["I10", "60", "J06.9"]);
  await expect.poll(() => shown(window, other)).toEqual([await stored(), await stored()]);
});

it.each(["first", "last"])("keeps each procedure under its diagnosis, when it is saved %s", async (turn) => {
  // Saves are held in the window that is to be second. With "first", window saves at once and
  // other waits; with "last" it is the reverse. The stored order must be the same both times.
  const [one, two] = turn === "first" ? [window, other] : [other, window];
  const release = await holdSaves(two.page);
  await window.press().add("vv", "60");
  await other.press().add("vd", "J06.9").press("F1").add("vv", "157");
  await one.saved();
  release();
  await two.saved();
  expect(await stored()).toEqual(["I10", "60", "J06.9", "157"]);
  await expect.poll(() => shown(window, other)).toEqual([await stored(), await stored()]);
});

it("keeps the day, the title and the number that one window gave the visit, while the other one writes on", async () => {
  const release = await holdSaves(other.page);
  await other.type("Kasle");
  const time = window.page.locator(".session input.time");
  await time.click();
  // The time typed is local: 09:15 on a winter day is stored as 08:15 UTC. The Tab leads on to the
  // summary, which takes the next words.
  await window.press("Control+a").type("30.12.2026 09:15").press("Tab").type("Kontrola");
  await window.page.locator(".session-bar .payer").click();
  await window.page.locator('.patient-code [name="code"]').fill("7602161234");
  await window.page.getByText("Potvrdiť").click();
  await window.saved();
  // The held save of the other window began before the changes above. It must add its text without
  // putting the old time, summary or code back.
  release();
  await other.saved();
  const own = async () =>
    (await practice.records(patient)).find(({ state, u }) => state === 0 && u === "doktor");
  const chosen = { time: "2026-12-30T08:15:00.000Z", summary: "Kontrola", code: "7602161234" };
  expect(await own()).toMatchObject(chosen);
  await expect.poll(() => window.lines()).toContain("t: Kasle");
  const shownIn = (one: PracticeWindow) =>
    one.page
      .locator(".session input")
      .evaluateAll((all) => all.map((input) => (input as HTMLInputElement).value));
  await expect.poll(() => shownIn(other)).toEqual(["30.12.2026 09:15", "Kontrola"]);
  // Nobody writes there now.
  await window.page.getByPlaceholder("Zhrnutie").fill("Kontrola tlaku");
  await window.saved();
  await expect.poll(() => shownIn(other)).toEqual(["30.12.2026 09:15", "Kontrola tlaku"]);
});

it("leads back from the history to the section that was being written", async () => {
  const release = await holdSaves(window.page);
  await window.press().add("vv", "60").press("F1").type("Bez teploty");
  await window.press("Alt+k", "Alt+h");
  // The section is no longer on the screen when the other window's change comes in, so the place
  // to return to has to be kept elsewhere.
  await window.page.locator(".session").waitFor({ state: "detached" });
  await other.press().add("vd", "J06.9").press("F1").type("Kasle");
  await other.saved();
  release();
  await window.saved();
  await window.press("Alt+k", "Alt+v").inEditor();
  // A single character shows where the caret is: it must end up behind "Bez teploty" and not in
  // the other person's text.
  await window.type("!");
  await window.saved();
  const record = (await practice.records(patient)).find(({ state, u }) => state === 0 && u === "doktor");
  const texts = record?.data?.["t"]?.map(({ value }) => value["t"]?.value.replace("<br>", ""));
  // Empty sections are dropped and the rest sorted, as the order of the two texts does not matter
  // here.
  expect(texts?.filter(Boolean).sort()).toEqual(["Bez teploty!", "Kasle"]);
});

it("still deletes no value that nobody has chosen, when the other window has saved meanwhile", async () => {
  // The counter has already moved on, so this is a patient that the test does not otherwise use.
  // Going there and back opens the visit afresh, with nothing chosen in it.
  await window.open(practice.patients[lastPatient]!.id);
  await window.open(patient);
  await other.type("Kasle");
  await other.saved();
  await expect.poll(() => window.lines()).toContain("t: Kasle");
  // The other window's save has been taken in by now. The key must still leave I10 in place.
  await window.press("Backspace");
  expect(await shown(window)).toEqual([["I10"]]);
});
