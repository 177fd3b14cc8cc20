/*
 * Fills in the properties of code list items in four kinds of sections. A section that has
 * properties already is passed over, as is one without a code; the others give a row each, whether
 * the lookup works or not. The record is queued once at the end if at least one section was
 * filled.
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import type { SectionEntry } from "../../../shared/types/record.ts";
import type { ServerApp } from "../../application.ts";
import { jsonCell, recordSummary } from "../report.ts";
import type { Procedure, StoredHr } from "../types.ts";

/**
 * Two kinds, "pl" and "r", share the list of drugs.
 */
const sourceIds = { vv: "vykon", vd: "diagnoza", pl: "liek", r: "liek" } as const;
type Code = keyof typeof sourceIds;

/** Items of code lists that a record holds only as text get their properties. */
export function patchFixSearchFields(app: ServerApp): Procedure {
  const sourceOf = (code: Code) => app.get("qzSources").getSourceCtlBySourceId(sourceIds[code]);
  const codes = Object.keys(sourceIds) as Code[];
  const forget = () => {
    for (const code of codes) sourceOf(code).cleanupCache();
  };
  // Starts from the lists as they are now, not from items cached earlier.
  forget();

  /** Gives the cell that says what became of the section; nothing for one without a code. */
  const refill = async (code: Code, section: SectionEntry, kod: string): Promise<[string, boolean]> => {
    try {
      const item = await sourceOf(code).getItemByIdCached(kod);
      if (!item || !section.value.id) return ["chyba: nemam data", false];
      const data = sourceOf(code).overrideFieldSearchProps(section.value.id, item, sourceIds[code]);
      section.value.id = data;
      return [jsonCell({ data }), true];
    } catch (error) {
      // A failing lookup becomes a cell of the report, so the other sections are still treated.
      return [escapeHtml((error as Error).message), false];
    }
  };

  return {
    headers: ["hrId", "hrInfo", "sectionId", "section before", "section after"],
    async testProc(record: StoredHr, queue) {
      let isChanged = false;
      for (const code of codes) {
        for (const section of record.data?.[code] ?? []) {
          if (Object.keys(section.value?.id?.props ?? {}).length > 0) continue;
          const kod = sourceOf(code).getCodeFromSectionIdValue(code, section);
          if (!kod) continue;
          const [cell, isRefilled] = await refill(code, section, kod);
          // Once true it stays true: a later section that fails must not keep the filled ones from
          // being written.
          isChanged ||= isRefilled;
          const before = jsonCell({ kod, sectionId: section.id });
          queue.addMessage([record._id, recordSummary(record), code, before, cell]);
        }
      }
      if (isChanged) queue.update(record);
    },
    cleanupFunction: forget,
  };
}
