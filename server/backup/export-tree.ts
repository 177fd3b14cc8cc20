import { createHash } from "node:crypto";
import type { StoredDoc } from "../../lib/db/types.ts";

/** Where a document lies below the folder of its database. */
export interface Place {
  folders: string[];
  file: string;
}

/** Windows takes none of these characters, no end in a dot or blank, and some names of its own not at all. */
export function safeName(text: unknown): string {
  const name = String(text ?? "")
    // biome-ignore lint/suspicious/noControlCharactersInRegex: file names can't hold them
    .replace(/[<>:"/\\|?*\u0000-\u001f\u007f]/g, "")
    // An encoded character has up to four bytes, and a name 255.
    .slice(0, 60)
    .replace(/[. ]+$/, "");
  return /^(con|prn|aux|nul|com\d|lpt\d|)(\.|$)/i.test(name) ? `_${name}` : name;
}

function recordPlace(doc: StoredDoc): Place {
  const { _id: id, loopbackModel, code } = doc;
  const file = `${safeName(id)}.json`;
  if (Object.hasOwn(doc, "stackData")) {
    const day = new Date(id.trim() === "" ? Number.NaN : Number(id));
    if (Number.isNaN(day.getTime())) return { folders: ["cakaren"], file };
    const month = ["cakaren", String(day.getFullYear()), String(day.getMonth())];
    return { folders: month, file: `${day.getDate()}.json` };
  }
  if (loopbackModel === "patient" || (!loopbackModel && doc["billTo"] && doc["lastName"]))
    return { folders: ["pacient", safeName(code || id), safeName(id)], file: "pacient.json" };
  if (doc["patientId"]) {
    const year = new Date((doc["time"] as string | null) ?? Number.NaN).getFullYear();
    return { folders: ["pacient", safeName(code || doc["patientId"]), String(year)], file };
  }
  if (doc["principalId"] || loopbackModel === "account") return { folders: ["accounts"], file };
  return { folders: ["ine"], file };
}

/** Records lie by patient and year, so that somebody finds one without this program; nothing for what is left out. */
export function placeOf(database: string, doc: StoredDoc): Place | undefined {
  if (database.startsWith("ambdata")) return doc._id.startsWith("_design/") ? undefined : recordPlace(doc);
  const file = safeName(doc._id);
  const digest = createHash("md5").update(file).digest("hex");
  return { folders: digest.match(/.{4}/g) ?? [], file };
}
