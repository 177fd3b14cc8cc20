/*
 * Turns the registry into two tables: handlers by plugin and subscriptions by message name. The
 * plugins are imported one after the other, and each default export is called at once with its
 * settings, a response, a logger and, if asked for, a cache. What the factories deliver is awaited
 * together at the end, so a slow one doesn't hold up the start of the next. Both tables fill in
 * the order of delivery, not in that of the registry.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import { getProp } from "../../lib/utils.ts";
import { createMemoize } from "./memoize.ts";
import { Response } from "./response.ts";
import type {
  LoadedPlugins,
  PluginConfig,
  PluginFactory,
  PluginHandler,
  PluginRegistryConfig,
  PluginSettings,
} from "./types.ts";

const log = createLogger("plugins");

/**
 * Of several paths the last one that gives a value wins: with `old` 0 and `lab` { n: 1 }, the
 * paths old and lab give { n: 1 }. Null, 0 and "" count as values too; an identity without any is
 * left out.
 */
function userConfigs(app: ServerApp, paths: string[] | undefined): { [identity: string]: unknown } {
  const found: { [identity: string]: unknown } = {};
  if (!paths) return found;
  const config = app.get("pzsConfig");
  for (const key of Object.keys(config ?? {}).filter((key) => key.includes("@"))) {
    const identity = config.getSafeIdentity(key);
    const value = paths.map((path) => getProp(identity, path)).findLast((one) => one !== undefined);
    if (value !== undefined) found[key] = value;
  }
  return found;
}

/** Without a setting, computers with Linux are those of developers. */
export const isInProduction = ({ hxIsProduction }: PluginSettings): boolean =>
  Boolean(hxIsProduction ?? (process.platform !== "linux" && !process.env["OLVA_DEV"]));

/**
 * The plugin's settings are spread last, so one of them replaces a value of the same name set
 * here.
 */
function configOf(app: ServerApp, settings: PluginSettings): PluginConfig {
  const password = app.get("systemAccounts")?.["plugin"];
  return {
    hxIsProduction: isInProduction(settings),
    olvaPath: app.olvaPath.bind(app),
    eZdravie: app.get("eZdravie"),
    // The address is known once the server listens.
    hxLogin: () =>
      password
        ? { login: "plugin", password, url: `${app.get("url")?.replace(/\/$/, "") ?? ""}/api/` }
        : null,
    // A function, so each call reads the configuration as it is then.
    userConfigs: () => userConfigs(app, settings.users),
    ...settings,
  };
}

/** The folder of a plugin: in the first of the given ones that has it. */
const folderOf = (folders: string[], key: string): string => {
  const paths = folders.map((folder) => join(folder, key));
  // When no folder has the plugin, the path in the last one is taken, and the import fails with
  // it.
  return paths.find(existsSync) ?? join(folders.at(-1) ?? "", key);
};

/**
 * Starts all plugins of the registry and waits until each has delivered its handler. Fails when a plugin can't be
 * loaded; one whose promise fails is only left out.
 */
export async function loadPlugins(
  app: ServerApp,
  { plugins: registered, disablePlugins }: PluginRegistryConfig,
  folders: string[],
): Promise<LoadedPlugins> {
  const loaded: LoadedPlugins = { plugins: {}, subscriptions: {} };
  if (disablePlugins) {
    log.warn("all plugins disabled because of disablePlugins=true");
    return loaded;
  }

  const add = (key: string, config: PluginSettings, fn: PluginHandler | false | null | undefined) => {
    if (!fn) {
      log.warn(`plugin '${key}' not loaded`);
      return;
    }
    loaded.plugins[key] = { config, fn };
    for (const [msg, subscription] of Object.entries(config.subscribeTo ?? {})) {
      loaded.subscriptions[msg] ??= [];
      // A subscription written as null becomes {}, so the plugin's own `data` and `where` apply to
      // it.
      loaded.subscriptions[msg].push({ key, config: subscription ?? {} });
    }
  };

  const deliveries: Promise<void>[] = [];
  for (const [key, settings] of Object.entries(registered)) {
    // A missing `load` means yes; one that is there has to be truthy.
    if ("load" in settings && !settings.load) continue;
    const folder = folderOf(folders, key);
    log.info(`loading HX plugin '${key}' from '${folder}'`);
    const { default: factory } = (await import(pathToFileURL(join(folder, "index.ts")).href)) as {
      default: PluginFactory;
    };
    const { memoize } = settings;
    const memory = app.olvaPath("memoize", key);
    if (memoize) log.info(`creating persistent memoization service in '${memory}'`);
    // A factory that throws right here ends the whole loading; just a rejected promise reaches the
    // handler below.
    const delivered = factory(
      configOf(app, settings),
      new Response(key, app, {}, log),
      createLogger(`plugin:${key}`),
      memoize ? createMemoize(memory, memoize === true ? undefined : memoize.expireAfter) : undefined,
    );
    deliveries.push(
      Promise.resolve(delivered).then(
        (fn) => add(key, settings, fn),
        (error) => {
          log.error({ err: error }, `plugin '${key}'`);
          add(key, settings, false);
        },
      ),
    );
  }
  // A promise that never settles holds up the loading for good.
  await Promise.all(deliveries);
  return loaded;
}
