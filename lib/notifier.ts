import { writeFileSync } from "node:fs";
import type { IncomingMessage } from "node:http";
import type { ServerApp } from "./application.ts";
import {
  type DeliveryMode,
  type Emitter,
  getIdentityFromReq,
  getSparkFromReq,
  type HxToUI,
} from "./utils.ts";

type Payload = { [key: string]: unknown };

/** One message line of a running job: each step replaces the line under the same id. */
export class Notifier {
  readonly #msgId: string;
  readonly #send: HxToUI | undefined;
  readonly #sender: Emitter;
  #limitTo: DeliveryMode | undefined;

  /** Without an application or a request it never sends anything. */
  constructor(
    app?: ServerApp,
    msgId = "MESSAGE",
    req?: Pick<IncomingMessage, "headers">,
    limitTo?: DeliveryMode,
  ) {
    this.#msgId = msgId;
    this.#send = app && req ? (app.get("hxToUI" as string) as HxToUI) : undefined;
    this.#sender = req ? { spark: getSparkFromReq(req), identity: getIdentityFromReq(req) } : {};
    this.#limitTo = limitTo;
  }

  print(payload?: Payload): void {
    if (!payload || !this.#send) return;
    payload["id"] = this.#msgId;
    this.#send("MESSAGE", payload, this.#sender, this.#limitTo);
  }

  /** Removes the line. */
  clear(): void {
    this.#send?.("MESSAGE", { id: this.#msgId, text: true }, this.#sender, this.#limitTo);
  }

  setLimitTo(limitTo: DeliveryMode): void {
    this.#limitTo = limitTo;
  }
}

export interface ReportedError {
  err: string;
  ref?: unknown;
}

/** Collects the errors of an import and tells the user how far it is. */
export class Reporter {
  readonly notifier: Notifier;
  readonly messages: ReportedError[] = [];

  constructor({ notifier = new Notifier() }: { notifier?: Notifier } = {}) {
    this.notifier = notifier;
  }

  progress(done: number, total: number): void {
    this.notify({ text: `prebieha spracovanie ${done}/${total}`, severity: 0 });
  }

  error(err: unknown, ref?: unknown): void {
    const message = err instanceof Error ? err.message : String(err);
    this.messages.push(ref === undefined ? { err: message } : { err: message, ref });
  }

  notify(payload: Payload): void {
    this.notifier.print(payload);
  }

  clearNotification(): void {
    this.notifier.clear();
  }

  dumpToFile(path: string): void {
    writeFileSync(path, JSON.stringify(this.messages, null, "\t"));
  }

  // Importers speak to this as to any logger; only errors are kept.
  info(..._message: unknown[]): void {}
  warn(..._message: unknown[]): void {}
  fatal(..._message: unknown[]): void {}
  dump(..._message: unknown[]): void {}
}
