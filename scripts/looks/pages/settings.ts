/*
 * Goes through the settings, a save that fails, the keyboard shortcuts, the help and the support
 * page. The line is cut just for the save.
 */
import type { Scenes } from "../place.ts";

export const settings: Scenes = async function* (place) {
  const { window, page } = place;
  await place.go("config", ".settings section");
  await window.settled();
  yield "nastavenia";
  await page.locator(".settings").evaluate((form) => form.scrollBy(0, 1500));
  // The wheel scrolls whatever lies under the mouse, in case the form itself isn't what scrolls.
  await page.mouse.move(500, 400);
  await page.mouse.wheel(0, 1500);
  yield "nastavenia nižšie";
  place.practice.line.cut();
  await window.press("Control+Enter");
  await page.getByText("Chyba pri ukladaní konfigurácie").waitFor();
  yield "neuložené nastavenia";
  // Waits for the normal top bar, so the pages below open with a connection.
  await place.online();
  await window.press("Alt+Shift+n");
  await page.getByRole("dialog").waitFor();
  yield "klávesové skratky";
  await place.escape();
  await place.go("help", ".page-help");
  yield "nápoveda";
  await place.go("support", ".page-support");
  yield "podpora";
};
