import type { FileEntry } from "../../../../lib/qzeditors/fields/index.ts";
import { parseFileLocation } from "../../../../shared/file-location.ts";
import { filesConfig } from "../../configs/files-config.ts";
import { download } from "../../sagas/apis/hx-files.ts";

const pictureTypes = ["image/gif", "image/jpeg", "image/png"];

export const isPicture = ({ type, path }: Pick<FileEntry, "path" | "type">): boolean =>
  type ? pictureTypes.includes(type) : /\.(gif|jpe?g|png)$/.test(path);

/** As the user knows it; some are stored with their place alone. */
export const nameOf = ({ name, path }: FileEntry): string => name || parseFileLocation(path).pathname;

/** From where a page shows the file. */
export function addressOf(location: string): string {
  const { protocol, pathname } = parseFileLocation(location);
  if (protocol === "hx") return download(filesConfig, pathname);
  return protocol === "local" ? (localStorage.getItem(pathname) ?? "") : "";
}

/** The small picture of a file; nothing for one that has none and is none. */
export function thumbnailOf(entry: FileEntry): string | undefined {
  const location = entry.thumb || (isPicture(entry) ? entry.path : undefined);
  return location && addressOf(location);
}
