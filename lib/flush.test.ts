/*
 * Checks the order in which content and names reach the disk, for `replaceFile` and for an upload
 * saved by the file store. `flushes` replaces the sync of file handles by a look into the folder,
 * so each flush leaves a list of the finished names visible at that moment. An empty list followed
 * by one with the name means that the content was flushed before the name appeared.
 */
import { mkdtemp, open, readdir, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { replaceFile } from "./flush.ts";
import { createFileStore } from "./rest/index.ts";

/**
 * `flushFolder` swallows its failure, so on Windows only the flush of the content is expected.
 */
const systemFlushesFolders = process.platform !== "win32";
let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "olva-flush-"));
});
afterEach(() => rm(folder, { recursive: true, force: true }));

/** What lies in the folder each time that something is flushed, other than files on their way. */
async function flushes(of: string, work: () => Promise<unknown>): Promise<string[][]> {
  // Opened only to reach the prototype that file handles share; a spy there also catches handles
  // that the tested code opens later.
  const handle = await open(of);
  const sync = vi.spyOn(Object.getPrototypeOf(handle), "sync");
  await handle.close();
  const seen: string[][] = [];
  sync.mockImplementation(async () => {
    // Unfinished names are left out, so a file counts as absent until it is renamed.
    seen.push((await readdir(of)).filter((name) => !name.startsWith(".") && !name.endsWith(".new")));
  });
  await work();
  sync.mockRestore();
  return seen;
}

it("a replaced file gets its name when it is on the disk, and then the name too", async () => {
  const path = join(folder, "a.json");
  const seen = await flushes(folder, () => replaceFile(path, "{}", 0o600));
  expect(seen).toEqual(systemFlushesFolders ? [[], ["a.json"]] : [[]]);
  if (systemFlushesFolders) expect((await stat(path)).mode & 0o777).toBe(0o600);
});

it("an upload is on the disk before the answer: a stored record may name it", async () => {
  const upload = join(folder, "upload");
  await writeFile(upload, "scan");
  const store = createFileStore({ root: folder, maxFileSize: 100 });
  await store.createContainer("box");
  const file = { field: "file", path: upload, name: "a.pdf", size: 4, type: "application/pdf" };
  // Watches the container, not the root, where the uploaded file already lies under its temporary
  // name.
  const seen = await flushes(join(folder, "box"), () => store.save("box", file));
  expect(seen).toEqual(systemFlushesFolders ? [[], ["a.pdf"]] : [[]]);
});
