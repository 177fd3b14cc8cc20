import { mkdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";

export interface JobQueue<Job> {
  /** Stores the job and starts it; gives its id, which no other job ever has. */
  push(job: Job): number;
  close(): void;
}

/** Milliseconds between the end of a job and the emptying of the log. */
const PAUSE = 1000;

/**
 * Jobs that outlive the process: one stays in the store from its push until the worker has ended, and what a former
 * run left there starts again at once, marked as left over. All jobs run side by side; each gets what the store gives back, plain JSON.
 */
export function openJobQueue<Job>(
  folder: string,
  worker: (job: Job, id: number, isLeftOver: boolean) => Promise<unknown>,
  onError: (error: unknown) => void,
): JobQueue<Job> {
  // Jobs hold the insurers' passwords of the identity that they are for.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const store = new Database(join(folder, "jobs.sqlite"));
  store.pragma("journal_mode = WAL");
  // A confirmed job survives a power cut too.
  store.pragma("synchronous = FULL");
  store.pragma("secure_delete = ON");
  // What a former run deleted may still stand in the log.
  store.pragma("wal_checkpoint(TRUNCATE)");
  store.exec("CREATE TABLE IF NOT EXISTS job (id INTEGER PRIMARY KEY AUTOINCREMENT, content TEXT NOT NULL)");
  const insert = store.prepare<[string]>("INSERT INTO job (content) VALUES (?)");
  const remove = store.prepare<[number]>("DELETE FROM job WHERE id = ?");
  const left = store.prepare<[], { id: number; content: string }>("SELECT id, content FROM job ORDER BY id");

  /** Deleted jobs stay in the log of the store until it is emptied; not after each, as that costs as much as the job. */
  let isEmptying = false;
  const emptyLog = () => {
    if (isEmptying) return;
    isEmptying = true;
    setTimeout(() => {
      isEmptying = false;
      try {
        if (store.open) store.pragma("wal_checkpoint(TRUNCATE)");
      } catch (error) {
        onError(error);
      }
    }, PAUSE).unref();
  };

  const run = async (id: number, content: string, isLeftOver = false): Promise<void> => {
    // After the caller has learned the job's id.
    await Promise.resolve();
    try {
      await worker(JSON.parse(content) as Job, id, isLeftOver);
    } catch (error) {
      onError(error);
    }
    try {
      if (store.open) remove.run(id);
      emptyLog();
    } catch (error) {
      onError(error);
    }
  };

  for (const { id, content } of left.all()) void run(id, content, true);
  return {
    push(job) {
      const content = JSON.stringify(job);
      const id = Number(insert.run(content).lastInsertRowid);
      void run(id, content);
      return id;
    },
    close: () => store.close(),
  };
}
