import { randomUUID } from "node:crypto";
import { type Agent, request as httpRequest, type IncomingMessage, type RequestOptions } from "node:http";
import { request as httpsRequest } from "node:https";
import { text } from "node:stream/consumers";
import { TLSSocket } from "node:tls";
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
  /** May exchange the body before it is sent; its failure is that of the call. Ends when nobody waits any longer. */
  prepare?: ((body: string, passage: Passage) => Promise<string>) | undefined;
  onExchange?: ((exchange: Exchange) => void) | undefined;
}

/** What a call wants of the transport, and learns from it. */
export interface Passage {
  /**
   * Aborted when nobody waits any longer. A request that has not left by then never leaves, and its call fails at once;
   * the answer to one that has may still come.
   */
  signal?: AbortSignal | undefined;
  /** Shared by the requests of a close: what kept one of them until its end keeps those behind it, too. */
  obstacle?: { failure?: SoapError } | undefined;
  /** Fails when the request may not be signed now; asked before the signature. */
  maySign?: (() => Promise<void>) | undefined;
  /** Called right before the request leaves; when it fails, nothing does. */
  onLeave?: (() => void) | undefined;
  hasLeft: boolean;
  /** The connection broke before it stood: nothing of the request can have passed it. */
  isCutOff?: boolean;
}

interface Answer {
  response: { status: number | undefined; statusText: string | undefined; headers: object };
  content: string;
}

/** How often an address may lead to another one. */
const LONGEST_WAY = 5;

const senderOf = (url: string) => (url.startsWith("https:") ? httpsRequest : httpRequest);

/** Sends the requests of the SOAP client, and knows of each whether it may have arrived. */
export class Transport implements Pick<IHttpClient, "request"> {
  readonly #options: TransportOptions;

  constructor(options: TransportOptions) {
    this.#options = options;
  }

  /** Without a body it fetches what stands at the address: what a service's description imports comes this way, too. */
  request(
    url: string,
    body: string | null,
    callback: (error: unknown, response?: unknown, body?: string) => unknown,
    headers: { [name: string]: string } = {},
    { passage = { hasLeft: false } }: { passage?: Passage } = {},
  ): never {
    this.#send(url, body, headers, passage).then(
      ({ response, content }) => callback(null, response, content),
      (error) => callback(error),
    );
    // The SOAP client looks at the callback alone.
    return undefined as never;
  }

  /** Whether anybody answers there, whatever he says. */
  isAnswered(url: string): Promise<boolean> {
    const { agent = false, rejectUnauthorized, timeLimit } = this.#options;
    const signal = AbortSignal.timeout(timeLimit);
    return new Promise((resolve) => {
      const request = senderOf(url)(url, { agent, rejectUnauthorized, signal });
      request.once("response", (answer) => {
        answer.destroy();
        resolve(true);
      });
      request.on("error", () => resolve(false));
      request.end();
    });
  }

  async #send(
    url: string,
    unprepared: string | null,
    given: { [name: string]: string },
    passage: Passage,
    way = LONGEST_WAY,
  ): Promise<Answer> {
    const { prepare, onExchange } = this.#options;
    // Nobody is asked for his card for a request that is given up already.
    const body =
      prepare && unprepared && !passage.signal?.aborted ? await prepare(unprepared, passage) : unprepared;
    if (passage.signal?.aborted) throw late(passage);
    passage.onLeave?.();
    const headers = body === null ? given : { ...given, "content-length": String(Buffer.byteLength(body)) };
    const method = body === null ? "GET" : "POST";
    const id = randomUUID();
    onExchange?.({ request: { id, url, method, headers, body: body ?? "" } });
    const { answer, content } = await this.#exchange(url, { method, headers }, body, passage);
    const { statusCode, statusMessage } = answer;
    onExchange?.({ response: { id, statusCode, headers: answer.headers, body: content } });
    const { location } = answer.headers;
    // What is fetched may have moved, as to HTTPS. A request that asks for something is never sent twice.
    if (body === null && location && way > 0)
      return this.#send(new URL(location, url).href, body, given, passage, way - 1);
    return { response: { status: statusCode, statusText: statusMessage, headers: answer.headers }, content };
  }

  async #exchange(url: string, head: RequestOptions, body: string | null, passage: Passage) {
    const { agent = false, rejectUnauthorized, timeLimit } = this.#options;
    const request = senderOf(url)(url, { ...head, agent, rejectUnauthorized });
    let isOpen = false;
    request.once("socket", (socket) => {
      isOpen = request.reusedSocket || !(socket instanceof TLSSocket || socket.connecting);
      socket.once(socket instanceof TLSSocket ? "secureConnect" : "connect", () => {
        isOpen = true;
      });
    });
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
    const timer = setTimeout(() => giveUp(late(passage)), timeLimit);
    const holdBack = () => !passage.hasLeft && giveUp(late(passage));
    passage.signal?.addEventListener("abort", holdBack);
    try {
      const answer = await new Promise<IncomingMessage>((resolve, reject) => {
        request.once("response", resolve);
        request.on("error", reject);
        request.end(body);
      });
      return { answer, content: await text(answer) };
    } catch (error) {
      passage.isCutOff = !isOpen;
      throw reason ?? error;
    } finally {
      clearTimeout(timer);
      passage.signal?.removeEventListener("abort", holdBack);
    }
  }
}

const late = ({ hasLeft, obstacle }: Passage): SoapError =>
  hasLeft
    ? new SoapError("Služba neodpovedá", { isUnanswered: true })
    : (obstacle?.failure ?? new SoapError("Požiadavka neodišla včas", { isHeldBack: true }));

/** A step of a call; fails when nobody waits any longer and the request has not left. */
export function inTime<Result>(step: Promise<Result>, passage: Passage): Promise<Result> {
  const heldBack = new Promise<never>((_, reject) => {
    const leave = () => !passage.hasLeft && reject(late(passage));
    whenAborted(passage, leave);
  });
  return Promise.race([step, heldBack]);
}

/** Ends when nobody waits any longer for the answer to a request that has left. */
export const abandoned = (passage: Passage): Promise<void> =>
  new Promise((resolve) => {
    whenAborted(passage, () => passage.hasLeft && resolve());
  });

function whenAborted({ signal }: Passage, act: () => void): void {
  if (signal?.aborted) act();
  else signal?.addEventListener("abort", act, { once: true });
}
