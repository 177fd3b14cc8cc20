import { readFileSync } from "node:fs";
import { join } from "node:path";
import { parse } from "yaml";
import { merge } from "../merge.ts";
import type { PluginRegistryConfig, PluginSettings } from "./types.ts";

function readRegistryFile(path: string): unknown {
  try {
    return parse(readFileSync(path, "utf8"), { merge: true });
  } catch (error) {
    throw new Error(`${path}: ${(error as Error).message}`, { cause: error });
  }
}

/** The changes of one environment or computer; nothing when the file is missing or switched off. */
function readOverride(path: string): unknown {
  let content: unknown;
  try {
    content = readRegistryFile(path);
  } catch (error) {
    if (((error as Error).cause as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
  if (typeof content !== "object" || content === null) throw new Error(`${path} holds no settings`);
  return (content as { dontLoad?: unknown }).dontLoad === true ? undefined : content;
}

/**
 * Which plugins there are, with all their settings: `plugins.yml`, over it the file of the environment, the one of
 * this computer and the section of the server's configuration.
 */
export function buildRegistry(
  folder: string,
  configured: unknown,
  env: NodeJS.ProcessEnv = process.env,
): PluginRegistryConfig {
  let merged = readRegistryFile(join(folder, "plugins.yml"));
  for (const name of [env["NODE_ENV"] || "production", "local"])
    merged = merge(merged, readOverride(join(folder, `plugins.${name}.yml`)));
  const registry = merge(merged, configured ?? undefined) as PluginRegistryConfig | null;
  if (!registry?.plugins || !registry.configs)
    throw new Error("The plugin registry needs plugins and configs");

  const plugins: PluginRegistryConfig["plugins"] = {};
  for (const [key, own] of Object.entries(registry.plugins)) {
    // The plugin's own settings win, then those of the first shared entry.
    const shared = registry.configs.filter(({ plugins }) => plugins.includes(key));
    plugins[key] = shared.reduce(
      (settings, { config }) => merge(config, settings) as PluginSettings,
      own ?? {},
    );
  }
  const chosen = env["HXPLUGINS"]?.split(",");
  if (chosen) for (const [key, settings] of Object.entries(plugins)) settings.load = chosen.includes(key);
  return { ...registry, plugins };
}
