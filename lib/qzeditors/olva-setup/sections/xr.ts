import { adjustProps, type SectionData } from "../../data/index.ts";
import { FieldSearchHistory, type SearchItem } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { foundSection } from "../found-section.ts";
import { repeatCountIn } from "../prescription-checks.ts";

/** The barcode of the found prescription, and whether it is a repeated one, which is cancelled in another way. */
function toCancel(item: SearchItem): SearchItem {
  const stored = Object.entries(foundSection(item)?.value ?? {});
  const data: SectionData = Object.fromEntries(stored.map(([name, field]) => [name, adjustProps(field)]));
  return {
    value: data["barcode"]?.value ?? "",
    props: { opakovany: repeatCountIn(data) > 1 },
    classId: item.classId,
  };
}

export class SectionReceptX extends Section {
  constructor() {
    super("xr", "Storno receptu/pomôcky", "", [
      new FieldSearchHistory("barcode", "čiarový kód", "", ["r,pp"], ["zz_section"], toCancel)
        .ofPatient()
        // Prescriptions of a cancelled record stay valid at the insurer, too.
        .setSearchContext("prescription-to-cancel")
        .allowUserOverride(),
    ]);
  }
}
