/** A month in the hands of a doctor: its form, the claims viewer, "Uzavrieť". */
import type { Page } from "playwright-core";
import { dateToMonthId } from "../shared/month.ts";
import type { PracticeWindow } from "./practice.ts";

const now = new Date();
/** A day of the month that is closed. */
export const lastMonth = new Date(now.getFullYear(), now.getMonth() - 1, 15, 9);
export const monthId = dateToMonthId(lastMonth);

export async function openMonthForm(doctor: PracticeWindow): Promise<void> {
  await doctor.press("Control+p").type("uzatvorenie mesiaca").found();
  await doctor.page.locator(".result", { hasText: "Uzatvorenie mesiaca" }).waitFor();
  await doctor.press("Enter");
  await doctor.page.locator(".editor-page h2", { hasText: "Uzatvorenie mesiaca" }).waitFor();
  await doctor.press().inForm();
}

/** The options are remembered, so later runs only confirm them. */
const hasOptions = new WeakSet<PracticeWindow>();

/** The last month in the viewer. */
export async function runMonth(doctor: PracticeWindow): Promise<Page> {
  await openMonthForm(doctor);
  if (!hasOptions.has(doctor)) {
    // Behind "neurčené" and the present month.
    await doctor.press("Control+Space").listed().press("ArrowDown", "ArrowDown", "ArrowDown", "Enter");
    await doctor.type("=dnes").press("Tab", "Tab").type("14");
    hasOptions.add(doctor);
  }
  const viewer = await doctor.windowAfter(() => doctor.press("Control+p"));
  await viewer.setViewportSize({ width: 1280, height: 800 });
  await viewer.locator("main:not(.busy)").waitFor();
  return viewer;
}

/** `beforeEnd` comes when the button has the focus. */
export async function closeMonth(viewer: Page, beforeEnd?: () => Promise<unknown>): Promise<void> {
  // Some of the practice's visits lack a diagnosis.
  viewer.once("dialog", (dialog) => dialog.accept());
  await viewer.locator("nav button").first().focus();
  await viewer.keyboard.press("Enter");
  await viewer.locator("main:not(.busy) [data-do=finalize]").focus();
  await beforeEnd?.();
  await Promise.all([viewer.waitForEvent("close"), viewer.keyboard.press("Enter")]);
}
