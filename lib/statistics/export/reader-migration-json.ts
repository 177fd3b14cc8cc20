/*
 * Reads JSON files, one patient each, and passes him and then his records to the writer. `open`
 * collects the paths that `run` reads, so it has to come first.
 */
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { filesBelow } from "../../files-below.ts";
import type { Exported, Reader, Writer } from "./types.ts";

interface MigratedPatient extends Exported {
  __?: { hrs?: { data?: Exported[] } };
}

/** Reads the files by which patients move in from another program: each with his records. */
export class ReaderMigrationJson implements Reader {
  readonly #folder: string;
  #files: string[] = [];

  constructor(source: string) {
    this.#folder = source;
  }

  async open(): Promise<void> {
    const files = await filesBelow(this.#folder);
    // Takes `p1.json` but not `_state.json`: the name must not begin with an underscore.
    this.#files = files.filter((path) => /^[^_].*\.json$/i.test(basename(path)));
  }

  async run(writer: Writer): Promise<void> {
    for (const path of this.#files) {
      const { __: more, ...patient } = JSON.parse(await readFile(path, "utf8")) as MigratedPatient;
      await writer.patient(patient as Exported);
      // The file's patient id replaces a `p_` that the record may carry; a file without records
      // yields just the patient.
      for (const { links: _links, ...record } of more?.hrs?.data ?? [])
        await writer.hr({ ...record, p_: patient["id_"] } as Exported);
    }
  }

  close(): void {}
}
