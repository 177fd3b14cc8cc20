import { spawn } from "node:child_process";
import { once } from "node:events";
import { text } from "node:stream/consumers";
import { SILENCE } from "../../lib/receive.ts";

const program =
  process.platform === "win32" ? "c:/Program Files (x86)/RsyncForWindows/bin/rsync.exe" : "rsync";

/** Makes the folder the same as its source. */
export async function rsync(
  folder: string,
  url: string | undefined,
  password = "",
  patience = SILENCE,
): Promise<void> {
  if (!url?.startsWith("rsync://")) throw new Error(`rsyncUrl '${url}' doesn't begin with rsync://`);
  const seconds = Math.ceil(patience / 1000);
  const limits = [`--timeout=${seconds}`, `--contimeout=${seconds}`];
  // The marks of the folder are ours. Without a password, even an empty one, it would ask for it. On Windows a path
  // looks like the name of a host.
  const child = spawn(program, ["-av", "--delete", "--exclude=/_*", ...limits, "--", url, "./"], {
    cwd: folder,
    env: { ...process.env, RSYNC_PASSWORD: password },
    stdio: ["ignore", "ignore", "pipe"],
  });
  const [[code], complaint] = await Promise.all([once(child, "close"), text(child.stderr)]);
  if (code !== 0) throw new Error(`rsync ended with ${code}: ${complaint.trim()}`);
}
