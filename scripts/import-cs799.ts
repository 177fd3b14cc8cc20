/**
 * Replaces the list of selected diseases by the one in a file:
 *
 *   npx tsx scripts/import-cs799.ts zoznam.csv
 *
 * Each line holds a diagnosis code and the number of its selected disease,
 * separated by a semicolon, comma, tab or blank ("I20.0;74"). Further columns, a
 * heading and empty lines are passed over.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { normalizeKod } from "../shared/codesystems.ts";

const LAST_DISEASE = 147;

/** Fails with every faulty line, since a list taken over in part would leave patients out of the batch. */
export function readSelectedDiseases(text: string): { [kod: string]: number } {
  const diseases = new Map<string, number>();
  const faults: string[] = [];
  const lines = text.replace(/^\uFEFF/, "").split(/\r?\n/);
  const heading = lines.findIndex((line) => line.trim() !== "");
  lines.forEach((line, i) => {
    if (line.trim() === "" || (i === heading && !/\d/.test(line))) return;
    const [code = "", number = ""] = line
      .trim()
      .replaceAll('"', "")
      .split(/\s*[;,\t]\s*|\s+/);
    const kod = normalizeKod(code);
    const disease = Number(number);
    const known = diseases.get(kod);
    if (!/^[a-z]\d{2,4}$/.test(kod)) faults.push(`line ${i + 1}: "${code}" is no diagnosis code`);
    else if (!/^\d+$/.test(number) || disease < 1 || disease > LAST_DISEASE)
      faults.push(`line ${i + 1}: "${number}" is no number from 1 to ${LAST_DISEASE}`);
    else if (known !== undefined && known !== disease)
      faults.push(`line ${i + 1}: ${code} has the numbers ${known} and ${disease}`);
    else diseases.set(kod, disease);
  });
  if (diseases.size === 0 && faults.length === 0) faults.push("the list is empty");
  if (faults.length > 0) throw new Error(faults.join("\n"));
  return Object.fromEntries([...diseases].sort(([a], [b]) => (a < b ? -1 : 1)));
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const file = process.argv[2];
  try {
    if (!file) throw new Error("usage: npx tsx scripts/import-cs799.ts FILE");
    const diseases = readSelectedDiseases(readFileSync(file, "utf8"));
    const target = join(import.meta.dirname, "../shared/cs799.json");
    writeFileSync(target, `${JSON.stringify(diseases, null, 2)}\n`);
    console.log(`${Object.keys(diseases).length} diagnoses written to ${target}`);
  } catch (err) {
    console.error((err as Error).message);
    process.exitCode = 1;
  }
}
