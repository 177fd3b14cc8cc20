/**
 * The third stage, when somebody asks for it: a 7-Zip archive with the copied databases as they were.
 * Needs a folder; its archive marks it done, and gets its name when it is whole.
 */
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { createLogger } from "../../lib/logger.ts";
import { sevenZipPath } from "../../lib/seven-zip.ts";
import type { Room } from "./disk.ts";
import { flush } from "./files.ts";
import { archiveOf, backupsOf, exportFolder, unfinishedName } from "./folders.ts";

/** Milliseconds in which an archive grows by some megabytes. */
const BETWEEN_LOOKS = 100;

const log = createLogger("olva-backup");

async function pack(root: string, name: string, level: number, room?: Room): Promise<void> {
  const folder = join(root, name);
  // 7-Zip outlives a tool that was killed, and must not meet its successor.
  const half = join(root, unfinishedName(`${name}-${process.pid}.7z`));
  const words = ["a", "-t7z", `-mx=${level}`, "-y", "-bd", `-w${root}`, `-x!${exportFolder}`, half, "."];
  const packer = spawn(sevenZipPath(), words, {
    cwd: folder,
    // Without such a locale it spoils the names of files with Slovak letters.
    env: { ...process.env, LC_ALL: "C.UTF-8" },
    stdio: ["ignore", "pipe", "pipe"],
    windowsHide: true,
  });
  const closed = new Promise<number | null>((resolve, reject) => {
    packer.once("error", reject);
    packer.once("close", resolve);
  });
  let noRoom: unknown;
  const watch = setInterval(() => {
    try {
      room?.check();
    } catch (error) {
      noRoom = error;
      packer.kill();
    }
  }, BETWEEN_LOOKS);
  const [code, said, complaint] = await Promise.all([
    closed,
    text(packer.stdout),
    text(packer.stderr),
  ]).finally(() => clearInterval(watch));
  if (code === 0) {
    await flush(half);
    return rename(half, archiveOf(folder, name));
  }
  await rm(half, { force: true });
  if (noRoom) throw noRoom;
  // Its 1 means that files are missing.
  throw new Error(`7-Zip: ${code}\n${said}${complaint}`);
}

export async function compress(root: string, level: number, room?: Room): Promise<void> {
  log.info("kompresujem adresáre v histórii");
  const names = (await backupsOf(root)).filter((name) => !existsSync(archiveOf(join(root, name), name)));
  for (const name of names) {
    const began = Date.now();
    log.info("začínam kompresiu adresára %s", join(root, name));
    await pack(root, name, level, room);
    log.info({ cas: Date.now() - began }, "kompresia ukončená");
  }
  if (names.length === 0) log.info("kompresia nie je potrebná");
}
