import { randomUUID } from "node:crypto";
import { type Agent, request as httpRequest, type IncomingMessage } from "node:http";
import { request as httpsRequest } from "node:https";
import { text } from "node:stream/consumers";
import type { IHttpClient } from "soap";
import { SoapError } from "./soap-error.ts";

/** One half of an exchange, as a log of requests keeps it. */
export type Exchange =
  | { request: { id: string; url: string; method: string; headers: object; body: string } }
  | { response: { id: string; statusCode: number | undefined; headers: object; body: string } };

export interface TransportOptions {
  agent?: Agent | undefined;
  rejectUnauthorized: boolean;
  /** Milliseconds from the sending to the end of the answer. */
  timeLimit: number;
  /** May exchange the body before it is sent; its failure is that of the call. */
  prepare?: ((body: string) => Promise<string>) | undefined;
  onExchange?: ((exchange: Exchange) => void) | undefined;
}

/** What a call wants of the transport, and learns from it. */
export interface Passage {
  /** Aborted, it holds back a request that has not left yet. */
  signal?: AbortSignal | undefined;
  hasLeft: boolean;
}

/** Sends the requests of the SOAP client, and knows of each whether it may have arrived. */
export class Transport implements Pick<IHttpClient, "request"> {
  readonly #options: TransportOptions;

  constructor(options: TransportOptions) {
    this.#options = options;
  }

  request(
    url: string,
    body: string,
    callback: (error: unknown, response?: unknown, body?: string) => unknown,
    headers: { [name: string]: string } = {},
    { passage }: { passage?: Passage } = {},
  ): never {
    this.#send(url, body, headers, passage ?? { hasLeft: false }).then(
      ({ response, content }) => callback(null, response, content),
      (error) => callback(error),
    );
    // The SOAP client looks at the callback alone.
    return undefined as never;
  }

  async #send(url: string, unprepared: string, given: { [name: string]: string }, passage: Passage) {
    const { prepare, onExchange } = this.#options;
    const body = prepare ? await prepare(unprepared) : unprepared;
    if (passage.signal?.aborted) throw heldBack();
    const headers = { ...given, "content-length": String(Buffer.byteLength(body)) };
    const id = randomUUID();
    onExchange?.({ request: { id, url, method: "POST", headers, body } });
    const { answer, content } = await this.#exchange(url, body, headers, passage);
    const { statusCode, statusMessage } = answer;
    onExchange?.({ response: { id, statusCode, headers: answer.headers, body: content } });
    const response = { status: statusCode, statusText: statusMessage, headers: answer.headers };
    return { response, content };
  }

  async #exchange(url: string, body: string, headers: { [name: string]: string }, passage: Passage) {
    const { agent = false, rejectUnauthorized, timeLimit } = this.#options;
    const send = url.startsWith("https:") ? httpsRequest : httpRequest;
    const request = send(url, { method: "POST", headers, agent, rejectUnauthorized });
    // All of it has been handed to a connection that stands.
    request.once("finish", () => {
      passage.hasLeft = true;
    });
    // Set when this side gives up; what the broken connection says then is of no interest.
    let reason: SoapError | undefined;
    const giveUp = (why: SoapError) => {
      reason = why;
      request.destroy(why);
    };
    const timer = setTimeout(
      () => giveUp(new SoapError("Služba neodpovedá", { isTimeout: true, hasLeft: passage.hasLeft })),
      timeLimit,
    );
    const holdBack = () => !passage.hasLeft && giveUp(heldBack());
    passage.signal?.addEventListener("abort", holdBack);
    try {
      const answer = await new Promise<IncomingMessage>((resolve, reject) => {
        request.once("response", resolve);
        request.on("error", reject);
        request.end(body);
      });
      return { answer, content: await text(answer) };
    } catch (error) {
      throw reason ?? error;
    } finally {
      clearTimeout(timer);
      passage.signal?.removeEventListener("abort", holdBack);
    }
  }
}

const heldBack = () => new SoapError("Požiadavka neodišla včas", { isHeldBack: true });
