import { createHash } from "node:crypto";
import { once } from "node:events";
import { unlinkSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";

/** A process that was stopped, or hangs, takes a connection and never answers. */
const LONGEST_WAIT = 3000;

/** An address that is free again as soon as its process has gone. */
function addressOf(folder: string): string {
  const own = `olva-${createHash("sha256").update(folder).digest("hex").slice(0, 32)}`;
  if (process.platform === "linux") return `\0${own}`;
  return process.platform === "win32" ? `\\\\.\\pipe\\${own}` : join(tmpdir(), `${own}.sock`);
}

async function listen(address: string): Promise<Server | undefined> {
  const server = createServer();
  server.listen(address);
  try {
    await once(server, "listening");
    return server;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
    return undefined;
  }
}

/** Tells the running instance the words of this start; false when it has gone meanwhile. */
async function handOver(address: string, words: string[]): Promise<boolean> {
  const socket = connect(address);
  socket.setTimeout(LONGEST_WAIT, () => socket.destroy());
  try {
    socket.end(JSON.stringify(words));
    await once(socket.resume(), "close");
    return true;
  } catch {
    return false;
  }
}

export interface Instance {
  /** Lets another start be the first one. */
  release(): void;
}

/**
 * Makes this process the only one over a folder, as a rule the user's settings of a program. Nothing when there is
 * one already, which then gets the words that this one was started with.
 */
export async function takeSingleInstance(
  folder: string,
  words: string[] = [],
  onOtherStart?: (words: string[]) => void,
): Promise<Instance | undefined> {
  const address = addressOf(folder);
  for (;;) {
    const server = await listen(address);
    if (server) {
      server.on("connection", (socket) => {
        text(socket).then(
          (sent) => onOtherStart?.(JSON.parse(sent)),
          () => {},
        );
      });
      // The lock alone keeps no process alive.
      server.unref();
      return { release: () => void server.close() };
    }
    if (await handOver(address, words)) return undefined;
    // Only a file stays behind when its process was killed.
    if (address.startsWith(tmpdir())) unlinkSync(address);
  }
}
