/*
 * Hands jobs to a single child process and gives each caller a promise for the result. A request
 * gets a number, goes out through `#ask` and waits in `#jobs` until `#hear` receives the message
 * with the same number that ends it. The child is forked when a request finds none, and let go
 * after a rest without jobs. If it dies, the waiting jobs are rejected and the next request forks
 * another.
 */
import type { ChildProcess } from "node:child_process";
import { join } from "node:path";
import type { Statistics } from "../common/models/dashboard/statistics.ts";
import type { ServerApp } from "../lib/application.ts";
import { attachLogToChildProcess } from "../lib/child-process-log.ts";
import { forkBeside } from "../lib/fork-program.ts";
import { createLogger } from "../lib/logger.ts";
import type { Notifier } from "../lib/notifier.ts";
import { withSettings } from "./backup/settings.ts";
import type { Jobs } from "./forks/statistics.ts";

/** With nothing to do for so long the process ends and gives its memory back. */
const REST = 10 * 60_000;

/**
 * `args` are the parameters of the method `job`, in order; the types of `#ask` keep the two
 * together.
 */
export interface JobRequest {
  id: number;
  job: keyof Jobs;
  args: unknown[];
}

export interface JobMessage {
  id: number;
  /** For the window that asked. */
  print?: { [key: string]: unknown };
  /** The last message of a job. */
  ended?: { error: string } | { result: unknown };
}

interface Job {
  notifier: Notifier | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

const log = createLogger("statistics");

/** Has everything about the practice's numbers done by `forks/statistics.ts`, which starts with the first request. */
export class StatisticsProcess implements Statistics {
  readonly sheets: Statistics["sheets"] = {
    getSheets: (path) => this.#ask("getSheets", [path]),
    convert: (path, sheet) => this.#ask("convert", [path, sheet]),
    download: (path, sheet, format) => this.#ask("download", [path, sheet, format]),
  };
  readonly #app: ServerApp;
  /**
   * Jobs without an ending yet. Once it is empty the rest begins.
   */
  readonly #jobs = new Map<number, Job>();
  #child: ChildProcess | undefined;
  /**
   * Goes on counting when a new child starts, so a late message from an old one can't settle a
   * newer job.
   */
  #last = 0;
  #rest: NodeJS.Timeout | undefined;

  constructor(app: ServerApp) {
    this.#app = app;
  }

  exportRecords(path: string, notifier?: Notifier): Promise<void> {
    return this.#ask("exportRecords", [path], notifier);
  }

  buildOverviews(sqlite: string, mainWorkbook: string, notifier: Notifier): Promise<void> {
    return this.#ask("buildOverviews", [sqlite, mainWorkbook], notifier);
  }

  #ask<K extends keyof Jobs>(
    job: K,
    args: Parameters<Jobs[K]>,
    notifier?: Notifier,
  ): Promise<Awaited<ReturnType<Jobs[K]>>> {
    // Comes first, or the rest could end and disconnect the child while it has this job.
    clearTimeout(this.#rest);
    this.#child ??= this.#start();
    const id = ++this.#last;
    this.#child.send({ id, job, args } satisfies JobRequest);
    // Messages arrive in a later turn of the event loop, so none can come before the job is in the
    // map.
    return new Promise((resolve, reject) => {
      this.#jobs.set(id, { notifier, resolve: resolve as Job["resolve"], reject });
    });
  }

  #start(): ChildProcess {
    const child = forkBeside(join(import.meta.dirname, "forks/statistics.ts"), [], log, {
      env: withSettings(this.#app),
      serialization: "advanced",
    });
    attachLogToChildProcess(child, log);
    child.on("message", (message: Partial<JobMessage>) => this.#hear(message));
    const gone = (why: unknown) => {
      // Both "error" and "exit" can come for one child, and "exit" also comes after `#end` let it
      // go. Only the current child may reject jobs, not one that already has a successor.
      if (this.#child !== child) return;
      this.#child = undefined;
      if (this.#jobs.size) log.error("the process of the statistics ended: %s", why);
      for (const { reject } of this.#jobs.values()) reject(new Error("Vytváranie prehľadov sa prerušilo."));
      this.#jobs.clear();
    };
    child.once("error", gone);
    // `code` is null when a signal ended the process; an exit code of 0 is kept.
    child.once("exit", (code, signal) => gone(code ?? signal));
    return child;
  }

  /**
   * Numbers start at 1, so a message without an id finds no job.
   */
  #hear({ id = 0, print, ended }: Partial<JobMessage>): void {
    const job = this.#jobs.get(id);
    if (print) job?.notifier?.print(print);
    if (!job || !ended) return;
    this.#jobs.delete(id);
    if ("error" in ended) job.reject(new Error(ended.error));
    else job.resolve(ended.result);
    // `unref` keeps this timer from holding the server open for ten minutes.
    if (this.#jobs.size === 0) this.#rest = setTimeout(() => this.#end(), REST).unref();
  }

  /** The process ends by itself when nobody listens to it any more. */
  #end(): void {
    this.#child?.disconnect();
    this.#child = undefined;
  }
}
