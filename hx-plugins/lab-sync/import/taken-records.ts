import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/**
 * Knows which patients are recorded already of a file that has to stay: for the sake of the others, or since it can't
 * be moved. Their values may have been corrected since, and would stand behind the corrections once more.
 */
export class TakenRecords {
  readonly #folder: string;
  readonly #path: string;
  readonly #places: { [content: string]: number[] };

  constructor(folder: string) {
    this.#folder = folder;
    this.#path = join(folder, "taken.json");
    this.#places = existsSync(this.#path) ? JSON.parse(readFileSync(this.#path, "utf8")) : {};
  }

  /** What the file is known by: its name may come again with other results. */
  keyOf(path: string): string {
    return createHash("sha1").update(readFileSync(path, "latin1")).digest("hex");
  }

  /** Which of the file's patients are recorded. */
  of(file: string): number[] {
    return this.#places[file] ?? [];
  }

  /** None when the file has gone. */
  set(file: string, places: number[]): void {
    if (places.length === this.of(file).length) return;
    if (places.length > 0) this.#places[file] = places;
    else delete this.#places[file];
    this.#write();
  }

  /** Forgets all files but these. */
  keep(files: Set<string>): void {
    const gone = Object.keys(this.#places).filter((file) => !files.has(file));
    for (const file of gone) delete this.#places[file];
    if (gone.length > 0) this.#write();
  }

  #write(): void {
    mkdirSync(this.#folder, { recursive: true });
    writeFileSync(`${this.#path}.new`, JSON.stringify(this.#places), { flush: true });
    renameSync(`${this.#path}.new`, this.#path);
  }
}
