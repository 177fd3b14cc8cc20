import { isAbsolute, relative, resolve } from "node:path";
import type { ServerApp } from "./application.ts";
import { makeHxError } from "./utils.ts";

/** Folders in which callers over the network may name files. */
const openFolders = ["tmp", "binstore-files"];

/** The path of a file that a remote caller names: in one of the folders, a relative one in `tmp`. */
export function resolveDataFile(app: ServerApp, name: string, folders = openFolders): string {
  const path = resolve(app.olvaPath("tmp"), name);
  const isInside = folders.some((folder) => {
    const below = relative(app.olvaPath(folder), path);
    return below !== "" && !below.startsWith("..") && !isAbsolute(below);
  });
  if (!isInside || name.includes("\0")) throw makeHxError(`súbor "${name}" nie je prístupný`);
  return path;
}
