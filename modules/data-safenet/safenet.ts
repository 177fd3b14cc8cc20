import { createHash } from "node:crypto";
import { appendFileSync, existsSync, mkdirSync, renameSync, writeFileSync } from "node:fs";
import { EOL } from "node:os";
import { dirname, join } from "node:path";

const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/**
 * The journal of a workstation: a line for each event, and each distinct piece of data once, in a file named by its
 * hash. It writes at once, so that a computer that breaks down takes nothing with it.
 */
export class SafeNet {
  private readonly folder: string;
  private lastHash = "";

  constructor(folder: string) {
    this.folder = folder;
    this.log(`start: ${new Date()}`);
  }

  insert(action: string, data: unknown, id?: string | null): void {
    let hash = "";
    try {
      const text = JSON.stringify(data);
      hash = createHash("sha1").update(text).digest("hex");
      this.log([new Date(), action, hash, id ?? ""].join("|"));
      if (hash !== this.lastHash) this.store(hash, text);
      this.lastHash = hash;
    } catch (error) {
      this.log([new Date(), "e", hash, errorText(error)].join("|"));
    }
  }

  /** Other users of the computer read neither lines nor data: they tell of patients. */
  private log(line: string): void {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const path = join(this.folder, "actions.log");
    appendFileSync(path, line.replace(/\s*[\r\n]+\s*/g, " ") + EOL, { mode: 0o600 });
  }

  private store(hash: string, text: string): void {
    const path = join(this.folder, ...(hash.match(/.{4}/g) ?? []));
    if (existsSync(path)) return;
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    // A file under its hash is always whole.
    const unfinished = `${path}.${process.pid}`;
    writeFileSync(unfinished, text, { mode: 0o600 });
    renameSync(unfinished, path);
  }
}
