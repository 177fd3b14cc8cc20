/*
 * Exports the same few patients and visits from a database, a backup and migration files, and
 * checks that queries on the resulting SQLite files give the same answers. `beforeAll` writes the
 * three sources once into a temporary folder, which the tests share and `afterAll` removes. The
 * export and replacement tests start the program as a process of its own; the search test calls
 * `run` directly, because it sets `fulltext` on the writer.
 */
import { execFile } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import Sqlite from "better-sqlite3";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BackupNative } from "../../../server/backup/export.ts";
import { content, type SectionDraft, section, td, vd, vv } from "../../../test/builders.ts";
import { quiet } from "../../../test/overviews.ts";
import { createStorage } from "../../db/pouch.ts";
import { DbSqlite, run } from "../olva2sqlite.ts";
import { ReaderMigrationJson } from "./reader-migration-json.ts";

const root = mkdtempSync(join(tmpdir(), "olva-export-"));
afterAll(() => rmSync(root, { recursive: true }));

const day = (date: string): [string, { propValue: string }] => ["", { propValue: `${date}T22:00:00.000Z` }];
/**
 * Ids follow the order in which `hr` is called, h1 to h7, and the expected answers name some of
 * them: a new visit belongs at the end of the list.
 */
let records = 0;
/**
 * `links` and the `_` entry of `data` are there to be left out: the readers drop the first, and
 * neither `sectionTypes` nor `sectionsOf` takes the second for a section.
 */
const hr = (patientId: string, date: string, ...sections: SectionDraft[]) => ({
  _id: `h${++records}`,
  patientId,
  time: `${date}T08:00:00.000Z`,
  type: "examination",
  state: 1,
  links: ["h0"],
  data: { ...content(...sections), _: [{ version: 1 }] },
});
const kp = (date: string) => section("kp", { date: day(date) });
const xkp = (date?: string) => section("xkp", date ? { date: day(date) } : {});

const patients = [
  {
    _id: "p1",
    loopbackModel: "patient",
    code: "N1",
    rc: "700505/1235",
    lastName: "Nový",
    birthDate: "1970-05-05",
  },
  // Of a version that did not yet write what a document is.
  { _id: "p2", code: "N2", rc: "", billTo: "25", lastName: "Starý" },
];
/**
 * In h1 procedure 160 stands before diagnosis J00, in h2 after I11.9 and J00. So `_vv_vd` pairs
 * 160 only once, with J00, the last diagnosis above it, while `_pvv` counts it twice for p1. The
 * 160 of h6, whose state is 2, counts nowhere.
 */
const visits = [
  hr("p1", "2020-01-02", kp("2020-01-01"), td("I10", { from: day("2019-03-03") }), vv("160"), vd("J00")),
  hr(
    "p1",
    "2021-01-02",
    vd("I11.9"),
    vv("10"),
    vd("J00"),
    vv("160"),
    section("b-pd"),
    section("t", { t: "<p> </p>" }),
  ),
  hr(
    "p1",
    "2022-01-02",
    td("E78.0", { from: day("2021-02-02"), to: day("2031-02-02") }),
    section("xtd", { id: ["", { id: "I10" }] }),
  ),
  hr("p2", "2020-01-02", kp("2019-12-31"), vd("I10"), vd("J00"), section("t", { t: "<p>Kašle.</p>" })),
  { ...hr("p2", "2021-01-02", xkp()), loopbackModel: "hr", type: "examination" },
  { ...hr("p2", "2021-03-02", kp("2021-03-01"), vv("160")), state: 2 },
  // A name from outside must not become a command.
  hr(
    "p1",
    "2023-01-02",
    section('x" (y); DROP TABLE _p; --', { 'a"b': "1" }),
    section("ab", { fajciar: "áno" }),
  ),
];
/**
 * None of these may reach a table: the first is dropped for its `principalId`, the second for its
 * type, the last for its id.
 */
const others = [
  { _id: "a1", principalId: "1" },
  { _id: "t1", patientId: "p1", type: "appointment", time: "2020-01-01T08:00:00.000Z" },
  { _id: "custom/patch-last", lastApplied: 1 },
];

beforeAll(async () => {
  mkdirSync(join(root, "pouchdb"));
  const Storage = createStorage(join(root, "pouchdb"), "leveldb");
  const db = new Storage("ambdata");
  await db.bulkDocs([...patients, ...visits, ...others] as object[]);
  mkdirSync(join(root, "_export_/data"), { recursive: true });
  await new BackupNative(root).exportDb("ambdata", db);
  // LevelDB lets one process at a time open a database, and the tests read this one from child
  // processes.
  await db.close();
  mkdirSync(join(root, "migration/more"), { recursive: true });
  for (const { _id: id_, ...patient } of patients) {
    const data = visits
      .filter(({ patientId }) => patientId === id_)
      .map(({ _id, ...record }) => ({ id_: _id, ...record }));
    writeFileSync(
      join(root, "migration/more", `${id_}.json`),
      JSON.stringify({ id_, ...patient, __: { hrs: { data } } }),
    );
  }
  // Its text is no JSON, so the import would fail if the reader did not pass over names with a
  // leading underscore.
  writeFileSync(join(root, "migration/_state.json"), "not one of them");
});

const program = join(import.meta.dirname, "../olva2sqlite.ts");
/**
 * A non-zero exit rejects the promise, with what the program wrote to stderr in the message; the
 * replacement test matches against that.
 */
const start = (...words: string[]) =>
  promisify(execFile)(process.execPath, ["--import", "tsx", program, ...words]);

const answers: { [query: string]: unknown[] } = {
  "SELECT lastname, (SELECT count(*) FROM _r WHERE p_ = p.id_) FROM _p p": ["Nový|4", "Starý|3"],
  "SELECT p_, odo_dna FROM _kapitovany": ["p1|2020-01-01T22:00:00.000Z"],
  "SELECT p_, dg, plati, substr(odo_dna, 1, 10) FROM _ptd ORDER BY p_, dg": [
    "p1|E78.0|0|2031-02-02",
    "p1|I10|0|2022-01-02",
    "p2|I10|2|2020-01-02",
  ],
  "SELECT p_, kod, substr(naposledy, 1, 10), celkovy_pocet FROM _pvv ORDER BY kod": [
    "p1|10|2021-01-02|1",
    "p1|160|2021-01-02|2",
  ],
  "SELECT v.value_id_props_id, d.value_id_props_id FROM vv v JOIN _vv_vd d ON d.vv_ = v.id_ ORDER BY 1": [
    "10|I11.9",
    "160|J00",
  ],
};

it.each([
  ["pouchdb", "pouchdb", "managed"],
  ["backup", "_export_/data", "managed"],
  ["migration", "migration", "managed"],
  ["pouchdb", "pouchdb", "dynamic"],
])("exports from %s (%s) by the %s writer", async (type, source, writer) => {
  const output = join(root, `${type}-${writer}.sqlite`);
  await start("-t", type, "-s", join(root, source), "-w", writer, "-o", output);
  const db = new Sqlite(output);
  const read = (query: string) =>
    db
      .prepare(query)
      .raw()
      .all()
      .map((row) => (row as unknown[]).join("|"));
  for (const [query, rows] of Object.entries(answers)) expect([query, read(query)]).toEqual([query, rows]);
  // h2 has a `t` section that holds only markup, so `t` is missing from its list; h4 has written
  // text and shows it.
  if (writer === "managed")
    expect(read("SELECT id_, sections_ FROM _r ORDER BY id_").slice(1, 4)).toEqual([
      "h2|+vd+vv+b-pd+",
      "h3|+td+xtd+",
      "h4|+kp+vd+t+",
    ]);
  db.close();
});

it("keeps the texts of records for a search when it is asked to", async () => {
  const output = join(root, "texts.sqlite");
  const writer = new DbSqlite(output);
  writer.fulltext = true;
  await run(new ReaderMigrationJson(join(root, "migration")), writer, quiet);
  const db = new Sqlite(output);
  // The default tokenizer of FTS5 folds case and strips diacritics, so `kasle` finds "Kašle.".
  expect(db.prepare("SELECT ref FROM _t WHERE t MATCH 'kasle'").pluck().all()).toEqual(["h4"]);
  db.close();
});

it("replaces a file only when it is told to, and leaves nothing of an export that failed", async () => {
  const output = join(root, "own.sqlite");
  writeFileSync(output, "precious");
  const words = ["-t", "pouchdb", "-s", join(root, "pouchdb"), "-o", output];
  await expect(start(...words)).rejects.toThrow("Use --force to override existing output file");
  expect(readFileSync(output, "utf8")).toBe("precious");
  await start(...words, "--force");
  // This folder lacks `ambdata/pacient`, so the reader fails after the writer has already begun
  // its file, which `run` must then discard.
  await expect(start("-t", "backup", "-s", root, "-o", join(root, "none.sqlite"))).rejects.toThrow(
    "Missing folder",
  );
  expect(readdirSync(root).filter((name) => /part|none/.test(name))).toEqual([]);
});
