/*
 * Types five queries in turn into the search line, the last of which finds nothing, then shows its
 * help and closes it.
 */
import type { Scenes } from "../place.ts";

/** The search line over an open record. */
export const search: Scenes = async function* (place) {
  const { window } = place;
  await window.open(place.patient("Dubový"));
  for (const [text, scene] of [
    ["kri", "pacienti"],
    ["@liek para", "lieky"],
    ["@diagnoza i1", "diagnózy"],
    ["@tlac pr", "tlač"],
    ["xqwz", "nič sa nenašlo"],
  ] as const) {
    // search() is content with a paragraph or a list item as well as a result, so "xqwz" need not
    // bring any .result.
    await place.search(text);
    await window.press().pause(500);
    yield scene;
  }
  await window.press("Control+Space").pause(300);
  yield "nápoveda";
  await window.press("Escape", "Escape").pause(300);
  yield "zavretý riadok";
};
