import { Client } from "basic-ftp";
import type { LabServiceDef } from "../services.ts";
import type { LabServer } from "./walk.ts";

const IMPLICIT_TLS = 990;
/** Milliseconds for a data connection, and between signs of life on the other one. */
const PATIENCE = 20_000;

/** FTP, always secured by TLS. */
export async function connectFtp({
  host,
  port = 21,
  user,
  pass = "",
  remoteDir = ".",
  verifyCertificate,
}: LabServiceDef): Promise<LabServer> {
  const client = new Client(PATIENCE);
  const open = async () => {
    await client.access({
      host,
      port: Number(port),
      user,
      password: pass,
      secure: Number(port) === IMPLICIT_TLS ? "implicit" : true,
      secureOptions: { rejectUnauthorized: verifyCertificate !== false },
    });
    client.ftp.socket.setKeepAlive(true, PATIENCE);
  };
  try {
    await open();
    await client.cd(remoteDir);
    const root = await client.pwd();
    return {
      root: root.endsWith("/") ? root : `${root}/`,
      async list(folder) {
        // Some servers take what follows LIST for options, or only its first word.
        await client.cd(folder);
        const entries = await client.list();
        return entries.map(({ name, size, isDirectory, isSymbolicLink, modifiedAt, rawModifiedAt }) => ({
          name,
          size,
          kind: isDirectory ? 1 : 0,
          time: modifiedAt?.toISOString() ?? rawModifiedAt,
          isLink: isSymbolicLink,
        }));
      },
      async get(path, target, isLink) {
        // When one that leads to a folder or nowhere is fetched, the connection breaks. Asking for its size only fails.
        if (isLink) await client.size(path);
        await client.downloadTo(target, path);
      },
      remove: (path) => client.remove(path),
      // With a refusal, the server may cut the line on which the file should have come, and the client then ends both.
      greet: () => (client.closed ? open() : client.pwd()),
      close: () => client.close(),
    };
  } catch (error) {
    client.close();
    throw error;
  }
}
