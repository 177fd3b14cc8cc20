import PQueue from "p-queue";
import type { ServerApp } from "../application.ts";
import { createLogger } from "../logger.ts";
import { RebuildNotes } from "./notes.ts";
import { rebuildInfo } from "./rebuild.ts";

/** A doctor's saves follow each other within a second; one rebuild serves them all. */
const QUIET = 800;
const AT_ONCE = 3;

interface Waiting {
  /** Whose windows hear of it even when nothing changed for them: they wait for the answer to their save. Null: all. */
  askedBy: Set<string | null>;
  note: Promise<string>;
  /** Runs until nothing more has come for a while; then the job is queued. */
  quiet: NodeJS.Timeout | undefined;
  start(): void;
}

const log = createLogger("patient-info");

/** Rebuilds patient information in the background, once for a burst of changes, and after the next start at the latest. */
export class RebuildQueue {
  readonly #app: ServerApp;
  readonly #jobs = new PQueue({ concurrency: AT_ONCE });
  /** From the first request to the moment at which its rebuild begins to read. */
  readonly #waiting = new Map<string, Waiting>();
  /** Patients whose last rebuild failed, with the notes that tell the next start of it. */
  readonly #failed = new Map<string, string[]>();
  readonly #watchers = new Set<Set<string>>();
  readonly #notes: RebuildNotes;

  constructor(app: ServerApp) {
    this.#app = app;
    this.#notes = new RebuildNotes(() => app.olvaPath("queuedb", "patient-info"));
    app.once("started", () => void this.#resume());
  }

  async #resume(): Promise<void> {
    for await (const { name, patientId } of this.#notes.left()) {
      if (patientId) await this.request(patientId, null);
      await this.#notes.remove(name);
    }
  }

  /**
   * Builds the information of all doctors: a colleague too must see the visit. `identity` is who asks for it. Ends when
   * a stop of the process no longer matters.
   */
  async request(patientId: string, identity: string | null): Promise<void> {
    if (!patientId) return;
    for (const changed of this.#watchers) changed.add(patientId);
    const waiting = this.#waiting.get(patientId);
    if (waiting) {
      waiting.askedBy.add(identity);
      waiting.quiet?.refresh();
      await waiting.note;
      return;
    }
    const note = this.#notes.write(patientId);
    const askedBy = new Set([identity]);
    const start = () => {
      clearTimeout(request.quiet);
      request.quiet = undefined;
      void this.#jobs.add(async () => {
        this.#waiting.delete(patientId);
        const notes = [...(this.#failed.get(patientId) ?? []), await note];
        const isDone = await this.#rebuild(patientId, askedBy);
        if (!isDone) this.#failed.set(patientId, notes);
        else {
          this.#failed.delete(patientId);
          for (const name of notes) await this.#notes.remove(name);
        }
      });
    };
    const request: Waiting = { askedBy, note, start, quiet: setTimeout(start, QUIET) };
    this.#waiting.set(patientId, request);
    await note;
  }

  /** Does at once what is waiting, and once more what failed: the disk was full, perhaps, and no longer is. */
  async finish(): Promise<void> {
    await this.#emptied();
    if (this.#failed.size === 0) return;
    for (const patientId of this.#failed.keys()) void this.request(patientId, null);
    await this.#emptied();
  }

  async #emptied(): Promise<void> {
    for (const { quiet, start } of this.#waiting.values()) if (quiet) start();
    await this.#jobs.onIdle();
  }

  /**
   * Runs a job that reads records of many patients and stores the information later. What changed in between would
   * be overwritten with older findings, so those patients are built once more.
   */
  async during<T>(job: () => Promise<T>): Promise<T> {
    const changed = new Set<string>();
    this.#watchers.add(changed);
    try {
      return await job();
    } finally {
      this.#watchers.delete(changed);
      for (const patientId of changed) void this.request(patientId, null);
    }
  }

  /** False when it has to be tried once more. */
  async #rebuild(patientId: string, askedBy: Set<string | null>): Promise<boolean> {
    try {
      const patient = await this.#app.models.patient.findById(patientId);
      if (!patient?.code) return true;
      const isTold = (identity: string) => askedBy.has(identity) || askedBy.has(null);
      await rebuildInfo(this.#app, patient, (identity, hasChanged) => hasChanged || isTold(identity));
      return true;
    } catch (error) {
      log.error({ err: error }, "information on patient %s was not rebuilt", patientId);
      return false;
    }
  }
}
