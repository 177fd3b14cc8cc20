import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { decodeText } from "../../../shared/decode-text.ts";
import type { LabData, ProcessorDasta } from "./dasta.ts";

/** By the patient code that a laboratory sends: the right one, and the last names for which alone it holds. */
export type Fixes = Map<string, { code: string; lastNames: string[] }>;

/** "Nováková, PhD." stands between commas as "Nováková PhD.". */
export const withoutCommas = (text = ""): string => text.replace(/[\s,]+/g, " ").trim();

/**
 * The practice's corrections, "<code that comes>,<right code>,<last name>" in a line; the name may be missing. It may hold
 * commas, and whoever has copied the line from the list of failures has the file and the reason behind it.
 */
export async function readFixes(path: string, log: ProcessorDasta["log"]): Promise<Fixes> {
  if (!existsSync(path)) return new Map();
  try {
    const lines = decodeText(await readFile(path)).split(/\r?\n/);
    const rows = lines.map((line) => line.split(",").map((part) => part.trim()));
    return new Map(
      rows.flatMap(([wrong, code, ...parts]) => {
        const lastNames = parts.map((_, place) => withoutCommas(parts.slice(0, place + 1).join()));
        return wrong && code ? [[wrong, { code, lastNames }]] : [];
      }),
    );
  } catch (error) {
    log("error", path, error);
    return new Map();
  }
}

/** The code under which the server shall look for the patient. */
export function fixedCode(fixes: Fixes, { patientCode, lastName }: LabData): string {
  const fix = fixes.get(patientCode);
  return fix && (!fix.lastNames[0] || fix.lastNames.includes(withoutCommas(lastName)))
    ? fix.code
    : patientCode;
}
