import { readFileSync } from "node:fs";
import JSON5 from "json5";
import { decodeText } from "../shared/decode-text.ts";

/** Settings that people write by hand, in any editor. The failure names the file, which they have to mend. */
export function readJson5(path: string): unknown {
  try {
    return JSON5.parse(decodeText(readFileSync(path)));
  } catch (error) {
    throw new Error(`${path}: ${(error as Error).message}`, { cause: error });
  }
}
