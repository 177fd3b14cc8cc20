import type { Database } from "./pouch.ts";

interface Kept {
  seq: number | string;
  answers: Map<string, unknown>;
}

const MOST = 5000;
const kept = new WeakMap<Database, Kept>();

/**
 * An answer of a database, read again only after the next write to it. For databases that are asked with every
 * request and seldom written: asking for the sequence costs next to nothing, a document waits for the disk.
 */
export async function whileUnchanged<T>(db: Database, question: string, read: () => Promise<T>): Promise<T> {
  const { update_seq } = await db.info();
  let known = kept.get(db);
  if (known?.seq !== update_seq || known.answers.size > MOST) {
    known = { seq: update_seq, answers: new Map() };
    kept.set(db, known);
  }
  // An answer that a write overtakes goes into answers that nobody asks any more.
  const { answers } = known;
  if (!answers.has(question)) answers.set(question, await read());
  return structuredClone(answers.get(question)) as T;
}
