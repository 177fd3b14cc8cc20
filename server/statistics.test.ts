/*
 * Drives a real server process through its windows and looks at the workbooks it leaves in its
 * data folder. One `server` serves the tests in turn, and the test that kills it puts a new one on
 * the same folder in its place. The export of records goes round that server and forks the job
 * program itself, to choose where its databases are. The last test leaves a module behind that
 * throws, so whatever needs real workbooks has to run before it.
 */
import { fork } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { read } from "@e965/xlsx";
import Sqlite from "better-sqlite3";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { openStorage, portOf, serveStorage } from "../lib/db/server.ts";
import { localIso } from "../shared/time-helper.ts";
import type { SheetGrid, SheetInfo } from "../shared/types/grid.ts";
import { serverFlags, startLimit } from "../test/server.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "../test/server-process.ts";
import { type DataSettings, settingsVariable } from "./backup/settings.ts";
import type { JobMessage, JobRequest } from "./statistics.ts";

// The test that kills the server also starts another and builds everything again within its own
// time.
vi.setConfig({ testTimeout: 3 * startLimit });

let server: ServerProcess;
beforeAll(async () => {
  server = await startServerProcess();
});
// Reads `server` only when all tests have ended, so it removes the process that the kill test put
// there, not the one it killed.
afterAll(() => server.remove());

const workbooks = ["financie.xlsx", "hygiena.xlsx", "olva.xlsx"];
/**
 * Resolves to undefined when the build was refused or failed; the reason then comes as a message,
 * not as a rejection.
 */
const ask = (window: UserWindow, force = 0) => window.call("GET", `/dashboard/xlsx-report?force=${force}`);
const folder = () => join(server.root, "tmp/vystupy");
/**
 * Severity and text in one string, such as "5 chýba stĺpec", so that one comparison covers both.
 * Frames of another type or id add nothing.
 */
const messages = ({ frames }: UserWindow) =>
  frames.flatMap(({ type, payload }) =>
    type === "MESSAGE" && payload.id === "xlsx-report" ? `${payload.severity} ${payload.text}` : [],
  );

/** Every workbook opens, and has the sheets that windows offer. */
function expectWholeFiles(): void {
  const files = workbooks.flatMap((name) => [name, `${name}.def`]);
  // Three workbooks with a `.def` each make six names. Comparing the whole folder also fails on a
  // file too many.
  expect(readdirSync(folder()).sort()).toEqual(files.sort());
  expect(readdirSync(join(server.root, "tmp")).filter((name) => /part|statistika/.test(name))).toEqual([]);
  for (const name of workbooks) {
    const { SheetNames } = read(readFileSync(join(folder(), name)));
    // The keys of a `.def` are names of sheets. A workbook may have more sheets than these, but
    // none of these may be missing.
    const offered = Object.keys(JSON.parse(readFileSync(join(folder(), `${name}.def`), "utf8")));
    expect(SheetNames).toEqual(expect.arrayContaining(offered));
  }
}

// Both requests are under way before either is answered, and either window may win. So the checks
// take the answer from whichever has one and count the messages of both together: a second build
// would announce its start a second time.
it("builds the overviews once when two windows ask", async () => {
  const [first, second] = [await server.openWindow("doktor"), await server.openWindow("sestra")];
  const [built, refused] = await Promise.all([ask(first), ask(second)]);
  // Whoever came second got no answer.
  const answer = built ?? refused;
  expect([built, refused].filter(Boolean)).toHaveLength(1);
  expect(answer.fn).toBe(join(folder(), "olva.xlsx"));
  const heard = [...messages(first), ...messages(second)];
  expect(heard.filter((text) => text === "0 začina sa vytváranie prehľadov...")).toHaveLength(1);
  expect(heard).toContain("0 vytváranie prehľadov (100%)");
  expect(heard.at(-1)).toMatch(/^1 Zostavy boli vytvorené/);
  expect(Buffer.from(await (await fetch(answer.fnUrl)).arrayBuffer())).toEqual(
    readFileSync(join(folder(), "olva.xlsx")),
  );
  expectWholeFiles();
});

it("shows their sheets with what formulas calculated", async () => {
  const window = await server.openWindow("doktor");
  const sheets: SheetInfo[] = await window.call("GET", "/dashboard/list-grids");
  expect(sheets.map(({ label }) => label)).toHaveLength(16);
  // Without that sheet the destructuring throws, which fails the test just as well.
  const { filepath, rowCount } = sheets.find(({ id }) => id === "Preventívky")!;
  const query = `file=${encodeURIComponent(filepath)}&sheet=${encodeURIComponent("Preventívky")}`;
  const { data }: SheetGrid = await window.call("GET", `/dashboard/sheet-to-grid?${query}`);
  expect(data.data).toHaveLength(rowCount);
  const { "Nárok od": due, "Nárok na": procedures } = data.data.find(
    (row) => row["Priezvisko"] === "Dubový",
  )!;
  // The day is the local one, written as midnight UTC. Half an hour after midnight in a zone ahead
  // of UTC, `toISOString()` would still name the day before.
  expect([due, procedures]).toEqual([
    `${localIso(new Date()).slice(0, 10)}T00:00:00.000Z`,
    expect.stringMatching(/^160,/),
  ]);
  await expect(window.call("GET", "/dashboard/sheet-to-grid?file=x.xlsx")).rejects.toThrow(
    "File does not exist",
  );
});

it.each(["processing", "adding report: hypertonici"])(
  "builds whole files after the server was killed at %s",
  async (moment) => {
    // Without this the files of an earlier test could pass for those built after the kill.
    rmSync(join(server.root, "tmp/ambdata.sqlite"), { force: true });
    rmSync(folder(), { recursive: true });
    const window = await server.openWindow("doktor");
    // An earlier build may have printed the same text; only output after this point counts.
    const began = server.output().length;
    const killed = new Promise<void>((resolve) => {
      // Looks through everything since `began` and not just the new chunk, because a chunk can end
      // in the middle of the text.
      server.process.stdout?.on("data", () => {
        if (server.output().slice(began).includes(moment)) resolve(server.kill());
      });
    });
    // The kill cuts the request off, so its failure is expected here.
    await Promise.all([ask(window).catch(() => {}), killed]);

    // The same root, so the new server meets whatever the killed one left half done.
    server = await startServerProcess({ root: server.root });
    expect(await ask(await server.openWindow("doktor"))).toBeTruthy();
    expectWholeFiles();
  },
);

it.each(["another server's databases", "databases in SQLite files"])(
  "exports the records of %s",
  async (place) => {
    const root = mkdtempSync(join(tmpdir(), "olva-records-"));
    const isElsewhere = place.includes("server");
    const adapter = isElsewhere ? "leveldb" : "sqlite";
    // Under "elsewhere" the job can't come upon the records in the data folder's own `pouchdb`; it
    // has to ask the other server for them.
    const folder = join(root, isElsewhere ? "elsewhere" : "pouchdb");
    const Storage = await openStorage({ folder, adapter });
    // Port 0 lets the system choose a free one, which `portOf` then tells.
    const keeper = await serveStorage(Storage, { folder, port: 0 });
    const records = new Storage("ambdata");
    await records.bulkDocs([{ _id: "p1", rc: "", lastName: "Nová" }]);
    const settings: DataSettings = { qz: { olvaPathMap: { root } }, pouchdb: { port: 1, adapter } };
    const child = fork(join(import.meta.dirname, "forks/statistics.ts"), {
      execArgv: [...serverFlags],
      env: {
        ...process.env,
        [settingsVariable]: JSON.stringify(settings),
        OLVA_DB_REMOTE: isElsewhere ? `http://127.0.0.1:${portOf(keeper)}` : "",
      },
    });
    const path = join(root, "ambdata.sqlite");
    child.send({ id: 1, job: "exportRecords", args: [path] } satisfies JobRequest);
    // Messages that only print have no `ended` and are passed over.
    const ended = await new Promise((resolve) => {
      child.on("message", (message: JobMessage) => message.ended && resolve(message.ended));
    });
    expect(ended).not.toHaveProperty("error");
    child.disconnect();
    const db = new Sqlite(path);
    expect(db.prepare("SELECT lastname FROM _p").pluck().all()).toEqual(["Nová"]);
    db.close();
    await records.close();
    keeper.close();
    rmSync(root, { recursive: true });
  },
);

it("lets the practice's own module build them, as it is at the moment", async () => {
  const window = await server.openWindow("doktor");
  const modules = join(server.root, "user-plugins/olva2sqlite");
  mkdirSync(modules, { recursive: true });
  // Both rounds write the same file name while the server keeps running. A module kept from the
  // first round would write "prvý" again.
  for (const text of ["prvý", "druhý"]) {
    const source = `exports.run = async (sqlite, workbook) => require("fs").writeFileSync(workbook, "${text}");`;
    writeFileSync(join(modules, "reporting.js"), source);
    await ask(window, 1);
    expect(readFileSync(join(folder(), "olva.xlsx"), "utf8")).toBe(text);
  }
  writeFileSync(
    join(modules, "reporting.js"),
    'exports.run = async () => { throw new Error("chýba stĺpec"); };',
  );
  // The module's error reaches the window as a message with severity 5, and the request ends
  // without an answer.
  expect(await ask(window, 1)).toBeUndefined();
  expect(messages(window).at(-1)).toBe("5 chýba stĺpec");
});
