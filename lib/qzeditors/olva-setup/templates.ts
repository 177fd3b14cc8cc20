/*
 * Gives templates their list of sections: the catalogue or a given list, followed by two kinds for
 * variables and insertions, with the wanted shortcuts applied at the end.
 */
import { Field, FieldHtml, FieldList } from "../fields/index.ts";
import { Section } from "../sections/index.ts";
import { cachedList } from "./cached-list.ts";
import { getOlvaSections } from "./catalogue.ts";
import { chosen } from "./rules.ts";
import { _applyShortcutMap, type ShortcutMap } from "./shortcuts.ts";

/** What only templates hold: both are gone when a template has been expanded into a record. */
const templateSections = cachedList(() => [
  new Section("premenna", "Premenná", "", [
    new Field("name", "meno"),
    new FieldList("type", "typ", "", [
      { id: "text", label: "text" },
      { id: "number", label: "číslo" },
      { id: "fn-score", label: "výpočet SCORE" },
      { id: "csv", label: "csv" },
      { id: "json", label: "json" },
      { id: "yaml", label: "yaml" },
    ]).setDefault("text"),
    new Field("value", "hodnota").showIf(chosen("type", "text", "number")),
    new FieldHtml("valueLong", "hodnota").showIf(chosen("type", "csv", "json", "yaml")),
  ]),
  new Section("vlozit", "Vložiť", "", [
    new Field("title", "názov vzoru"),
    new Field("source", "zdroj"),
    new Field("vars", "premenne"),
  ]),
]);

/** The catalogue, or the given sections, and those that only templates hold. */
export function getOlvaSectionsForTemplates(
  availableSections?: Section[] | null,
  shortcutMap?: ShortcutMap | null,
  ignoreCache = false,
): Section[] {
  // An empty array counts as given, so the result then holds the template sections alone; null and
  // undefined take the catalogue.
  const available = availableSections ?? getOlvaSections(null, ignoreCache);
  // The lists are joined first, so that a shortcut clash between the two parts is noticed. The
  // array is new, but the Section objects are shared and get their shortcuts changed.
  return _applyShortcutMap([...available, ...templateSections(ignoreCache)], shortcutMap);
}
