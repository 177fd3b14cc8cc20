/*
 * Photographs the history first empty, then with one cancelled visit, beside the record and in
 * reporting. All pages of a size share one practice, so the first scene needs a patient for whom
 * no earlier page has written.
 */
import type { Scenes } from "../place.ts";
import { visit } from "./visit.ts";

/** What was written before, alone and beside the record. */
export const history: Scenes = async function* (place) {
  const { window } = place;
  await window.open(place.patient("Bukový"), "history");
  yield "prázdna história";
  await place.write("Dubový", visit(), "cancelled");
  await window.open(place.patient("Dubový"), "history");
  await place.shows(".patient-history section[data-type]");
  yield "história";
  await window.open(place.patient("Dubový"), "split");
  yield "dekurz s históriou";
  // The position is kept in the browser, and the reload makes the page start with it.
  await window.page.evaluate(() => localStorage.setItem("historyPosition", "right"));
  await window.reload();
  await window.open(place.patient("Dubový"), "split");
  yield "dekurz s históriou vedľa";
  await window.open(place.patient("Dubový"), "history");
  await window.press("ArrowDown", "ArrowDown", "Control+Alt+Enter");
  await place.shows(".reporting .dekurz");
  yield "výkazníctvo";
};
