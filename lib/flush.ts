/** What an answer promises has to be on the disk, also when the power goes. */
import { open, rename, writeFile } from "node:fs/promises";
import { dirname } from "node:path";

/** Windows flushes only what may be written. */
export async function flushFile(path: string, flags = "r+"): Promise<void> {
  const file = await open(path, flags);
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/** The names of its files; not every system can do it, and those have no other way. */
export const flushFolder = (path: string): Promise<void> => flushFile(path, "r").catch(() => undefined);

/** Readers see the old file or the new one whole, also after a power cut; once this ends, it is the new one. */
export async function replaceFile(path: string, text: string, mode = 0o666): Promise<void> {
  await writeFile(`${path}.new`, text, { mode, flush: true });
  await rename(`${path}.new`, path);
  await flushFolder(dirname(path));
}
