import { lvTypeFromSection, type SectionMask } from "../../data/index.ts";
import type { DomElement } from "../../dom.ts";
import { Field, FieldDate, FieldHtml, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/** Hides everything but the results of the same test. */
function historyOfTest(section: DomElement): SectionMask {
  const typ = lvTypeFromSection(section);
  return { "*": { hide: true }, lv: { hide: true, ...(typ && { cond: { hide: { typ } } }) } };
}

function laboratoryTest(): FieldSearch {
  const field = new FieldSearch("id", "", "", ["labvys"], "@lab ");
  // Neither forbidden nor free: a name may be typed over, and the test's codes stay until the field is left.
  field._allowUserOverride = undefined;
  return field;
}

export class SectionLabratoryResult extends Section {
  constructor() {
    super("lv", "LV", "Laboratórny výsledok", [
      laboratoryTest(),
      new Field("value", "hodnota", "nameraná hodnota").keepColumns(),
      new Field("rank", "hodnotenie", "hodnotenie výsledku"),
      new FieldDate("date", "dátum", "dátum odberu").behind().showOnlyInEditor(),
      new FieldHtml("comment", "poznámka:", "komentár k nameranej hodnote").keepColumns(),
    ]);
    this.ofPatient().setHistoryActions([
      {
        label: "historické záznamy",
        action: "createCbNavigateToHistoryAndApplyMask",
        payload: (_data, section) => historyOfTest(section),
      },
    ]);
  }
}

/** For who builds requests of a laboratory; no catalogue offers it. */
export class SectionLabratoryRequest extends Section {}
