import type { DekurzHTML } from "../../../shared/types/record.ts";
import templates from "../sagas/apis/templates.ts";
import { renderRecords } from "./run/render-records.ts";

/**
 * The template of that title as a record is shown, the practice's own one before others. Null: there is none; nothing:
 * it could not be looked up.
 */
export async function getVzorHtml(title: string): Promise<DekurzHTML | null | undefined> {
  try {
    const [row] = await templates.getByTitle(title);
    if (!row?.doc.data) return null;
    const [html] = await renderRecords([{ data: row.doc.data }]);
    return html?.replaceAll("\u200b", "");
  } catch (error) {
    console.warn(title, error);
    return undefined;
  }
}
