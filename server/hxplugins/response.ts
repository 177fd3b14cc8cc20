import { inspect } from "node:util";
import type { ServerApp } from "../../lib/application.ts";
import type { Logger } from "../../lib/logger.ts";
import { type DeliveryMode, deliverTo, type Emitter, getProp } from "../../lib/utils.ts";
import type { RemotePayloads } from "../../shared/types/frames.ts";
import type { PluginResult } from "../../shared/types/plugin.ts";
import type { UiMessagePayload } from "../../shared/types/ui-message.ts";
import { Msg } from "./msg.ts";
import type { JobParams } from "./types.ts";

const LONGEST_PROCESSING = 30_000;

export type MsgFiller = (msg: Msg) => unknown;

const textOf = (error: unknown): string => {
  if (typeof error !== "object" || error === null) return String(error);
  const { name, message } = error as Partial<Error>;
  if (typeof message !== "string") return inspect(error, { depth: 1 });
  return name ? `${name}: ${message}` : message;
};

const isSet = (value: unknown): boolean => value !== "" && value !== false && value != null;

/**
 * How a plugin speaks to the windows and ends its job. It can be awaited until `end`; so `await` only the last use
 * of it in a handler, never a `send`.
 */
export class Response implements PromiseLike<PluginResult> {
  readonly name: string;
  readonly app: ServerApp;
  readonly params: JobParams;
  readonly log: Logger;
  /**
   * A server that stopped left the job unfinished, and nobody asks for it now. The outside service may have been told
   * already: what must not happen twice, or not unasked, is dropped.
   */
  readonly isLeftOver: boolean;
  processId: string | null = null;
  hasError = false;
  #guard: NodeJS.Timeout | undefined;
  #complete!: (result: PluginResult) => void;
  readonly #completed = new Promise<PluginResult>((resolve) => {
    this.#complete = resolve;
  });

  constructor(name: string, app: ServerApp, params: JobParams | undefined, log: Logger, isLeftOver = false) {
    this.name = name;
    this.app = app;
    this.params = params ?? {};
    this.log = log;
    this.isLeftOver = isLeftOver;
  }

  // biome-ignore lint/suspicious/noThenProperty: a handler may return its response, which then counts until its end
  then<A = PluginResult, B = never>(
    onDone?: ((result: PluginResult) => A | PromiseLike<A>) | null,
    onFailed?: ((error: unknown) => B | PromiseLike<B>) | null,
  ): Promise<A | B> {
    return this.#completed.then(onDone, onFailed);
  }

  /** Shows a task in the window. Without an `end` it ends itself with an error after half a minute. */
  start(title: string, processId?: string | null): void {
    if (this.#guard) {
      console.warn("don't call response.start multiple times", this.name, title);
      return;
    }
    if (processId) this.processId = processId;
    const payload: RemotePayloads["START"] = {
      id: this.name,
      text: title,
      from: this.name,
      processId: this.processId,
    };
    this.#sendToUi("START", payload);
    this.#guard = setTimeout(() => this.end(new Error("príliš dlhá doba spracovania")), LONGEST_PROCESSING);
  }

  /**
   * Sends a message: a text (true removes the message of that id), what a function fills in, or an error as a
   * warning. An empty one is not sent.
   */
  send(msg: string | true | null | undefined | Error | MsgFiller, id?: string | false): this {
    if (msg instanceof Error) return this.endWithError(false, msg, id);
    const { forPatient, forSession, patientName } = this.params;
    const payload: UiMessagePayload = {
      severity: 0,
      text: "",
      from: this.name,
      when: new Date(),
      processId: this.processId,
      ...(id && { id: `${this.name}|${id}` }),
      ...(forPatient && { patient: forPatient, ...(patientName && { patientName }) }),
      ...(forSession && { session: forSession }),
    };
    if (typeof msg === "function") msg(new Msg(payload));
    else payload.text = msg ?? "";
    if (isSet(payload.text) || isSet(payload.data) || isSet(payload.dialog))
      this.#sendToUi("MESSAGE", payload);
    return this;
  }

  /** Marks the job as failed and shows why; the job goes on until `end`. */
  endWithError(label: string | false | null | undefined, error: unknown, id?: string | false): this {
    this.hasError = true;
    const fault = getProp(error, "root.Envelope.Body.Fault.faultstring");
    const text = textOf(fault || error);
    // Not the error itself: those of requests hold the login that was sent.
    this.log.info({ plugin: this.name, label, id }, text);
    const body = fault ? undefined : getProp(error, "body");
    return this.send((msg) => {
      if (body) msg.text(label ? `${label}: chyba spracovania` : "chyba spracovania").html(String(body));
      else msg.text(label ? `${label}: ${text}` : text);
      msg.warn();
    }, id);
  }

  /** Ends the job: with nothing, with an error to show, or with data when the second argument is false. */
  end(errorOrData?: unknown, errorMessageId?: string | false): void {
    clearTimeout(this.#guard);
    const isData = errorMessageId === false;
    if (!isData && errorOrData) this.endWithError(false, errorOrData, errorMessageId);
    const payload: RemotePayloads["END"] = {
      id: this.name,
      processId: this.processId,
      ...(this.hasError && { error: true }),
    };
    this.#sendToUi("END", payload);
    this.#complete({ error: this.hasError, data: isData ? errorOrData : false });
  }

  /** Tells all windows whether an outside service works. */
  status(label: string, isOk: boolean): void {
    this.log.info({ label, isOk }, "status reported:");
    const payload: UiMessagePayload = {
      id: `__status_${label}`,
      text: isOk || `${label} nefunkčné`,
      from: this.name,
      ...(!isOk && { severity: 10 }),
    };
    this.#sendToUi("STATUS", payload, deliverTo.toAll);
  }

  /** Sends any frame; false means to all windows. */
  hxToUI(type: string, payload?: unknown, limitTo: DeliveryMode | false = deliverTo.onlyForEmitter): void {
    this.#sendToUi(type, payload, limitTo === false ? deliverTo.toAll : limitTo);
  }

  ack(): void {}
  tick(): void {}

  #sendToUi(type: string, payload: unknown, limitTo: DeliveryMode = deliverTo.onlyForEmitter): void {
    const { uiId, uiInfo } = this.params;
    const from: Emitter = { ...(uiId && { spark: uiId }), ...(uiInfo?.ci && { identity: uiInfo.ci }) };
    const wanted = getProp(payload, "limitTo") as DeliveryMode | undefined;
    this.app.get("hxToUI")(type, payload, from, wanted ?? limitTo);
  }
}
