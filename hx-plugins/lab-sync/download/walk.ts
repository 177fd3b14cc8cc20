import { createHash } from "node:crypto";
import { readFileSync, rmSync, statSync } from "node:fs";
import { isOwnFile, isPlainName } from "../folders.ts";
import type { Fetched } from "./fetched-files.ts";
import type { Inbox } from "./inbox.ts";
import { isSilence } from "./patience.ts";

/** A line of a folder's listing. */
export interface RemoteEntry {
  name: string;
  /** 1 for a folder. */
  kind: 0 | 1;
  size: number;
  /** When it was changed, as the server says it. */
  time: string;
  /** Its size and time are not those of the file to which it leads. */
  isLink?: boolean;
}

/** A laboratory's server; paths are its own. */
export interface LabServer {
  /** Where the walk begins, with "/" at its end. */
  root: string;
  list(folder: string): Promise<RemoteEntry[]>;
  get(path: string, target: string, isLink: boolean | undefined): Promise<unknown>;
  remove(path: string): Promise<unknown>;
  /** Fails when the server can't be reached any more. */
  greet(): Promise<unknown>;
  close(): unknown;
}

/** Fetches what the server has and the inbox never had, with all folders below. */
export async function walk(server: LabServer, inbox: Inbox, removeFromFtp: boolean): Promise<void> {
  // Below the server's root, each with "/" at its end.
  const folders = [""];
  for (const at of folders) {
    const listing = server.list(server.root + at);
    const entries = at ? listing.catch(orRefused(server, inbox, inbox.pathOf(at))) : listing;
    for (const entry of (await entries) ?? []) {
      const { name, kind } = entry;
      if (name === "." || name === "..") continue;
      if (!isPlainName(name) || isOwnFile(name))
        inbox.log("error", `skipping the name ${JSON.stringify(name)}`);
      else if (kind === 1) folders.push(`${at}${name}/`);
      else if (await isSafe(server, inbox, at, entry)) {
        if (removeFromFtp)
          await server.remove(server.root + at + name).then(
            () => inbox.forget(at + name),
            () => {},
          );
      }
    }
  }
}

/** Logs what the server refuses, and fails only when it can't be reached any more. */
const orRefused =
  (server: LabServer, inbox: Inbox, target: string) =>
  async (error: unknown): Promise<undefined> => {
    if (isSilence(error)) throw error;
    await server.greet().catch(() => {
      throw error;
    });
    inbox.log("error", target, error);
  };

/** Fetches the file unless that has been done; behind a link, one learns of that only from its content. True when its copy on the server is no longer needed. */
async function isSafe(server: LabServer, inbox: Inbox, at: string, listed: RemoteEntry): Promise<boolean> {
  const path = at + listed.name;
  let entry = listed;
  // What still waits here stays there, too.
  const isHeld = inbox.holds(path);
  const isSafeOf = (known: Fetched) => known.isDone && !isHeld;
  const known = entry.isLink ? undefined : inbox.find(path, entry);
  if (known) return isSafeOf(known);

  const target = inbox.pathOf(path);
  inbox.log("info", `get: ${target}`);
  rmSync(inbox.part, { force: true });
  const getting = server.get(server.root + path, inbox.part, entry.isLink).then(() => true);
  if (!(await getting.catch(orRefused(server, inbox, target)))) return false;
  inbox.log("info", `done: ${target}`);
  const size = statSync(inbox.part, { throwIfNoEntry: false })?.size ?? 0;
  if (size > 0 && !entry.isLink && size !== entry.size)
    // It was still written when the folder was listed, which may be long ago.
    entry = (await server.list(server.root + at)).find(({ name }) => name === entry.name) ?? entry;
  if (size === 0) inbox.log("error", `file is empty, removing it: ${target}`);
  else if (!entry.isLink && size !== entry.size)
    inbox.log("error", `${size} bytes came of ${entry.size}, removing it: ${target}`);
  else if (!entry.isLink) return inbox.accept(path, entry);
  else {
    const version = {
      size,
      time: createHash("sha1").update(readFileSync(inbox.part, "latin1")).digest("hex"),
    };
    const known = inbox.find(path, version);
    return known ? isSafeOf(known) : inbox.accept(path, version);
  }
  return false;
}
