import leveldown from "leveldown";

type Callback<T = void> = (error?: Error | null, value?: T) => void;
type Value = string | Buffer | undefined;

interface GetOptions {
  asBuffer?: boolean;
}

interface Operation {
  type: "put" | "del";
  key: string;
}

/** The hooks of the storage engine's JavaScript face. */
interface Level {
  _get(key: string, options: GetOptions, callback: Callback<Value>): void;
  _getMany(keys: string[], options: GetOptions, callback: Callback<Value[]>): void;
  _batch(operations: Operation[], options: object, callback: Callback): void;
  _close(callback: Callback): void;
}

interface PendingGet {
  key: string;
  asBuffer: boolean;
  callback: Callback<Value>;
}

/**
 * LevelDB as the database library needs it. A write is confirmed only when it is on the disk, so that a saved
 * record outlives a power cut; view indexes do without, they are rebuilt from where they stopped.
 */
export function level(location: string): Level {
  const store: Level = leveldown(location);
  gatherGets(store);
  if (!location.includes("-mrview-")) {
    const batch = store._batch;
    store._batch = (operations, options, callback) =>
      batch.call(store, operations, { ...options, sync: true }, callback);
  }
  return store;
}
level.destroy = leveldown.destroy;
level.repair = leveldown.repair;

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
