/** The server's settings as far as its data are concerned. */
import { realpathSync } from "node:fs";
import { join, resolve } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { expandHome, type OlvaPathMap } from "../../lib/config-path.ts";
import { type StorageKind, storageKind } from "../../lib/db/pouch.ts";
import { loadConfiguration, readLocal } from "../configuration.ts";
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

/** The named folders that lie outside of a data root, when it is the one that the server works on. */
export function foldersElsewhere({ qz }: DataSettings, root: string): { [name: string]: string } {
  const { root: own = "", ...folders } = qz.olvaPathMap;
  if (realPath(own) !== realPath(root)) return {};
  return Object.fromEntries(
    Object.entries(folders).flatMap(([name, path]) =>
      path && realPath(path) !== realPath(join(root, name)) ? [[name, realPath(path)]] : [],
    ),
  );
}

/** The entries of `olvaPathMap` by which the server would not find what lies in this data root. */
export function entriesPast({ qz }: DataSettings, root: string): string[] {
  return Object.entries(qz.olvaPathMap).flatMap(([name, path]) => {
    const here = name === "root" ? root : join(root, name);
    return path && realPath(path) !== realPath(here) ? [`${name}: ${path}`] : [];
  });
}
