import { join } from "node:path";

/** A path that comes from outside leads nowhere but below the folder for which it is meant. */
export function below(folder: string, path: string): string {
  // With a ".." in its middle it could stay below, and lie with somebody else.
  if (path.split(/[/\\]/).includes("..")) throw new Error(`Cesta „${path}“ vedie mimo určeného adresára.`);
  return join(folder, path);
}
