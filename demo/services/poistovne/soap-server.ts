import { readFileSync } from "node:fs";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { createServer as createSecureServer } from "node:https";
import { text } from "node:stream/consumers";
import { setTimeout as wait } from "node:timers/promises";
import { XmlDocument, XmlElement } from "libxml2-wasm";
import { escapeHtml } from "../../../shared/html-text.ts";
import { type Content, childrenOf, type Description, read } from "./description.ts";

/** Refuses a request: with a SOAP fault, or with an HTTP status alone. */
export class Refusal extends Error {
  readonly status: number | undefined;
  constructor(text: string, status?: number) {
    super(text);
    this.status = status;
  }
}

export interface Login {
  username: string;
  password: string;
}

// biome-ignore lint/suspicious/noExplicitAny: the description has judged it
export type Input = any;
export type Operations = { [name: string]: (input: Input, login: Login) => Content };

/** How a service behaves until it is told otherwise; an empty mood is its best. */
export interface Mood {
  /** Milliseconds until it answers; what was asked has been done by then. */
  delay?: number;
  /** It answers as soon as it gets another mood; what was asked has been done by then. */
  holds?: boolean;
  /** In place of any work: the page of a broken server, a fault with this text, or something that is no SOAP. */
  page?: string;
  fault?: string;
  nonsense?: string;
  /** The HTTP status of that page, 502 by default; 503 while he is closed for maintenance. */
  status?: number;
  /** The mood holds for these operations alone. */
  only?: string[];
}

/** Refuses a request for how it was written. */
export type Inspection = (operation: string, request: string) => void;

/** What was asked, as the service understood it. */
export interface Seen {
  operation: string;
  login: Login;
  input: Content;
}

interface Answer {
  status: number;
  type?: string;
  body: string;
}

const names = {
  e: "http://schemas.xmlsoap.org/soap/envelope/",
  s: "http://docs.oasis-open.org/wss/2004/01/oasis-200401-wss-wssecurity-secext-1.0.xsd",
};

const envelope = (body: string) =>
  `<?xml version="1.0" encoding="utf-8"?><e:Envelope xmlns:e="${names.e}"><e:Body>${body}</e:Body></e:Envelope>`;
const faultOf = (text: string): Answer => ({
  status: 500,
  body: envelope(
    `<e:Fault><faultcode>e:Server</faultcode><faultstring>${escapeHtml(text)}</faultstring></e:Fault>`,
  ),
});

/** The login in the request's header, or in that of HTTP. */
function loginOf(request: IncomingMessage, document: XmlDocument): Login {
  const token = (name: string) => document.get(`//s:UsernameToken/s:${name}`, names)?.content;
  const username = token("Username");
  if (username !== undefined) return { username, password: token("Password") ?? "" };
  const [, basic = ""] = /^Basic (.+)$/.exec(request.headers.authorization ?? "") ?? [];
  const [name = "", ...rest] = Buffer.from(basic, "base64").toString().split(":");
  return { username: name, password: rest.join(":") };
}

/** A SOAP service that takes only what its descriptions allow, and gives only that. */
export class SoapServer {
  readonly server: Server;
  mood: Mood = {};
  readonly seen: Seen[] = [];
  readonly #descriptions: Description[];
  readonly #operations: Operations;
  /** What it shows to a browser. */
  readonly #page: string;
  readonly #inspect: Inspection | undefined;

  /** With a file that holds a key and its certificate it speaks HTTPS. */
  constructor(
    descriptions: Description[],
    operations: Operations,
    { page = "", tls, inspect }: { page?: string; tls?: string | undefined; inspect?: Inspection } = {},
  ) {
    this.#descriptions = descriptions;
    this.#operations = operations;
    this.#page = page;
    this.#inspect = inspect;
    const serve = (request: IncomingMessage, response: ServerResponse) => void this.#serve(request, response);
    const pem = tls && readFileSync(tls, "utf8");
    this.server = pem ? createSecureServer({ key: pem, cert: pem }, serve) : createServer(serve);
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const answer =
      request.method === "GET"
        ? { status: 200, type: "text/html", body: this.#page }
        : await this.#answer(request).catch(({ message, status }: Refusal) =>
            status ? { status, type: "text/plain", body: message } : faultOf(message),
          );
    response.writeHead(answer.status, { "content-type": `${answer.type ?? "text/xml"}; charset=utf-8` });
    response.end(answer.body);
  }

  async #answer(request: IncomingMessage): Promise<Answer> {
    const sent = await text(request);
    const document = XmlDocument.fromString(sent);
    try {
      const body = document.get("/e:Envelope/e:Body", names);
      const [call] = body instanceof XmlElement ? childrenOf(body) : [];
      const operation = call?.name ?? "";
      const { mood } = this;
      const { delay, holds, page, status = 502, fault, nonsense, only } = mood;
      const isAffected = !only || only.includes(operation);
      if (isAffected && page !== undefined) return { status, type: "text/html", body: page };
      if (isAffected && fault !== undefined) return faultOf(fault);
      if (isAffected && nonsense !== undefined) return { status: 200, body: nonsense };

      const description = this.#descriptions.find(({ operations }) => operations.includes(operation));
      const work = this.#operations[operation];
      if (!call || !description || !work) throw new Refusal(`Neznáma operácia ${operation}`);
      description.judge(call.toString());
      this.#inspect?.(operation, sent);
      const [login, input] = [loginOf(request, document), read(call)];
      this.seen.push({ operation, login, input });
      const answer = description.write(`${operation}Response`, work(input, login));
      if (isAffected && delay) await wait(delay);
      while (isAffected && holds && mood === this.mood) await wait(50);
      return { status: 200, body: envelope(answer) };
    } finally {
      document.dispose();
    }
  }
}
