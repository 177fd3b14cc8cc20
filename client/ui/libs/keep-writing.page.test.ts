/** Somebody writes, and his other hand has the mouse. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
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

const called = (name: string) => practice.patients.find(({ lastName }) => lastName === name)!;
const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** "Bolesti hlavy" stands in a new visit, with the caret behind it. */
async function begin(): Promise<void> {
  await page.mouse.move(300, 300);
  await doctor.press("F7");
  await page.locator(".page-stack").waitFor();
  await doctor.saved();
  const { id } = called("Breza");
  for (const record of (await practice.records(id)).filter(({ state, u }) => state === 0 && u === "doktor"))
    await practice.call("DELETE", `/hrs/${record.id}`);
  await doctor.open(id);
  await doctor.type("Bolesti hlavy");
  for (const name of ["prva", "druha"]) {
    await page.evaluate((text) => window.ui["qzDispatchUiMessage"](`a ${text} správa`, text), name);
  }
}

const printer = ".top-bar .speed-dial-button";
const views = ".mode-button";
const at = async (selector: string, x = 0.5) => {
  const box = (await page.locator(selector).first().boundingBox())!;
  return [box.x + box.width * x, box.y + box.height / 2] as const;
};
const clickAt = async (selector: string, x?: number) => page.mouse.click(...(await at(selector, x)));
async function cross(selector: string, rest: number): Promise<void> {
  const [x, y] = await at(selector);
  await page.mouse.move(x - 60, y + 40);
  await page.mouse.move(x, y, { steps: 8 });
  await wait(rest);
  if (!rest) await page.mouse.move(x + 60, y + 40, { steps: 8 });
}

describe("what is written goes on behind it", () => {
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
    ["a click on a message", () => page.getByRole("option").first().click()],
    ["a message's ×", () => page.locator(".messages .remove").first().click()],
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
        await page.getByRole("dialog").waitFor({ state: "detached" });
      },
    ],
  ])("%s", async (_name, move) => {
    await begin();
    await move();
    await doctor.type(" a unavený 12");
    await wait(100);
    expect(await doctor.lines()).toEqual(["t: Bolesti hlavy a unavený 12"]);
  });
});
