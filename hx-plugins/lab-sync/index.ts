/**
 * Fetches the results that laboratories leave on their servers, and records them with the patients. What can't be
 * recorded waits in the laboratory's folder, and all windows are warned of it.
 */
import { randomUUID } from "node:crypto";
import { OneAfterAnother } from "../../lib/one-after-another.ts";
import { targetFolder } from "../../lib/target-folder.ts";
import type { PluginFactory } from "../../server/hxplugins/types.ts";
import type { ImportOrder } from "./child-import.ts";
import { runChild } from "./children.ts";
import type { DownloadOrder } from "./download/download.ts";
import { inWords } from "./failures.ts";
import { failuresIn, serviceFolder, waitingFiles } from "./folders.ts";
import { getNextRunTimeout, type ScheduleSettings } from "./schedule.ts";
import { collectServices, type LabServiceDef, type ServiceSettings } from "./services.ts";

interface Settings extends ServiceSettings, ScheduleSettings {
  /** Where the laboratories' folders lie, if not in `lab-results` of the data folder. */
  targetPath?: string;
  /** Milliseconds after which a transfer that receives nothing is ended. */
  patience?: number;
}

/** After a message: the server is still busy with its start. */
const FIRST_DELAY = 10_000;

const labSync: PluginFactory<Settings> = (config, toWindows, log) => {
  const { delayMin = 5, allowedAt, patience, hxLogin, targetPath } = config;
  const root = targetFolder(config, targetPath, "lab-results");
  /** Two doctors may have the same account: its folder is worked on by one at a time. */
  const turns = new OneAfterAnother();
  let services = collectServices(config, log);
  let lastCount: number | undefined;

  /** Runs a program for each service, all at once, and ends with the last of them. */
  async function forAll(
    what: "download" | "import",
    orderOf: (targetPath: string, def: LabServiceDef) => DownloadOrder | ImportOrder,
  ): Promise<void> {
    const run = async (service: LabServiceDef, folder: string) => {
      log.info(`lab ${service.host}: ${what} starting`);
      const code = await runChild(`child-${what}.ts`, orderOf(folder, service), log);
      log.info(`lab ${service.host}: ${what} finished`);
      if (code !== 0) log.error(`Child process is exiting with exit code: ${code}`);
    };
    const runs = services.map((service) => {
      const folder = serviceFolder(root, service);
      return turns.run(folder, () => run(service, folder));
    });
    for (const result of await Promise.allSettled(runs))
      if (result.status === "rejected") log.error({ err: result.reason }, `lab ${what}`);
  }

  async function reportFailed(): Promise<void> {
    const folders = new Set(services.map((service) => serviceFolder(root, service)));
    const waiting = await Promise.all([...folders].map(waitingFiles));
    const count = waiting.flat().length;
    const id = "labres-error-count";
    if (count > 0) {
      const failures = (await Promise.all([...folders].map(failuresIn))).flat();
      const html = inWords(failures);
      const text = `nespracované laboratórne výsledky (${count})`;
      toWindows.send((msg) => msg.text(text).html(html).warn().toAll(), id);
    } else if (count !== lastCount) toWindows.send((msg) => msg.text(true).toAll(), id);
    lastCount = count;
  }

  async function importLabs(): Promise<void> {
    try {
      log.info("collecting user configurations...");
      services = collectServices(config, log);
      if (services.length > 0) {
        log.info("starting lab results download...");
        const run = randomUUID();
        await forAll("download", (targetPath, def) => ({ targetPath, def, patience, run }));
        log.info("importing lab results...");
        await forAll("import", (targetPath, def) => ({ targetPath, def, hxLogin: hxLogin() }));
        log.info("lab results processed.");
        await reportFailed();
      }
    } catch (error) {
      log.error({ err: error }, "lab results");
    }
    arm(delayMin * 60_000);
  }

  const arm = (delay: number) => {
    setTimeout(importLabs, getNextRunTimeout({ allowedAt, delayMin }, delay, log)).unref();
  };

  return (_msg, _data, response) => {
    // The start that follows has sent a message of its own.
    if (!response.isLeftOver) arm(FIRST_DELAY);
    return false;
  };
};

export default labSync;
