import { homedir } from "node:os";
import { join, resolve } from "node:path";

/** Named data folders: `root` and any folder name that lies elsewhere. */
export interface OlvaPathMap {
  root?: string;
  [folder: string]: string | undefined;
}

export interface PathConfiguration {
  qz?: { olvaPathMap?: OlvaPathMap };
}

export const expandHome = (path: string): string =>
  path === "~" || /^~[/\\]/.test(path) ? join(homedir(), path.slice(1)) : path;

/** The absolute path of a data folder or of something in it; without a name the data root. */
export function resolveConfigPath(
  configuration: PathConfiguration,
  name?: string,
  ...more: string[]
): string {
  const map = configuration.qz?.olvaPathMap;
  if (!map) throw new Error("The configuration has no olvaPathMap yet");
  const own = name !== undefined && Object.hasOwn(map, name) ? map[name] : undefined;
  if (own) return resolve(expandHome(own), ...more);
  if (!map.root) throw new Error("olvaPathMap names no root");
  return resolve(expandHome(map.root), ...(name === undefined ? [] : [name]), ...more);
}
