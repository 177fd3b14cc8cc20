/** The server's settings as far as its data are concerned. */
import { existsSync, readFileSync, realpathSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { basename, join, resolve } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { expandHome, type OlvaPathMap } from "../../lib/config-path.ts";
import { type StorageKind, storageKind } from "../../lib/db/pouch.ts";
import {
  loadConfiguration,
  readLocal,
  type SettingsFiles,
  type SettingsPlace,
  settingsPlaces,
} from "../configuration.ts";
import { foreignRemote } from "../databases.ts";

/** A server hands its own settings over in this variable: those that it was started with stand in no file. */
export const settingsVariable = "OLVA_BACKUP_SETTINGS";

/** The environment of a process that works on the data of this server. */
export const withSettings = (app: ServerApp): NodeJS.ProcessEnv => {
  const settings: DataSettings = {
    qz: { olvaPathMap: app.get("qz").olvaPathMap },
    pouchdb: app.get("pouchdb"),
  };
  return { ...process.env, [settingsVariable]: JSON.stringify(settings) };
};

export interface DataSettings {
  qz: { olvaPathMap: OlvaPathMap };
  pouchdb: { port: number; adapter?: string };
}

/** Without the server's log, which two processes must not rotate. */
export async function readSettings(): Promise<DataSettings> {
  const handedOver = process.env[settingsVariable];
  return handedOver
    ? JSON.parse(handedOver)
    : loadConfiguration(join(import.meta.dirname, ".."), undefined, readLocal);
}

export const kindOf = ({ pouchdb }: DataSettings): StorageKind => storageKind(pouchdb.adapter);

/** Are the databases kept by another server? */
export const isElsewhere = ({ pouchdb }: DataSettings): boolean => Boolean(foreignRemote(pouchdb.port));

function realPath(path: string): string {
  const whole = resolve(expandHome(path));
  try {
    return realpathSync(whole);
  } catch {
    return whole;
  }
}

/** Does the server of these settings work on this data root? */
const isOwnRoot = ({ qz }: Pick<DataSettings, "qz">, root: string): boolean =>
  realPath(qz.olvaPathMap.root ?? "") === realPath(root);

/** The named folders that lie outside of a data root, when it is the one that the server works on. */
export function foldersElsewhere({ qz }: DataSettings, root: string): { [name: string]: string } {
  const { root: _, ...folders } = qz.olvaPathMap;
  if (!isOwnRoot({ qz }, root)) return {};
  return Object.fromEntries(
    Object.entries(folders).flatMap(([name, path]) =>
      path && realPath(path) !== realPath(join(root, name)) ? [[name, realPath(path)]] : [],
    ),
  );
}

/** What `olvaPathMap` has to say instead, so that the server finds what lies in this data root. */
export function entriesPast({ qz }: DataSettings, root: string): string[] {
  return Object.entries(qz.olvaPathMap).flatMap(([name, path]) => {
    const here = name === "root" ? root : join(root, name);
    return path && realPath(path) !== realPath(here) ? [`${name}: ${here} (teraz ${path})`] : [];
  });
}

// The settings files in a backup. Two of them may bear one name, and a restore puts all into the data root.

const placesFile = "settings-places.json";
export const isSettingsFile = (name: string): boolean =>
  name.startsWith("olva-hx.config") || name === basename(settingsPlaces.plugins());

const pairsOf = (files: SettingsFiles) => Object.entries(files) as [SettingsPlace, string][];

interface SettingsFile {
  place: SettingsPlace;
  path: string;
  /** In the backup, and in the data root after a restore. */
  name: string;
}

/** Those in force for this data root. The one that lies there keeps its name, and the stronger ones before the others. */
export function settingsInForce(settings: DataSettings, root: string): SettingsFile[] {
  if (!isOwnRoot(settings, root)) return [];
  const paths = Object.fromEntries(
    Object.entries(settingsPlaces).map(([place, pathOf]) => [place, pathOf()]),
  );
  // A restore leaves it here until somebody puts it into the program's folder.
  if (!existsSync(paths["plugins"] ?? "")) paths["plugins"] = join(root, basename(settingsPlaces.plugins()));
  const found = pairsOf(paths).filter(([, path]) => path && existsSync(path));
  const isInRoot = (path: string) => realPath(path) === realPath(join(root, basename(path)));
  const ordered = found.reverse().sort(([, a], [, b]) => Number(isInRoot(b)) - Number(isInRoot(a)));
  const taken = new Set<string>();
  return ordered.map(([place, path]) => {
    const name = taken.has(basename(path)) ? `${basename(path)}.${place}` : basename(path);
    taken.add(name);
    return { place, path, name };
  });
}

/** So that a restore can say where each belongs. */
export const notePlaces = (folder: string, files: readonly SettingsFile[]): Promise<void> =>
  writeFile(
    join(folder, placesFile),
    JSON.stringify(Object.fromEntries(files.map(({ place, name }) => [place, name]))),
  );

/** What a backup has brought into the data root. */
export async function restoredSettings(root: string): Promise<SettingsFiles> {
  const text = await readFile(join(root, placesFile), "utf8").catch(() => "{}");
  const names: SettingsFiles = JSON.parse(text);
  return Object.fromEntries(pairsOf(names).map(([place, name]) => [place, join(root, basename(name))]));
}

/** As the server will have them once what came back lies in its place. What lies there already counts. */
export async function settingsWith(restored: SettingsFiles): Promise<DataSettings> {
  if (process.env[settingsVariable]) return readSettings();
  const isHere = (place: SettingsPlace) => existsSync(settingsPlaces[place]() ?? "");
  const files: SettingsFiles = Object.fromEntries(pairsOf(restored).filter(([place]) => !isHere(place)));
  // The variable may name it before it lies there.
  if (!isHere("override")) files.override ??= "";
  return loadConfiguration(join(import.meta.dirname, ".."), undefined, readLocal, files);
}

/** What to do with the restored files that the server doesn't read where they are now. */
export const strayFiles = (restored: SettingsFiles): string[] =>
  pairsOf(restored).flatMap(([place, file]) => {
    const path = settingsPlaces[place]();
    if (!path) return [`'${file}' patrí do súboru, ktorý menuje OLVA_CONFIG_OVERRIDE`];
    if (!existsSync(path)) return [`'${file}' patrí do '${path}'`];
    // As after a restore on the same computer, whose own ones may be newer.
    return readFileSync(path).equals(readFileSync(file))
      ? []
      : [`'${file}' je iné ako '${path}', porovnajte ich`];
  });
