/*
 * Goes from the card to the menus, closing each overlay before the next key opens another, since a
 * scene is photographed with whatever is still open.
 */
import type { Scenes } from "../place.ts";

/** The patient's card and what stands beside every page: summary, messages, menus. */
export const card: Scenes = async function* (place) {
  const { window, page } = place;
  await window.open(place.patient("Krížovničková-Ďurďovičová"), "demographics");
  yield "karta";
  // February has no 31st, and leaving the field with Tab brings up the message awaited below.
  await page.getByLabel("Dátum narodenia", { exact: true }).fill("31.2.85");
  await window.press("Tab");
  await page.getByText("Údaj musí byť dátum.").waitFor();
  yield "karta s chybou";
  await window.open(place.patient("Dubový"), "demographics");
  await window.press("Alt+s");
  await page.getByRole("dialog").waitFor();
  yield "prehľad pacienta";
  await place.escape();
  await window.press("Alt+Shift+KeyS");
  await place.shows(".actions-dropdown");
  yield "ponuka sumára";
  await place.escape(".actions-dropdown");
  await window.press("Alt+Shift+KeyA");
  await place.shows(".speed-dial-actions-dropdown");
  yield "ponuka pacienta";
  await place.escape(".speed-dial-actions-dropdown");
  // Nothing is waited for here, so the pause alone gives the menu time to appear.
  await window.press("Alt+m").pause(200);
  yield "hlavná ponuka";
};
