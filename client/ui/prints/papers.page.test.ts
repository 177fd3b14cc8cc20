import { afterAll, beforeAll, expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let doctor: PracticeWindow;
/** What reached the printer, sheet by sheet, and what the doctor was asked in between. */
const printed: string[] = [];
let refused = "";

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow("doktor", async (page) => {
    const context = page.context();
    await context.exposeFunction("toPrinter", (text: string) => void printed.push(text));
    await context.addInitScript(() => {
      window.print = () => {
        const sheets = document.querySelectorAll(".sheet:not(.__no_print)");
        const texts = Array.from(sheets, (sheet) => sheet.textContent.replace(/\s+/g, ""));
        void (window as unknown as { toPrinter(text: string): void }).toPrinter(texts.join(" | "));
      };
    });
    context.on("page", (report) =>
      report.on("dialog", async (dialog) => {
        printed.push(`? ${dialog.message()}`);
        await (refused && dialog.message().includes(refused) ? dialog.dismiss() : dialog.accept());
      }),
    );
  });
});
afterAll(async () => {
  expect(doctor.faults).toEqual([]);
  await practice?.close();
});

it("writes and prints prescriptions by keyboard alone, each kind on its own paper", async () => {
  const patient = practice.patients.find(({ lastName }) => lastName === "Breza");
  await doctor.open(patient?.id ?? "");
  const choose = (section: string, code: string) =>
    doctor.press("F1").type(`${section}.`).pause(500).type(code).pause(1500).press("Enter").pause(500);
  await choose("vd", "I10");
  await choose("r", "morfilip");
  await choose("r", "vitakapky");
  const print = async () => {
    printed.length = 0;
    const opening = doctor.page.context().waitForEvent("page");
    await doctor.press("Control+p").type("recept").pause(1200).press("Enter");
    const report = await opening;
    await report.locator(".sheet").first().waitFor();
    await report.keyboard.press("Control+p");
    return report;
  };
  const blue = expect.stringContaining("? Vložte recepty s modrým pruhom");
  const ordinary = expect.stringMatching(/^[^|]*I100006VITAKAPKYD3[^|]*$/);
  const report = await print();
  await expect.poll(() => printed.length, { timeout: 5000 }).toBe(3);
  expect(printed).toEqual([ordinary, blue, expect.stringMatching(/^([^|]*I100005MORFILIP[^|]*\|?){3}$/)]);
  await report.close();

  refused = "modrým";
  await (await print()).waitForTimeout(500);
  expect(printed).toEqual([ordinary, blue]);
});
