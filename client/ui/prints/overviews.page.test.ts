/** The grid viewer in the practice: from a wish to the patient's record, on the real server. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import { startStandIn } from "../../../demo/services/start.ts";
import { Keyboard } from "../../../test/keyboard.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

let practice: Practice;
let doctor: PracticeWindow;
/**
 * Gives "" for a name that is not among the patients, so a misspelled one fails when the record is
 * opened.
 */
const patientCalled = (lastName: string): string =>
  practice.patients.find((one) => one.lastName === lastName)?.id ?? "";

shareForTries(async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-overviews-"));
  const waitingRoom = await startStandIn("ecasenka", folder);
  practice = await openPractice({ settings: waitingRoom.settings });
  doctor = await practice.openWindow();
  return async () => {
    await practice.close();
    await waitingRoom.stop();
    rmSync(folder, { recursive: true });
  };
});
// Checked once after all tests, so a fault that no single expectation noticed still fails the run.
afterAll(() => expect(doctor.faults).toEqual([]));

const viewerAfter = (keys: () => PromiseLike<unknown>): Promise<Page> => doctor.windowAfter(keys);

it("the doctor asks for the overviews, writes on, and opens who is due, by keyboard alone", async () => {
  await doctor.open(patientCalled("Breza"));
  await doctor.press("Control+p").type("sumarne").found();
  await doctor.page.locator(".result", { hasText: "Sumárne prehľady" }).waitFor();
  await doctor.press("Enter");
  await doctor.inEditor();
  const isBuilt = doctor.page.getByText("Zostavy boli vytvorené").first();
  let written = "";
  // Writes for as long as the overviews are being built, which shows that the editor stays usable
  // meanwhile. `written` keeps the exact text, because the number of rounds depends on the speed
  // of the server.
  while (!(await isBuilt.isVisible())) {
    await doctor.type("Pacient sa citi dobre. ");
    written += "Pacient sa citi dobre. ";
  }
  await doctor.page.locator(".dialog", { hasText: "Zostavy boli vytvorené" }).waitFor();
  // No key may be lost or go elsewhere when the dialog appears. Only the last space is trimmed.
  expect(await doctor.lines()).toEqual([`t: ${written.trim()}`]);

  const viewer = await viewerAfter(() => doctor.press().read().press("Tab", "Enter"));
  const keys = new Keyboard(viewer);
  await viewer.locator("#sheets:focus").waitFor();
  const sheets = await viewer.locator("#sheets option").allInnerTexts();
  expect(sheets).toHaveLength(17);
  const place = sheets.findIndex((sheet) => sheet.includes("Preventívky"));
  // One ArrowDown for each sheet before the wanted one: at index 3 that is three presses, at index
  // 0 none.
  await keys.press(...Array.from({ length: place }, () => "ArrowDown"), "Enter");
  await viewer.locator(".grid:focus").waitFor();
  // `nth` counts from 0, so this is the row numbered 4. The `s` flag lets the pattern run across
  // the line breaks between cells.
  expect(await viewer.locator(".grid-row").nth(3).innerText()).toMatch(/^4\n.*Viera\nIbišová/s);
  // Three steps down from the first row reach the row just checked. Shift+F10 opens its menu, and
  // Enter takes the item there.
  await keys.press("ArrowDown", "ArrowDown", "ArrowDown", "Shift+F10", "Enter");
  await expect.poll(() => doctor.page.locator("body").innerText()).toContain("Viera Ibišová");
  await viewer.close();
});

it("a wish for a prescription becomes a new visit with its text and its link", async () => {
  await doctor.settled();
  await doctor.press("F7");
  // The button carries the count, so this also waits until both wishes have arrived.
  await doctor.page.getByRole("button", { name: "Požiadavky: 2" }).press("Enter");
  const message = doctor.page.getByRole("option", { name: "Požiadavky na vystavenie receptu" });
  const viewer = await viewerAfter(() => message.press("Enter"));
  await viewer.locator(".grid:focus").waitFor();
  // One step down, to the second row: the wish of Klenová.
  await new Keyboard(viewer).press("ArrowDown", "Enter");
  await expect.poll(() => doctor.lines()).toContain("link: eČasenka, 4712");
  // Each on a line of its own.
  const [text] = await doctor.page.locator(".session section[data-type='t']").allInnerTexts();
  // The birth number is read from the practice's own patients, so the expectation holds whatever
  // number she was given.
  expect(text?.trim().split("\n")).toEqual([
    "stav: nova",
    "priezvisko: Klenová",
    "meno: Božena",
    `rc: ${practice.patients.find(({ lastName }) => lastName === "Klenová")?.["rc"]}`,
    "liek: Ibalin 400 mg",
  ]);
  await viewer.close();
});
