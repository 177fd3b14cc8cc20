/**
 * Needs the databases and `updateDataOnBoot` of `qz`.
 * Provides the downloaded code lists, imported, and `qzLastBundleUpdate`, what was imported. Once the server listens,
 * all that can be searched comes into memory.
 */
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import { type ImportedBundle, importOlvaBundles } from "../../lib/sources/import-bundles.ts";

declare module "../../lib/application.ts" {
  interface Settings {
    /** An entry is empty for a bundle that was not imported, and has `_skip` for one that was known. */
    qzLastBundleUpdate: (ImportedBundle | undefined)[];
  }
}

export default async function (app: ServerApp): Promise<void> {
  app.once("started", () => void app.get("qzSources").loadAll());
  if (process.env["NODE_ENV"] === "test" || !app.get("qz").updateDataOnBoot) return;
  try {
    app.set("qzLastBundleUpdate", (await importOlvaBundles(app)).flat());
  } catch (error) {
    console.error(error);
    createLogger("codesystem").error({ err: error }, "the code lists are those of before");
  }
}
