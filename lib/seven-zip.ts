import { accessSync, chmodSync, constants } from "node:fs";
import sevenZip from "7zip-bin";

/** The path of the 7-Zip program, which its package brings without the right to run. */
export function sevenZipPath(): string {
  const path = sevenZip.path7za;
  try {
    accessSync(path, constants.X_OK);
  } catch {
    chmodSync(path, 0o755);
  }
  return path;
}
