import { AsyncLocalStorage } from "node:async_hooks";
import type { CallOptions, Model } from "./rest/types.ts";

/** The jobs of one key, as the promise that the last of them has ended. */
interface Line {
  last: Promise<void>;
}

interface Turn {
  key: string;
  outer: Turn | undefined;
  /** Jobs of the same key that this job itself starts. */
  inner: Line;
  hasEnded: boolean;
}

const ignore = (): void => {};

/**
 * Runs jobs of the same key one after another, in the order in which they were asked for; other keys don't wait.
 * A job may ask for its own key again: such a job belongs to its turn and runs at once.
 */
export class OneAfterAnother {
  readonly #lines = new Map<string, Line>();
  readonly #turn = new AsyncLocalStorage<Turn>();

  run<T>(key: string, job: () => Promise<T> | T): Promise<T> {
    const current = this.#turn.getStore();
    let holder = current;
    while (holder && (holder.key !== key || holder.hasEnded)) holder = holder.outer;
    const line = holder?.inner ?? this.#lines.get(key) ?? { last: Promise.resolve() };
    if (!holder) this.#lines.set(key, line);

    const turn: Turn = { key, outer: current, inner: { last: Promise.resolve() }, hasEnded: false };
    const result = line.last.then(() => this.#turn.run(turn, job));
    const last = result.then(ignore, ignore).then(async () => {
      // What the job started without waiting for it still belongs to its turn.
      for (let inner: Promise<void> | undefined; inner !== turn.inner.last; ) {
        inner = turn.inner.last;
        await inner;
      }
      turn.hasEnded = true;
      if (!holder && line.last === last) this.#lines.delete(key);
    });
    line.last = last;
    return result;
  }
}

type Writes<T> = Pick<Model<T>, "updateAttributes" | "replaceById" | "upsert" | "deleteById">;

/**
 * The writes of a model made so that those of one document run one after another, hooks included: each finds
 * what the one before has stored. Spread them into the model's `operations`.
 *
 * @param turns its keys are the ids; share it to read, compute and write a document in one turn
 */
export function writesInTurn<T>(model: Model<T>, turns = new OneAfterAnother()): Writes<T> {
  const updateAttributes = model.updateAttributes.bind(model);
  const replaceById = model.replaceById.bind(model);
  const upsert = model.upsert.bind(model);
  const deleteById = model.deleteById.bind(model);
  return {
    updateAttributes: (id, data, options?: CallOptions) =>
      turns.run(id, () => updateAttributes(id, data, options)),
    replaceById: (id, data, options) => turns.run(id, () => replaceById(id, data, options)),
    upsert: (data, options) => {
      const id = data.id ?? (data as { _id?: string })._id;
      return id === undefined ? upsert(data, options) : turns.run(id, () => upsert(data, options));
    },
    deleteById: (id, options) => turns.run(id, () => deleteById(id, options)),
  };
}
