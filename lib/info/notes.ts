import { randomUUID } from "node:crypto";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { createLogger } from "../logger.ts";

const log = createLogger("patient-info");

/** Names of this run begin with it. */
const run = randomUUID();

/**
 * A small file for each rebuild that is not done yet. Whatever ends the process, the next one finds what was left:
 * a capitation that no rebuild has seen would be missing from the claims.
 */
export class RebuildNotes {
  /** Known only once the server has read its configuration. */
  readonly #folder: () => string;
  #count = 0;

  constructor(folder: () => string) {
    this.#folder = folder;
  }

  /** Gives the note's name once it is on the disk. */
  async write(patientId: string): Promise<string> {
    const name = `${run}-${++this.#count}.json`;
    try {
      await mkdir(this.#folder(), { recursive: true });
      await writeFile(join(this.#folder(), name), JSON.stringify({ patientId }), { flush: true });
    } catch (error) {
      log.error({ err: error }, "a rebuild of patient %s will not outlive the process", patientId);
    }
    return name;
  }

  async remove(name: string): Promise<void> {
    await rm(join(this.#folder(), name), { force: true }).catch((error) =>
      log.warn({ err: error }, "%s stays: the next start builds the patient once more", name),
    );
  }

  /** What former runs left. */
  async *left(): AsyncGenerator<{ name: string; patientId: string | undefined }> {
    const names = await readdir(this.#folder()).catch(() => []);
    for (const name of names) {
      if (!name.startsWith(run)) yield { name, patientId: await this.#read(name) };
    }
  }

  /** Nothing for a note that was cut off while it was written. */
  async #read(name: string): Promise<string | undefined> {
    try {
      return JSON.parse(await readFile(join(this.#folder(), name), "utf8")).patientId;
    } catch (error) {
      log.warn({ err: error }, "%s can't be read", name);
      return undefined;
    }
  }
}
