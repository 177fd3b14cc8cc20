/**
 * Needs the configuration `pouchdb` and, to do anything, `forkDbServer`.
 * Provides `localPouchDbServer` and `qzSources`, with the databases served by a process of their own.
 */
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { useDatabases } from "../../lib/db/client.ts";
import { remoteDatabases } from "../../lib/db/pouch.ts";
import { forkProgram } from "../../lib/fork-program.ts";
import { createLogger } from "../../lib/logger.ts";
import { Sources } from "../../lib/sources/index.ts";
import { foreignRemote, mayDrop } from "../databases.ts";

export interface ForkMessage {
  type: "info" | "connected" | "fail";
  params?: object;
  pouchDbUrl?: string;
  reason?: string;
}

export default async function (app: ServerApp): Promise<void> {
  const { port, adapter } = app.get("pouchdb");
  if (!app.get("qz").forkDbServer || foreignRemote(port)) return;

  const folder = app.olvaPath("pouchdb");
  await mkdir(folder, { recursive: true });
  app.forUI(`cesta k databáze: ${folder}`);

  const options = ["--db-path", folder, "--port", String(port), "--fauxton"];
  if (adapter) options.push("--adapter", adapter);
  if (mayDrop(app)) options.push("--dropDb");
  const pouchDbUrl = await startChild(options);

  // The variable may hold this computer's own name, under which the guard lets nobody in but workstations.
  process.env["OLVA_DB_REMOTE"] = pouchDbUrl;
  const open = remoteDatabases(pouchDbUrl);
  useDatabases(open);
  app.set("localPouchDbServer", open);
  app.set("qzSources", new Sources(app));
}

/** Gives the address at which the child serves. */
function startChild(options: string[]): Promise<string> {
  const log = createLogger("dbfork");
  const child = forkProgram(join(import.meta.dirname, "../forks/dbserver.ts"), options);
  process.on("exit", () => {
    log.info("main process exiting, stopping fork");
    child.kill();
  });
  return new Promise((resolve, reject) => {
    child.on("error", reject);
    child.on("message", (message: ForkMessage) => {
      log.info({ message }, "message of the database server");
      if (message.type === "connected") resolve(message.pouchDbUrl!);
      if (message.type === "fail") reject(new Error(`database server: ${message.reason}`));
    });
    child.on("exit", (code, signal) => {
      if (code === 0) log.info("database server ended with code 0");
      else log.error("database server ended with code %s", code ?? signal);
      reject(new Error(`database server ended with code ${code ?? signal} before it served`));
    });
  });
}
