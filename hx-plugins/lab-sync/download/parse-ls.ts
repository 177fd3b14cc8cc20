import { parseList } from "basic-ftp/dist/parseList.js";
import type { RemoteEntry } from "./walk.ts";

/** As `lftp` lists over SFTP: kind and rights, owner and group, size, time, name. */
const SFTP_LINE =
  /^([-ld])(?:[r-][w-][xstST-]){3}\s+[^/]*\/.*?\s+(\d+)\s+(\d{4}-\d\d-\d\d \d\d:\d\d:\d\d) (.+)$/;

function parseSftpLine(line: string): RemoteEntry | undefined {
  const [, type, size, time = "", name = ""] = SFTP_LINE.exec(line.trim()) ?? [];
  if (!type) return undefined;
  return { name, size: Number(size), kind: type === "d" ? 1 : 0, time, isLink: type === "l" };
}

/** A line of a Unix or Windows server. Gives nothing for the folder itself and the one above it. */
function parseFtpLine(line: string): RemoteEntry[] {
  return parseList(line.trimStart()).map(({ name, size, isDirectory, isSymbolicLink, rawModifiedAt }) => ({
    name,
    size,
    kind: isDirectory ? 1 : 0,
    time: rawModifiedAt,
    isLink: isSymbolicLink,
  }));
}

/** The entries of a folder's listing, without the lines that are none. Fails when not one of them can be read. */
export function parseLs(text: string, hint: "sftp" | "ftp"): RemoteEntry[] {
  const lines = text.split(/\r?\n/).filter((line) => line.trim());
  const entries = lines.flatMap((line) => {
    const entry = hint === "sftp" && parseSftpLine(line);
    if (entry) return [[entry]];
    try {
      return [parseFtpLine(line)];
    } catch {
      return [];
    }
  });
  if (lines.length > 0 && entries.length === 0) throw new Error(`no listing of a folder: ${lines[0]}`);
  return entries.flat();
}
