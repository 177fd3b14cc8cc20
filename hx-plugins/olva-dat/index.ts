/**
 * Brings the code lists up to date at every start of the server, which waits for it. `_ready` marks a whole folder:
 * only such a one is imported.
 */
import { existsSync } from "node:fs";
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ArchiveClient, type ArchiveNetwork } from "../../lib/archive-client.ts";
import { type DatKeyDocument, fetchKeyDocument } from "../../lib/key-document.ts";
import type { Logger } from "../../lib/logger.ts";
import { forUI } from "../../lib/progress.ts";
import { indexName, listedFiles } from "../../lib/sources/bundle-index.ts";
import { targetFolder } from "../../lib/target-folder.ts";
import type { PluginFactory } from "../../server/hxplugins/types.ts";
import { get, sumOf } from "./get.ts";
import { rsync } from "./rsync.ts";

interface Settings {
  /** If not `olva-data` of the data folder. */
  targetFolder?: string;
  keyDocumentUrl?: string;
  hashKey?: string;
  getUrl?: string;
  /** "dat", "rsync" or "get", whatever the key document says. */
  forceType?: string;
  rsyncPassword?: string;
  waitOnBoot?: boolean;
  /** Seconds after which the server starts with the code lists that it has. */
  timeout?: number;
  /** Seconds between a later publication and its announcement. */
  delayToAnounce?: number;
  network?: ArchiveNetwork;
  /** Milliseconds after which a silent line counts as dead. */
  patience?: number;
}

const ready = "_ready";
/** In the place of `_ready` while a folder that was whole is brought up to date: the server has code lists. */
const former = "_former";

/** Publishing takes a while, and others see each file come. */
async function isWhole(folder: string, log: Logger): Promise<boolean> {
  const index = await readFile(join(folder, indexName), "utf8").catch(() => "");
  const files = listedFiles(folder, index, log);
  for (const { path, sum } of files) if ((await sumOf(path).catch(() => "")) !== sum) return false;
  return files.length > 0;
}

const olvaDat: PluginFactory<Settings> = (config, toWindows, log) => {
  const { keyDocumentUrl, hashKey, getUrl, forceType, rsyncPassword, patience, network } = config;
  // Code lists that somebody has put there by hand stay as they are.
  if (!keyDocumentUrl && !hashKey && !getUrl) return false;
  const { waitOnBoot = true, timeout, delayToAnounce = 0 } = config;
  const folder = targetFolder(config, config.targetFolder, "olva-data");

  let isHeld = true;
  let letGo = (): void => {};
  const released = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  const release = () => {
    if (isHeld && waitOnBoot) forUI("sťahovanie dát ukončené");
    isHeld = false;
    letGo();
  };

  let announcement: NodeJS.Timeout | undefined;
  const announce = () => {
    clearTimeout(announcement);
    const tell = () => toWindows.send((msg) => msg.text("Nové číselníky").toAll(), "new-code-lists");
    announcement = setTimeout(tell, delayToAnounce * 1000).unref();
  };

  const markReady = async () => {
    await writeFile(join(folder, ready), "");
    await rm(join(folder, former), { force: true });
  };

  async function followArchive(key: string | undefined): Promise<void> {
    const archive = await ArchiveClient.open(key, folder, network);
    await archive.copy({
      changing: () => rm(join(folder, ready), { force: true }),
      progress: ({ downloaded, all, peers }) =>
        log.info(`downloaded ${downloaded} of ${all} blocks, ${peers} peers connected`),
      async complete(bytes) {
        if (!(await isWhole(folder, log))) {
          log.info("not all files are published as the index lists them");
          return;
        }
        log.info(`the code lists are complete, ${bytes} bytes received`);
        await markReady();
        if (isHeld) release();
        else announce();
      },
    });
  }

  async function fetchAll(work: Promise<void>, success: string, failure: string): Promise<void> {
    try {
      await work;
    } catch (error) {
      // It may have come with what was published.
      await rm(join(folder, ready), { force: true });
      throw new Error(failure, { cause: error });
    }
    await markReady();
    log.info(success);
  }

  const ways: { [type: string]: (key: DatKeyDocument) => Promise<void> } = {
    dat: ({ datHash }) => followArchive(datHash),
    rsync: ({ rsyncUrl }) =>
      fetchAll(
        rsync(folder, rsyncUrl, rsyncPassword, patience),
        "rsync finished",
        "rsync finished with error",
      ),
    get: (key) =>
      fetchAll(
        get(folder, key.getUrl, log, patience),
        "download finished",
        "can't download all bundle files",
      ),
  };

  async function transfer(): Promise<void> {
    const key: DatKeyDocument | undefined =
      hashKey || getUrl
        ? { datHash: hashKey, getUrl }
        : await fetchKeyDocument(keyDocumentUrl, log, "", patience);
    await mkdir(folder, { recursive: true });
    if (existsSync(join(folder, ready))) await rename(join(folder, ready), join(folder, former));
    if (!key) {
      log.error("we were not able to determine DAT hashkey, skipping DAT download");
      return;
    }
    const type = forceType ?? key.useType ?? "dat";
    const way = Object.hasOwn(ways, type) && ways[type];
    if (!way) throw new Error(`there is no way '${type}' of a download`);
    if (type === "dat") {
      if (existsSync(join(folder, former))) setTimeout(release, (timeout || 30) * 1000).unref();
      else log.info("this is first time DAT pull, we will not timeout...");
    }
    await way(key);
  }

  if (waitOnBoot) forUI("čaká sa na download dát");
  transfer()
    .catch((error) => log.error({ err: error }, (error as Error).message))
    .finally(release);

  const handler = (msg: string, data: object) => {
    log.info({ data }, msg);
    return false;
  };
  return waitOnBoot ? released.then(() => handler) : handler;
};

export default olvaDat;
