import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/**
 * Where values may come again, nothing else tells that the server has recorded some patients of a file already that
 * has to stay for the sake of the others.
 */
export class TakenRecords {
  readonly #folder: string;
  readonly #path: string;
  readonly #codes: { [file: string]: string[] };

  constructor(folder: string) {
    this.#folder = folder;
    this.#path = join(folder, "taken.json");
    this.#codes = existsSync(this.#path) ? JSON.parse(readFileSync(this.#path, "utf8")) : {};
  }

  /** The patient codes whose results in this file are recorded. */
  of(file: string): string[] {
    return this.#codes[file] ?? [];
  }

  /** None when the file has gone. */
  set(file: string, codes: string[]): void {
    if (codes.length === this.of(file).length) return;
    if (codes.length > 0) this.#codes[file] = codes;
    else delete this.#codes[file];
    mkdirSync(this.#folder, { recursive: true });
    writeFileSync(`${this.#path}.new`, JSON.stringify(this.#codes));
    renameSync(`${this.#path}.new`, this.#path);
  }
}
