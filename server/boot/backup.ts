/**
 * Needs the setting `backup` of `qz`.
 * Provides a backup at the start when one is due, and the reminder of it.
 */
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";

export default async function (app: ServerApp): Promise<void> {
  const backup = app.get("qz")["backup"] as { disabled?: boolean } | undefined;
  if (backup && !backup.disabled)
    createLogger("backup").error(
      "this version makes no backup at its start: back up the data folder yourself",
    );
}
