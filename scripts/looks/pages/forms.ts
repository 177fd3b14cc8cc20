/*
 * Writes one visit, then goes through print options, export, import and a new template, up to the
 * point where a form complains or asks. The mistakes are made on purpose, and each dialog is
 * closed before the next opens.
 */
import type { Scenes } from "../place.ts";
import { visit } from "./visit.ts";

/** Small forms, questions, and the exchange of data. */
export const forms: Scenes = async function* (place) {
  const { window, page } = place;
  const sessionId = await place.write("Topoľ", visit());
  await window.open(place.patient("Topoľ"), "session", { sessionId });
  await place.search("@tlac ambulantn");
  await page.locator(".result").first().waitFor();
  await window.press("Control+Shift+KeyP");
  await place.shows(".editor-page");
  yield "voľby tlače";
  await window.press("Escape").pause(300);
  await window.open(place.patient("Topoľ"), "history");
  await window.press("Control+s");
  await page.getByRole("dialog").waitFor();
  yield "export";
  await page.getByLabel("Heslo", { exact: true }).fill("tajne");
  // The repeated password differs from the first, and the last Tab leaves the field so that it can
  // be checked.
  await window.press("Tab").type("ine").press("Tab");
  yield "export s chybou";
  await place.escape();
  await window.press("Control+Shift+s");
  await page.getByRole("dialog").waitFor();
  yield "import";
  // Plain words instead of exported data, so confirming ends in a refusal.
  await page.getByLabel("Dáta", { exact: true }).fill("nič pre import");
  await window.press("Control+Enter").pause(500);
  yield "odmietnutý import";
  await place.escape();
  await place.go("template/new", ".document-form");
  await window.press("Tab", "Tab", "Tab", "Tab", "Tab").type("Text bez titulu").press("F8");
  await page.getByRole("dialog").waitFor();
  yield "otázka";
};
