/**
 * Needs the models and their databases.
 * Provides every database with the design documents of its models; with `OLVA_FLAG_BOOT_QUERY_VIEWS` the views are
 * up to date as well.
 */
import { availableParallelism } from "node:os";
import PQueue from "p-queue";
import type { ServerApp } from "../../lib/application.ts";
import { createConnector } from "../../lib/db/connector.ts";
import { statusOf } from "../../lib/db/store-error.ts";
import { viewsOf } from "../../lib/db/view-builder.ts";
import { createLogger } from "../../lib/logger.ts";
import { storedModels } from "../databases.ts";

const log = createLogger("dbserver");
const NO_ROOM = 507;
const warmed = ["amb-appointments", "amb-info", "amb-users", "ambdata"];

export default async function (app: ServerApp): Promise<void> {
  if (process.env["NODE_ENV"] === "test") return;
  const connector = createConnector();
  const models = storedModels(app);
  const databases = new Set(models.map((model) => model.database));
  await Promise.all(
    [...databases].map((database) => {
      log.info("autoupdating %s", database);
      return connector
        .autoupdate(models.filter((model) => model.database === database))
        .catch((error) => goOnWithOld(database, error));
    }),
  );
  if (process.env["OLVA_FLAG_BOOT_QUERY_VIEWS"]) await warmViews(app);
}

/** People can still read what is there, and the next start with room on the disk brings the new ones. */
function goOnWithOld(database: string, error: unknown): void {
  if (statusOf(error) !== NO_ROOM) throw error;
  log.error({ err: error }, "no room for the new views of %s", database);
}

async function warmViews(app: ServerApp): Promise<void> {
  for (const name of warmed) {
    log.info("checking views in %s", name);
    const db = app.get("localPouchDbServer")(name);
    const queue = new PQueue({ concurrency: availableParallelism() });
    await queue.addAll(
      (await viewsOf(db)).map((view) => async () => {
        log.info("checking view %s.%s", name, view);
        await db.query(view, { limit: 0 });
      }),
    );
  }
  log.info("all views ready");
}
