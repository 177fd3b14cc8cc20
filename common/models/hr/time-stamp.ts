import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { createLogger } from "../../../lib/logger.ts";
import type { HookContext, ServerApp } from "../../../lib/rest/index.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { isoTime } from "./hooks.ts";

/** A note reaches so far beyond the last second given out that not every record of a burst needs one. */
const RESERVE = 60;
const DAY = 86_400;

const log = createLogger("hr");

/**
 * Whole seconds, each given out once. Of two records within one second the later one gets the next, so a burst (a day's
 * laboratory results) runs ahead of the clock. How far is noted in a file: after a restart the same seconds would come
 * once more.
 */
export class Seconds {
  readonly #file: string;
  #last: number;
  #noted: number;

  constructor(file: string) {
    this.#file = file;
    this.#noted = readNote(file);
    this.#last = this.#noted;
  }

  next(now = Date.now()): Date {
    const clock = Math.floor(now / 1000);
    // No burst is that long: the computer's clock was wrong and has been set right.
    if (this.#last > clock + DAY) this.#last = this.#noted = 0;
    this.#last = Math.max(clock, this.#last + 1);
    // No restart is done within a second.
    if (this.#last > clock + 1 && this.#last > this.#noted) this.#note(this.#last + RESERVE);
    return new Date(this.#last * 1000);
  }

  #note(second: number): void {
    this.#noted = second;
    try {
      mkdirSync(dirname(this.#file), { recursive: true });
      writeFileSync(this.#file, String(second), { flush: true });
    } catch (error) {
      log.warn(
        { err: error },
        "%s was not written: after a restart two records may share a number",
        this.#file,
      );
    }
  }
}

function readNote(file: string): number {
  try {
    return Number(readFileSync(file, "utf8")) || 0;
  } catch {
    return 0;
  }
}

const givenOut = new WeakMap<ServerApp, Seconds>();

function secondsOf(app: ServerApp): Seconds {
  const seconds = givenOut.get(app) ?? new Seconds(app.olvaPath("queuedb", "hr", "seconds"));
  givenOut.set(app, seconds);
  return seconds;
}

/**
 * The national numbers of a visit and of its exchange tickets are made from the second at which it was first stored.
 * A record that comes from elsewhere has its numbers already; an old one without a stamp has them from the time of the
 * visit.
 */
export function firstTimeStamp({ app, options, instance }: HookContext<Hr>): string | undefined {
  if (!options.keepsTimeStamp) return secondsOf(app).next().toISOString();
  return isoTime(instance?.["ts"]) ?? isoTime(instance?.time);
}
