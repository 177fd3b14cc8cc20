import { access, mkdir } from "node:fs/promises";
import { parse, resolve } from "node:path";
import { log } from "../shell/log.ts";
import { isUnplugged } from "../shell/plugged.ts";

/** The folder above those of the patients, made when it is missing. Nothing where a practice uses none. */
export async function findRoot(): Promise<string | undefined> {
  const named = process.env["OLVA_DOCUMENTS_PATH"] || (process.platform === "win32" ? "u:\\" : "");
  if (!named) return undefined;
  const path = resolve(named);
  try {
    // A missing drive is not made.
    await access(parse(path).root);
    await access(path).catch(async () => {
      // Scans would be moved to the system's disk, and vanish behind the share once that is there.
      if (await isUnplugged(path)) throw new Error("its disk or share is not there");
      log.info("creating documents root...");
      await mkdir(path, { recursive: true });
    });
    log.info("valid documents root: %s", path);
    return path;
  } catch (error) {
    log.error("invalid documents root: %s (%s)", path, error);
    return undefined;
  }
}
