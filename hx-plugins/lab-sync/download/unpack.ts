import { spawn } from "node:child_process";
import { chmod, mkdir, readdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { sevenZipPath } from "../../../lib/seven-zip.ts";
import { flushFile, flushNames, receiveInto } from "../folders.ts";

/** Runs 7-Zip, and fails when it does. */
async function sevenZip(words: string[], password = ""): Promise<void> {
  const program = spawn(sevenZipPath(), words, {
    // Without such a locale it spoils Slovak letters.
    env: { ...process.env, LC_ALL: "C.UTF-8" },
    windowsHide: true,
  });
  // Other users of the computer can read the words of a command.
  program.stdin.on("error", () => {});
  program.stdin.end(`${password}\n`);
  const closed = new Promise<number | null>((resolve, reject) => {
    program.once("error", reject);
    program.once("close", resolve);
  });
  const [code, said, complaint] = await Promise.all([closed, text(program.stdout), text(program.stderr)]);
  if (code !== 0) throw new Error(`7-Zip: ${code} ${`${complaint}\n${said}`.trim()}`);
}

/** These hold one file, and can be listed by their beginning. */
const withoutList = ["gzip", "bzip2", "xz", "lzma", "Z"].map((kind) => `-stx${kind}`);

/** Any other archive says at its end what is in it. */
export const isWholeArchive = (path: string, password: string | undefined): Promise<boolean> =>
  sevenZip(["l", ...withoutList, "--", path], password).then(
    () => true,
    () => false,
  );

/** Puts the files of an archive beside it, and deletes it. `workFolder` is emptied before and after. */
export async function unpack(
  archive: string,
  password: string | undefined,
  workFolder: string,
): Promise<void> {
  await rm(workFolder, { recursive: true, force: true });
  await mkdir(workFolder, { recursive: true });
  // Without the archive's own folders, whose names could lead out of this one; equal names get a number.
  await sevenZip(["e", "-y", "-aou", "-bd", `-o${workFolder}`, "--", archive], password);
  for (const entry of await readdir(workFolder, { withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const path = join(workFolder, entry.name);
    // The archive may have locked it.
    await chmod(path, 0o600);
    // After the archive, the server's copy goes, too.
    await flushFile(path);
    await receiveInto(dirname(archive), entry.name, path);
  }
  await flushNames(dirname(archive));
  await rm(archive);
  await rm(workFolder, { recursive: true });
}
