import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import * as models from "../../common/models/index.ts";
import { installDemo } from "../../demo/install.ts";
import { designDocsOf } from "../../lib/db/design-docs.ts";
import { remoteDatabases } from "../../lib/db/pouch.ts";
import { openStorage } from "../../lib/db/server.ts";
import type { ModelSource } from "../../lib/db/types.ts";
import { quickViewBuilder } from "../../lib/db/view-builder.ts";
import { startServer } from "../../test/server.ts";
import type { Kind, Results, Work } from "./bare-storage.ts";
import { busyDay, practice } from "./practice.ts";
import { median, seconds, slices, untilQuiet } from "./tools.ts";

/** Twenty years: 3,000 patients with 200,000 records. */
const RECORDS_PER_PATIENT = 200_000 / 3000;
const SAMPLES = 200;
const BULK = 2000;

export interface Comparison {
  /** Over HTTP, as a window works. */
  "data server": number;
  /** The open storage with all that `lib/db` does for it. */
  storage: number;
  /** The database library as it comes, over LevelDB. */
  library: number;
}

/** Twenty years of a practice: the data server beside its bare storage. Single works are medians. */
export async function benchDatabases(
  records = 200_000,
  adapter = "leveldb",
): Promise<{ [work: string]: Comparison }> {
  const home = mkdtempSync(join(tmpdir(), "olva-bench-"));
  const root = join(home, "data");
  const folder = join(root, "pouchdb");
  try {
    installDemo(root, { password: "heslo" });
    const { work, building } = await prepare(folder, records, adapter);
    const server = await measureServer(root, work);
    const storage = await measureBare<Results>("storage", work);
    const library = adapter === "leveldb" ? await measureBare<Results>("library", work) : undefined;
    const slowly = await measureBare<number>("building", work);
    const rounded = (figure: number | undefined) => Number((figure ?? Number.NaN).toFixed(2));
    const row = (key: keyof Results): Comparison => ({
      "data server": rounded(server[key]),
      storage: rounded(storage[key]),
      library: rounded(library?.[key]),
    });
    return {
      "patient with all records (ms)": row("patient"),
      "records of one day (ms)": row("day"),
      "one record by id (ms)": row("record"),
      "one save (ms)": row("save"),
      [`${BULK} documents in one write (ms)`]: row("bulk"),
      [`building ${work.views.length} views (s)`]: {
        "data server": rounded(building),
        storage: rounded(building),
        library: rounded(slowly),
      },
      "memory (MB)": row("memory"),
    };
  } finally {
    rmSync(home, { recursive: true, force: true });
  }
}

/** Writes the practice and builds its views before any server has the files open, as after a restore. */
async function prepare(
  folder: string,
  records: number,
  adapter: string,
): Promise<{ work: Work; building: number }> {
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
  const stored = (Object.values(models) as ModelSource[]).filter((model) => model.database === "ambdata");
  const designs = designDocsOf(stored);
  const building = await seconds(() => quickViewBuilder(db, designs));
  await db.close();
  const views = Object.entries(designs).flatMap(([name, { views }]) =>
    Object.keys(views).map((view) => `${name}/${view}`),
  );
  const [bulk] = slices(practice({ patients: 1, records: BULK - 1, seed: 2 }), BULK);
  const day = { from: new Date(busyDay.from).toISOString(), until: new Date(busyDay.until).toISOString() };
  return { work: { folder, adapter, patients, records: visits, bulk: bulk!, views, ...day }, building };
}

async function measureServer(root: string, work: Work): Promise<Results> {
  const server = await startServer({ root, settings: { pouchdb: { adapter: work.adapter } } });
  try {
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
    const day = `examinedFrom=${work.from}&examinedUntil=${work.until}&enrich=0`;
    const db = remoteDatabases(server.dbUrl)("ambdata");
    return {
      patient: await median(work.patients, (id) => call("GET", `patients/${id}/hrs`)),
      day: await median(work.records, () => call("GET", `hrs/query?${day}`)),
      record: await median(work.records, (id) => call("GET", `hrs/${id}`)),
      save: await median(work.records, (id) => call("PATCH", `hrs/${id}`, { summary: "Kontrola" })),
      bulk: await median([work.bulk], (docs) =>
        db.bulkDocs(docs.map((doc, at) => ({ ...doc, _id: `server-${at}` }))),
      ),
      memory:
        Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${server.process.pid}/status`, "utf8"))?.[1]) / 1024,
    };
  } finally {
    await server.stop();
  }
}

async function measureBare<T>(kind: Kind, work: Work): Promise<T> {
  const child = fork(join(import.meta.dirname, "bare-storage.ts"));
  child.send({ kind, work });
  const [results] = await once(child, "message");
  return results;
}
