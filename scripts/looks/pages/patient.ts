/*
 * Posts records with place.write and opens them by the id it returns. Breza has none written here,
 * Topoľ gets an open one, Orech a closed one and Agát a cancelled one, so no state disturbs
 * another.
 */
import type { Scenes } from "../place.ts";
import { visit } from "./visit.ts";

/** The record in the editor, from nothing to the closed and the cancelled one. */
export const patient: Scenes = async function* (place) {
  const { window, page } = place;
  await window.open(place.patient("Breza"));
  yield "prázdny dekurz";
  await window.press("F2");
  await place.shows(".editor-dropdown");
  yield "výber sekcie";
  await place.escape(".editor-dropdown");

  const draft = await place.write("Topoľ", visit());
  await window.open(place.patient("Topoľ"), "session", { sessionId: draft });
  yield "rozpísaný dekurz";
  await window.press("Control+End").pause(100).press("Control+k");
  // Either role will do, and first() keeps the wait from failing as ambiguous if both are there.
  await page.getByRole("dialog").or(page.getByRole("alertdialog")).first().waitFor();
  yield "kontrola dekurzu";
  await place.escape();
  await page.locator(".session [data-name=schedule]").last().click();
  await window.press("Control+Space");
  await page.getByRole("dialog", { name: "Dávkovanie" }).waitFor();
  yield "dávkovanie";
  await place.escape();

  await place.offline();
  yield "bez spojenia";
  // Returns only when the top bar is normal again, so the records below aren't opened without a
  // connection.
  await place.online();

  for (const [lastName, state, scene] of [
    ["Orech", "closed", "uzavretý dekurz"],
    ["Agát", "cancelled", "stornovaný dekurz"],
  ] as const) {
    // The state becomes a number in place.write: "closed" is stored as 1, "cancelled" as 2.
    const sessionId = await place.write(lastName, visit(), state);
    await window.open(place.patient(lastName), "session", { sessionId, allowEditClosed: true });
    yield scene;
  }
};
