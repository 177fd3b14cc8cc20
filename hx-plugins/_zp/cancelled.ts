import { appendFileSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname } from "node:path";
import type { Logger } from "../../lib/logger.ts";

/** What stands before a barcode in the file; nothing when it is cancelled for certain. The last line of it counts. */
const ASKED = "?";
const NOT_DONE = "-";

/**
 * Barcodes whose cancellation has left, a line each in a file. A record that is closed again cancels them again; the
 * insurer then refuses what is done already.
 */
export class CancelledBarcodes {
  readonly #file: string;
  readonly #log: Logger;
  readonly #onChange: () => void;
  #known: Map<string, string> | undefined;

  /** `onChange`: other cancellations are open than before. */
  constructor(file: string, log: Logger, onChange: () => void) {
    this.#file = file;
    this.#log = log;
    this.#onChange = onChange;
  }

  get #marks(): Map<string, string> {
    const lines = this.#known || !existsSync(this.#file) ? [] : readFileSync(this.#file, "utf8").split("\n");
    this.#known ??= new Map(
      lines.map((line) => {
        const [, mark = "", barcode = ""] = /^([?-]?)(.*)$/.exec(line) ?? [];
        return [barcode, mark];
      }),
    );
    return this.#known;
  }

  has(barcode: string): boolean {
    return this.#marks.get(barcode) === "";
  }

  /** A cancellation has left, and nobody knows what the insurer did. */
  mayBeDone(barcode: string): boolean {
    return this.#marks.get(barcode) === ASKED;
  }

  /** Barcodes whose cancellation is not known to be done: it waits, or was refused. */
  get open(): string[] {
    return [...this.#marks].flatMap(([barcode, mark]) => (mark ? barcode : []));
  }

  add(barcode: string): void {
    this.#mark(barcode, "");
  }

  /** Before a cancellation leaves: the server may be stopped before the answer comes. */
  ask(barcode: string): void {
    this.#mark(barcode, ASKED);
  }

  /** The insurer has refused it, or it never reached him. */
  refuse(barcode: string): void {
    this.#mark(barcode, NOT_DONE);
  }

  #mark(barcode: string, mark: string): void {
    if (this.has(barcode) || this.#marks.get(barcode) === mark) return;
    const wasOpen = Boolean(this.#marks.get(barcode));
    this.#marks.set(barcode, mark);
    if (wasOpen !== Boolean(mark)) this.#onChange();
    try {
      mkdirSync(dirname(this.#file), { recursive: true });
      appendFileSync(this.#file, `${mark}${barcode}\n`, { flush: true });
    } catch (error) {
      this.#log.error(
        { err: error },
        "after a restart nobody knows what became of the cancellation of %s",
        barcode,
      );
    }
  }
}
