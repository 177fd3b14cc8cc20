import {
  request as httpRequest,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type RequestListener,
} from "node:http";
import { request as httpsRequest } from "node:https";
import { hostname } from "node:os";
import { pipeline } from "node:stream";
import type { ServerApp } from "../lib/application.ts";
import { isOwnHost } from "../lib/db/callers.ts";
import { defaultRemote } from "../lib/db/client.ts";
import { guard, openToWorkstations } from "../lib/db/guard.ts";
import type { OpenDatabase } from "../lib/db/pouch.ts";
import type { ModelSource } from "../lib/db/types.ts";

declare module "../lib/application.ts" {
  interface Settings {
    /** Opens a database of the running database server. */
    localPouchDbServer: OpenDatabase;
  }
}

/** The stored models in their order. */
export function storedModels(app: ServerApp): ModelSource[] {
  const models = Object.values(app.models) as { definition: ModelSource }[];
  return models.map((model) => model.definition).filter((definition) => definition.database);
}

/** `db_drop` works only where somebody said that this is no practice. */
export function mayDrop(app: ServerApp): boolean {
  const { NODE_ENV } = process.env;
  return app.get("qz").db_drop === true && Boolean(NODE_ENV) && NODE_ENV !== "production";
}

/**
 * The address of another server that keeps the data, when `OLVA_DB_REMOTE` names one. The variable is always
 * set, so its being there says nothing: it may well lead back to this server.
 */
export function foreignRemote(port: number): string | undefined {
  const remote = process.env["OLVA_DB_REMOTE"];
  if (!remote) return undefined;
  const url = new URL(remote);
  const remotePort = Number(url.port || (url.protocol === "https:" ? 443 : 80));
  const isOwn = isOwnHost(url.hostname) || url.hostname === hostname().toLowerCase();
  return isOwn && remotePort === port ? undefined : remote;
}

/**
 * All that replication needs. Others say how the caller's connection works, or who he is: the databases of this computer
 * would take the server for a proxy or for a page of others.
 */
const handedOn = ["accept", "accept-encoding", "content-type", "if-none-match"];

const headersOf = ({ headers }: IncomingMessage): OutgoingHttpHeaders =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => handedOn.includes(name)));

/** Hands what workstations replicate on to the server that keeps the data, with that server's login. */
export function forwardTemplates(remote: string): RequestListener {
  const base = new URL(remote);
  const request = base.protocol === "https:" ? httpsRequest : httpRequest;
  return (req, res) => {
    const url = req.url ?? "/";
    if (url.split(/[/?]/)[1] !== openToWorkstations) {
      res.writeHead(403, { "Content-Type": "application/json" });
      res.end(
        `${JSON.stringify({ error: "forbidden", reason: "The databases are kept by another server." })}\n`,
      );
      return;
    }
    const [path, query] = url.split(/\?(.*)/s);
    const parameters = new URLSearchParams(query);
    parameters.delete("access_token");
    const forwarded = request(
      {
        protocol: base.protocol,
        hostname: base.hostname.replace(/^\[|\]$/g, ""),
        port: base.port,
        auth: base.username && `${decodeURIComponent(base.username)}:${decodeURIComponent(base.password)}`,
        method: req.method,
        path: `${base.pathname.replace(/\/$/, "")}${path}?${parameters}`,
        headers: headersOf(req),
      },
      (answer) => {
        // How that connection works is no matter of the caller's, which may be one in HTTP/1.0.
        const kept = Object.entries(answer.headers).filter(
          ([name]) => !/^(access-control-|set-cookie|connection|keep-alive|transfer-encoding)/.test(name),
        );
        res.writeHead(answer.statusCode ?? 502, Object.fromEntries(kept));
        // What is cut off there ends here, too: windows wait for news and then ask again.
        pipeline(answer, res, () => {});
      },
    );
    forwarded.on("error", () => {
      if (res.headersSent) res.destroy();
      else res.writeHead(502, { "Content-Type": "application/json" }).end('{"error":"bad_gateway"}\n');
    });
    res.on("close", () => forwarded.destroy());
    // The guard has read some bodies already. What came with a GET would go out without its length, and the databases
    // would take it for a next request, of the server itself.
    const { method, body } = req as { method?: string; body?: unknown };
    if (method === "GET" || method === "HEAD") forwarded.end();
    else if (body === undefined) req.pipe(forwarded);
    else forwarded.end(JSON.stringify(body));
  };
}

/**
 * Who has lost his roles can't have the templates either. A process of their own knows no accounts, nor does anybody until
 * the practice is read: there, each valid token counts.
 */
export const loginsOf = (app: ServerApp) => ({
  isLogin: async (token: string): Promise<boolean> => {
    const caller = await app.models.account.findCaller(token);
    return caller !== undefined && (caller.username !== undefined || !app.get("pzsAccount"));
  },
});

const templatesPath = "/db/";

/**
 * The templates also at the server's own address, so that a workstation needs no other port. Everybody needs a token
 * here: what comes from this computer may come from a proxy on it.
 */
export function withTemplates(app: ServerApp, others: RequestListener): RequestListener {
  let serve: RequestListener | undefined;
  return (req, res) => {
    if (!req.url?.startsWith(templatesPath)) {
      others(req, res);
      return;
    }
    req.url = req.url.slice(templatesPath.length - 1);
    serve ??= guard(
      forwardTemplates(process.env["OLVA_DB_REMOTE"] ?? defaultRemote),
      app.get("localPouchDbServer"),
      { ...loginsOf(app), passes: () => false },
    );
    serve(req, res);
  };
}
