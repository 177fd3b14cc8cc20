import { readdirSync } from "node:fs";
import { refuseWhenFull } from "./full-disk.ts";
import { isIndex } from "./index-check.ts";
import { StoreError } from "./store-error.ts";

type Callback = (error?: Error | null) => void;

interface WritableLevel {
  _batch(operations: unknown[], options: object, callback: Callback): void;
  _close(callback: Callback): void;
  compactRange(start: string, end: string, callback: Callback): void;
}

/** The number of the log that the engine writes now. */
const currentLog = (location: string): number =>
  Math.max(
    ...readdirSync(location, { withFileTypes: true })
      .filter((entry) => entry.isFile() && entry.name.endsWith(".log"))
      .map(({ name }) => Number.parseInt(name, 10)),
  );

/**
 * Keeps the promise that a confirmed write outlives the next start. A write that fails, as on a full disk, may leave
 * half an entry in the engine's log, and whatever follows it there is lost when the log is read. So the next write
 * waits until the engine has begun a new log.
 */
export function guardWrites(store: WritableLevel, location: string): void {
  const isOfIndex = isIndex(location);
  const { _batch: batch, _close: close } = store;
  let isLogTorn = false;
  let last = Promise.resolve();

  /** Says whether it did: the engine reports no failure. */
  const beginLog = async () => {
    const torn = currentLog(location);
    // The range holds no keys, so that nothing else is rearranged.
    await new Promise<unknown>((resolve) => store.compactRange("\0", "\0", resolve));
    return currentLog(location) > torn;
  };

  const write = async (operations: unknown[], options: object) => {
    refuseWhenFull(location);
    // Indexes do without waiting for the disk: they go on from where they stopped.
    const written = isOfIndex ? options : { ...options, sync: true };
    const error =
      isLogTorn && !(await beginLog())
        ? new Error("the engine could not begin a new log")
        : await new Promise<unknown>((resolve) => batch.call(store, operations, written, resolve));
    if (!error) {
      isLogTorn = false;
      return;
    }
    if (!isLogTorn) {
      isLogTorn = true;
      throw error;
    }
    const reason = `Databáza po chybe disku nič neukladá, reštartujte server. (${(error as Error).message})`;
    throw new StoreError(507, "DiskFailure", reason);
  };

  // One after the other, so that none is under way into the log that the one before has torn.
  store._batch = (operations, options, callback) => {
    last = last
      .then(() => write(operations, options))
      .then(
        () => process.nextTick(callback),
        (error) => process.nextTick(callback, error),
      );
  };
  store._close = (callback) => {
    void last.then(() => close.call(store, callback));
  };
}
