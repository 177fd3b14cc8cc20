/** A folder over SFTP, to read and to delete in. */
import { closeSync, fstatSync, openSync, readdirSync, readSync, rmSync, type Stats, statSync } from "node:fs";
import { join, posix } from "node:path";
import ssh2, { type FileEntry, type SFTPWrapper } from "ssh2";

const { STATUS_CODE } = ssh2.utils.sftp;

/**
 * `OPEN` sets the one, `OPENDIR` the other.
 */
interface Open {
  file?: number;
  /** Of a folder, until they have been listed. */
  entries?: FileEntry[];
}

function entryOf(filename: string, stats: Stats): FileEntry {
  const { mode, uid, gid, size, atimeMs, mtimeMs } = stats;
  const kind = stats.isDirectory() ? "drwxr-xr-x" : "-rw-r--r--";
  // Programs read this line as that of `ls -l`.
  const [, day, month, , time = ""] = stats.mtime.toUTCString().split(" ");
  const attrs = {
    mode,
    uid,
    gid,
    size,
    atime: Math.floor(atimeMs / 1000),
    mtime: Math.floor(mtimeMs / 1000),
  };
  // From "Thu, 05 Mar 2026 08:15:00 GMT" the line gets "Mar 05 08:15".
  return {
    filename,
    longname: `${kind} 1 lab lab ${size} ${month} ${day} ${time.slice(0, 5)} ${filename}`,
    attrs,
  };
}

/** `pretended` gives names that are listed although no files have them. */
export function serveFiles(sftp: SFTPWrapper, root: string, pretended: () => string[]): void {
  // Numbers are not used again after closing, so an old handle can't reach a newer file.
  const open = new Map<number, Open>();
  let last = 0;
  // Paths can't lead above the folder.
  const local = (path: string) => join(root, posix.resolve("/", path));
  const handOut = (id: number, what: Open) => {
    last += 1;
    open.set(last, what);
    const handle = Buffer.alloc(4);
    handle.writeUInt32BE(last);
    sftp.handle(id, handle);
  };
  // An unknown handle gives an empty object: reading from it fails and is answered as a failure,
  // listing it ends at once.
  const behind = (handle: Buffer): Open => open.get(handle.readUInt32BE(0)) ?? {};

  /** Whatever fails is answered, as a client would wait for ever. */
  const on = (request: string, answer: (id: number, ...args: never[]) => void) =>
    sftp.on(request, (id: number, ...args: never[]) => {
      try {
        answer(id, ...args);
      } catch (error) {
        const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT";
        sftp.status(id, isMissing ? STATUS_CODE.NO_SUCH_FILE : STATUS_CODE.FAILURE);
      }
    });

  on("REALPATH", (id, path: string) => {
    const filename = posix.resolve("/", path);
    // The attributes are those of the root whatever the path, so the path need not exist.
    sftp.name(id, [entryOf(filename, statSync(root))]);
  });
  for (const request of ["STAT", "LSTAT"])
    on(request, (id, path: string) => sftp.attrs(id, entryOf(path, statSync(local(path))).attrs));
  on("OPENDIR", (id, path: string) => {
    const names = readdirSync(local(path));
    const entries = names.map((name) => entryOf(name, statSync(join(local(path), name))));
    // Pretended names borrow the attributes of this module's own file, as there is none of theirs
    // to ask. Opening one is answered with "no such file".
    handOut(id, {
      entries: [...entries, ...pretended().map((name) => entryOf(name, statSync(import.meta.filename)))],
    });
  });
  on("READDIR", (id, handle: Buffer) => {
    const folder = behind(handle);
    // A client asks again until it hears of the end. All entries go out in the first answer and
    // are then dropped, so the second request gets EOF.
    if (!folder.entries) return sftp.status(id, STATUS_CODE.EOF);
    sftp.name(id, folder.entries);
    delete folder.entries;
  });
  // Opened for reading whatever mode the client asks for.
  on("OPEN", (id, path: string) => handOut(id, { file: openSync(local(path), "r") }));
  on("FSTAT", (id, handle: Buffer) => sftp.attrs(id, entryOf("", fstatSync(behind(handle).file!)).attrs));
  on("READ", (id, handle: Buffer, offset: number, length: number) => {
    const part = new Uint8Array(length);
    // The last part may be shorter: of 100 bytes, asked for by 64, come 64, then 36, then EOF.
    const size = readSync(behind(handle).file!, part, 0, length, offset);
    if (size > 0) sftp.data(id, Buffer.from(part.subarray(0, size)));
    else sftp.status(id, STATUS_CODE.EOF);
  });
  on("CLOSE", (id, handle: Buffer) => {
    const { file } = behind(handle);
    // Compared with undefined, as 0 is a valid descriptor; a folder has none to close.
    if (file !== undefined) closeSync(file);
    open.delete(handle.readUInt32BE(0));
    sftp.status(id, STATUS_CODE.OK);
  });
  on("REMOVE", (id, path: string) => {
    // Without `recursive` this throws for a folder, which the client hears as a failure.
    rmSync(local(path));
    sftp.status(id, STATUS_CODE.OK);
  });
}
