import { readFileSync } from "node:fs";
import { join } from "node:path";

/** The version of the data server. */
export const { version: serverVersion }: { version: string } = JSON.parse(
  readFileSync(join(import.meta.dirname, "../package.json"), "utf8"),
);
