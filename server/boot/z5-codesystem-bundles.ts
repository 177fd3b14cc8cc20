/**
 * Needs the databases and `updateDataOnBoot` of `qz`.
 * Provides the downloaded code lists, imported, and `qzLastBundleUpdate`, what was imported.
 */
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";

export default async function (app: ServerApp): Promise<void> {
  if (process.env["NODE_ENV"] === "test" || !app.get("qz").updateDataOnBoot) return;
  createLogger("codesystem").error("this version imports no code-list bundles yet");
}
