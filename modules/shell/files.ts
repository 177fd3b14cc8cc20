import { randomUUID } from "node:crypto";
import { access, link, lstat, mkdir, open, rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";

/** A network drive that has gone keeps each look at it waiting. */
export const isThere = (path: string): Promise<boolean> =>
  Promise.race([
    access(path).then(
      () => true,
      () => false,
    ),
    pause(1000, false),
  ]);

/** Names that a system keeps for itself, or that would lead elsewhere, are mended. */
export const fileName = (name: string): string =>
  basename(name.replaceAll("\\", "/"))
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it is about
    .replace(/[<>:"|?*\u0000-\u001f]|[. ]+$/g, "_")
    .replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, "$&_") || "subor";

export const isFileName = (name: string): boolean => fileName(name) === name;

/** What is still being written. */
export const isUnfinished = (name: string): boolean => /^\.olva-[-0-9a-f]{36}\.part$/.test(name);

type Write = (temporary: string) => Promise<void>;

/** The file gets its name when it is whole: whoever looks into the folder meanwhile, or after a power cut, sees no half. */
async function fill(path: string, write: Write, name: (temporary: string) => Promise<void>): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const temporary = join(dirname(path), `.olva-${randomUUID()}.part`);
  try {
    await write(temporary);
    await name(temporary);
  } finally {
    await rm(temporary, { recursive: true, force: true });
  }
}

/** Where there are no links, as on some network drives and memory sticks, the name is taken first. */
async function claim(temporary: string, path: string): Promise<void> {
  if ((await lstat(temporary)).isDirectory()) await mkdir(path);
  else await (await open(path, "wx")).close();
  try {
    await rename(temporary, path);
  } catch (error) {
    await rm(path, { recursive: true, force: true });
    throw error;
  }
}

/** Also for a whole folder. Never replaces a file that is there already: then it fails with the code EEXIST. */
export const writeWhole = (path: string, write: Write): Promise<void> =>
  fill(path, write, async (temporary) => {
    try {
      await link(temporary, path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") throw error;
      await claim(temporary, path);
    }
  });

/** In place of a file of that name. */
export const replaceWhole = (path: string, write: Write): Promise<void> =>
  fill(path, write, (temporary) => rename(temporary, path));

export const download = (url: string, path: string, { replaces = false, cookie = "" } = {}): Promise<void> =>
  (replaces ? replaceWhole : writeWhole)(path, async (temporary) => {
    const response = await fetch(url, cookie ? { headers: { cookie } } : {});
    if (!response.ok || !response.body) throw new Error(`server odpovedal ${response.status}`);
    // A stream would open the file by itself, also after a broken connection has had it removed.
    await writeFile(temporary, response.body);
  });
