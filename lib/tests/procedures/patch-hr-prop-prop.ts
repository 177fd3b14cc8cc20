/*
 * Renames doubled property names in the "ab" and "zfp" sections of a record, in place, and shows a
 * row for each kind of section whose content changed.
 */
import type { SectionEntry } from "../../../shared/types/record.ts";
import { codeAndId, jsonCell } from "../report.ts";
import type { Procedure } from "../types.ts";

/** An old version stored "propPropValue" for "propValue". */
export const patchHrPropProp = (): Procedure => ({
  headers: ["patch", "code/hrId", "data from", "data to"],
  memo: {},
  testProc(record, queue) {
    const lists = ["ab", "zfp"].flatMap((code) => (record.data?.[code] ? [record.data[code]] : []));
    if (lists.length === 0) return;
    for (const sections of lists) {
      // Taken as text first, because renameProps changes the same objects.
      const before = jsonCell(sections);
      for (const section of sections) renameProps(section);
      const after = jsonCell(sections);
      if (after !== before) queue.addMessage(["", codeAndId(record), before, after]);
    }
    queue.update(record);
  },
});

function renameProps({ value }: SectionEntry): void {
  for (const field of Object.values(value ?? {})) {
    if (!field?.props) continue;
    // replaceAll respects case: "propPropValue" loses "Prop" and keeps "prop", which gives
    // "propValue"; "propOther" doesn't start with "propProp" and stays.
    const named = Object.entries(field.props).map(([name, prop]) => [
      name.startsWith("propProp") ? name.replaceAll("Prop", "") : name,
      prop,
    ]);
    field.props = Object.fromEntries(named);
  }
}
