import { AsyncLocalStorage } from "node:async_hooks";
import type { Database } from "./pouch.ts";

interface Gate {
  /** Queries under way. */
  running: Set<Promise<unknown>>;
  /** Set while the views are being made anew; ends when they stand. */
  closed: Promise<void> | undefined;
}

/** By the places of the databases: the API and the server's own code open the same one for themselves. */
const gates = new Map<string, Gate>();
const gateOf = new WeakMap<Database, Gate>();
const keyHolder = new AsyncLocalStorage<Gate>();
const ignore = (): void => {};

/** Lets the database's views be made anew while others work with it: see `whileViewsRest`. */
export function gated(db: Database): Database {
  if (gateOf.has(db)) return db;
  const place = (db as unknown as { __opts: { name: string } }).__opts.name;
  const gate: Gate = gates.get(place) ?? { running: new Set(), closed: undefined };
  gates.set(place, gate);
  gateOf.set(db, gate);
  const query = db.query.bind(db);
  db.query = async (...args) => {
    if (keyHolder.getStore() === gate) return query(...args);
    while (gate.closed) await gate.closed;
    const result = query(...args);
    gate.running.add(result);
    try {
      return await result;
    } finally {
      gate.running.delete(result);
    }
  };
  return db;
}

/**
 * Runs a job that takes views away and brings them back. Queries of others end before it and wait behind it, so that
 * none of them finds a view missing or half built. The job's own queries pass.
 */
export async function whileViewsRest<T>(db: Database, job: () => Promise<T>): Promise<T> {
  gated(db);
  const gate = gateOf.get(db) as Gate;
  while (gate.closed) await gate.closed;
  let open = ignore;
  gate.closed = new Promise((resolve) => {
    open = resolve;
  });
  try {
    await Promise.allSettled(gate.running);
    return await keyHolder.run(gate, job);
  } finally {
    gate.closed = undefined;
    open();
  }
}
