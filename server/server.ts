import type { Server } from "node:http";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { ServerApp } from "../lib/application.ts";
import { createLogger } from "../lib/logger.ts";
import { Application } from "./application.ts";
import { exitCodeOf } from "./backup/exit-error.ts";
import { loadConfiguration } from "./configuration.ts";
import { checkNativeComponents } from "./native-components.ts";
import { connectParentProcess } from "./parent-process.ts";

export interface LoadedServer {
  app: ServerApp;
  /** Ends with the listening server, or without one when the program that loaded it does not want it to listen. */
  booted: Promise<Server | undefined>;
}

export interface LoadOptions {
  /** Listen once the boot has ended. */
  listen?: boolean;
  /** Settings over those of the configuration files. */
  overrides?: unknown;
}

/** One error that nobody caught must not take the practice's only server from every workstation. */
export function surviveUncaughtErrors(): void {
  const report = (error: unknown) => createLogger("server").error({ err: error }, "uncaught error");
  process.on("uncaughtException", report);
  process.on("unhandledRejection", report);
  // A host program that has gone leaves a broken pipe behind; reporting that would break it again.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
}

/** Loads the configuration, then starts the boot. A failure of the first rejects this call, of the second `booted`. */
export async function loadServer({ listen = false, overrides }: LoadOptions = {}): Promise<LoadedServer> {
  await checkNativeComponents();
  const configuration = await loadConfiguration(import.meta.dirname, overrides);
  process.env["OLVA_DB_REMOTE"] ||= `http://127.0.0.1:${configuration.pouchdb.port}`;
  const app = new Application(configuration);
  connectParentProcess(app);
  return { app, booted: boot(app, listen) };
}

async function boot(app: Application, listen: boolean): Promise<Server | undefined> {
  // Loaded late: they bring the compiled components along, which have to be checked first.
  const { runBootSequence } = await import("./boot-sequence.ts");
  const { setUpRest } = await import("./rest.ts");
  setUpRest(app);
  await runBootSequence(app, join(import.meta.dirname, "boot"));
  if (!listen) return undefined;
  return new Promise((resolve, reject) => {
    const server = app.start();
    server.once("error", reject);
    server.once("listening", () => {
      server.off("error", reject);
      resolve(server);
    });
  });
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  surviveUncaughtErrors();
  try {
    const { booted } = await loadServer({ listen: true });
    await booted;
  } catch (error) {
    createLogger("server").fatal({ err: error }, "the server can't start");
    console.error(error);
    // Open databases would keep a process alive that serves nobody.
    process.exit(exitCodeOf(error));
  }
}
