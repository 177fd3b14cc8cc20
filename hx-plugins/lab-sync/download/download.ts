/*
 * Downloads one laboratory service's new files and turns the outcome into an exit code. The
 * service's settings choose a connection and a rule for archives; the inbox applies that rule,
 * while the walk moves files from server to inbox. Connecting and walking share one patience,
 * measured by the growth of the inbox's part file.
 */
import { randomUUID } from "node:crypto";
import { extname } from "node:path";
import type { LabServiceDef } from "../services.ts";
import { connectFtp } from "./ftp.ts";
import { Inbox, type Log, type Unpacking } from "./inbox.ts";
import { connectLftp } from "./lftp.ts";
import { PATIENCE, unlessSilent, withPatience } from "./patience.ts";
import { connectSftp } from "./sftp.ts";
import { type LabServer, walk } from "./walk.ts";

export interface DownloadOrder {
  /** The folder of the service. */
  targetPath: string;
  def: LabServiceDef;
  patience?: number | undefined;
  /** The same for all downloads of one run: two doctors may have the same account. */
  run?: string;
}

interface Transfer {
  connect(def: LabServiceDef, folder: string, patience: number): Promise<LabServer>;
  unpacking: Unpacking;
}

function transferOf({ useExternal, protocol, decrypt }: LabServiceDef): Transfer {
  const isZip = (name: string) => extname(name).toLowerCase() === ".zip";
  // This outranks `protocol`: an SFTP service with `useExternal` goes through lftp, and only names
  // like "a.ZIP" count as archives.
  if (useExternal === true)
    return {
      connect: (def, _folder, patience) => connectLftp(def, patience),
      unpacking: { isArchive: isZip },
    };
  // With `decrypt` set, every file counts as an archive, whatever its name.
  if (protocol === "sftp") return { connect: connectSftp, unpacking: { isArchive: () => Boolean(decrypt) } };
  return { connect: connectFtp, unpacking: { isArchive: () => false } };
}

/** Gives the exit code. */
export async function download(
  { targetPath, def, patience = PATIENCE, run = randomUUID() }: DownloadOrder,
  log: Log,
): Promise<number> {
  const { connect, unpacking } = transferOf(def);
  let server: LabServer | undefined;
  try {
    const inbox = new Inbox(targetPath, def, unpacking, run, log);
    // Before connecting, so that waiting archives are unpacked even when the server can't be
    // reached.
    await inbox.retryArchives();
    server = await unlessSilent(connect(def, targetPath, patience), inbox.part, patience);
    await walk(withPatience(server, inbox.part, patience), inbox, def.removeFromFtp === true);
    return 0;
  } catch (error) {
    if (def.useExternal === true) log("error", error);
    else log("error", "lab-download", error);
    // Failures of the built-in clients are logged but still give 0.
    return def.useExternal === true ? 1 : 0;
  } finally {
    server?.close();
  }
}
