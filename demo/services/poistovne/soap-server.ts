import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { text } from "node:stream/consumers";
import { XmlDocument, XmlElement } from "libxml2-wasm";
import { escapeHtml } from "../../../shared/html-text.ts";
import { type Content, childrenOf, read, type Schema } from "./schema.ts";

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

// biome-ignore lint/suspicious/noExplicitAny: the schema has judged it
type Input = any;
export type Operations = { [name: string]: (input: Input, login: Login | undefined) => Content };

/** How a service behaves until it is told otherwise; an empty mood is its best. */
export interface Mood {
  /** Milliseconds until it answers. */
  delay?: number;
  /** In place of an answer: a page of a broken server, a fault with this text, or a text that is no XML. */
  page?: string;
  fault?: string;
  nonsense?: string;
  /** The mood holds for these operations alone. */
  only?: string[];
}

/** What came in, as the service saw it. */
export interface Seen {
  operation: string;
  login: Login | undefined;
  input: Content;
}

const envelope = "http://schemas.xmlsoap.org/soap/envelope/";
const security = "http://docs.oasis-open.org/wss/2004/01/oasis-200401-wss-wssecurity-secext-1.0.xsd";
const names = { e: envelope, s: security };

const wrap = (body: string) =>
  `<?xml version="1.0" encoding="utf-8"?><e:Envelope xmlns:e="${envelope}"><e:Body>${body}</e:Body></e:Envelope>`;
const faultOf = (text: string) =>
  wrap(`<e:Fault><faultcode>e:Server</faultcode><faultstring>${escapeHtml(text)}</faultstring></e:Fault>`);

/** The login in the request's header, or in that of HTTP. */
function loginOf(request: IncomingMessage, document: XmlDocument): Login | undefined {
  const username = document.get("//s:UsernameToken/s:Username", names);
  if (username)
    return {
      username: username.content,
      password: document.get("//s:UsernameToken/s:Password", names)?.content ?? "",
    };
  const [, basic] = /^Basic (.+)$/.exec(request.headers.authorization ?? "") ?? [];
  if (!basic) return undefined;
  const [name = "", ...rest] = Buffer.from(basic, "base64").toString().split(":");
  return { username: name, password: rest.join(":") };
}

/** A SOAP service over HTTP that takes only what its schemas allow, and answers only that. */
export class SoapServer {
  readonly server: Server;
  mood: Mood = {};
  readonly seen: Seen[] = [];
  readonly #schemas: Schema[];
  readonly #operations: Operations;

  constructor(schemas: Schema[], operations: Operations, create: typeof createServer = createServer) {
    this.#schemas = schemas;
    this.#operations = operations;
    this.server = create((request, response) => void this.#serve(request, response));
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const xml = await text(request);
    let operation = "";
    let answer: { status: number; type?: string; body: string };
    try {
      const taken = this.#take(request, xml);
      operation = taken.operation;
      answer = { status: 200, body: wrap(taken.answer) };
    } catch (error) {
      const { message, status } = error as Refusal;
      answer = status
        ? { status, type: "text/plain", body: message }
        : { status: 500, body: faultOf(message) };
    }
    const { delay = 0, page, fault, nonsense, only } = this.mood;
    if (!only || only.includes(operation)) {
      if (delay) await new Promise((resolve) => setTimeout(resolve, delay));
      if (page !== undefined) answer = { status: 502, type: "text/html", body: page };
      if (fault !== undefined) answer = { status: 500, body: faultOf(fault) };
      if (nonsense !== undefined) answer = { status: 200, body: nonsense };
    }
    response.writeHead(answer.status, { "content-type": `${answer.type ?? "text/xml"}; charset=utf-8` });
    response.end(answer.body);
  }

  #take(request: IncomingMessage, xml: string): { operation: string; answer: string } {
    const document = XmlDocument.fromString(xml);
    try {
      const body = document.get("/e:Envelope/e:Body", names);
      const [call] = body instanceof XmlElement ? childrenOf(body) : [];
      const schema = this.#schemas.find((one) => one.namespaceOf(call?.name ?? "") === call?.namespaceUri);
      const work = this.#operations[call?.name ?? ""];
      if (!call || !schema || !work) throw new Refusal(`Unknown operation ${call?.name}`);
      schema.judge(call.toString());
      const login = loginOf(request, document);
      const input = read(call);
      this.seen.push({ operation: call.name, login, input });
      return { operation: call.name, answer: schema.write(`${call.name}Response`, work(input, login)) };
    } finally {
      document.dispose();
    }
  }
}
