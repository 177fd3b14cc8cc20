import { randomUUID } from "node:crypto";
import { copyFile, link, mkdir, readdir, rm, stat } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import { flushFile, flushFolder } from "../flush.ts";
import type { UploadedFile } from "./args.ts";
import { badRequest, notFound, RestError } from "./errors.ts";

export interface StoredFile {
  container: string;
  name: string;
  size: number;
}

/** Files in containers, a folder each. A stored file is never overwritten. */
export interface FileStore {
  /** Largest accepted file in bytes. */
  readonly maxFileSize: number;
  createContainer(container: string): Promise<void>;
  /** Keeps the upload under its own name, or under a new one when that is taken. */
  save(container: string, file: UploadedFile): Promise<StoredFile>;
  list(container: string): Promise<string[]>;
  /** The file's path; 404 when there is none. */
  find(container: string, name: string): Promise<string>;
  remove(container: string, name: string): Promise<void>;
}

export interface FileStoreOptions {
  root: string;
  maxFileSize: number;
}

const isMissing = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === "ENOENT";
const isTaken = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === "EEXIST";

/** A name is one step below its folder on every system; a leading dot is ours for files that are still arriving. */
function checkName(name: string, what: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must not pass
  if (!name || name.startsWith(".") || /[/\\:\x00-\x1f]/.test(name) || name.length > 255) {
    throw badRequest(`${JSON.stringify(name)} is no name of a ${what}`);
  }
  return name;
}

export function createFileStore({ root, maxFileSize }: FileStoreOptions): FileStore {
  const folderOf = (container: string) => join(root, checkName(container, "container"));
  const pathOf = (container: string, name: string) => join(folderOf(container), checkName(name, "file"));

  const requireContainer = async (container: string): Promise<string> => {
    const folder = folderOf(container);
    const found = await stat(folder).catch(() => undefined);
    if (!found?.isDirectory()) throw notFound("container", container);
    return folder;
  };

  return {
    maxFileSize,

    async createContainer(container) {
      await mkdir(folderOf(container), { recursive: true });
    },

    async save(container, file) {
      if (file.size > maxFileSize) {
        throw new RestError(413, `${file.name} is larger than ${maxFileSize} bytes`, "PayloadTooLarge");
      }
      const folder = await requireContainer(container);
      const wanted = checkName(basename(file.name.replaceAll("\\", "/")), "file");
      const extension = extname(wanted);
      const arriving = join(folder, `.${randomUUID()}`);
      try {
        await copyFile(file.path, arriving);
        await flushFile(arriving);
        for (let name = wanted; ; name = `${basename(wanted, extension)}-${randomUUID()}${extension}`) {
          try {
            // Fails when the name is taken, also by an upload of the same moment.
            await link(arriving, join(folder, name));
            await flushFolder(folder);
            return { container, name, size: file.size };
          } catch (error) {
            if (!isTaken(error)) throw error;
          }
        }
      } finally {
        await rm(arriving, { force: true });
      }
    },

    async list(container) {
      const names = await readdir(await requireContainer(container));
      return names.filter((name) => !name.startsWith("."));
    },

    async find(container, name) {
      const path = pathOf(container, name);
      const found = await stat(path).catch(() => undefined);
      if (!found?.isFile()) throw notFound("file", name);
      return path;
    },

    async remove(container, name) {
      try {
        await rm(pathOf(container, name));
      } catch (error) {
        throw isMissing(error) ? notFound("file", name) : error;
      }
    },
  };
}
