import { appendFileSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname } from "node:path";
import type { Logger } from "../../lib/logger.ts";

/**
 * Barcodes that are cancelled for certain, a line each in a file. A record that is closed again cancels them again; the
 * insurer then refuses what is done already.
 */
export class CancelledBarcodes {
  readonly #file: string;
  readonly #log: Logger;
  #known: Set<string> | undefined;

  constructor(file: string, log: Logger) {
    this.#file = file;
    this.#log = log;
  }

  #read(): Set<string> {
    this.#known ??= new Set(existsSync(this.#file) ? readFileSync(this.#file, "utf8").split("\n") : []);
    return this.#known;
  }

  has(barcode: string): boolean {
    return this.#read().has(barcode);
  }

  add(barcode: string): void {
    if (this.has(barcode)) return;
    this.#read().add(barcode);
    try {
      mkdirSync(dirname(this.#file), { recursive: true });
      appendFileSync(this.#file, `${barcode}\n`, { flush: true });
    } catch (error) {
      this.#log.error({ err: error }, "after a restart nobody knows that %s is cancelled", barcode);
    }
  }
}
