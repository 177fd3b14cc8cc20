/*
 * Builds the settings section of the text editor: whether search opens by itself, and the size of
 * its font.
 */
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import type { UserPrefs } from "../../reducers/current-user.ts";
import { choice, yesNo } from "./fields.ts";

/** The ids are classes of the editor's element. */
const fontSizes = [
  { id: "qzt-smaller", label: "menšia" },
  { id: "", label: "bežná" },
  { id: "qzt-bigger", label: "väčšia" },
];

export function editorPrefs(prefs: UserPrefs): Section {
  // Without stored preferences autoSearch is on; a stored size that is not in the list is offered
  // as one more entry.
  const stored = (prefs["editor_prefs"] ?? {}) as { autoSearch?: unknown; fontSize?: unknown };
  return new Section("a_editor_prefs", "Nastavenia dekurz editora", "", [
    yesNo("autoSearch", "automaticky otvoriť vyhľadávanie", stored.autoSearch, 1),
    choice("fontSize", "veľkosť fontu", fontSizes, stored.fontSize, ""),
  ]);
}
