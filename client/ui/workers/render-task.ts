import { JSONToDekurz } from "../../../lib/qzeditors/data/render.ts";
import { cleanHtml } from "../../../shared/clean-html.ts";
import type { DekurzHTML, DekurzJSON } from "../../../shared/types/record.ts";
import { getOlvaSections, getOlvaSectionsForAccountingDocument } from "./libs/olva-setup.ts";

export interface RenderTask {
  /** "init" only starts the worker; every other kind is rendered. */
  _type?: string;
  /** Kind of the record. */
  type?: string;
  /** The content is that of the record's reporting copy. */
  rep?: boolean;
  json?: DekurzJSON;
  /** The caller's reference of the record. */
  refId?: string;
  target?: string;
}

/** The task as it came, with the rendered record in place of its content. */
export type RenderReply = Omit<RenderTask, "json"> & { res: DekurzHTML };

const sections = getOlvaSections();
const accountingSections = getOlvaSectionsForAccountingDocument();

/** Nothing for a message that wants no answer. */
export function renderTask(message: string): RenderReply | undefined {
  const { _type, type, rep, json, refId, target }: RenderTask = JSON.parse(message);
  if (!_type || _type === "init") return undefined;
  const catalogue = type === "accounting-document" ? accountingSections : sections;
  // History shows what was written: a field that was not stored stays empty, whatever its default is today.
  // Laboratories and imports write markup too, and the page shows it as it comes.
  const res = json ? cleanHtml(JSONToDekurz(json, catalogue, "view")) : "";
  return { _type, type, rep, res, refId, target };
}
