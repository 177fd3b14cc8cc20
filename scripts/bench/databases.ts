import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { cpSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import * as models from "../../common/models/index.ts";
import { installDemo } from "../../demo/install.ts";
import { designDocsOf } from "../../lib/db/design-docs.ts";
import { remoteDatabases } from "../../lib/db/pouch.ts";
import { openStorage } from "../../lib/db/server.ts";
import type { ModelSource } from "../../lib/db/types.ts";
import { startServer } from "../../test/server.ts";
import type { Place, Request, Work, Works } from "./bare-storage.ts";
import { busyDay, practice } from "./practice.ts";
import { medians, milliseconds, slices, untilQuiet } from "./tools.ts";

/** Twenty years: 3,000 patients with 200,000 records. */
const RECORDS_PER_PATIENT = 200_000 / 3000;
const SAMPLES = 200;
const BULK = 2000;
const BULKS = 5;

export interface Comparison {
  /** Over HTTP, as a window works. */
  "data server": number;
  /** The open storage with all that `lib/db` does for it. */
  storage: number;
  /** The database library as it comes, over LevelDB. */
  library: number;
}

interface Rival {
  /** Milliseconds. */
  perform(work: Work): Promise<number>;
  /** Megabytes. */
  memory(): Promise<number>;
  stop(): unknown;
}

const labels: { [name in keyof Works]: string } = {
  patient: "patient with all records (ms)",
  day: "records of one day (ms)",
  record: "one record by id (ms)",
  save: "one save (ms)",
  bulk: `${BULK} documents in one write (ms)`,
};

/**
 * Twenty years of a practice: the data server beside its bare storage, each with a copy of its own. Single works are
 * medians.
 */
export async function benchDatabases(
  records = 200_000,
  adapter = "leveldb",
): Promise<{ [work: string]: Comparison }> {
  const home = mkdtempSync(join(tmpdir(), "olva-bench-"));
  const root = join(home, "data");
  const placeOf = (name: string): Place => ({
    folder: name === "data server" ? join(root, "pouchdb") : join(home, name),
    adapter,
  });
  const rivals: Rival[] = [];
  try {
    installDemo(root, { password: "heslo" });
    const source = placeOf("data server");
    const works = await prepare(source, records);
    const [quickly, updated, byQueries] = (
      await buildViews(source, placeOf("after an update"), placeOf("by queries"))
    ).map((ms) => ms / 1000);
    const others = (["storage", "library"] as const).filter(
      (kind) => kind === "storage" || adapter === "leveldb",
    );
    for (const kind of others) cpSync(source.folder, placeOf(kind).folder, { recursive: true });
    rivals.push(await startDataServer(root, adapter));
    for (const kind of others) rivals.push(await startBare(kind, placeOf(kind)));

    const row = ([server, storage, library]: number[]): Comparison => {
      const rounded = (figure = Number.NaN) => Number(figure.toFixed(2));
      return { "data server": rounded(server), storage: rounded(storage), library: rounded(library) };
    };
    const table: { [work: string]: Comparison } = {};
    for (const [name, label] of Object.entries(labels)) {
      const performers = rivals.map(({ perform }) => perform);
      table[label] = row(
        await medians(
          works.filter((work) => work.name === name),
          performers,
        ),
      );
    }
    table["building the views (s)"] = row([quickly!, quickly!, byQueries!]);
    table["the same after an update (s)"] = row([updated!, updated!, byQueries!]);
    if (adapter === "leveldb") {
      const storage = rivals[1] as Bare;
      for (const [size, patientId] of Object.entries(fileSizes)) {
        const ratio = await storage.ask({ compareReading: patientId });
        table[`finding and reading ${size} records, against reading alone`] = row([Number.NaN, ratio, 1]);
      }
    }
    table["memory (MB)"] = row(await Promise.all(rivals.map((rival) => rival.memory())));
    return table;
  } finally {
    for (const rival of rivals) await rival.stop();
    rmSync(home, { recursive: true, force: true });
  }
}

/** Patients by the number of their records. */
const fileSizes = { 7: "few-records", 2000: "many-records" };

/** Writes the practice, and says what is to be done with it. */
async function prepare({ folder, adapter }: Place, records: number): Promise<Work[]> {
  const Storage = await openStorage({ folder, adapter });
  const db = new Storage("ambdata");
  const patients: string[] = [];
  const visits: string[] = [];
  for (const docs of slices(
    practice({ patients: Math.ceil(records / RECORDS_PER_PATIENT), records }),
    BULK,
  )) {
    await db.bulkDocs(docs);
    for (const { _id, loopbackModel } of docs.slice(0, SAMPLES)) {
      const samples = loopbackModel === "patient" ? patients : visits;
      if (samples.length < SAMPLES) samples.push(_id);
    }
  }
  for (const [size, patientId] of Object.entries(fileSizes)) {
    const file = [...practice({ patients: 1, records: Number(size), seed: 3 })].slice(1);
    await db.bulkDocs(file.map((doc, at) => ({ ...doc, _id: `${patientId}-${at}`, patientId })));
  }
  await db.close();
  const day = { from: new Date(busyDay.from).toISOString(), until: new Date(busyDay.until).toISOString() };
  const [bulk = []] = slices(practice({ patients: 1, records: BULK - 1, seed: 2 }), BULK);
  return [
    ...patients.map((item): Work => ({ name: "patient", item })),
    ...visits.flatMap((item): Work[] => [
      { name: "day", item: day },
      { name: "record", item },
      { name: "save", item },
    ]),
    ...Array.from({ length: BULKS }, (_, round): Work => {
      const item = bulk.map((doc, at) => ({ ...doc, _id: `bulk-${round}-${at}` }));
      return { name: "bulk", item };
    }),
  ];
}

/** Before any server has the files open, as after a restore; and as the library does it, at the same time. */
async function buildViews(place: Place, ...copies: [Place, Place]): Promise<number[]> {
  for (const copy of copies) cpSync(place.folder, copy.folder, { recursive: true });
  const stored = (Object.values(models) as ModelSource[]).filter((model) => model.database === "ambdata");
  const designs = designDocsOf(stored);
  const ways = ["quickly", "after an update", "by queries"] as const;
  return Promise.all(
    [place, ...copies].map(async (where, at) => {
      const { ask, stop } = await startBare("storage", where);
      return ask({ build: ways[at]!, designs }).finally(stop);
    }),
  );
}

interface Bare extends Rival {
  ask(request: Request): Promise<number>;
}

async function startBare(kind: "storage" | "library", place: Place): Promise<Bare> {
  const child: ChildProcess = fork(join(import.meta.dirname, "bare-storage.ts"));
  const ask = async (request: Request): Promise<number> => {
    child.send(request);
    const [answer] = await once(child, "message");
    return answer;
  };
  await ask({ open: kind, place });
  return {
    ask,
    perform: (work) => ask({ work }),
    memory: () => ask({ memory: true }),
    stop: () => child.disconnect(),
  };
}

async function startDataServer(root: string, adapter: string): Promise<Rival> {
  const server = await startServer({ root, settings: { pouchdb: { adapter } } });
  const { id: authorization } = await server.login("doktor");
  await untilQuiet(server.process.pid);
  const call = async (method: string, path: string, body?: object) => {
    const answer = await fetch(`${server.url}/api/${path}`, {
      method,
      headers: { authorization, "content-type": "application/json" },
      ...(body && { body: JSON.stringify(body) }),
    });
    const text = await answer.text();
    if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${text}`);
  };
  const db = remoteDatabases(server.dbUrl)("ambdata");
  const perform = (work: Work): Promise<unknown> => {
    switch (work.name) {
      case "patient":
        return call("GET", `patients/${work.item}/hrs`);
      case "day": {
        const { from, until } = work.item;
        return call("GET", `hrs/query?examinedFrom=${from}&examinedUntil=${until}&enrich=0`);
      }
      case "record":
        return call("GET", `hrs/${work.item}`);
      case "save":
        return call("PATCH", `hrs/${work.item}`, { summary: "Kontrola" });
      case "bulk":
        return db.bulkDocs(work.item);
    }
  };
  return {
    perform: (work) => milliseconds(() => perform(work)),
    memory: async () => {
      const status = readFileSync(`/proc/${server.process.pid}/status`, "utf8");
      return Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]) / 1024;
    },
    stop: () => server.stop(),
  };
}
