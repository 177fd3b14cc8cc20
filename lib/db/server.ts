import { mkdir, readFile, writeFile } from "node:fs/promises";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import expressPouch from "express-pouchdb";
import { answerTo } from "../callback.ts";
import { isMap } from "../is-map.ts";
import type { Callback } from "./client.ts";
import { type Admission, guard } from "./guard.ts";
import { refuseWithoutCurrent } from "./level.ts";
import {
  cached,
  createStorage,
  type Database,
  type PouchConstructor,
  storageKind,
  toleratesFeedErrors,
} from "./pouch.ts";
import type { ViewOptions, ViewResult } from "./types.ts";
import { gated } from "./view-gate.ts";

/** The database server's settings on its first start, and when they are lost. */
const firstSettings = {
  log: { level: "none" },
  httpd: { enable_cors: false },
  cors: {
    origins: "",
    credentials: true,
    headers: "accept, authorization, content-type, origin, referer",
    methods: "GET, PUT, POST, HEAD, DELETE",
  },
};

/** Databases that `db_drop` removes at the start. */
const droppable = ["ambdata", "col-termIndex-pacient-default"];

export interface StorageOptions {
  folder: string;
  /** "sqlite" or anything else for LevelDB. */
  adapter?: unknown;
  /** Development aid: start without patients. */
  drop?: boolean;
}

export interface ServerOptions extends Pick<Admission, "isLogin"> {
  folder: string;
  port: number;
  /** "fullCouchDB", or "minimumForPouchDB" for replication clients alone. */
  mode?: string;
  /** The administration pages. */
  fauxton?: boolean;
}

/** The storage of a folder, which is made when missing. Fails when one of its databases would lose its content. */
export async function openStorage({ folder, adapter, drop }: StorageOptions): Promise<PouchConstructor> {
  await mkdir(folder, { recursive: true });
  const kind = storageKind(adapter);
  const Storage = createStorage(folder, kind);
  if (kind === "leveldb")
    for (const name of await Storage.allDbs!()) refuseWithoutCurrent(join(folder, name));
  if (drop) await Promise.allSettled(droppable.map((name) => new Storage(name).destroy()));
  return Storage;
}

/** Packing answers for programs of this computer, and validation functions that no design document has, cost half the time. */
function unneededParts(isFull: boolean, fauxton: boolean): string[] {
  if (!isFull) return ["compression"];
  return ["compression", "validation", ...(fauxton ? [] : ["routes/fauxton"])];
}

/** The library writes its settings anew at each start. On a full disk that leaves an empty file. */
async function isReadable(configPath: string): Promise<boolean> {
  try {
    return isMap(JSON.parse(await readFile(configPath, "utf8")));
  } catch {
    return false;
  }
}

/** Serves a storage over the CouchDB API, on all network interfaces and behind the guard. */
export async function serveStorage(Storage: PouchConstructor, options: ServerOptions): Promise<Server> {
  const { folder, port, mode = "fullCouchDB", fauxton = true, ...admission } = options;
  const configPath = join(folder, "dbserver.config.json");
  if (!(await isReadable(configPath)))
    await writeFile(configPath, `${JSON.stringify(firstSettings, null, 2)}\n`);
  const couch = expressPouch(Storage, {
    mode,
    configPath,
    logPath: join(folder, "pouchdb.log"),
    overrideMode: { exclude: unneededParts(mode === "fullCouchDB", fauxton) },
  });
  couch.dbWrapper.registerWrapper((_name: string, db: Database, next: () => unknown) => {
    toleratesFeedErrors(db);
    const { query } = gated(db);
    // The library hands over a callback and awaits nothing.
    Object.assign(db, {
      query: (view: string, options?: ViewOptions, callback?: Callback<ViewResult>) =>
        answerTo(callback, query(view, options)),
    });
    return next();
  });
  return listen(
    guard(
      couch,
      cached((name) => new Storage(name)),
      admission,
    ),
    port,
  );
}

export function listen(handler: RequestListener, port: number): Promise<Server> {
  // Key lists in addresses grow long.
  const server = createServer({ maxHeaderSize: 65_536 }, handler);
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, () => resolve(server.off("error", reject)));
  });
}

export function portOf(server: Server): number {
  return (server.address() as AddressInfo).port;
}
