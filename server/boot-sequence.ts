import { readdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { ServerApp } from "../lib/application.ts";
import { createLogger } from "../lib/logger.ts";

type BootStep = (app: ServerApp) => unknown;

/** The steps of a folder in the order of their file names, which is the order in which they rely on one another. */
export const stepsOf = (folder: string): string[] =>
  readdirSync(folder)
    .filter((name) => /\.[jt]s$/.test(name) && !/\.test\.[jt]s$/.test(name))
    .sort();

/** Runs one step after another; the first that fails ends the boot with its error. */
export async function runBootSequence(app: ServerApp, folder: string): Promise<void> {
  const log = createLogger("boot");
  for (const name of stepsOf(folder)) {
    const began = performance.now();
    const { default: step } = (await import(pathToFileURL(join(folder, name)).href)) as { default: BootStep };
    await step(app);
    log.debug("%s: %d ms", name, Math.round(performance.now() - began));
  }
}
