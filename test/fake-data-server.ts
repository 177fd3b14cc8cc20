/**
 * A data server in memory, on a real port, for tests of what the user interface sends: it stores patients, records
 * and the day's stack, and can refuse, stall, or store and then cut the connection.
 */
import { createHash } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

type Document = { id: string; [name: string]: unknown };
export interface SeenRequest {
  method: string;
  path: string;
  headers: IncomingMessage["headers"];
  body: unknown;
}
type Behaviour =
  | "normal"
  /** The connection breaks before anything is stored. */
  | "cut"
  /** Everything is stored, but no answer comes back. */
  | "cut after storing"
  | { status: number; error: object };

/** Another one for each content. */
const revisionOf = (document: Document): string =>
  createHash("md5").update(JSON.stringify(document)).digest("hex");

const readBody = async (request: IncomingMessage): Promise<unknown> => {
  let text = "";
  request.setEncoding("utf8");
  for await (const chunk of request) text += chunk;
  return text && request.headers["content-type"]?.includes("json") ? JSON.parse(text) : text || undefined;
};

export class FakeDataServer {
  readonly requests: SeenRequest[] = [];
  readonly collections = new Map<string, Document[]>();
  /** How requests that write are treated. */
  writes: Behaviour = "normal";
  /** The connection breaks when something is asked for. */
  areReadsCut = false;
  /** While set, answers to writes wait for it. */
  hold: Promise<void> | undefined;
  /** Answers of single paths, such as "GET hello". */
  readonly answers = new Map<string, unknown>();
  private server: Server | undefined;
  private lastId = 0;

  async start(port = 0): Promise<string> {
    this.server = createServer((request, response) => void this.handle(request, response));
    await new Promise<void>((resolve) => this.server?.listen(port, "127.0.0.1", resolve));
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/`;
  }

  async stop(): Promise<void> {
    this.server?.closeAllConnections();
    await new Promise<void>((resolve) => (this.server ? this.server.close(() => resolve()) : resolve()));
  }

  writesTo(path: string): SeenRequest[] {
    return this.requests.filter((request) => request.method !== "GET" && request.path.startsWith(path));
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const method = request.method ?? "GET";
    const url = new URL(request.url ?? "/", "http://localhost");
    const path = url.pathname.replace(/^\/api\//, "");
    const body = await readBody(request);
    this.requests.push({ method, path: path + url.search, headers: request.headers, body });

    const isWrite = method !== "GET";
    if (isWrite) await this.hold;
    if (!isWrite && this.areReadsCut) return void request.socket.destroy();
    if (isWrite && this.writes === "cut") return void request.socket.destroy();
    if (isWrite && typeof this.writes === "object") {
      response.writeHead(this.writes.status, { "Content-Type": "application/json" });
      return void response.end(JSON.stringify({ error: this.writes.error }));
    }
    const isOld = this.isOverwritten(request.headers["if-match"], path);
    if (method === "PUT" && isOld) {
      response.writeHead(409, { "Content-Type": "application/json" });
      return void response.end(JSON.stringify({ error: { statusCode: 409, message: "changed since" } }));
    }
    const named = this.answers.get(`${method} ${path}`);
    const answer =
      named === undefined ? this.store(method, path.split("/").map(decodeURIComponent), body) : named;
    if (isWrite && this.writes === "cut after storing") return void request.socket.destroy();
    response.writeHead(200, { "Content-Type": "application/json" });
    response.end(JSON.stringify(answer ?? null));
  }

  /** Whether the document has another revision than the one that the caller has read. */
  private isOverwritten(revision: string | undefined, path: string): boolean {
    const [id, ...collection] = path.split("/").map(decodeURIComponent).reverse();
    const stored = this.collections.get(collection.reverse().join("/"))?.find((one) => one.id === id);
    return revision !== undefined && stored !== undefined && revisionOf(stored) !== revision;
  }

  /** "patients/1/hrs/2" is document 2 of "patients/1/hrs". */
  private store(method: string, parts: string[], body: unknown): unknown {
    const isCollection = parts.length % 2 === 1;
    const name = (isCollection ? parts : parts.slice(0, -1)).join("/");
    const documents = this.collections.get(name) ?? [];
    this.collections.set(name, documents);
    if (isCollection && method === "POST") {
      const created = { ...(body as object), id: `s${++this.lastId}`, ts: new Date().toISOString() };
      documents.push(created);
      return created;
    }
    if (isCollection) return documents.map((one) => ({ ...one, _rev: revisionOf(one) }));
    const index = documents.findIndex(({ id }) => id === parts.at(-1));
    if (method === "GET")
      return documents[index] && { ...documents[index], _rev: revisionOf(documents[index]) };
    if (method === "DELETE") return documents.splice(index, 1).length;
    const id = parts.at(-1) as string;
    documents.splice(index < 0 ? documents.length : index, 1, {
      ...documents[index],
      ...(body as object),
      id,
    });
    return { id };
  }
}
