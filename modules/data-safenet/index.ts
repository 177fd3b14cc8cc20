/**
 * The journal of what pages changed, kept on workstations where an administrator has made its folder: when somebody
 * misses a record, it tells what became of it.
 */
import { existsSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import { isTrusted, journalFolder, replacementIn } from "./folder.ts";
import { SafeNet } from "./safenet.ts";

type Journal = Pick<SafeNet, "insert">;

async function openJournal(folder: string): Promise<Journal> {
  log.info("start DataSafeNet in %s", folder);
  const own = replacementIn(folder);
  if (own) {
    try {
      if (!isTrusted(own)) throw new Error(`others may write into ${own}`);
      const { default: Replacement } = await import(pathToFileURL(own).href);
      const journal: Journal = new Replacement(folder, log);
      log.info("using custom SafeNet implementation");
      return journal;
    } catch (error) {
      log.error("custom SafeNet: %s", error);
    }
  }
  log.info("using build in SafeNet implementation");
  return new SafeNet(folder);
}

const isForeign = (folder: string): boolean => existsSync(folder) && !isTrusted(folder);

export default function dataSafenet(folder = journalFolder): void {
  const isActive = existsSync(folder) && isTrusted(folder);
  if (isForeign(folder)) log.error("others may write into %s: no journal is kept", folder);
  const journal = isActive ? openJournal(folder) : undefined;
  messages.on("data-safenet", async ({ action, data, id }) => {
    if (!journal) return;
    // The system cleans its temporary folders, and then anybody can make this one anew.
    if (isForeign(folder)) throw new Error(`others may write into ${folder}`);
    (await journal).insert(action, data, id);
  });
}
