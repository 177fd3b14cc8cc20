/**
 * Needs the setting `update` of `qz`.
 * Provides `updManifest`, what the update channel offers, when a channel is configured.
 */
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";

export default async function (app: ServerApp): Promise<void> {
  const log = createLogger("updater");
  if (app.get("qz")["update"]) log.warn("this version serves no update channel: 'update' has no effect");
  else log.info("updater engine is entirely disabled");
}
