/**
 * Needs the models and the configuration `pouchdb`. Leaves the work to the step before with `forkDbServer`.
 * Provides `localPouchDbServer` and `qzSources`; the models' databases are open from here on.
 */
import type { ServerApp } from "../../lib/application.ts";
import { useDatabases } from "../../lib/db/client.ts";
import { designDocsOf } from "../../lib/db/design-docs.ts";
import { guard } from "../../lib/db/guard.ts";
import { cached, type PouchConstructor, remoteDatabases, storageKind } from "../../lib/db/pouch.ts";
import { listen, openStorage, portOf, serveStorage } from "../../lib/db/server.ts";
import { hasMissingView, rebuildViews } from "../../lib/db/view-builder.ts";
import { createLogger } from "../../lib/logger.ts";
import { Sources } from "../../lib/sources/index.ts";
import { foreignRemote, forwardTemplates, loginsOf, mayDrop, storedModels } from "../databases.ts";

const log = createLogger("dbserver");

export default async function (app: ServerApp): Promise<void> {
  const { port, adapter } = app.get("pouchdb");
  const remote = foreignRemote(port);
  if (remote) {
    log.info("the databases are kept by %s", new URL(remote).host);
    const open = remoteDatabases(remote);
    await listen(guard(forwardTemplates(remote), open, loginsOf(app)), port);
    publish(app, open);
    return;
  }
  if (app.get("qz").forkDbServer) return;

  const folder = app.olvaPath("pouchdb");
  app.forUI(`cesta k databáze: ${folder}`);
  const drop = mayDrop(app);
  if (drop) log.warn("dropping ambdata becasue 'db_drop = true'");
  const Storage = await openStorage({ folder, adapter, drop });
  if (storageKind(adapter) === "leveldb") await buildMissingViews(app, folder, Storage);

  const server = await serveStorage(Storage, { folder, port, ...loginsOf(app) });
  // The port may have been left to the system. Windows are told the setting, child processes read the variable.
  const served = portOf(server);
  log.info("database administration at http://localhost:%d/_utils/", served);
  app.set("pouchdb", { ...app.get("pouchdb"), port: served });
  process.env["OLVA_DB_REMOTE"] = `http://127.0.0.1:${served}`;
  publish(
    app,
    cached((name) => new Storage(name)),
  );
}

function publish(app: ServerApp, open: ReturnType<typeof remoteDatabases>): void {
  useDatabases(open);
  app.set("localPouchDbServer", open);
  app.set("qzSources", new Sources(app));
}

/** After a restore, or when asked for. Built now, views cost a fraction of what their first query would. */
async function buildMissingViews(app: ServerApp, folder: string, Storage: PouchConstructor): Promise<void> {
  const command = process.env["OLVA_FLAG_BOOT_QUERY_VIEWS"];
  if (!["rebuild", "recreate", "missing"].includes(command ?? "") && !(await hasMissingView(folder))) return;
  app.forUI("cakajte prosim, reindexujem DB");
  const models = storedModels(app);
  for (const name of new Set(models.map((model) => model.database))) {
    const designDocs = designDocsOf(models.filter((model) => model.database === name));
    await rebuildViews(name, folder, designDocs, command, (database) => new Storage(database));
  }
}
