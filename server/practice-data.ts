import { appendFileSync, existsSync, readdirSync, readFileSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import type { ServerApp } from "../lib/application.ts";
import { expandHome } from "../lib/config-path.ts";
import { queryView } from "../lib/db/client.ts";
import { statusOf } from "../lib/db/store-error.ts";
import { flushFolder, replaceFile } from "../lib/flush.ts";
import { createLogger } from "../lib/logger.ts";
import { type ImportModes, importPatient } from "../lib/patient-imports/import.ts";
import { Downloader } from "../lib/practice/git-sources.ts";
import { verifyRC } from "../shared/clever-utils.ts";
import { asText } from "../shared/scalar.ts";
import { toDate } from "../shared/time-helper.ts";

const log = createLogger("dbserver");

/** Patients are inserted or updated, their records replaced, and their appointments stay. */
const anew: ImportModes = { handlePatient: 2, handleHr: 0, handleAppo: 1 };
const goingOn: ImportModes = { handlePatient: 1, handleHr: 1, handleAppo: 1, goesOn: true };

/** Imports the folder of patient files that the configuration names. False when nothing is to be imported. */
export async function importPatients(app: ServerApp): Promise<boolean> {
  const { when, source } = app.get("qz").patientImport ?? {};
  if (!when || !source) return false;
  const folder = resolve(expandHome(source));
  if (!existsSync(folder)) return false;
  // Also as a text: importing at every start replaces the patients' records.
  const isFirst = String(when) === "1";
  const note = new ImportNote(app.olvaPath("patient-import.txt"));
  const done = isFirst ? note.done() : undefined;
  if (isFirst && !done) {
    const { rows } = await queryView("ambdata", "patient", "byCode", { limit: 1 });
    if (rows.length) return false;
    await note.begin();
  }
  const began = Date.now();
  const brought = new Set(done?.values());
  const names = readdirSync(folder).sort();
  const later = new Set<string>();
  for (const name of names) {
    if (done?.has(name)) continue;
    if (!later.has(name) && (await hasLentNumber(join(folder, name)))) {
      later.add(name);
      names.push(name);
      continue;
    }
    let id: string | undefined;
    try {
      id = await importPatient(app, join(folder, name), { ...(done ? goingOn : anew), brought });
      if (id) brought.add(id);
    } catch (error) {
      // The file is sound, and so are all that follow.
      if (isFirst && statusOf(error) === 507) {
        log.error({ err: error }, "the import stops at %s, and goes on at the next start", name);
        return true;
      }
      log.warn({ err: error }, `${name} is passed over`);
    }
    if (isFirst) note.add(name, id);
  }
  if (isFirst) await note.end();
  console.log(`data to HX uploaded: ${Date.now() - began} ms`);
  return true;
}

/** Whether the patient was born on another day than his number says. It may be his mother's, who has to get it first. */
async function hasLentNumber(path: string): Promise<boolean> {
  try {
    const { code, birthDate } = JSON.parse(await readFile(path, "utf8"));
    const [born, ofNumber] = [toDate(birthDate), toDate(verifyRC(asText(code)).birthDate)];
    const areKnown = ![born, ofNumber].some((day) => Number.isNaN(day.getTime()));
    return areKnown && born.toDateString() !== ofNumber.toDateString();
  } catch {
    // The import says what is wrong with it.
    return false;
  }
}

/**
 * Stands in the data folder while the first import lasts, and names the files that are done with their patients: a line
 * for each.
 */
class ImportNote {
  readonly #path: string;
  constructor(path: string) {
    this.#path = path;
  }

  /** Nothing when no import was cut off. */
  done(): Map<string, string> | undefined {
    if (!existsSync(this.#path)) return undefined;
    const lines = readFileSync(this.#path, "utf8").split("\n");
    return new Map(lines.map((line) => [line.replace(/\t.*/, ""), /\t(.*)/.exec(line)?.[1] ?? ""]));
  }
  /** On the disk before the first patient: without it, he would count as the whole import. */
  async begin(): Promise<void> {
    await replaceFile(this.#path, "");
  }
  add(name: string, patientId = ""): void {
    appendFileSync(this.#path, `${name}\t${patientId}\n`);
  }
  async end(): Promise<void> {
    await rm(this.#path);
    await flushFolder(dirname(this.#path));
  }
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
