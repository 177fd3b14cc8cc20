/**
 * Completes the list of selected diseases from a file. What the file names replaces
 * what was known of the same diseases:
 *
 *   npx tsx scripts/import-cs799.ts zoznam.txt
 *
 * The file holds the annex of decree 127/2014 Z. z., copied as text from the
 * collection of laws, or a table: in each line a diagnosis code and the number of its
 * selected disease, separated by a semicolon, comma, tab or blank ("I20.0;74").
 * Further columns, a heading and empty lines of a table are passed over.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { normalizeKod } from "../shared/codesystems.ts";
import { cs799 } from "../shared/cs799.ts";

const LAST_DISEASE = 147;
/** Diseases for which the annex names no diagnosis. */
const WITHOUT_CODES = [33, 41, 70];

/** A diagnosis, its number, and where it stands. */
type Found = [code: string, disease: number, place: string];

const code = String.raw`[A-Z]\.?\d\d(?:\.\d{1,2})?`;
const codes = new RegExp(String.raw`(?<![\p{L}\d.])${code}(?![\p{L}\d]|\.\d)`, "gu");
const isCode = (text: string): boolean => new RegExp(`^${code}$`).test(text);
/** "2. Tuberkulóza": only the annex has such lines. */
const rowStart = /^[^\S\n]*(\d{1,3})\.\s*\p{L}/mu;

/** Puts codes together that a line break has cut: "A15." and "0; A15.1", or "E11.9" and "0; E11.91". */
const joinCodes = (text: string): string =>
  text.replace(/([^\s;,]+)\n([^\s;,]+)(?=(;?))/g, (all, left: string, right: string, separator: string) => {
    const isCut = !isCode(left) || right.startsWith(".") || separator !== "";
    return isCut && isCode(left + right) ? left + right : all;
  });

/**
 * The codes of one row. They stand together between the name and the frequency, which both may hold numbers. Whatever
 * else stands among them must be a mistyped code.
 */
function readRow(row: string, disease: number, faults: string[]): Found[] {
  const matches = [...row.matchAll(codes)];
  const place = `disease ${disease}`;
  const [first] = matches;
  if (!first) {
    if (!WITHOUT_CODES.includes(disease)) faults.push(`${place}: no diagnosis code`);
    return [];
  }
  const ends = matches.map((match) => match.index + match[0].length);
  const others = [
    /\S*\d\S*(?=\s*;\s*$)/.exec(row.slice(0, first.index))?.[0],
    ...matches.slice(1).map((match, i) => row.slice(ends[i], match.index)),
    /^[\s*+†]*;\s*(\p{L}\S*\d\S*)/u.exec(row.slice(ends.at(-1)))?.[1],
  ];
  for (const other of others.map((part) => part?.replace(/[\s;,*+†]+/g, " ").trim()))
    if (other) faults.push(`${place}: "${other.slice(0, 60)}" is no diagnosis code`);
  return matches.map(([found]) => [found, disease, place]);
}

/** A row may break anywhere, so the next one begins where a line has the next number, behind the codes of this one. */
function readAnnex(annex: string, faults: string[]): Found[] {
  // The one thing in a name that looks like a diagnosis.
  const text = joinCodes(annex.replace(/(vitam\p{L}*)\s+B12/giu, "$1"));
  const startsOf = (disease: number, from: number): number[] =>
    [...text.matchAll(new RegExp(String.raw`^[^\S\n]*${disease}\.(?!\d)`, "gm"))]
      .map(({ index }) => index)
      .filter((index) => index > from);
  const found: Found[] = [];
  let disease = Number(rowStart.exec(text)?.[1]);
  let [start] = startsOf(disease, -1);
  while (start !== undefined) {
    const begin = start;
    let following = disease + 1;
    while (WITHOUT_CODES.includes(following) && startsOf(following, begin).length === 0) following++;
    const starts = following > LAST_DISEASE ? [] : startsOf(following, begin);
    start = starts.find((next) => text.slice(begin, next).search(codes) >= 0) ?? starts[0];
    found.push(...readRow(text.slice(begin, start), disease, faults));
    disease = following;
  }
  return found;
}

function readTable(text: string, faults: string[]): Found[] {
  const lines = text.split("\n");
  const heading = lines.findIndex((line) => line.trim() !== "");
  return lines.flatMap((line, i): Found[] => {
    if (line.trim() === "" || (i === heading && !/\d/.test(line))) return [];
    const [code = "", number = ""] = line
      .trim()
      .replaceAll('"', "")
      .split(/\s*[;,\t]\s*|\s+/);
    const place = `line ${i + 1}`;
    const disease = Number(number);
    if (!/^[a-z]\d{2,4}$/.test(normalizeKod(code))) faults.push(`${place}: "${code}" is no diagnosis code`);
    else if (!/^\d+$/.test(number) || disease < 1 || disease > LAST_DISEASE)
      faults.push(`${place}: "${number}" is no number from 1 to ${LAST_DISEASE}`);
    else return [[code, disease, place]];
    return [];
  });
}

/** Fails with every fault, since a list taken over in part would leave patients out of the batch. */
export function readSelectedDiseases(content: string): { [kod: string]: number } {
  const text = content.replace(/^\uFEFF/, "").replace(/\r\n?/g, "\n");
  const faults: string[] = [];
  const diseases = new Map<string, number>();
  for (const [code, disease, place] of rowStart.test(text)
    ? readAnnex(text, faults)
    : readTable(text, faults)) {
    const kod = normalizeKod(code);
    const known = diseases.get(kod) ?? disease;
    if (known !== disease) faults.push(`${place}: ${code} has the numbers ${known} and ${disease}`);
    diseases.set(kod, known);
  }
  if (diseases.size === 0 && faults.length === 0) faults.push("the list is empty");
  if (faults.length > 0) throw new Error(faults.join("\n"));
  return sorted([...diseases]);
}

const sorted = (entries: [kod: string, disease: number][]): { [kod: string]: number } =>
  Object.fromEntries(entries.sort(([a], [b]) => (a < b ? -1 : 1)));

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const file = process.argv[2];
  try {
    if (!file) throw new Error("usage: npx tsx scripts/import-cs799.ts FILE");
    const read = readSelectedDiseases(readFileSync(file, "utf8"));
    const target = join(import.meta.dirname, "../shared/cs799.json");
    const named = new Set(Object.values(read));
    const kept = Object.entries(cs799).filter(([, disease]) => !named.has(disease as number));
    const all = sorted([...kept, ...Object.entries(read)] as [string, number][]);
    writeFileSync(target, `${JSON.stringify(all, null, 2)}\n`);
    const numbers = Array.from({ length: LAST_DISEASE }, (_, i) => i + 1);
    const missing = numbers.filter(
      (one) => !WITHOUT_CODES.includes(one) && !Object.values(all).includes(one),
    );
    console.log(`${Object.keys(read).length} diagnoses written to ${target}`);
    if (missing.length > 0) console.log(`Without any diagnosis: ${missing.join(", ")}`);
  } catch (err) {
    console.error((err as Error).message);
    process.exitCode = 1;
  }
}
