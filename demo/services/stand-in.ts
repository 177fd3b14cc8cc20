/** What every stand-in's program is made of. It is told and asked by its parent, through the channel between them. */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import type { Server } from "node:net";
import { join } from "node:path";

/** What a stand-in can be told or asked, by name: arguments and answers are plain JSON. */
// biome-ignore lint/suspicious/noExplicitAny: each deed has arguments of its own
export type Deeds = { [name: string]: (...args: any[]) => unknown };

export interface Opened {
  /** Server settings that lead a data server to this stand-in. */
  settings: { [key: string]: unknown };
  deeds: Deeds;
}

export interface Place {
  /** The data folder of the practice for which it plays. */
  root: string;
  /** Where it keeps what it must know after a restart. */
  folder: string;
}

/** From the parent: a call of a deed. */
export interface Call {
  id: number;
  name: string;
  args: unknown[];
}

/** To the parent: first how to reach it, then an answer to each call. */
export type Reply =
  { settings: Opened["settings"] } | { id: number; value?: unknown } | { id: number; error: string };

/** Opens the stand-in, and plays it until the parent ends or hangs up. */
export async function play(name: string, open: (place: Place) => Promise<Opened>): Promise<void> {
  const root = process.argv[2];
  if (!root || !process.send) throw new Error("A stand-in is started by demo/services/start.ts");
  const say = (reply: Reply) => process.send?.(reply);
  process.on("disconnect", () => process.exit());
  // A key that ends the server reaches its children too: they go on until it has ended.
  process.on("SIGINT", () => {});

  const folder = join(root, "demo-services", name);
  mkdirSync(folder, { recursive: true });
  const { settings, deeds } = await open({ root, folder });
  process.on("message", async ({ id, name, args }: Call) => {
    try {
      say({ id, value: await deeds[name]?.(...args) });
    } catch (error) {
      say({ id, error: String((error as Error).stack) });
    }
  });
  say({ settings });
}

const listening = (server: Server, port: number): Promise<number> =>
  new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", () => {
      server.off("error", reject);
      resolve((server.address() as { port: number }).port);
    });
  });

/**
 * Listens on loopback, on the port that this stand-in had the last time, so that a data server that went on working
 * finds it again. Gives the port.
 */
export async function listen(server: Server, folder: string, name = "port"): Promise<number> {
  const file = join(folder, `${name}.txt`);
  const last = existsSync(file) ? Number(readFileSync(file, "utf8")) : 0;
  const port = await listening(server, last).catch((error: NodeJS.ErrnoException) => {
    if (last && error.code === "EADDRINUSE") return listening(server, 0);
    throw error;
  });
  writeFileSync(file, String(port));
  return port;
}

/** Opens a stand-in's books as it left them, else the new ones; `save` before anybody hears of an entry. */
export function openBooks<Books>(file: string, empty: Books): { books: Books; save(): void } {
  const books: Books = existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : empty;
  return {
    books,
    save() {
      writeFileSync(`${file}.new`, JSON.stringify(books));
      renameSync(`${file}.new`, file);
    },
  };
}
