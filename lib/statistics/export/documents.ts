/*
 * Decides which database documents are exported and gives them the fields that a writer expects.
 * `kindOf` sorts a document first; its answer tells a reader whether `exportedPatient` or
 * `exportedRecord` applies, and `undefined` means that the document is left out.
 */
import type { StatisticsLog } from "../log.ts";
import type { Exported } from "./types.ts";

interface Document {
  _id?: unknown;
  [field: string]: unknown;
}

const recordTypes: unknown[] = ["examination", "lab-results", "default", "check"];
const skippedIds: unknown[] = ["custom/vykony", "custom/patch-last"];
const skippedTypes: unknown[] = ["reporting", "appointment"];

/** Documents of older versions carry no `loopbackModel`: the first test that applies tells what they are. */
export function kindOf(document: Document, log: StatisticsLog): "patient" | "hr" | undefined {
  const { _id: id, loopbackModel, type } = document;
  const has = (field: string) => Object.hasOwn(document, field);
  if (loopbackModel) return loopbackModel === "patient" || loopbackModel === "hr" ? loopbackModel : undefined;
  if (has("principalId") || document["name"] || skippedIds.includes(id)) return undefined;
  if (recordTypes.includes(type)) return "hr";
  if (skippedTypes.includes(type)) return undefined;
  // Presence counts, not content: a patient whose `rc` is an empty string is still one.
  if (has("rc")) return "patient";
  if (String(id).startsWith("_design/") || has("roleId") || has("stackData")) return undefined;
  log.warn(`unknown record type: ${JSON.stringify(document)}`);
  return undefined;
}

export function exportedPatient({ _id, ...patient }: Document): Exported {
  return { ...patient, id_: String(_id) };
}

export function exportedRecord({ _id, patientId, links: _links, ...record }: Document): Exported {
  // The new fields stand after the spread, so they win over fields of the same name in the
  // document.
  return { ...record, id_: String(_id), p_: patientId };
}
