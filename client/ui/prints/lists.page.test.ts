/** The practice on paper, from the search line to the report windows. */
import { readFile, writeFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, vd, vv } from "../../../test/builders.ts";
import type { Keyboard } from "../../../test/keyboard.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { toPdf } from "../../../test/report-window.ts";

let practice: Practice;
let doctor: PracticeWindow;
const yesterday = (hour: number) => {
  const time = new Date();
  time.setDate(time.getDate() - 1);
  time.setHours(hour, 5, 0, 0);
  return time.toISOString();
};

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
});
afterAll(async () => {
  expect(doctor.faults).toEqual([]);
  await practice?.close();
});

const find = (words: string, window = doctor): Keyboard => window.press("Control+p").type(words).pause(1200);

async function reportAfter(keys: () => PromiseLike<unknown>, window = doctor): Promise<Page> {
  const opening = window.page.context().waitForEvent("page");
  await keys();
  const page = await opening;
  await page.locator(".list").waitFor();
  return page;
}
const patientCalled = (lastName: string) => practice.patients.find((one) => one.lastName === lastName)!;
/** LOOK=folder keeps pictures of the pages. */
const look = async (page: Page, name: string) => {
  const folder = process.env["LOOK"];
  if (!folder) return;
  await page.screenshot({ path: `${folder}/${name}.png` });
  await writeFile(`${folder}/${name}.pdf`, await toPdf(page));
};
const textOf = async (page: Page) => (await page.locator(".list").innerText()).replace(/\s+/g, " ").trim();

it("prints yesterday's visits by keyboard alone, opens one of them, and exports the book", async () => {
  const breza = patientCalled("Breza");
  const { id: _, ...record } = hr(vd("I10", "Hypertenzia"), vv("62"));
  const time = yesterday(9);
  await practice.call("POST", "/hrs", { ...record, patientId: breza.id, code: breza.code, time, state: 1 });
  const settings = () => find("ambulantna kniha").press("Control+Shift+p").pause(900);
  const book = await reportAfter(() => settings().type("=v").press("Tab").type("=v").press("Control+p"));
  expect(await textOf(book)).toMatch(
    /Milan Breza .* 9:05 Kontakt: .* Dg: I10 Hypertenzia|Dg: I10 Výkony: 62/,
  );
  await look(book, "kniha");
  // To the record's time.
  await book.locator("[data-record]", { hasText: "9:05" }).focus();
  await book.keyboard.press("Enter");
  await doctor.page
    .locator(".patient-name, .session, .history", { hasText: "Hypertenzia" })
    .first()
    .waitFor();
  const download = doctor.page.waitForEvent("download");
  await settings().press("Control+e");
  const file = await readFile(await (await download).path(), "utf8");
  expect(file).toMatch(/^\ufeffDátum;Čas;IČP;/);
  expect(file).toContain(";Milan;Breza;");
});
