/**
 * Needs `pzsConfig`, `systemAccounts`, `qzSources`, `eZdravie` and the plugin registry in `plugins.yml`.
 * Provides the plugins of outside services (`hxplugins`) and `msgToHx`, which hands them messages. Jobs that the last
 * run left open begin here.
 */
import { join } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import { expressions } from "../../shared/expression.ts";
import { startPluginHost } from "../hxplugins/host.ts";
import { loadPlugins } from "../hxplugins/load.ts";
import { buildRegistry } from "../hxplugins/registry.ts";
import type { LoadedPlugins } from "../hxplugins/types.ts";

interface PatientSource {
  getItemById(id: string): Promise<unknown>;
}

const programFolder = join(import.meta.dirname, "../..");
const log = createLogger("plugins");

export default async function (app: ServerApp): Promise<void> {
  const loaded = await load(app);
  app.set("hxplugins", loaded);
  log.info("all HX plugins initialized");

  const { msgToHx } = startPluginHost({
    app,
    loaded,
    folder: app.olvaPath("queuedb"),
    readPatient: async (id) => {
      const sources = app.get("qzSources") as { getSourceCtlBySourceId(id: string): PatientSource };
      return sources.getSourceCtlBySourceId("pacient").getItemById(id);
    },
    isTrue: async (condition, data) => Boolean(await expressions.evaluate(condition, data)),
  });
  app.set("msgToHx", msgToHx);
  log.info("queue system for HX plugins ready");
}

/** A slip in a file ends the start: a practice must not work without its insurers. */
function load(app: ServerApp): Promise<LoadedPlugins> {
  const registry = buildRegistry(join(programFolder, "server"), app.get("hxplugins"));
  // `pluginFolder` may name a folder with further plugins.
  const folders = [app.get("qz")["pluginFolder"] as string | undefined, join(programFolder, "hx-plugins")];
  return loadPlugins(
    app,
    registry,
    folders.filter((folder) => folder !== undefined),
  );
}
