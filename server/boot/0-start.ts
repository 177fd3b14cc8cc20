/**
 * Needs the data folders.
 * Provides room on a full disk, the log folder and the lookup cache `qzcache`, loaded.
 */
import { mkdirSync } from "node:fs";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import { QzCache } from "../../lib/qzcache.ts";
import { keepReserve } from "../disk-reserve.ts";

export default async function (app: ServerApp): Promise<void> {
  const log = createLogger("start");
  log.info("ensure needed folders exist");
  mkdirSync(app.olvaPath("log"), { recursive: true });
  await keepReserve(app.olvaPath(), app.get("qz")["diskReserve"] !== false);

  const folder = app.olvaPath("memoize");
  log.info(`initiate fast cache object in ${folder}`);
  const qzcache = new QzCache(folder);
  app.set("qzcache", qzcache);
  await qzcache.init();
}
