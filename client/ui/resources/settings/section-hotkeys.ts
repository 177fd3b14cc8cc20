/*
 * Builds nine lists in which the user chooses the section that Ctrl with a digit inserts. The
 * lists share the same sections and searchSections(), which narrows them as the user types,
 * without regard to case and accents.
 */
import type { ItemSearch } from "../../../../lib/qzeditors/dropdown.ts";
import { FieldList, type ListItem, OPEN_ON_HOTKEY } from "../../../../lib/qzeditors/fields/index.ts";
import { getOlvaSections } from "../../../../lib/qzeditors/olva-setup/index.ts";
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { htmlToText } from "../../../../shared/html-text.ts";
import { removeAccents } from "../../../../shared/remove-accents.ts";
import type { UserPrefs } from "../../reducers/current-user.ts";

const fold = (text: string): string => removeAccents(text.toLowerCase());

/** "rcp" finds "Recept": all letters are there, in this order. */
function isWithin(typed: string, label: string): boolean {
  let at = -1;
  return [...typed].every((letter) => {
    // Each search starts behind the last hit. In "recept", "rcp" is found at 0, 2 and 4; "prc"
    // fails, as no r follows the p at 4.
    at = label.indexOf(letter, at + 1);
    return at >= 0;
  });
}

/** The section that is chosen already is no search: all others are offered beside it. */
const searchSections: ItemSearch<unknown> = (field, items) => {
  const typed = fold(field.textContent?.trim() ?? "");
  // An absent item becomes an empty label rather than being dropped, because the result is made of
  // positions in items.
  const labels = items.map((item) => (item ? fold(htmlToText(item.key)) : ""));
  // When the field holds a whole label, Boolean lets through all labels that are not empty;
  // otherwise the letters decide. An empty field matches everything.
  const isFound = labels.includes(typed) ? Boolean : (label: string) => isWithin(typed, label);
  return { indexes: [...labels.keys()].filter((index) => isFound(labels[index]!)) };
};

/** Ctrl with a digit inserts the section that is chosen for it. */
export function sectionHotkeys(prefs: UserPrefs): Section {
  const stored = (prefs["section_hotkeys"] ?? {}) as { [digit: string]: string };
  const sections: ListItem[] = getOlvaSections()
    .filter(({ constraintNever }) => !constraintNever)
    .map((section) => ({ id: section.code, label: `${section.code}: ${htmlToText(section.title().text)}` }));
  // Digits run from 1 to 9, as the index starts at 0. The digit is both the field's name and the
  // key in the stored map.
  const fields = Array.from({ length: 9 }, (_, index) => {
    const digit = String(index + 1);
    return new FieldList(digit, `Ctrl+${digit}:`, "", sections, {
      mode: "filter",
      sort: true,
      itemSearch: searchSections,
    })
      .setDefault(stored[digit] ?? "")
      .setAutoOpen(OPEN_ON_HOTKEY)
      .allowUserOverride();
  });
  return new Section("a_section_hotkeys", "Klávesové skratky mapujúce sekcie", "", fields).collapsible();
}
