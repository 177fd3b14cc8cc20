import type { IncomingMessage, RequestListener, ServerResponse } from "node:http";
import { findAccessToken } from "./access-tokens.ts";
import { isOwnCaller } from "./callers.ts";
import type { OpenDatabase } from "./pouch.ts";
import { statusOf } from "./store-error.ts";

/** The only database that workstations replicate. */
export const openToWorkstations = "amb-templates";

const BODY_LIMIT = 64 * 1024 * 1024;

/** What replication needs: verb and path below the database. */
const replicationRoutes: [verbs: string, path: RegExp][] = [
  ["GET HEAD", /^$/],
  ["GET POST", /^_changes$/],
  ["POST", /^(_revs_diff|_bulk_docs|_bulk_get|_ensure_full_commit)$/],
  ["GET PUT", /^_local\/[^/]+$/],
  ["GET", /^(_design\/)?[^_/][^/]*$/],
];

export interface Admission {
  /** Who needs no token: this computer's own programs, unless it is said otherwise. */
  passes?: (req: IncomingMessage) => boolean;
  /** Whether a token is that of somebody who may work here. Without it, each valid one is. */
  isLogin?: (token: string) => Promise<boolean>;
}

interface Target {
  database: string;
  path: string;
  query: URLSearchParams;
}

/**
 * Stands before the database server, which knows no logins: this computer's own programs pass, all others
 * reach only the templates, with a valid access token, by the routes of replication.
 */
export function guard(
  serve: RequestListener,
  open: OpenDatabase,
  {
    passes = isOwnCaller,
    isLogin = async (token) => (await findAccessToken(open, token)) !== undefined,
  }: Admission = {},
): RequestListener {
  return (req, res) => {
    const target = targetOf(req.url ?? "/");
    const admission = passes(req) ? Promise.resolve(true) : admit(req, res, target, open, isLogin);
    const checked = admission.then((admitted) => admitted && checkBody(req, res, target));
    checked
      .then((admitted) => admitted && serve(req, res))
      .catch((error) => refuse(res, statusOf(error) ?? 500, "error", String((error as Error).message)));
  };
}

async function admit(
  req: IncomingMessage,
  res: ServerResponse,
  target: Target | undefined,
  open: OpenDatabase,
  isLogin: NonNullable<Admission["isLogin"]>,
): Promise<boolean> {
  if (target?.database !== openToWorkstations)
    return refuse(res, 403, "forbidden", "Not open to other computers.");
  allowOrigin(req, res);
  if (req.method === "OPTIONS") {
    // The browser asks without the token.
    res.writeHead(204).end();
    return false;
  }
  const token =
    req.headers.authorization?.replace(/^Bearer\s+/i, "") || target.query.get("access_token") || "";
  if (!(await isLogin(token))) {
    return refuse(res, 401, "unauthorized", "A valid access token is needed.");
  }
  const { path, query } = target;
  const isOpen = replicationRoutes.some(
    ([verbs, route]) => verbs.split(" ").includes(req.method!) && route.test(path),
  );
  // Filters and views are code of the server.
  if (!isOpen || [...query.keys()].some((name) => /^(filter|view)\b/.test(name)))
    return refuse(res, 403, "forbidden", "Only for replication.");
  if (path !== "_bulk_docs") return true;
  await receiveDocuments(req, res, open);
  return false;
}

/** The database library throws where nobody catches when the revisions to compare are no lists. */
async function checkBody(
  req: IncomingMessage,
  res: ServerResponse,
  target: Target | undefined,
): Promise<boolean> {
  if (req.method !== "POST" || target?.path !== "_revs_diff") return true;
  const body = await readJson(req);
  if (typeof body !== "object" || body === null || !Object.values(body).every(Array.isArray)) {
    return refuse(res, 400, "bad_request", "Lists of revisions by document id are needed.");
  }
  // As a body parser leaves it for those behind.
  Object.assign(req, { body, _body: true });
  return true;
}

/**
 * Design documents hold code that the server runs, so they are refused. Each alone, in the answer's list: any
 * other refusal would end the whole replication.
 */
async function receiveDocuments(
  req: IncomingMessage,
  res: ServerResponse,
  open: OpenDatabase,
): Promise<void> {
  const { docs, new_edits } = ((await readJson(req)) ?? {}) as {
    docs?: { _id?: unknown }[];
    new_edits?: boolean;
  };
  if (!Array.isArray(docs) || !docs.every((doc) => typeof doc === "object" && doc !== null)) {
    refuse(res, 400, "bad_request", "Missing JSON list of 'docs'");
    return;
  }
  const isDesign = (doc: { _id?: unknown }) => String(doc._id).startsWith("_design");
  const results = await open(openToWorkstations).bulkDocs(
    docs.filter((doc) => !isDesign(doc)),
    { new_edits: new_edits !== false },
  );
  send(res, 201, [
    ...results.map((result) =>
      result.error ? { id: result.id, error: result.name, reason: result.message } : result,
    ),
    ...docs.filter(isDesign).map((doc) => ({
      id: doc._id,
      error: "forbidden",
      reason: "Design documents come from the data server.",
    })),
  ]);
}

async function readJson(req: IncomingMessage): Promise<unknown> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of req) {
    size += chunk.length;
    if (size > BODY_LIMIT) throw Object.assign(new Error("the request entity is too large"), { status: 413 });
    chunks.push(chunk);
  }
  try {
    return JSON.parse(Buffer.concat(chunks).toString());
  } catch {
    return undefined;
  }
}

/** The decoded path; none when it could mean another one to whoever reads it next. */
function targetOf(url: string): Target | undefined {
  const [path = "", query] = url.split(/\?(.*)/s);
  try {
    const steps = path.replace(/\/$/, "").split("/").slice(1).map(decodeURIComponent);
    if (steps.some((step) => step === "" || step === "." || step === "..")) return undefined;
    return { database: steps[0] ?? "", path: steps.slice(1).join("/"), query: new URLSearchParams(query) };
  } catch {
    return undefined;
  }
}

function allowOrigin(req: IncomingMessage, res: ServerResponse): void {
  if (!req.headers.origin) return;
  res.setHeader("Access-Control-Allow-Origin", req.headers.origin);
  res.setHeader("Vary", "Origin");
  if (req.method !== "OPTIONS") return;
  res.setHeader("Access-Control-Allow-Methods", "GET, HEAD, PUT, POST");
  res.setHeader("Access-Control-Allow-Headers", "accept, authorization, content-type, origin, referer");
  res.setHeader("Access-Control-Allow-Private-Network", "true");
  res.setHeader("Access-Control-Max-Age", "7200");
}

function refuse(res: ServerResponse, status: number, error: string, reason: string): false {
  if (res.headersSent) res.destroy();
  else send(res, status, { error, reason });
  return false;
}

function send(res: ServerResponse, status: number, body: unknown): void {
  res.writeHead(status, { "Content-Type": "application/json" }).end(`${JSON.stringify(body)}\n`);
}
