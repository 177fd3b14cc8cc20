import { readFileSync } from "node:fs";
import JSON5 from "json5";

/** Settings that people write by hand. The failure names the file, which they have to mend. */
export function readJson5(path: string): unknown {
  try {
    return JSON5.parse(readFileSync(path, "utf8"));
  } catch (error) {
    throw new Error(`${path}: ${(error as Error).message}`, { cause: error });
  }
}
