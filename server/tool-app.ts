import type { ServerApp } from "../lib/application.ts";
import { defaultRemote, useDatabases } from "../lib/db/client.ts";
import { cached } from "../lib/db/pouch.ts";
import { openStorage } from "../lib/db/server.ts";
import { Sources } from "../lib/sources/index.ts";
import { Application } from "./application.ts";
import setUpHelpers from "./boot/x1-helpers.ts";
import { loadConfiguration } from "./configuration.ts";
import { foreignRemote } from "./databases.ts";
import { setUpRest } from "./rest.ts";

/**
 * The application with its models for a command-line tool. It works through the running data server, else on
 * the files themselves.
 */
export async function loadToolApp(): Promise<ServerApp> {
  const configuration = await loadConfiguration(import.meta.dirname);
  const { port, adapter } = configuration.pouchdb;
  process.env["OLVA_DB_REMOTE"] ||= `http://127.0.0.1:${port}`;
  const app = new Application(configuration);
  setUpRest(app);
  if (!foreignRemote(port) && !(await isServed())) {
    const Storage = await openStorage({ folder: app.olvaPath("pouchdb"), adapter });
    useDatabases(cached((name) => new Storage(name)));
  }
  await setUpHelpers(app);
  app.set("qzSources", new Sources(app));
  // No window is connected to a tool.
  app.set("hxToUI", () => {});
  return app;
}

async function isServed(): Promise<boolean> {
  try {
    await fetch(process.env["OLVA_DB_REMOTE"] ?? defaultRemote);
    return true;
  } catch {
    return false;
  }
}
