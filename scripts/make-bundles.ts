/**
 * Makes bundles of code lists, as the data server imports them, from plain files: a table for each list.
 *
 *   npx tsx scripts/make-bundles.ts <folder with liek.csv, diagnoza.csv ...> <bundle folder>
 *
 * The tables have ";" between their columns. `id` is the item's code; columns such as "ids.atc" and "props.dpl" go
 * into what a record keeps of the item, all others into the item itself (`displayName`, `displaySubtitle` ...). The
 * column `key` names items whose code alone is not unique.
 */
import { createHash } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { pathToFileURL } from "node:url";
import Papa from "papaparse";
import { allCountries } from "../shared/cs-countries.ts";

export type Row = { [column: string]: string };
export type Tables = { [list: string]: Row[] };

/** Prices and points are counted with; codes such as "020" stay text. */
const cellValue = (cell: string): string | number =>
  /^-?(0|[1-9]\d*)(\.\d+)?$/.test(cell) ? Number(cell) : cell;

/** A row as an item of its code list. */
export function itemOf(list: string, { key, id = "", ...columns }: Row) {
  const item: { [name: string]: string } = { displayCode1: id };
  const ids: { [name: string]: string } = { id };
  const props: { [name: string]: string | number } = {};
  for (const [column, cell] of Object.entries(columns)) {
    if (!cell) continue;
    const [group = "", name] = column.split(".");
    if (group === "ids" && name) ids[name] = cell;
    else if (group === "props" && name) props[name] = cellValue(cell);
    else item[column] = cell;
  }
  const _id = `${list}/${key ?? id}`;
  const payloadSlim = { ids, props: Object.keys(props).length > 0 ? props : null };
  return { _id, sourceId: list, classId: list, itemId: _id, ...item, payloadSlim };
}

export function makeBundles(tables: Tables, target: string): void {
  const folder = join(target, "pouchdb");
  mkdirSync(folder, { recursive: true });
  const index: string[] = [];
  const write = (name: string, content: string): string => {
    const sum = createHash("md5").update(content).digest("hex");
    writeFileSync(join(folder, name), content);
    index.push(`${sum}  pouchdb/${name}\n`);
    return sum;
  };
  for (const [list, rows] of Object.entries(tables)) {
    const dataFile = `${list}.str`;
    const checksum = write(dataFile, rows.map((row) => `${JSON.stringify(itemOf(list, row))}\n`).join(""));
    const meta = { type: "codesystem", bundleId: list, dataFile, checksum };
    write(`meta.${list}.json`, JSON.stringify(meta));
  }
  writeFileSync(join(target, "index.md5"), index.join(""));
  // Only whole folders are imported.
  writeFileSync(join(target, "_ready"), "");
}

/** The tables of a folder. It needs none of the states, which everybody knows. */
export function readTables(folder: string): Tables {
  const names = readdirSync(folder).filter((name) => name.endsWith(".csv"));
  const stat = allCountries.map(({ code, v }) => ({ id: code, displayName: v }));
  const tables = Object.fromEntries(
    names.sort().map((name) => {
      const text = readFileSync(join(folder, name), "utf8");
      const { data, errors } = Papa.parse<Row>(text, { header: true, delimiter: ";", skipEmptyLines: true });
      if (errors[0]) throw new Error(`${name}, row ${errors[0].row}: ${errors[0].message}`);
      return [basename(name, ".csv"), data];
    }),
  );
  return { stat, ...tables };
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const [source, target] = process.argv.slice(2);
  if (!source || !target) {
    console.error("usage: make-bundles.ts <folder with tables> <bundle folder>");
    process.exit(1);
  }
  makeBundles(readTables(source), target);
}
