import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { basename, dirname, join, relative, sep } from "node:path";
import Database, { type Statement } from "better-sqlite3";
import { archivedFiles, archiveOf, ownFiles } from "../folders.ts";
import type { LabData, LabValue, ProcessorDasta } from "./dasta.ts";
import { type HxLogin, insertHrByPatientCode } from "./deliver.ts";
import { buildHr } from "./record.ts";
import { inReportOrder } from "./report-order.ts";

interface Row {
  id: string;
  hash: string;
  count: number;
}

interface Diffs {
  id: string;
  values: { file: string; value: LabValue["value"]; delay: number }[];
}

interface Open {
  database: Database.Database;
  read: Statement<[string], Row>;
  insert: Statement;
  repeat: Statement;
  change: Statement;
}

/** What a later delivery of the value is known by. */
const idOf = ({ identity, patientCode }: LabData, { dOdberu, typLab = "", labTest }: LabValue): string =>
  [identity, patientCode, dOdberu.getTime(), typLab, labTest].join("|");

/** Laboratories have one code for all tests that the national list lacks, so a report may hold several values of it. */
const nthOf = (test: string, number: number): string => (number === 1 ? test : `${test}|${number}`);
const firstOf = (id: string): string => id.split("|", 5).join("|");

/** The same for the same content, in whatever order it was read, and with or without the blanks before a table. */
function hashOf(value: LabValue): string {
  const trimmed = { ...value };
  for (const key of ["value", "comment"] as const) {
    const text = value[key];
    if (typeof text === "string") trimmed[key] = text.trim();
  }
  const sorted = Object.entries(trimmed).sort(([a], [b]) => (a < b ? -1 : 1));
  return createHash("sha1").update(JSON.stringify(sorted)).digest("hex");
}

/** The values of a report, without those that it says twice. */
function differing(results: LabData): { value: LabValue; test: string; hash: string }[] {
  const values = results.rs.map((value) => ({ value, test: idOf(results, value), hash: hashOf(value) }));
  return [...new Map(values.map((one) => [`${one.test} ${one.hash}`, one])).values()];
}

/** Knows every value that a laboratory has delivered into a folder, and lets only new and changed ones through. */
export class LvDedupper {
  readonly #path: string;
  #open: Open | undefined;

  constructor(folder: string) {
    this.#path = join(folder, ownFiles.values);
  }

  /** True when it knows nothing yet. */
  open(): boolean {
    if (this.#open) return false;
    const database = new Database(this.#path);
    const isNew = !database.prepare("SELECT 1 FROM sqlite_master WHERE name = 'last'").get();
    database.exec(
      "CREATE TABLE IF NOT EXISTS `last` (id PRIMARY KEY, hash char(40), d DATETIME, first DATETIME, count INT, change INT DEFAULT 0, files TEXT)",
    );
    this.#open = {
      database,
      read: database.prepare("SELECT id, hash, count FROM last WHERE id = ?"),
      insert: database.prepare(
        "INSERT INTO last (id, hash, d, first, count, change, files) VALUES (@id, @hash, @d, @d, 1, 0, @file)",
      ),
      // Times are texts of one form, so the later one is the greater one.
      repeat: database.prepare(
        "UPDATE last SET count = count + 1, files = files || ',' || @file, d = max(d, @d), first = min(first, @d) WHERE id = @id",
      ),
      change: database.prepare(
        "UPDATE last SET count = count + 1, change = change + 1, hash = @hash, d = @d, files = files || ',' || @file WHERE id = @id",
      ),
    };
    return isNew;
  }

  close(): void {
    this.#open?.database.close();
    this.#open = undefined;
  }

  removeData(): void {
    rmSync(this.#path, { force: true });
  }

  /**
   * What the work learns is kept when it ends with true. Until then nothing is written: a process that dies, or a
   * server that refuses the record, leaves its values as unknown as they were.
   */
  async learn(work: () => Promise<boolean> | boolean): Promise<void> {
    const { database } = this.#opened();
    database.exec("BEGIN IMMEDIATE");
    let isKept = false;
    try {
      isKept = await work();
    } finally {
      database.exec(isKept ? "COMMIT" : "ROLLBACK");
    }
  }

  /** Takes out of the results what is known already, and marks what was delivered before with other content. */
  deduppeBlv(results: LabData, file: string): LabData {
    const { insert, repeat, change } = this.#opened();
    const d = results.dLab.toISOString();
    const values = differing(results);
    const claimed = new Set<string>();
    const claim = (test: string, isIt: (row: Row) => boolean): Row | undefined => {
      const row = this.#rowsOf(test).find((one) => !claimed.has(one.id) && isIt(one));
      if (row) claimed.add(row.id);
      return row;
    };
    // Before any is taken for a change of another one: a later report may have them in another order.
    const repeated = values.map(({ test, hash }) => claim(test, (row) => row.hash === hash));
    results.rs = [];
    for (const [place, { value, test, hash }] of values.entries()) {
      const known = repeated[place] ?? claim(test, () => true);
      if (known) {
        value.labResubmit = known.count + 1;
        results.labResubmit = true;
      }
      if (repeated[place]) {
        repeat.run({ id: repeated[place].id, d, file });
        continue;
      }
      results.rs.push(value);
      const id = known?.id ?? nthOf(test, this.#rowsOf(test).length + 1);
      claimed.add(id);
      (known ? change : insert).run({ id, hash, d, file });
    }
    return results;
  }

  /** One for each value that a report has had of this test. */
  #rowsOf(test: string): Row[] {
    const { read } = this.#opened();
    const rows: Row[] = [];
    for (let row = read.get(test); row; row = read.get(nthOf(test, rows.length + 1))) rows.push(row);
    return rows;
  }
  /**
   * Learns everything anew from the archive: a maintenance operation. With a login, the results are recorded again,
   * too.
   */
  async devRebuildDedupDb(
    reader: ProcessorDasta,
    hxLogin: HxLogin | null = null,
    archive = archiveOf(dirname(this.#path)),
  ): Promise<void> {
    const files = inReportOrder(await archivedFiles(archive));
    this.close();
    this.removeData();
    this.open();
    try {
      for (const path of files)
        for (const results of reader.processXmlFile(path) ?? [])
          await this.learn(async () => {
            this.deduppeBlv(results, relative(archive, path).replaceAll(sep, "/"));
            const built = hxLogin && buildHr(results, basename(path), {});
            if (built) await insertHrByPatientCode(built.patientCode, built.hr, true, true, hxLogin);
            return true;
          }).catch((error) => reader.log("error", path, error));
    } finally {
      this.close();
    }
  }

  /** How values came that changed more than once, and how many minutes lay between their reports: for developers. */
  async devReportDiffs(reader: ProcessorDasta, archive = archiveOf(dirname(this.#path))): Promise<Diffs[]> {
    const { database } = this.#opened();
    const sql = "SELECT id, files FROM last WHERE change > 1";
    const rows = database.prepare<[], { id: string; files: string }>(sql).all();
    const names = new Set(rows.flatMap(({ files }) => files.split(",").map((file) => basename(file))));
    const found = new Map(rows.map(({ id }) => [firstOf(id), [] as Diffs["values"]]));
    const times = new Map<string, number>();
    for (const path of inReportOrder(await archivedFiles(archive))) {
      if (!names.has(basename(path))) continue;
      for (const results of reader.processXmlFile(path) ?? [])
        for (const value of results.rs) {
          const id = idOf(results, value);
          const time = results.dLab.getTime();
          const delay = (time - (times.get(id) ?? time)) / 60_000;
          found.get(id)?.push({ file: relative(archive, path), value: value.value, delay });
          times.set(id, time);
        }
    }
    return [...found].map(([id, values]) => ({ id, values }));
  }

  #opened(): Open {
    if (!this.#open) throw new Error("the known values are not open");
    return this.#open;
  }
}
