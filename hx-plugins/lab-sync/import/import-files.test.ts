/*
 * Checks the laboratory import from end to end: messages are written into a temporary folder,
 * imported, and then compared with the records on a real server, the files left waiting, the
 * archive and the log. One server, one user window and one list of patients serve all tests. So
 * that results don't mix, each test has a laboratory folder named for it and takes patients by
 * fixed places in the list, which a new test has to respect. Most imports run in this process; a
 * child process is used where the import has to be killed or the maintenance program is tried.
 */
import { execFile, fork } from "node:child_process";
import { once } from "node:events";
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import iconv from "iconv-lite";
import { afterAll, afterEach, beforeAll, describe, expect, it } from "vitest";
import { lvTable } from "../../../client/ui/resources/patient/overview/overview-tables.ts";
import { type Measured, messageOf, type Report } from "../../../demo/services/laboratorium/message.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import type { Hr, Patient } from "../../../shared/types/record.ts";
import { serverFlags, startLimit } from "../../../test/server.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "../../../test/server-process.ts";
import type { ImportOrder } from "../child-import.ts";
import { ownFiles } from "../folders.ts";
import type { LabServiceDef } from "../services.ts";
import { ProcessorDasta } from "./dasta.ts";
import { importFiles } from "./import-files.ts";
import { buildHr } from "./record.ts";

/**
 * Parent of all laboratory folders and of their archive, which lies beside them under
 * lab/_archive.
 */
const root = mkdtempSync(join(tmpdir(), "olva-lab-"));
let server: ServerProcess;
let window: UserWindow;
let patients: (Patient & { id: string; code: string; lastName: string })[];

beforeAll(async () => {
  server = await startServerProcess();
  window = await server.openWindow("doktor");
  patients = await window.call("GET", "/patients");
}, startLimit);
/** So that it can be tried again. */
afterEach(async ({ task }) => {
  if (!task.result?.errors) return;
  // The known values and the archive lie below this folder too. If they stayed, a second attempt
  // would find its values known already and its file names taken.
  rmSync(join(root, "lab"), { recursive: true, force: true });
  // Emptied in place, because the window goes on collecting into this same array.
  window.frames.splice(0);
  for (const patient of patients)
    for (const { id } of await recordsOf(patient)) await window.call("DELETE", `/hrs/${id}`);
});
afterAll(async () => {
  await server.remove();
  rmSync(root, { recursive: true });
});

/** Where the process shall die: its program runs with this before it. */
const dying = (place: string) =>
  `data:text/javascript,${encodeURIComponent(`
  import http from "node:http";
  import fs from "node:fs/promises";
  import Database from ${JSON.stringify(import.meta.resolve("better-sqlite3"))};
  import { syncBuiltinESMExports } from "node:module";
  const die = (place) => place === ${JSON.stringify(place)} && process.kill(process.pid, "SIGKILL");
  const { request } = http;
  http.request = (url, ...rest) => {
    const isRecord = url.pathname.endsWith("byPatientCode");
    if (isRecord) die("before the record is sent");
    const sent = request(url, ...rest);
    return isRecord ? sent.prependListener("response", () => die("before the answer is read")) : sent;
  };
  const { exec } = Database.prototype;
  Database.prototype.exec = function (sql) {
    if (sql === "COMMIT") die("before the values are known");
    const result = exec.call(this, sql);
    if (sql === "COMMIT") die("before the file is moved");
    return result;
  };
  const { rename } = fs;
  fs.rename = async (...paths) => {
    await rename(...paths);
    die("after the file was moved");
  };
  syncBuiltinESMExports();
`)}`;

/** A laboratory's folder, and what the import makes of it. */
class Laboratory {
  readonly folder: string;
  readonly #service: LabServiceDef;
  /**
   * Evaluated when a laboratory is constructed, so one can be made only inside a test, after
   * beforeAll has started the server.
   */
  readonly login = { login: "doktor", password: "heslo", url: `${server.url}/api/` };

  constructor(user: string, service: Partial<LabServiceDef> = {}) {
    // What the test gives comes last and wins, as with dedup: false, which makes the import work
    // without known values.
    this.#service = { host: "lab", user, ...service };
    this.folder = join(root, "lab", user);
    mkdirSync(this.folder, { recursive: true });
  }

  deliver(name: string, ...reports: Report[]): void {
    writeFileSync(join(this.folder, name), messageOf(reports));
  }

  /** Gives the log. */
  async import(): Promise<string[]> {
    const log: string[] = [];
    // An error among the parts is turned into text by join, so a failed file reads "error: <path>;
    // Error: <message>". The import reports failures here and doesn't throw them, so a test has to
    // look at the log or the list of failures.
    const reader = new ProcessorDasta((level, ...parts) => log.push(`${level}: ${parts.join("; ")}`));
    await importFiles(reader, [this.folder], this.#service, this.login);
    return log;
  }

  /** In a process of its own, as the plugin does it, that is killed at this place. */
  async importUntil(place: string): Promise<void> {
    const program = join(import.meta.dirname, "../child-import.ts");
    // The preloaded module replaces http.request, the database's exec and fs.rename before the
    // program imports them; syncBuiltinESMExports is what makes named imports of the built-in
    // modules see the replacements.
    const child = fork(program, { execArgv: [...serverFlags, "--import", dying(place)] });
    const order = { targetPath: this.folder, def: this.#service, hxLogin: this.login };
    child.send(order satisfies ImportOrder);
    // A process ended by a signal exits with a null code. A child that ran to its end would give a
    // number and no signal, so this also proves that the place was reached.
    expect(await once(child, "exit")).toEqual([null, "SIGKILL"]);
  }

  async maintain(command: string, ...more: string[]): Promise<string> {
    const program = join(import.meta.dirname, "../maintain.ts");
    const { login, password } = this.login;
    // Rejects when the program exits with an error, so a failed command fails the test. The
    // credentials go through the environment, while the folder and anything further are arguments.
    const { stdout } = await promisify(execFile)(
      process.execPath,
      [...serverFlags, program, command, this.folder, ...more],
      { env: { ...process.env, OLVA_LOGIN: `${login}:${password}` } },
    );
    return stdout;
  }

  get waiting(): string[] {
    // Compares by prefix because SQLite puts its journal beside the database under the same name
    // with an ending. The lists of failures and fixes do count as waiting, so tests have to expect
    // them.
    return readdirSync(this.folder).filter((name) => !name.startsWith(ownFiles.values));
  }

  get failures(): string[] {
    // Throws when there is no list: an import without failures deletes it.
    return readFileSync(join(this.folder, ownFiles.failures), "utf8").split("\n");
  }

  get archive(): string[] {
    // Recursive, because the import files by year and day below the laboratory's name. The pattern
    // has no end anchor, so names such as a.xml.duplicate are kept while the directories drop out.
    const files = readdirSync(join(root, "lab/_archive", this.folder.split("/").at(-1)!), {
      recursive: true,
    });
    return files
      .map(String)
      .filter((path) => /\.xml/i.test(path))
      .map((path) => path.split("/").at(-1)!)
      .sort();
  }
}

/**
 * Without values the report has a single T0 of "1". Otherwise each gets a code by its place unless
 * it brings its own: {} and { code: "X", value: "2" } become T0 with "1" and X with "2". Sample
 * and report times are fixed, so reports for one patient belong to the same sample unless a test
 * changes that.
 */
const report = (
  { code, lastName }: { code: string; lastName: string },
  ...values: Partial<Measured>[]
): Report => ({
  patientCode: code,
  lastName,
  taken: "2026-03-05T08:15:00",
  reported: "2026-03-06T12:00:00",
  values: (values.length > 0 ? values : [{}]).map((value, place) => ({
    code: `T${place}`,
    name: "Test",
    value: "1",
    ...value,
  })),
});

/** The laboratory records that these tests make for a patient. */
async function recordsOf({ id }: { id: string }): Promise<(Hr & { id: string })[]> {
  const records: (Hr & { id: string })[] = await window.call("GET", `/patients/${id}/hrs`);
  // Leaves out whatever else the server holds for the patient. A test that takes samples outside
  // March 2026 would not see its records here, nor would they be deleted after a failure.
  return records.filter(({ type, time }) => type === "lab-results" && time?.startsWith("2026-03"));
}

/** Each of them as what its results say. */
async function resultsOf(patient: { id: string }): Promise<string[][]> {
  return (await recordsOf(patient)).map(({ data }) =>
    (data?.["lv"] ?? []).map(({ props, value }) => {
      // Empty parts are dropped, so the last number may be the count of deliveries: "[X] Test 2 4"
      // is the value 2 without a rank, delivered for the fourth time. A value of "0" stays, being
      // a text that isn't empty.
      const shown = ["id", "value", "rank"].map((field) => htmlToText(value[field]?.value));
      return [...shown, props["resubmit"]].filter(Boolean).join(" ");
    }),
  );
}

it("records a day's results of a patient together, and every window hears of them", async () => {
  const patient = patients[0]!;
  const lab = new Laboratory("together");
  lab.deliver(
    "a.xml",
    report(patient, { value: "6,1", min: "3,5", max: "5,0" }, { code: "CRP", value: "<0,1" }),
  );
  // The import compares extensions in lower case, so this one is a message as well.
  lab.deliver("b.XML", report(patient, { code: "Z", value: "0", min: "2" }));
  expect(await lab.import()).toEqual([]);
  expect(await resultsOf(patient)).toEqual([
    ["[T0] Test [3.5 - 5] 6.1 +", "[CRP] Test <0,1", "[Z] Test [2 - x] 0 -"],
  ]);
  const told = window.frames
    .filter(({ type }) => type === "PATIENT_HR_ALTERED")
    .map(({ payload }) => payload);
  // Each report is sent on its own, but the second event carries the whole record: two values
  // after a.xml, three after b.XML.
  expect(told.map(({ patientId, hr }) => [patientId, hr.data.lv.length])).toEqual([
    [patient.id, 2],
    [patient.id, 3],
  ]);
  expect([lab.waiting, lab.archive]).toEqual([[], ["a.xml", "b.XML"]]);
});

// The columns are value, lower limit, upper limit and expected mark. An inequality is marked only
// when every value it allows lies outside: ">100" is above a limit of 100, but ">=100" may equal
// it, and "<10" against 3,5 to 5 may be anything. Blanks may group thousands, as in "12 500", but
// "1 2" is no number.
it.each([
  [">100", "", "10", "+"],
  [">100", "", "100", "+"],
  [">100", "", "101", ""],
  [">=100", "", "100", ""],
  ["> 5", "10", "", ""],
  ["<0,1", "3,5", "", "-"],
  ["<0,1", "0,1", "", "-"],
  ["<10", "3,5", "5", ""],
  ["12 500", "", "10000", "+"],
  ["12\u00a0500", "", "20 000", ""],
  ["12500", "", "10 000", "+"],
  [6.1, 3.5, 5, "+"],
  [1, 3.5, 5, "-"],
  ["1 2", "", "10", ""],
  ["", "3,5", "5", ""],
])("marks %j between %j and %j with %j", (value, refMin, refMax, rank) => {
  const time = new Date("2026-03-05T08:15:00Z");
  const results = { identity: "A@P", labName: "L", patientCode: "1", dLab: time, idRequest: "" };
  // Should nothing be built, this becomes undefined and the expectation fails, even in the rows
  // whose mark is empty.
  const built =
    buildHr({ ...results, rs: [{ dOdberu: time, value, refMin, refMax }] }, "a.xml", {}) || undefined;
  expect(built?.hr.data?.["lv"]?.[0]?.value["rank"]?.value).toBe(rank);
});

it("keeps what finds no patient until the practice says whose it is", async () => {
  const [patient, other] = [patients[1]!, patients[2]!];
  const lab = new Laboratory("unknown");
  const stranger = { code: "1234", lastName: "Šťastná, PhD." };
  lab.deliver("a.xml", report(stranger, { value: "7" }));
  lab.deliver("b.xml", report(other));
  expect(await lab.import()).toEqual([`error: ${lab.folder}/a.xml; Error: neznamy patientCode '1234'`]);
  expect(lab.failures).toEqual([`1234,Šťastná PhD.,a.xml,neznamy patientCode '1234'`]);
  expect(lab.waiting).toEqual(["a.xml", ownFiles.failures]);

  const fixes = join(lab.folder, ownFiles.fixes);
  writeFileSync(fixes, `\ufeff1234, ${patient.code}, Niekto\r\n`);
  // The fix names somebody else, so it isn't applied: the file is refused again and goes on
  // waiting.
  expect(await lab.import()).toHaveLength(1);
  // As some editors save it.
  writeFileSync(
    fixes,
    Uint8Array.from(iconv.encode(`1234, ${patient.code}, Šťastná, PhD.,a.xml,neznamy\r\n`, "windows-1250")),
  );
  // A single line means that the code was replaced and nothing failed. The name in the fix has a
  // comma of its own and is followed by file and reason, as in a line of the failures list.
  expect(await lab.import()).toEqual([
    `error: 1234 changed to patient code ${patient.code} based on ${fixes}`,
  ]);
  expect(await resultsOf(patient)).toEqual([["[T0] Test 7"]]);
  expect(lab.waiting).toEqual([ownFiles.fixes]);
});

it("shows a correction that came with an earlier sample, and tells when results came for another surname", async () => {
  const patient = patients[20]!;
  const lab = new Laboratory("corrected");
  const potassium = { code: "K", name: "Draslík" };
  // A surname that differs only in case is not another surname: the headings below mention none
  // for this report.
  lab.deliver("a.xml", {
    ...report(patient, { ...potassium, value: "6,9" }),
    lastName: patient.lastName.toUpperCase(),
  });
  await lab.import();
  const urine = { code: "U", name: "Moč 24 h", value: "1", taken: "2026-03-04T08:00:00" };
  const corrected = report(patient, urine, { ...potassium, value: "4,1" });
  lab.deliver("b.xml", { ...corrected, reported: "2026-03-07T12:00:00" });
  const strange = { ...report(patient, { ...potassium, value: "5" }), lastName: "Šťastná & spol." };
  lab.deliver("c.xml", { ...strange, reported: "2026-03-08T12:00:00" });
  await lab.import();
  const records = (await recordsOf(patient)).sort((a, b) => (a.time! < b.time! ? 1 : -1));
  const { head, body } = lvTable(records);
  const valuesOf = (name: string) => {
    // An unknown heading gives -1 and so undefined cells, which don't pass for the empty texts
    // expected below.
    const column = head.findIndex(({ label }) => label === name);
    return body.map((row) => row[column]?.value);
  };
  expect(valuesOf("Draslík")).toEqual(["4.1", ""]);
  expect(valuesOf("Draslík (na meno Šťastná & spol.)")).toEqual(["5", ""]);
  const headings = records.flatMap(({ data }) => data?.["b-lv"] ?? []);
  expect(headings.map(({ value }) => htmlToText(value["lab"]?.value))).toEqual([
    "Laboratórium Údolie",
    "Laboratórium Údolie, na meno Šťastná & spol.",
    "Laboratórium Údolie",
  ]);
  expect(records.some((record) => "lastName" in record)).toBe(false);
});

it("records all that can be read, and names the files of the rest", async () => {
  const patient = patients[19]!;
  const lab = new Laboratory("odd");
  lab.deliver("a.xml", report(patient, { value: "1" }), report({ code: "", lastName: "Nikto" }));
  const other = { code: "7602161237", lastName: "Šťastná & spol." };
  const half = messageOf([report(patient), report(other)]);
  // Cut near its end, the message still tells its patients, so the failure is listed once for each
  // of them. Nothing of it is recorded, because reading throws before any results are handled.
  // With only 250 bytes left no patient is known, and the line names just the file.
  writeFileSync(join(lab.folder, "half.xml"), half.subarray(0, -150));
  writeFileSync(join(lab.folder, "quarter.xml"), half.subarray(0, 250));
  writeFileSync(join(lab.folder, "c.zip"), "zip");
  symlinkSync("nowhere", join(lab.folder, "closed.xml"));
  await lab.import();
  expect(await resultsOf(patient)).toEqual([["[T0] Test 1"]]);
  // The rest of these messages depends on paths and on where reading stopped.
  const reasons = lab.failures.map((line) => line.replace(/(?<=ENOENT|poškodená správa).*/, ""));
  expect(new Set(reasons)).toEqual(
    new Set([
      ",Nikto,a.xml,chyba RC pacienta",
      ",,c.zip,nie je to XML",
      ",,closed.xml,ENOENT",
      `${patient.code},${patient.lastName},half.xml,poškodená správa`,
      "7602161237,Šťastná & spol.,half.xml,poškodená správa",
      ",,quarter.xml,poškodená správa",
    ]),
  );
  for (const name of ["a.xml", "half.xml", "quarter.xml", "c.zip", "closed.xml"])
    rmSync(join(lab.folder, name));
  // With nothing left to fail, this run deletes the list of failures, which would otherwise still
  // be waiting.
  await lab.import();
  expect(lab.waiting).toEqual([]);
});

it("lets only new and changed values through, and gives a taken name a number", async () => {
  const patient = patients[3]!;
  const lab = new Laboratory("again");
  for (const value of ["1", "1", "1", "2"]) {
    lab.deliver("a.xml", report(patient, {}, { code: "X", value }));
    await lab.import();
  }
  // X was counted once when recorded and once for each of two duplicates, so the changed content
  // is delivery 3 + 1 = 4. T0 never changed and is recorded just once.
  expect(await resultsOf(patient)).toEqual([["[T0] Test 1", "[X] Test 1", "[X] Test 2 4"]]);
  // The first file keeps its name, the second and third are wholly known and compete for
  // a.xml.duplicate, and the fourth brings a change but finds a.xml taken.
  expect(lab.archive).toEqual(["a-2.xml", "a.xml", "a.xml-2.duplicate", "a.xml.duplicate"]);
});

it("tells values apart that a laboratory gives one code, and knows each again", async () => {
  const patient = patients[9]!;
  const lab = new Laboratory("own-tests");
  const own = (name: string, value: string) => ({ code: "20000", name, value });
  lab.deliver("a.xml", report(patient, own("E. coli", "1"), own("Proteus", "2"), own("Proteus", "2")));
  await lab.import();
  // Candida comes first but must not pass for a change of E. coli. Equal contents claim their rows
  // before anything else does, so Candida finds none left and gets a third row, as a new value
  // without a count. The Proteus that a.xml says twice had taken only one.
  lab.deliver("b.xml", report(patient, own("Candida", "3"), own("Proteus", "2"), own("E. coli", "1")));
  await lab.import();
  expect(await resultsOf(patient)).toEqual([["[20000] E. coli 1", "[20000] Proteus 2", "[20000] Candida 3"]]);
});

it("takes a name that comes again for another file where values may come again", async () => {
  const patient = patients[17]!;
  const lab = new Laboratory("name-again", { dedup: false });
  const stranger = { code: "4321", lastName: "Nikto" };
  for (const value of ["1", "2"]) {
    lab.deliver("a.xml", report(patient, { value }), report(stranger));
    await lab.import();
    // The stranger keeps the file waiting, so the patient's results are met again here and must be
    // skipped. The next round puts other content under the same name, which must not be skipped.
    await lab.import();
  }
  expect(await resultsOf(patient)).toEqual([["[T0] Test 1", "[T0] Test 2"]]);
});

it.each([true, false])("records each patient of a file once, with dedup %s", async (dedup) => {
  const [known, late] = dedup ? [patients[4]!, patients[5]!] : [patients[6]!, patients[7]!];
  const lab = new Laboratory(`several-${dedup}`, { dedup });
  const stranger = { code: "4321", lastName: late.lastName };
  lab.deliver("a.xml", report(known), report(stranger), report({ code: "99", lastName: "Nikto" }));
  await lab.import();
  writeFileSync(join(lab.folder, ownFiles.fixes), `4321,${late.code}`);
  await lab.import();
  expect(lab.waiting).toContain("a.xml");
  writeFileSync(join(lab.folder, ownFiles.fixes), `4321,${late.code}\n99,${late.code}`);
  await lab.import();
  expect(lab.waiting).toEqual([ownFiles.fixes]);
  expect(await resultsOf(known)).toEqual([["[T0] Test 1"]]);
  // Both strangers are corrected to the same patient, yet both results are recorded even with
  // dedup: known values go by the code in the report, 4321 and 99, and not by the corrected one.
  expect(await resultsOf(late)).toEqual([["[T0] Test 1", "[T0] Test 1"]]);
  expect(lab.archive).toEqual(["a.xml"]);
});

it("leaves the newest value last, whatever waits and whatever files are called", async () => {
  const patient = patients[18]!;
  const lab = new Laboratory("newest");
  const at = (time: string, value: string) => ({
    ...report(patient, { value }),
    reported: `2026-03-06T${time}`,
  });
  const stranger = report({ code: "4321", lastName: "Nikto" });
  lab.deliver("a.xml", at("12:00:00", "5"), stranger);
  await lab.import();
  lab.deliver("b.xml", at("13:00:00", "7,2"));
  await lab.import();
  // The older 5 is read once more here, since its file still waits for the stranger. It must not
  // count as a change of 7.2.
  await lab.import();
  const corrected = ["[T0] Test 5", "[T0] Test 7.2 2"];
  expect(await resultsOf(patient)).toEqual([corrected]);

  lab.deliver("c.xml", at("15:00:00", "3"));
  // The clock of a disk moves in steps.
  const came = () => statSync(join(lab.folder, "c-2.xml")).birthtimeMs;
  const before = statSync(join(lab.folder, "c.xml")).birthtimeMs;
  // Both files carry the same report time, so only their age can tell which value is newer. The
  // second is written again until its birth time differs.
  do {
    rmSync(join(lab.folder, "c-2.xml"), { force: true });
    lab.deliver("c-2.xml", at("15:00:00", "4"));
  } while (came() === before);
  lab.deliver("d.xml", at("14:00:00", "2"));
  await lab.import();
  const all = [...corrected, "[T0] Test 2 3", "[T0] Test 3 4", "[T0] Test 4 5"];
  expect(await resultsOf(patient)).toEqual([all]);

  // Everything shall come again.
  rmSync(join(lab.folder, ownFiles.values));
  // Only a.xml is still in the folder, so only its 5 is recorded again, and without a count
  // because nothing is known. The table must go on showing 4, which was reported last.
  await lab.import();
  expect(await resultsOf(patient)).toEqual([["[T0] Test 5", ...all]]);
  expect(lvTable(await recordsOf(patient)).body.map(([, cell]) => cell?.value)).toEqual(["4"]);
});

it("learns the known values anew from the archive, and tells how they changed", async () => {
  const patient = patients[8]!;
  const lab = new Laboratory("rebuild");
  for (const value of ["3", "1", "2"]) {
    const reported = `2026-03-06T12:0${value}:00`;
    // The value 3 goes into 1.xml, 1 into 3.xml and 2 into 2.xml, so neither file names nor order
    // of delivery agree with the report times. Three values are needed, because only what changed
    // more than once is reported.
    lab.deliver(`${4 - Number(value)}.xml`, { ...report(patient, { value }), reported });
    await lab.import();
  }
  const [diffs, ...others] = JSON.parse(await lab.maintain("changes"));
  expect(others).toEqual([]);
  expect(diffs.values.map(({ value, delay }: { value: number; delay: number }) => [value, delay])).toEqual([
    [1, 0],
    [2, 1],
    [3, 1],
  ]);
  await lab.maintain("rebuild");
  lab.deliver("again.xml", report(patient, { value: "3" }));
  // Before the rebuild the last known value was 2, the last delivered, and this 3 would have been
  // a change. Learned in report order, 3 is the last one and the file is a duplicate.
  expect(await lab.import()).toEqual([`warn: celý súbor je duplicitný ${lab.folder}/again.xml`]);

  await lab.maintain("rebuild", lab.login.url);
  const [first, second, third] = [1, 2, 3].map((value) => `[T0] Test ${value}`);
  // Two rounds lie together here. Delivery gave 3, then 1 as the second and 2 as the third; the
  // rebuild recorded them again in report order as 1, then 2 as the second and 3 as the third.
  expect(await resultsOf(patient)).toEqual([
    [`${first} 2`, first, `${second} 3`, `${second} 2`, third, `${third} 3`],
  ]);
});

describe("no value is lost when the import dies", () => {
  it.each([
    "before the record is sent",
    "before the answer is read",
    "before the values are known",
    "before the file is moved",
    "after the file was moved",
  ])("%s", async (place) => {
    // Gives places 10 to 16, which no other test uses. Places of equal length share a patient, so
    // the code of the value is the place itself and tells them apart.
    const patient = patients[10 + (place.length % 7)]!;
    const lab = new Laboratory(place.replaceAll(" ", "-"));
    lab.deliver("a.xml", report(patient, { code: place }));
    await lab.importUntil(place);
    await lab.import();
    // Looks for the value among others and not for a single one: when the process dies after the
    // record was sent but before the commit, the value is still unknown and is sent again.
    expect((await resultsOf(patient)).flat()).toContain(`[${place}] Test 1`);
    expect(lab.waiting).toEqual([]);
    // Nothing that comes again is new.
    lab.deliver("a.xml", report(patient, { code: place }));
    expect(await lab.import()).toEqual([`warn: celý súbor je duplicitný ${lab.folder}/a.xml`]);
  });
});
