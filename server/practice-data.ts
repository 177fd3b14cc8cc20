import { existsSync, readdirSync } from "node:fs";
import { join, resolve } from "node:path";
import type { ServerApp } from "../lib/application.ts";
import { expandHome } from "../lib/config-path.ts";
import { queryView } from "../lib/db/client.ts";
import { createLogger } from "../lib/logger.ts";
import { Downloader } from "../lib/practice/git-sources.ts";

const log = createLogger("dbserver");

const insertOrUpdate = 2;
const replaceRecords = 0;
const keepAppointments = 1;

/** Imports the folder of patient files that the configuration names. False when nothing is to be imported. */
export async function importPatients(app: ServerApp): Promise<boolean> {
  const { when, source } = app.get("qz").patientImport ?? {};
  if (!when || !source) return false;
  const folder = resolve(expandHome(source));
  if (!existsSync(folder)) return false;
  // Also as a text: importing at every start replaces the patients' records.
  if (String(when) === "1") {
    const { rows } = await queryView("ambdata", "patient", "byCode", { limit: 1 });
    if (rows.length) return false;
  }
  const began = Date.now();
  for (const name of readdirSync(folder).sort()) {
    try {
      await app.models.patient.importPatient(
        null,
        join(folder, name),
        insertOrUpdate,
        replaceRecords,
        keepAppointments,
      );
    } catch (error) {
      log.warn({ err: error }, `${name} is passed over`);
    }
  }
  console.log(`data to HX uploaded: ${Date.now() - began} ms`);
  return true;
}

/** The source texts of all templates that the practice names, each once. */
function templateSources(app: ServerApp): string[] {
  const named = Object.values(app.get("pzsConfig")).flatMap((entry) =>
    String(entry.config?.vzory?.sources ?? "").split(","),
  );
  return [...new Set(named.map((source) => source.trim()).filter(Boolean))];
}

/** Brings the templates of the practice up to date. Without a network the ones of the last time serve on. */
export async function syncTemplates(app: ServerApp): Promise<void> {
  const sources = templateSources(app);
  if (!sources.length) return;
  try {
    const downloader = new Downloader<{ source: string }>(
      app.olvaPath("tmp", "vzory"),
      app.get("qz").gitHosts,
    );
    for (const source of sources) downloader.addSource(source, { source });
    for (const { ref, target } of await downloader.syncAll())
      if (ref) await app.models.template.syncVzory(ref.source, target);
  } catch (error) {
    log.error({ err: error }, "the templates are not synchronised");
  }
}
