import {
  closeSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";

const unitDays: { [unit: string]: number } = { h: 1 / 24, d: 1, w: 7, m: 30, y: 365 };

/** Counts periods of local time, so that "1d" turns at midnight. */
function periodOf(date: Date, period: string): number {
  const [, count = "1", unit = "d"] = /^(\d+)([hdwmy])$/.exec(period) ?? [];
  const localDays = (date.getTime() / 60_000 - date.getTimezoneOffset()) / 1440;
  return Math.floor(localDays / (Number(count) * (unitDays[unit] ?? 1)));
}

const stamp = (date: Date): string => {
  const two = (value: number) => String(value).padStart(2, "0");
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}T${two(date.getHours())}${two(date.getMinutes())}`;
};

/**
 * A log file that is put aside when its period has passed. It looks at the age of what it finds at its start as
 * well: a computer that is switched off every night would otherwise never rotate. Lines are written at once, so
 * nothing is lost when the process ends.
 */
export class RotatingFile {
  readonly #path: string;
  readonly #period: string | undefined;
  readonly #keep: number;
  #file: number | undefined;
  #openedIn = 0;

  constructor(path: string, rotation?: { period?: string; count?: number }) {
    this.#path = path;
    this.#period = rotation ? (rotation.period ?? "1d") : undefined;
    this.#keep = rotation?.count ?? 3;
    mkdirSync(dirname(path), { recursive: true });
  }

  write(line: string): void {
    const now = new Date();
    const current = this.#period ? periodOf(now, this.#period) : 0;
    if (this.#file !== undefined && current !== this.#openedIn) this.close();
    if (this.#file === undefined) {
      if (this.#period) this.#putAside(current);
      this.#file = openSync(this.#path, "a", 0o600);
      this.#openedIn = current;
    }
    writeSync(this.#file, line);
  }

  close(): void {
    if (this.#file !== undefined) closeSync(this.#file);
    this.#file = undefined;
  }

  #putAside(current: number): void {
    const found = statSync(this.#path, { throwIfNoEntry: false });
    if (found?.size && periodOf(found.mtime, this.#period ?? "1d") < current)
      renameSync(this.#path, `${this.#path}.${stamp(found.mtime)}`);
    const folder = dirname(this.#path);
    const old = readdirSync(folder)
      .filter((name) => name.startsWith(`${basename(this.#path)}.`))
      .sort();
    for (const name of old.slice(0, Math.max(0, old.length - this.#keep))) rmSync(join(folder, name));
  }
}
