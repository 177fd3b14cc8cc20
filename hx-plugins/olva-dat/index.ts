/**
 * Brings the code lists up to date at every start of the server, which waits for it. `_ready` marks a whole folder:
 * only such a one is imported.
 */
import { existsSync, mkdirSync, renameSync } from "node:fs";
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ArchiveClient, type ArchiveNetwork } from "../../lib/archive-client.ts";
import { type DatKeyDocument, fetchKeyDocument } from "../../lib/key-document.ts";
import type { Logger } from "../../lib/logger.ts";
import { forUI } from "../../lib/progress.ts";
import { bundleTurns, indexName, listedFiles } from "../../lib/sources/bundle-index.ts";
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

/** What is not as the index lists it. Publishing takes a while, and others see each file come. */
async function wrongFiles(folder: string, log: Logger): Promise<string[]> {
  const index = join(folder, indexName);
  const files = listedFiles(folder, await readFile(index, "utf8").catch(() => ""), log);
  if (files.length === 0) return [index];
  const wrong: string[] = [];
  for (const { path, sum } of files) if ((await sumOf(path).catch(() => "")) !== sum) wrong.push(path);
  return wrong;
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

  const releaseLater = () => {
    if (waitOnBoot) setTimeout(release, (timeout || 30) * 1000).unref();
  };

  const markFormer = () => {
    if (existsSync(join(folder, ready))) renameSync(join(folder, ready), join(folder, former));
  };
  const markReady = async () => {
    await writeFile(join(folder, ready), "");
    await rm(join(folder, former), { force: true });
  };

  async function followArchive(key: string | undefined): Promise<void> {
    const archive = await ArchiveClient.open(key, folder, network);
    await archive.copy({
      changing: () => bundleTurns.run(folder, markFormer),
      progress: ({ downloaded, all, peers }) =>
        log.info(`downloaded ${downloaded} of ${all} blocks, ${peers} peers connected`),
      async complete(bytes) {
        const wrong = await wrongFiles(folder, log);
        if (wrong.length > 0) {
          log.warn({ wrong }, "not all files are published as the index lists them");
          // Nobody knows when they will be.
          releaseLater();
          return;
        }
        log.info(`the code lists are complete, ${bytes} bytes received`);
        await markReady();
        if (isHeld) release();
        else announce();
      },
    });
  }

  async function followSource(url: string | undefined): Promise<void> {
    await rsync(folder, url, rsyncPassword, patience);
    const wrong = await wrongFiles(folder, log);
    // It compares sizes and times alone: only what is gone comes anew.
    for (const path of wrong) await rm(path, { force: true });
    if (wrong.length > 0) throw new Error(`not as the index lists them: ${wrong.join(", ")}`);
  }

  async function fetchAll(work: Promise<void>, success: string, failure: string): Promise<void> {
    try {
      await work;
    } catch (error) {
      throw new Error(failure, { cause: error });
    }
    await markReady();
    log.info(success);
  }

  const ways: { [type: string]: (key: DatKeyDocument) => Promise<void> } = {
    dat: ({ datHash }) => followArchive(datHash),
    rsync: ({ rsyncUrl }) => fetchAll(followSource(rsyncUrl), "rsync finished", "rsync finished with error"),
    get: (key) =>
      fetchAll(
        get(folder, key.getUrl, log, patience),
        "download finished",
        "can't download all bundle files",
      ),
  };

  async function transfer(): Promise<void> {
    mkdirSync(folder, { recursive: true });
    // At once: when the start isn't held, the import comes while files change.
    markFormer();
    const key: DatKeyDocument | undefined =
      hashKey || getUrl
        ? { datHash: hashKey, getUrl }
        : await fetchKeyDocument(keyDocumentUrl, log, "", patience);
    if (!key) {
      log.error("we were not able to determine DAT hashkey, skipping DAT download");
      return;
    }
    const type = forceType ?? key.useType ?? "dat";
    const way = Object.hasOwn(ways, type) && ways[type];
    if (!way) throw new Error(`there is no way '${type}' of a download`);
    if (type === "dat") {
      if (existsSync(join(folder, former))) releaseLater();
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
