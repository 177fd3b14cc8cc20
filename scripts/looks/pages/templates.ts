/*
 * Shows the form of a new template and of a new mask, a search for each kind, and the choice of a
 * template over a patient's record.
 */
import type { Scenes } from "../place.ts";

export const templates: Scenes = async function* (place) {
  const { window } = place;
  for (const [route, kind] of [
    ["template", "vzor"],
    ["mask", "maska"],
  ] as const) {
    await place.go(`${route}/new`, ".document-form");
    await window.settled();
    yield `nový ${kind}`;
    await place.search(`@${route === "mask" ? "maska" : "vzor"} `);
    yield `${kind}: hľadanie`;
    await window.press("Escape", "Escape");
  }
  await window.open(place.patient("Breza"));
  await window.press("F4").pause(500);
  yield "vloženie vzoru";
};
