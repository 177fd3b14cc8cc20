import { mkdir, rm, writeFile } from "node:fs/promises";
import { basename, extname, join, relative } from "node:path";
import { archiveOf, moveInto, ownFiles, transferOf, waitingFiles } from "../folders.ts";
import type { LabServiceDef } from "../services.ts";
import { DamagedMessage, type LabData, type ProcessorDasta } from "./dasta.ts";
import { type HxLogin, insertHrByPatientCode } from "./deliver.ts";
import { type Fixes, fixedCode, readFixes, withoutCommas } from "./fixes.ts";
import { LvDedupper } from "./known-values.ts";
import { buildHr } from "./record.ts";
import { inReportOrder } from "./report-order.ts";
import { TakenRecords } from "./taken-records.ts";

/** Makes records of all results that wait in these folders. Without a login they are only read. */
export async function importFiles(
  reader: ProcessorDasta,
  folders: string[],
  service: LabServiceDef,
  hxLogin: HxLogin | null,
): Promise<void> {
  const today = new Date().toISOString().slice(0, 10);
  for (const folder of folders) {
    try {
      const waiting = await waitingFiles(folder);
      const isMessage = (path: string) => extname(path).toLowerCase() === ".xml";
      const files = waiting.filter(isMessage);
      const archive = join(archiveOf(folder), today.slice(0, 4), today);
      const failures =
        files.length > 0 ? await new FolderImport(reader, folder, archive, service, hxLogin).run(files) : [];
      const others = waiting.filter((path) => !isMessage(path));
      await tell(folder, [...failures, ...others.map((path) => ({ path, reason: "nie je to XML" }))]);
    } catch (error) {
      reader.log("error", "ProcessorDasta", error);
    }
  }
}

/** Why results wait. */
interface Failure {
  path: string;
  reason: string;
  /** Missing where nobody can read the file. */
  patient?: Pick<LabData, "patientCode" | "lastName"> | undefined;
}

/** The practice finds there whose code has to be corrected, and what it has to enter by hand. */
async function tell(folder: string, failures: Failure[]): Promise<void> {
  const list = join(folder, ownFiles.failures);
  const lines = failures.map(({ path, reason, patient }) => {
    const fields = [patient?.patientCode, patient?.lastName, relative(folder, path)].map(withoutCommas);
    return [...fields, reason.replace(/\s+/g, " ")].join(",");
  });
  if (lines.length > 0) await writeFile(list, [...new Set(lines)].join("\n"));
  else await rm(list, { force: true });
}

type Outcome = "recorded" | "known" | "failed";

class FolderImport {
  readonly #reader: ProcessorDasta;
  readonly #folder: string;
  readonly #archive: string;
  readonly #service: LabServiceDef;
  readonly #hxLogin: HxLogin | null;
  /** Without it, values are recorded as often as they come. */
  readonly #values: LvDedupper | undefined;
  readonly #taken: TakenRecords;
  /** What the files of this run are known by. */
  readonly #read = new Set<string>();
  /** Another program may have a file open: what is recorded of it has to be known when it can be read again. */
  #isOneClosed = false;
  readonly #failures: Failure[] = [];
  #fixes: Fixes = new Map();

  constructor(
    reader: ProcessorDasta,
    folder: string,
    archive: string,
    service: LabServiceDef,
    hxLogin: HxLogin | null,
  ) {
    this.#reader = reader;
    this.#folder = folder;
    this.#archive = archive;
    this.#service = service;
    this.#hxLogin = hxLogin;
    this.#taken = new TakenRecords(transferOf(folder));
    if (service.dedup !== false) this.#values = new LvDedupper(folder);
  }

  async run(files: string[]): Promise<Failure[]> {
    try {
      // Who deletes the known values wants to have everything again.
      if (this.#values?.open()) this.#taken.keep(new Set());
      this.#fixes = await readFixes(join(this.#folder, ownFiles.fixes), this.#reader.log);
      await mkdir(this.#archive, { recursive: true });
      for (const path of inReportOrder(files)) await this.#importFile(path);
      if (!this.#isOneClosed) this.#taken.keep(this.#read);
    } finally {
      this.#values?.close();
    }
    return this.#failures;
  }

  /** The file stays until the results of every patient in it are recorded. */
  async #importFile(path: string): Promise<void> {
    let file: string | undefined;
    let patients: LabData[];
    try {
      file = this.#taken.keyOf(path);
      this.#read.add(file);
      patients = this.#reader.readXmlFile(path);
    } catch (error) {
      this.#isOneClosed ||= file === undefined;
      const named = error instanceof DamagedMessage ? error.patients : [];
      return this.#fail(path, error, ...named);
    }
    const taken = this.#taken.of(file);
    const outcomes: Outcome[] = [];
    for (const [place, results] of patients.entries())
      outcomes.push(taken.includes(place) ? "recorded" : await this.#importResults(results, path));
    const having = (outcome: Outcome) => [...patients.keys()].filter((place) => outcomes[place] === outcome);

    const isDuplicate = having("known").length === patients.length;
    if (isDuplicate) this.#reader.log("warn", `celý súbor je duplicitný ${path}`);
    if (!this.#hxLogin) return;
    let isGone = having("failed").length === 0;
    if (isGone)
      await moveInto(this.#archive, `${basename(path)}${isDuplicate ? ".duplicate" : ""}`, path).catch(
        (error) => {
          isGone = false;
          this.#fail(path, error, ...patients);
        },
      );
    // One more delivery of what was known, and the last that counts: it isn't read again while the file stays.
    await this.#values?.learn(() => {
      for (const place of having("known")) this.#values?.deduppeBlv(patients[place]!, basename(path));
      return true;
    });
    // With known values the same content may wait under another name, too.
    if (!isGone) this.#taken.set(file, [...having("recorded"), ...having("known")]);
    else if (!this.#values) this.#taken.set(file, []);
  }

  async #importResults(results: LabData, path: string): Promise<Outcome> {
    let outcome: Outcome = "recorded";
    const record = async (fresh: LabData): Promise<boolean> => {
      const isNew = await this.#record(fresh, path);
      if (!isNew) outcome = "known";
      return isNew && this.#hxLogin !== null;
    };
    try {
      if (results.obstacle) throw new Error(results.obstacle);
      const values = this.#values;
      if (values)
        await values.learn(() => record(values.deduppeBlv(structuredClone(results), basename(path))));
      else await record(results);
    } catch (error) {
      outcome = "failed";
      this.#fail(path, error, results);
    }
    return outcome;
  }

  /** False when there is nothing to record. */
  async #record(results: LabData, path: string): Promise<boolean> {
    const built = buildHr(results, basename(path), this.#service);
    if (!built) return false;
    const code = fixedCode(this.#fixes, results);
    if (code !== built.patientCode) {
      const list = join(this.#folder, ownFiles.fixes);
      this.#reader.log("error", `${built.patientCode} changed to patient code ${code} based on ${list}`);
    }
    if (this.#hxLogin) await insertHrByPatientCode(code, built.hr, true, true, this.#hxLogin);
    return true;
  }

  #fail(path: string, error: unknown, ...patients: NonNullable<Failure["patient"]>[]): void {
    this.#reader.log("error", path, error);
    const reason = error instanceof Error ? error.message : String(error);
    const failures = patients.map((patient) => ({ path, patient, reason }));
    this.#failures.push(...(failures.length > 0 ? failures : [{ path, reason }]));
  }
}
