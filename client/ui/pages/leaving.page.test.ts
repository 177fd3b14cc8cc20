/** What the browser's own keys do to a window that somebody works in: back, loading anew, closing. */
import type { Dialog } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let doctor: PracticeWindow;

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
});
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

const address = () => doctor.page.evaluate(() => location.hash);
/**
 * The address changes a moment after the key or the step back, so it is asked for until it fits.
 */
const isAt = (expected: string) => expect.poll(address).toBe(expected);
const waitingRoom = () => doctor.page.locator(".page-stack");

/**
 * Goes by the address, as a link would, which leaves an entry in the browser's history. It returns
 * when the keys reach the form.
 */
async function openSettings(): Promise<void> {
  await doctor.page.evaluate(() => {
    location.hash = "#/config";
  });
  await doctor.press().inForm();
}

/** Whether the browser asks before it loads the page anew. Whoever is asked stays. */
async function asksBeforeReload(): Promise<boolean> {
  const { page } = doctor;
  // Two events compete: a dialog means that the browser asks, a load that it didn't. Whichever
  // comes first takes both listeners off again, so that neither answers for a later call. The
  // dialog is dismissed before the promise resolves, and the page is then free for the next keys.
  const isAsked = await new Promise<boolean>((resolve) => {
    const end = (answer: boolean) => {
      page.off("dialog", onDialog).off("load", onLoad);
      resolve(answer);
    };
    const onDialog = (dialog: Dialog) => void dialog.dismiss().then(() => end(true));
    const onLoad = () => end(false);
    page.on("dialog", onDialog).on("load", onLoad);
    // As with the browser's own key: it is let go a moment before the page hears that it has to end.
    void page
      .evaluate(() => addEventListener("keyup", () => location.reload(), { once: true }))
      .then(() => page.keyboard.press("Control"));
  });
  // Without a question the page has really been loaded anew, and nothing can be typed until it is
  // shown.
  if (!isAsked) await doctor.shown();
  return isAsked;
}

it("back from the waiting room leads past the patient who was open, and makes no new one", async () => {
  await doctor.press("F8");
  await doctor.page.locator(".page-calendar .cal-lane").first().waitFor();
  await doctor.open(practice.patients[0]!.id);
  await doctor.type("Bolesti hlavy");
  await doctor.press("F7");
  await waitingRoom().waitFor();
  await doctor.saved();
  await doctor.page.goBack();
  // Typed at once after the step back, when no patient is open any more. If these words began a
  // new patient, the pause would give him time to be stored, and the count below would be one too
  // many.
  await doctor.type("od rana").pause(300);
  await isAt("#/stack");
  await waitingRoom().waitFor();
  await doctor.page.goBack();
  await isAt("#/calendar");
  expect(await practice.call("GET", "/patients")).toHaveLength(practice.patients.length);

  await doctor.open(practice.patients[0]!.id);
  // The second half comes from a patient to the settings and loads the page there. Escape has to
  // find its way to the waiting room even though the page has started afresh.
  await openSettings();
  await doctor.saved();
  await doctor.reload();
  await doctor.press().inForm();
  await doctor.press("Escape");
  await waitingRoom().waitFor();
  await isAt("#/stack");
});

it("loading anew asks about changed settings, not about those that were only looked at", async () => {
  const telephone = doctor.page.locator('section[data-type="a_details"] [data-name="telephone"]');
  await doctor.saved();
  await openSettings();
  // Moves through the fields without changing one, which must not count as a change.
  await doctor.press("Tab", "Tab", "Shift+Tab");
  expect(await asksBeforeReload()).toBe(false);
  await doctor.press().inForm();
  await telephone.click();
  // Selects the line from its beginning to its end and empties it, so the number below is known
  // exactly.
  await doctor.press("Home", "Shift+End", "Delete").type("+4219001");
  expect(await asksBeforeReload()).toBe(true);
  // The caret has to be where it was before the question: "+4219001" and "22" give "+421900122".
  await doctor.type("22");
  expect(await telephone.textContent()).toBe("+421900122");
  // The mouse's button is easily pressed twice.
  const question = doctor.page.getByText("Nastavenia nie sú uložené.");
  await doctor.page.evaluate(() => history.back());
  await question.waitFor();
  await doctor.page.evaluate(() => history.back());
  // The second step back must not put a second question behind the first. One Escape has to be
  // enough, and the 3 typed afterwards lands at the end of the same field.
  await doctor.press().pause(300).read().press("Escape");
  await question.waitFor({ state: "detached" });
  await doctor.type("3");
  expect(await telephone.textContent()).toBe("+4219001223");
  await doctor.press("Escape");
  await telephone.waitFor({ state: "detached" });
  expect(await asksBeforeReload()).toBe(false);
});

it("loading anew and logging out ask about a half-written appointment, which comes back with all its words", async () => {
  const { page } = doctor;
  const text = page.locator('.appointment-edit [data-name="text"]');
  const heading = page.getByRole("heading", { name: "Rozpísaný termín" });
  // Opens a new appointment by a double click where the first day's lane crosses the row of 08:00.
  // The lane gives x, the slot gives y. The slot is scrolled into view before anything is
  // measured, because the boxes and the mouse both count from the edge of the visible page.
  const openForm = async () => {
    await doctor.press("F8");
    await page.locator('.cal-slot[data-time="08:00:00"]').scrollIntoViewIfNeeded();
    await page.locator(".cal-lane[data-date]").first().waitFor();
    const { x = 0, width = 0 } = (await page.locator(".cal-lane[data-date]").first().boundingBox()) ?? {};
    const { y = 0, height = 0 } = (await page.locator('.cal-slot[data-time="08:00:00"]').boundingBox()) ?? {};
    await page.mouse.dblclick(x + width / 2, y + height / 2);
    await doctor.press().inForm();
    // The waiting list has the patient: nothing but the form is left to be asked about.
    await doctor.saved();
  };
  await doctor.open(practice.patients[1]!.id);
  await openForm();
  // A form that was only opened has nothing to lose. The page is loaded anew here, which is why
  // patient and form are opened again below.
  expect(await asksBeforeReload()).toBe(false);

  await doctor.open(practice.patients[1]!.id);
  await openForm();
  await text.click();
  await doctor.type("nalacno");
  expect(await asksBeforeReload()).toBe(true);
  await doctor.type(" s mamou");
  expect(await text.textContent()).toBe("nalacno s mamou");
  // Another form takes its place, for instance the one of a print.
  await doctor.press("Alt+h").type("@tlac objednavky").found().press("Enter").inForm();
  await page.getByRole("heading", { name: "Kalendár - Objednavky" }).waitFor();
  await doctor.press("Escape");
  await heading.waitFor();
  expect(await text.textContent()).toBe("nalacno s mamou");
  // A step back in the browser must not drop the words either: the same form is there again.
  await page.goBack();
  await heading.waitFor();
  expect(await text.textContent()).toBe("nalacno s mamou");
  await doctor.press("F7");
  await waitingRoom().waitFor();
  // With everything else stored, only the appointment can be the reason for the question, though
  // its form isn't on the screen now.
  await doctor.saved();
  expect(await asksBeforeReload()).toBe(true);
  await doctor.press("Alt+m").pause(100);
  await page.getByRole("button", { name: "Odhlásiť" }).click();
  await page.getByText("V kalendári je neuložený termín.").waitFor();
  await doctor.press().read().press("Enter");
  await doctor.press("F8").inForm();
  await heading.waitFor();
  expect(await text.textContent()).toBe("nalacno s mamou");
  // Escape gives the appointment up, and from then on nothing holds the page back.
  await doctor.press("Escape");
  await page.locator(".page-calendar").waitFor();
  expect(await asksBeforeReload()).toBe(false);
});

it("a tablet that falls asleep behind the last word has sent it", async () => {
  const { page } = doctor;
  const { id } = practice.patients[2]!;
  // The records as one string, so the words are found in whichever part of them they stand.
  const stored = async () => JSON.stringify(await practice.records(id));
  // Has to come before the patient is opened, so that timers started from there on follow this
  // clock and stop when it is paused.
  await page.clock.install();
  await doctor.open(id);
  await doctor.type("Opuchy");
  await doctor.saved();
  await doctor.dispatch("sagaStoreForceProcessing");
  await doctor.type(" noh");
  // What is saved every few seconds waits until it wakes, and the browser may have thrown the page away by then.
  await page.clock.pauseAt(Date.now() + 500);
  // The browser can't be made to sleep here, so the page is told that it is hidden and gets the
  // event by hand. The property stays like this as long as the page lives, which does no harm in
  // the last test.
  await page.evaluate(() => {
    Object.defineProperty(document, "visibilityState", { value: "hidden" });
    document.dispatchEvent(new Event("visibilitychange"));
  });
  // The clock still stands, so no timer of the page can have sent the last word. Only the event
  // can.
  await expect.poll(stored).toContain("Opuchy noh");
  await page.clock.resume();
});
