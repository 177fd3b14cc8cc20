import { writeFile } from "node:fs/promises";
import SftpClient from "ssh2-sftp-client";
import type { LabServiceDef } from "../services.ts";
import { HostKey } from "./host-key.ts";
import type { LabServer } from "./walk.ts";

const quiet = () => {};

/** SFTP with a password. */
export async function connectSftp(
  { host, port = 22, user, pass, remoteDir = "/" }: LabServiceDef,
  folder: string,
): Promise<LabServer> {
  // Without listeners of ours it writes to the console.
  const client = new SftpClient("lab", { error: quiet, end: quiet, close: quiet });
  const key = new HostKey(folder, Number(port));
  try {
    await client.connect({
      host,
      port: Number(port),
      username: user,
      password: pass,
      hostVerifier: (offered: Buffer) => key.accepts(offered.toString("base64")),
    });
  } catch (error) {
    throw new Error(key.refusal(host) ?? (error as Error).message);
  }
  key.remember();

  const isFolder = async (path: string) => (await client.stat(path)).isDirectory;
  // Its paths begin at the root, not in the home folder.
  const root = remoteDir.startsWith("/") ? remoteDir : `${await client.cwd()}/${remoteDir}`;
  return {
    root: root.endsWith("/") ? root : `${root}/`,
    async list(at) {
      const entries = [];
      for (const { name, size, modifyTime, type } of await client.list(at)) {
        const isLink = type === "l";
        // The kind is read from a text for the human eye, which servers write as they like.
        const isKnown = isLink || type === "d" || type === "-";
        const kind: 0 | 1 = type === "d" || (!isKnown && (await isFolder(at + name))) ? 1 : 0;
        entries.push({ name, size, kind, time: String(modifyTime), isLink });
      }
      return entries;
    },
    // Parallel reads refuse links. A stream into the file may not have written all when the client is done with it.
    get: async (path, target, isLink) =>
      isLink
        ? writeFile(target, (await client.get(path)) as unknown as Uint8Array)
        : client.fastGet(path, target),
    remove: (path) => client.delete(path),
    greet: () => client.cwd(),
    close: () => client.end(),
  };
}
