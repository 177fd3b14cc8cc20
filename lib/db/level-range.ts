import { promisify } from "node:util";
import { documentKey, type Metadata, type ReadableLevel } from "./stored-json.ts";

export interface RangeOptions {
  startkey?: string;
  endkey?: string;
  key?: string;
  descending?: boolean;
  skip?: number;
  limit?: number;
}

/** Each crossing into the engine brings as much as this, in bytes. */
const READ_AHEAD = 2 ** 18;
export type Known = Metadata & Required<Pick<Metadata, "winningRev" | "deleted">>;

/**
 * What the store says of the documents in a range, as they are at one moment. Nothing when one of them comes from an
 * early version of the library, which has to work out itself what counts.
 */
export async function listRange(store: ReadableLevel, options: RangeOptions): Promise<Known[] | undefined> {
  const { key, descending: reverse = false, skip = 0, limit = Number.POSITIVE_INFINITY } = options;
  const [first, last] = reverse ? [options.endkey, options.startkey] : [options.startkey, options.endkey];
  const iterator = store.iterator({
    gte: documentKey(key || first || ""),
    lte: documentKey(key || last || ""),
    reverse,
    keys: false,
    keyAsBuffer: false,
    valueAsBuffer: false,
    highWaterMark: READ_AHEAD,
  });
  const found: Known[] = [];
  let passed = 0;
  try {
    while (found.length < limit) {
      const text = await new Promise<string | undefined>((resolve, reject) => {
        iterator.next((error, _key, value) => (error ? reject(error) : resolve(value)));
      });
      if (text === undefined) break;
      const metadata = JSON.parse(text) as Metadata;
      if (metadata.winningRev === undefined || metadata.deleted === undefined) return undefined;
      if (!metadata.deleted && ++passed > skip) found.push(metadata as Known);
    }
  } finally {
    await promisify(iterator.end.bind(iterator))();
  }
  return found;
}
