import { statSync } from "node:fs";
import { createRequire } from "node:module";
import { pathToFileURL } from "node:url";
import type { ServerApp } from "../application.ts";
import type { StatisticsLog } from "./log.ts";

let loads = 0;

const isFile = (path: string): boolean => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;

/**
 * The practice's own module in place of the program's, when there is one in the data folder `user-plugins`. Each call
 * reads it anew.
 */
export async function alternativeRequire<T extends object>(
  olvaPath: ServerApp["olvaPath"],
  builtIn: T,
  alternative: string,
  log: StatisticsLog,
): Promise<T> {
  const base = olvaPath("user-plugins", alternative);
  const path = ["", ".js", ".mjs", ".cjs", ".ts"].map((end) => base + end).find(isFile);
  if (!path) return builtIn;
  log.info(`using alternative module ${path}`);
  delete createRequire(import.meta.url).cache[path];
  loads++;
  const { default: whole, ...named } = await import(`${pathToFileURL(path).href}?load=${loads}`);
  return { ...whole, ...named };
}
