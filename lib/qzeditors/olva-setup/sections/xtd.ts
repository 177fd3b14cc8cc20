import { Field, FieldDate, FieldList, FieldSearchHistory, type SearchItem } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { foundSection } from "../found-section.ts";

/** The note of the diagnosis that is ended; one chosen from the code list has none. */
function takeNoteOver(item: SearchItem, field: FieldSearchHistory): void {
  const section = field.parent;
  if (!section) return;
  // By now the caret, and with it the editor's current section, may have moved on.
  if (field.node) section.node = field.editor?.getParentSection(field.node) ?? section.node;
  section.byName("text").setValue(foundSection(item)?.value["text"]?.value ?? "");
}

export const xtd = () =>
  new Section("xtd", "Zrušenie trvalej diagnózy", "", [
    new FieldSearchHistory("id", "kód", "", ["td"], ["zz_section", "diagnoza"])
      .allowUserOverride()
      .onSearchSelect(takeNoteOver),
    new Field("text", "poznámka"),
    new FieldDate("from", "zistené dňa").yearWillDo(),
    new FieldList("vyradenie", "dôvod vyradenia", "", [
      { id: "Z", label: "zrušenie dispenzarizácie ktorá bola nesprávne zaslaná" },
      { id: "T", label: "nedodržanie plánovaného termínu bez\u00a0ospravedlnenia" },
      { id: "S", label: "zmena zdrav. stavu poistenca" },
      { id: "E", label: "úmrtie poistenca" },
      { id: "P", label: "zmena zdravotnej poisťovne" },
      { id: "L", label: "zmena ošetrujúceho lekára" },
      { id: "I", label: "iné, dôvod uviesť v poznámke" },
    ]),
  ]).searchKeywords("Diagnóza, Dg, Dispenzarizácia");
