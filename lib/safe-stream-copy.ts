import { createReadStream, createWriteStream } from "node:fs";
import { pipeline } from "node:stream/promises";

/** Copies a file as a stream, which also reads files inside the program's packed archive. */
export const safeStreamCopy = (source: string, target: string): Promise<void> =>
  pipeline(createReadStream(source), createWriteStream(target));
