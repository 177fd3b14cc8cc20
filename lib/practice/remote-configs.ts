/*
 * Fetches three CSV tables, turns each into its own structure and keeps the parsed result as JSON
 * in a folder. The public loaders differ only in table name and parser: they share one private
 * method, which asks for the cached record, parses the text if a fresh one came, and stores the
 * result. Parsing comes before storing, so a table that lacks a required column never replaces an
 * earlier copy.
 */
import { mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import Papa from "papaparse";
import { createLogger } from "../logger.ts";
import type { ChipGroup } from "./summary-config.ts";

export const NAME_SUMAR = "sumar";
export const NAME_LABDEF = "labdef";
export const NAME_LABMAP = "labmap";

/**
 * `group` in `lvMap` is the key into `groups`: the whole cell such as "10:Krv", not the label
 * alone.
 */
export interface LabDefinitions {
  lvMap: { [unifiedCode: string]: { group: string; order: number } };
  groups: { [group: string]: { label: string; order: number } };
}

/** `csv` is the downloaded text until it has been parsed; then whether `data` was parsed just now. */
interface TableRecord {
  csv?: string | boolean;
  data?: unknown;
}
export interface LoadedTable<T> {
  csv: boolean;
  data: T;
}

type Row = { [column: string]: string };

/**
 * The time limit covers reading the body as well as waiting for the answer. An error status
 * throws, so an error page is never parsed as a table.
 */
async function download(url: string, timeout: number): Promise<string> {
  const answer = await fetch(url, { signal: AbortSignal.timeout(timeout) });
  if (!answer.ok) throw new Error(`${url} answers ${answer.status}`);
  return answer.text();
}

function readRows(csv: string, columns: string[]): Row[] {
  const { data, meta } = Papa.parse<Row>(csv.replace(/^\uFEFF/, ""), {
    delimiter: ",",
    header: true,
    skipEmptyLines: true,
  });
  // Only the columns named by the caller are required; parsers read others with a fallback. An
  // empty download has no header and fails here too.
  const missing = columns.filter((column) => !meta.fields?.includes(column));
  if (missing.length) throw new Error(`The table lacks the column "${missing.join('", "')}"`);
  return data;
}

/** Sorts by the order column and leaves it out. Texts that are no numbers come last, as they stand. */
function ordered<T extends { order: string }>(items: T[]): Omit<T, "order">[] {
  // Orders "2", "" and "x" rank as 2, 0 and the largest number, so the empty one comes first and
  // "x" last. Equal ranks keep their order in the table, because the sort is stable.
  const rank = (item: T) => {
    const order = Number(item.order || 0);
    return Number.isNaN(order) ? Number.MAX_VALUE : order;
  };
  return items.sort((a, b) => rank(a) - rank(b)).map(({ order: _, ...rest }) => rest);
}

/** Nobody told where the table is published. */
export class NoTableAddress extends Error {}

/**
 * Compares local calendar days, not 24 hours: a copy from 23:59 is out of date two minutes later.
 */
const isToday = (date: Date): boolean => date.toDateString() === new Date().toDateString();

/** Tables that are kept as published spreadsheets: downloaded once a day, an older copy serves without a network. */
export class RemoteConfigs {
  readonly #folder: string;
  readonly #urls: { [name: string]: string | undefined };
  readonly #timeout: number;
  readonly #log = createLogger("remote-configs");

  constructor(folder = "/tmp", urls: { [name: string]: string | undefined } = {}, timeout = 20_000) {
    this.#timeout = timeout;
    this.#folder = folder;
    this.#urls = urls;
  }

  getCacheFileName(name: string): string {
    return join(this.#folder, `${name}.json`);
  }

  /**
   * Gives either parsed `data` from the file or freshly downloaded text in `csv`, which the caller
   * must parse and store. With `force` the file isn't even read, so a failed download has no older
   * copy to fall back on and throws.
   */
  async getCachedConfig(name: string, fromUrl: string | undefined, force = false): Promise<TableRecord> {
    const file = this.getCacheFileName(name);
    let old: TableRecord = {};
    if (!force) {
      try {
        // Storing rewrites the file, so its change time tells when the table was last downloaded
        // and parsed.
        const changed = statSync(file).ctime;
        old = (JSON.parse(readFileSync(file, "utf8")) as TableRecord | null) ?? {};
        if (old.data !== undefined && isToday(changed)) {
          this.#log.debug(`valid cache in ${file}`);
          return old;
        }
        this.#log.debug(`old cache ${file}`);
      } catch (error) {
        this.#log.debug({ err: error }, `error cache ${file}`);
      }
    }
    try {
      // Thrown inside the try on purpose of the fallback below: an old copy serves without an
      // address too, and the error reaches the caller only when there is none.
      if (!fromUrl) throw new NoTableAddress(`No address is configured for the table '${name}'`);
      return { csv: await download(fromUrl, this.#timeout) };
    } catch (error) {
      // The file keeps its old time, so the next call tries the download again.
      if (old.data !== undefined) return old;
      throw error;
    }
  }

  setCachedConfig(name: string, data: TableRecord): void {
    const file = this.getCacheFileName(name);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, JSON.stringify(data));
  }

  async clearCachedConfig(name: string): Promise<void> {
    await rm(this.getCacheFileName(name), { force: true });
  }

  async #load<T>(
    name: string,
    parse: (csv: string) => Promise<T>,
    url: string | undefined,
    force?: boolean,
  ): Promise<LoadedTable<T>> {
    const record = await this.getCachedConfig(name, url ?? this.#urls[name], force);
    // Only undefined counts as absent, so an empty list from the cache is a valid result.
    if (record.data !== undefined) return { csv: false, data: record.data as T };
    const data = await parse(record.csv as string);
    this.setCachedConfig(name, { csv: false, data });
    return { csv: true, data };
  }

  loadCfgSumar(url?: string, force?: boolean): Promise<LoadedTable<ChipGroup[]>> {
    return this.#load(NAME_SUMAR, (csv) => this._parseCsvSumar(csv), url, force);
  }

  loadCfgLabDef(url?: string, force?: boolean): Promise<LoadedTable<LabDefinitions>> {
    return this.#load(NAME_LABDEF, (csv) => this._parseCsvLabDef(csv), url, force);
  }

  loadCfgLabMap(url?: string, force?: boolean): Promise<LoadedTable<{ [testId: string]: string }>> {
    return this.#load(NAME_LABMAP, (csv) => this._parseCsvLabMap(csv), url, force);
  }

  /**
   * Each row is one chip, and its group cell reads "order:code:title": "2:AB:Title" puts the chip
   * into group AB. The first row of a group sets its title and order. A chip code counts once in
   * the whole table, not once per group.
   */
  async _parseCsvSumar(csv: string): Promise<ChipGroup[]> {
    type Chip = ChipGroup["chips"][number] & { order: string };
    const groups = new Map<string, { code: string; title: string; order: string; chips: Chip[] }>();
    const seen = new Set<string>();
    for (const row of readRows(csv, ["Poradie:Skratka:Názov skupiny", "Podmienka špecializacie"])) {
      const code = row["Olva ID"];
      if (!code) {
        this.#log.debug("skipping row with empty 'Olva ID'");
        continue;
      }
      if (seen.has(code)) {
        this.#log.debug(`duplicate row 'Olva ID'=${code}`);
        continue;
      }
      seen.add(code);
      const [order = "", groupCode = "", title = ""] = (row["Poradie:Skratka:Názov skupiny"] ?? "").split(
        ":",
      );
      const group = groups.get(groupCode) ?? { code: groupCode, title, order, chips: [] };
      groups.set(groupCode, group);

      const chip: Chip = { code, order: row["Poradie v skupine"] ?? "" };
      // "!a, b" becomes `spec` ["a", "b"] with `exclude`, which hides the chip from those two; "a,
      // b" shows it to them alone. Without a condition `spec` stays unset and everybody sees the
      // chip.
      const condition = (row["Podmienka špecializacie"] ?? "").trim();
      if (condition) {
        chip.spec = condition
          .replace(/^!/, "")
          .split(",")
          .map((spec) => spec.trim());
        if (condition.startsWith("!")) chip.exclude = true;
      }
      group.chips.push(chip);
    }
    return ordered([...groups.values()]).map((group) => ({ ...group, chips: ordered(group.chips) }));
  }

  async _parseCsvLabDef(csv: string): Promise<LabDefinitions> {
    const definitions: LabDefinitions = { lvMap: {}, groups: {} };
    for (const row of readRows(csv, ["Zjednocujúci kód", "Poradie v skupine", "Poradie:Skupina"])) {
      const code = (row["Zjednocujúci kód"] ?? "").trim();
      if (!code || code.startsWith("#")) continue;
      const group = (row["Poradie:Skupina"] ?? "").trim();
      // When a code repeats, its last row wins, while a group keeps what its first row said.
      definitions.lvMap[code] = { group, order: Number((row["Poradie v skupine"] ?? "").trim()) };
      if (definitions.groups[group]) continue;
      // "10:Krv" gives the label "Krv" with order 10. A cell without a colon is itself the label
      // and gets order 1000.
      const [first = "", label] = group.split(":");
      definitions.groups[group] =
        label === undefined ? { label: group, order: 1000 } : { label, order: Number(first) };
    }
    return definitions;
  }

  async _parseCsvLabMap(csv: string): Promise<{ [testId: string]: string }> {
    const map: { [testId: string]: string } = {};
    for (const row of readRows(csv, ["Lab_ID", "Zjednocujúci kód"])) {
      // An id may stand in square brackets: "[12]" is stored as "12". Rows without an id or a code
      // are dropped.
      const testId = (row["Lab_ID"] ?? "").trim().replace(/^\[/, "").replace(/\]$/, "");
      const code = (row["Zjednocujúci kód"] ?? "").trim();
      if (testId && code) map[testId] = code;
    }
    return map;
  }
}

export const createInstance = (...options: ConstructorParameters<typeof RemoteConfigs>): RemoteConfigs =>
  new RemoteConfigs(...options);
