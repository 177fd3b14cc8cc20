import { pipeline } from "node:stream/promises";
import { Unpack } from "tar";

export interface ArchiveEntry {
  /** Assign to store the entry under another path. */
  path: string;
  type: string;
}

/**
 * Unpacks a tar stream below a folder: regular files and folders whose path does not leave it, and of these the
 * ones that `wanted` takes. A link could lead anything that follows it out of the folder.
 */
export async function untar(
  content: NodeJS.ReadableStream,
  folder: string,
  wanted: (entry: ArchiveEntry) => boolean = () => true,
): Promise<void> {
  const unpack = new Unpack({
    cwd: folder,
    strict: true,
    filter: (_path, found) => {
      const entry = found as unknown as ArchiveEntry;
      return isPlainEntry(entry) && wanted(entry) && isPlainEntry(entry);
    },
  });
  await pipeline(content, unpack as unknown as NodeJS.WritableStream);
}

const plainTypes = new Set(["File", "OldFile", "ContiguousFile", "Directory"]);

const isPlainEntry = ({ path, type }: ArchiveEntry): boolean =>
  plainTypes.has(type) && !/^([/\\]|[a-z]:)/i.test(path) && !path.split(/[/\\]/).includes("..");
