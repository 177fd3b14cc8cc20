import { existsSync } from "node:fs";
import { copyFile, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import JSON5 from "json5";
import type { ServerApp } from "../../../../lib/application.ts";
import { replaceFile } from "../../../../lib/flush.ts";
import { OneAfterAnother } from "../../../../lib/one-after-another.ts";
import { pzsFiles, readPzsFiles } from "../../../../lib/practice/pzs-data.ts";
import type { ConfigEntry } from "../../../../lib/practice/types.ts";
import { makeHxError } from "../../../../lib/utils.ts";
import type { SettingsSection } from "./content.ts";
import { changeEntry } from "./practice.ts";

/** The program's own default files. */
const defaultsFolder = join(import.meta.dirname, "../../../../server/demo");
const turns = new OneAfterAnother();

const practiceOf = (key: string): string => key.split("@").at(-1) ?? "";

/** Who reads the file of `key`: itself, and for a practice its identities, for a higher unit its practices too. */
const follows = (reader: string, key: string): boolean =>
  reader === key || (!key.includes("@") && practiceOf(reader).startsWith(key));

/** Where the settings of `key` stand, or will stand. */
function fileOf(folder: string, key: string): string {
  const name = key.split("@").reverse().join("-");
  return pzsFiles(folder).get(name) ?? join(folder, `${name}.json`);
}

const modeOf = (path: string): Promise<number> =>
  stat(path).then(
    ({ mode }) => mode & 0o777,
    () => 0o600,
  );

/** What a file without a `config` inherits as a whole: that of its higher unit, or the defaults of all identities. */
async function inheritedConfig(folder: string, key: string, inForce: Partial<ConfigEntry> = {}) {
  if (!key.includes("@")) return inForce.config;
  const own = join(folder, "__.json");
  const path = existsSync(own) ? own : join(defaultsFolder, "__.json");
  return (JSON5.parse(await readFile(path, "utf8")) as Partial<ConfigEntry>).config;
}

/** The practice's own defaults, so that a later version of the program doesn't change them under it. */
async function keepDefaults(folder: string): Promise<void> {
  if (existsSync(join(folder, "_.json"))) return;
  for (const name of ["__.json", "_.json"]) {
    if (!existsSync(join(folder, name))) await copyFile(join(defaultsFolder, name), join(folder, name));
  }
}

/**
 * Writes the settings of a practice or an identity into its file and lets them take effect, also for those that
 * inherit them. Others hold on to the entries, so these change in place.
 */
export function saveSettings(app: ServerApp, key: string, sections: SettingsSection[]): Promise<void> {
  return turns.run("config-pzs", async () => {
    const folder = app.olvaPath("config-pzs");
    const inForce = app.get("pzsConfig");
    if (!Object.hasOwn(inForce, key) || !existsSync(folder)) throw makeHxError(`unknown pzsId: ${key}`);
    // Also finds a broken file before anything is written.
    const { [key]: before, [practiceOf(key)]: practice } = readPzsFiles(folder, defaultsFolder).entries;
    const path = fileOf(folder, key);
    const file = existsSync(path) ? (JSON5.parse(await readFile(path, "utf8")) as Partial<ConfigEntry>) : {};
    const config = file.config ?? (await inheritedConfig(folder, key, before));
    const priceLists = config?.cenniky ?? practice?.config?.cenniky;
    const changed = changeEntry(key, sections, before ?? {}, file, priceLists);
    if (!changed) return;
    if (before?.ico && changed.ico !== undefined && String(changed.ico) !== String(before.ico)) {
      const former = new Set([...(before.formerIcos ?? []), String(before.ico)]);
      former.delete(String(changed.ico));
      changed.formerIcos = [...former];
    }
    // A `config` of its own takes the place of the inherited one, of which nothing must get lost.
    if (changed.config && !file.config) changed.config = { ...config, ...changed.config };

    await keepDefaults(folder);
    await replaceFile(path, `${JSON.stringify(changed, null, 2)}\n`, await modeOf(path));
    const { entries } = readPzsFiles(folder, defaultsFolder);
    for (const [reader, entry] of Object.entries(inForce)) {
      const fresh = follows(reader, key) ? entries[reader] : undefined;
      if (!fresh) continue;
      for (const name of Object.keys(entry)) if (!(name in fresh)) delete entry[name];
      Object.assign(entry, fresh);
    }
  });
}
