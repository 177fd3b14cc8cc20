/**
 * Needs the setting `backup` of `qz`, and databases that nobody has opened yet.
 * Provides a backup when one is due, and the reminder while there is none.
 */
import type { ServerApp } from "../../lib/application.ts";
import { BackupCheck, type BackupSettings, wantedBackups } from "../backup/check.ts";

export default async function (app: ServerApp): Promise<void> {
  const settings = wantedBackups(app.get("qz")["backup"] as BackupSettings | undefined);
  if (!settings) return;
  const check = new BackupCheck(app, settings);
  check.watch();
  if (await check.checkTheNeed()) await check.execBackup();
}
