import { existsSync, readdirSync } from "node:fs";
import leveldown from "leveldown";
import { isIndex } from "./index-check.ts";
import { guardWrites } from "./level-writes.ts";
import type { ReadableLevel } from "./stored-json.ts";

type Callback<T = void> = (error?: Error | null, value?: T) => void;
type Value = string | Buffer | undefined;

interface GetOptions {
  asBuffer?: boolean;
}

/** The hooks of the storage engine's JavaScript face. */
interface Level extends ReadableLevel {
  open(options: object, callback: Callback): void;
  batch(operations: object[], callback: Callback): void;
  close(callback: Callback): void;
  _get(key: string, options: GetOptions, callback: Callback<Value>): void;
  _getMany(keys: string[], options: GetOptions, callback: Callback<Value[]>): void;
  _batch(operations: unknown[], options: object, callback: Callback): void;
  _close(callback: Callback): void;
  compactRange(start: string, end: string, callback: Callback): void;
}

interface PendingGet {
  key: string;
  asBuffer: boolean;
  callback: Callback<Value>;
}

/** Those of the databases that this process has opened, by their folders. */
const stores = new Map<string, ReadableLevel>();
export const storeAt = (location: string): ReadableLevel | undefined => stores.get(location);

/** LevelDB as the database library needs it: reads are gathered, and a confirmed write is on the disk. */
export function level(location: string): Level {
  refuseWithoutCurrent(location);
  const store: Level = leveldown(location);
  gatherGets(store);
  guardWrites(store, location);
  stores.set(location, store);
  return store;
}
level.destroy = leveldown.destroy;
level.repair = leveldown.repair;

/** The engine takes a folder without the file CURRENT for a new database, and deletes what lies there. */
export function refuseWithoutCurrent(location: string): void {
  if (isIndex(location) || !existsSync(location)) return;
  const files = readdirSync(location);
  if (files.includes("CURRENT") || !files.some((name) => name.endsWith(".ldb"))) return;
  throw new Error(
    `V priečinku databázy ${location} chýba súbor CURRENT. Obnovte ho zo zálohy: otvorením by sa všetky jej údaje stratili.`,
  );
}

let failure: Error | undefined;

/**
 * Why the read failed whose callback runs at this moment. The layers between take every failure for a document that
 * doesn't exist.
 */
export function readFailure(): Error | undefined {
  return failure;
}

function answer(callback: Callback<Value>, error: Error | null | undefined, value: Value): void {
  if (!error && value !== undefined) {
    callback(null, value);
    return;
  }
  failure = error && !/notfound/i.test(error.message) ? error : undefined;
  try {
    callback(error ?? notFound());
  } finally {
    failure = undefined;
  }
}

/** The library asks for the documents of a patient one by one; together they take a fraction of the time. */
function gatherGets(store: Level): void {
  const getOne = store._get;
  let pending: PendingGet[] = [];

  const flush = () => {
    const all = pending;
    pending = [];
    for (const asBuffer of [true, false]) {
      const gets = all.filter((get) => get.asBuffer === asBuffer);
      if (gets.length === 1) {
        const { key, callback } = gets[0]!;
        getOne.call(store, key, { asBuffer }, (error, value) => answer(callback, error, value));
      }
      if (gets.length < 2) continue;
      const keys = gets.map((get) => get.key);
      store._getMany(keys, { asBuffer }, (error, values) => {
        gets.forEach(({ callback }, index) => {
          answer(callback, error, values?.[index]);
        });
      });
    }
  };

  store._get = (key, { asBuffer = true }, callback) => {
    if (pending.push({ key, asBuffer, callback }) === 1) process.nextTick(flush);
  };
  // The engine waits for reads that have begun, and crashes on later ones.
  const close = store._close;
  store._close = (callback) => {
    flush();
    close.call(store, callback);
  };
}

function notFound(): Error {
  return new Error("NotFound");
}
