import { mkdirSync, rmSync, statSync } from "node:fs";
import { basename, dirname, extname, join, relative, sep } from "node:path";
import type { logFromChildProcess } from "../../../lib/child-process-log.ts";
import { flushFile, flushNames, receiveInto, transferOf, waitingFiles } from "../folders.ts";
import type { LabServiceDef } from "../services.ts";
import { type Fetched, FetchedFiles, type Version } from "./fetched-files.ts";
import { unpack } from "./unpack.ts";
import { hasEnd, isWhole } from "./whole.ts";

export type Log = typeof logFromChildProcess;

/** What a way of transfer does with archives. */
export interface Unpacking {
  isArchive(name: string): boolean;
}

/** Where fetched files are put: the folder of a service. Paths below it are those below the server's folder. */
export class Inbox {
  /** A file on its way. Beside the others the import would take half of it for the whole. */
  readonly part: string;
  readonly log: Log;
  readonly #folder: string;
  readonly #service: LabServiceDef;
  readonly #unpacking: Unpacking;
  readonly #fetched: FetchedFiles;
  readonly #run: string;

  /** `run` names the run to which this download belongs. */
  constructor(folder: string, service: LabServiceDef, unpacking: Unpacking, run: string, log: Log) {
    this.log = log;
    this.#run = run;
    mkdirSync(folder, { recursive: true });
    this.part = join(transferOf(folder), "part");
    this.#folder = folder;
    this.#service = service;
    this.#unpacking = unpacking;
    this.#fetched = new FetchedFiles(folder, service.dedup !== false);
  }

  pathOf(path: string): string {
    // A laboratory's server allows more.
    return join(this.#folder, process.platform === "win32" ? path.replace(/[<>:"|?*]/g, "_") : path);
  }

  /** The archives that could not be unpacked before: somebody may have corrected the password. */
  async retryArchives(): Promise<void> {
    for (const target of await waitingFiles(this.#folder)) {
      if (extname(target).toLowerCase() === ".xml" || !this.#unpacking.isArchive(target)) continue;
      await this.#unpack(target).catch((error) => this.log("error", target, error));
    }
  }

  /** A file of this name waits for the import. */
  holds(path: string): boolean {
    const target = this.pathOf(path);
    const size = statSync(target, { throwIfNoEntry: false })?.size;
    if (size !== 0) return size !== undefined;
    rmSync(target);
    this.log("error", `file exists, but is empty, removing it: ${target}`);
    return false;
  }

  /** It was fetched some time, and has not changed since. */
  find(path: string, version: Version): Fetched | undefined {
    return this.#fetched.find(path, version);
  }

  /** The server has deleted its copy. */
  forget(path: string): void {
    this.#fetched.forget(path);
  }

  /**
   * Gives the part that has come its name, and unpacks it. One that may still be written is left until the next run
   * finds it unchanged. False when the server should keep its copy.
   */
  async accept(path: string, version: Version): Promise<boolean> {
    const target = this.pathOf(path);
    const isBroken = !(await isWhole(this.part, this.#service.decrypt));
    if (isBroken && !this.#fetched.isSteady(path, version, this.#run)) {
      this.log("info", `not whole yet: ${target}`);
      return false;
    }
    mkdirSync(dirname(target), { recursive: true });
    // The server may be told to delete the only other copy.
    await flushFile(this.part);
    const place = await receiveInto(dirname(target), basename(target), this.part);
    await flushNames(dirname(target));
    const isArchive = this.#unpacking.isArchive(target);
    const isSafe = !isArchive && !(isBroken && hasEnd(target));
    this.#fetched.add(path, version, isSafe, this.#nameOf(place));
    if (!isArchive) return isSafe;
    try {
      await this.#unpack(place);
      return true;
    } catch (error) {
      this.log("error", target, error);
      return false;
    }
  }

  #nameOf(target: string): string {
    return relative(this.#folder, target).replaceAll(sep, "/");
  }

  async #unpack(target: string): Promise<void> {
    const { decrypt } = this.#service;
    this.log("info", `${decrypt ? "decrypt" : "unzip"}: ${target}`);
    await unpack(target, decrypt, join(transferOf(this.#folder), "unpacked"));
    this.#fetched.finish(this.#nameOf(target));
  }
}
