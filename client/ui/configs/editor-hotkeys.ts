/*
 * Builds a lookup from key combination to editor action and help text out of one ordered table.
 * Each row names a key, and `hotkeyMap` supplies its combination, so changing a key there moves
 * both the action and its help. The combination is used exactly as written: `ctrl+ins/f1` is one
 * entry, not two. Row order matters, because a later row replaces the whole entry of an earlier
 * one: `collapseSection` and `decreaseSectionPriority` both have `ctrl+-`, and the entry there
 * carries the latter's action and caption.
 */
import { type HotkeyName, hotkeyMap } from "./hotkey-map.ts";

/** The record editor's keys. Of two names with one combination the later one holds it. */
const editorKeys: readonly [name: HotkeyName, action: string | null, caption: string | null][] = [
  ["sectionDropdown", null, "Vložiť typ sekcie/Ukáž možnosti"],
  ["openCurrentValue", null, "Ukáž detail aktuálnej možnosti"],
  ["addNewSection", "addSectionAfter", "Pridaj novú sekciu"],
  ["addNewSectionBefore", "addSectionBefore", "Pridaj novú sekciu pred aktuálnu sekciu"],
  ["addNewSectionToEnd", "addSectionToEnd", "Pridaj novú sekciu na koniec"],
  ["duplicateSection", "duplicateSection", "Zduplikuj sekciu"],
  ["delete", "deleteSection", "Vymaž celú sekciu"],
  ["moveSectionUp", "moveSectionUp", "Posuň sekciu smerom hore"],
  ["moveSectionDown", "moveSectionDown", "Posuň sekciu smerom dole"],
  ["next", "moveToNextEditable", "Presuň sa do nasledujúceho poľa"],
  ["previous", "moveToPreviousEditable", "Presuň sa do predchádzajúceho poľa"],
  ["nextSection", "moveToNextSection", "Presuň sa do nasledujúcej sekcii"],
  ["previousSection", "moveToPreviousSection", "Presuň sa do predchádzajúcej sekcii"],
  ["leaveEditor", "leaveEditor", "Opusti úpravu textu vyšetrenia"],
  ["copyNormal", "copy", "Kopíruj ako html kód(zachová formátovanie)"],
  ["copyPlain", "copyText", "Kopíruj ako čistý text"],
  ["pasteNormal", "paste", "Vlož ako html kód(zachová formátovanie)"],
  ["pastePlain", "pasteText", "Vlož ako čistý text"],
  ["snippetDropdown", null, "Vložiť dynamický text"],
  ["undo", "undoChange", "Vráť zmenu"],
  ["redo", "redoChange", "Urob zmenu znova"],
  ["useTemplate", "applyTemplate", "Použiť vzor"],
  ["backToEditor", null, "Späť do editora vyšetrenia"],
  ["collapseSection", "collapseSection", "Skryť sekciu"],
  ["uncollapseSection", "uncollapseSection", "Ukázať sekciu"],
  ["selectNextSection", "selectNextSection", "Označiť nasledujúcu sekciu"],
  ["selectPreviousSection", "selectPreviousSection", "Označiť predchádzajúcu sekciu"],
  ["selectGroupSections", "selectGroupSections", "Označiť sekcie v skupine"],
  ["lockField", null, "Zamknúť pole"],
  ["toggleFieldError", null, "Ukáž chybu"],
  ["toggleFieldInfo", null, "Ukáž dodatočné informácie o poli"],
  ["toggleSectionInfo", null, "Ukáž dodatočné informácie o sekcii"],
  ["searchInPrevSession", null, "Pridaj z historie"],
  ["searchInAllSessions", null, "Pridaj z historie"],
  ["searchSectionHistory", "searchSectionHistory", "Vložiť sekciu z histórie"],
  ["toggleContinueWithSectionMode", "toggleContinueWithSectionMode", "Pokračuj s danou sekciou"],
  ["editFieldExpr", "editFieldExpr", "Edituj vzorec poľa"],
  ["templateDropdown", "templateDropdown", "Vložiť vzor"],
  ["increaseSectionPriority", "increaseSectionPriority", "Zvýšiť prioritu sekcie"],
  ["decreaseSectionPriority", "decreaseSectionPriority", "Znížiť prioritu sekcie"],
  ["editSectionComment", "editSectionComment", "Upraviť komentár sekcie"],
  ["setSectionToMaskPanel", "setSectionToMaskPanel", "Otvoriť sekciu v historii"],
  ["contextMenu", "showContextMenu", "zobraziť kontextové menu"],
  ["disableMinorFieldHandling", "disableMinorFieldHandling", null],
  ["recalcField", "recalcField", null],
  ["openActionDropdown", "openActionDropdown", "Zobraziť akcie"],
];

/**
 * Which fields are present depends on the row. `undo` has both texts and gets all four fields;
 * `lockField` has no action and gets only the three for the help; `recalcField` has no caption and
 * gets `action` alone. Code that reads an entry must therefore allow for each field being absent.
 */
export interface EditorHotkey {
  caption?: string;
  /**
   * Missing where the table has null: the combination is then listed with its caption, but this
   * lookup offers no action for it.
   */
  action?: string;
  /**
   * Repeats the key under which the entry is stored, so that a list made of the values alone can
   * still show it. Present only together with `caption`.
   */
  comb?: string;
  category?: string;
}
/** Combination to its entry; the record editor finds its actions here. */
export const multiEditHotkeyHelp: { readonly [combination: string]: EditorHotkey } = Object.fromEntries(
  editorKeys.map(([name, action, caption]) => [
    hotkeyMap[name],
    {
      ...(action ? { action } : {}),
      ...(caption ? { caption, comb: hotkeyMap[name], category: "Dekurz editor" } : {}),
    },
  ]),
);
