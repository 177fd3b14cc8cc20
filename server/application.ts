import { EventEmitter } from "node:events";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { Models, ServerApp, Settings } from "../lib/application.ts";
import { resolveConfigPath } from "../lib/config-path.ts";
import { createLogger } from "../lib/logger.ts";
import { forUI } from "../lib/progress.ts";
import { maxHeaderSize } from "../lib/rest/query.ts";
import type { ServerMessage } from "../shared/types/plugin.ts";
import type { Configuration } from "./configuration.ts";
import { addRequestLog } from "./request-log.ts";

/**
 * Milliseconds. A request that comes just while its idle connection is being closed fails: after the usual five seconds
 * that happens to programs that ask again and again.
 */
const idleLimit = 75_000;

const wildcards = new Set(["0.0.0.0", "::", ""]);

/** The address under which this computer reaches its own server. */
function baseAddress(server: Server, host: string): string {
  const { port } = server.address() as AddressInfo;
  const name = wildcards.has(host) ? "127.0.0.1" : host.includes(":") ? `[${host}]` : host;
  return `http://${name}:${port}/`;
}

/** The application object over a configuration, whose top-level keys become its first settings. */
export class Application extends EventEmitter implements ServerApp {
  readonly models = {} as Models;
  readonly #settings: Map<string, unknown>;
  /** Answers all requests; the boot sets it once the models stand. */
  handler: RequestListener = (_req, res) => {
    res.writeHead(503).end();
  };

  constructor(configuration: Configuration) {
    super();
    this.#settings = new Map(Object.entries(configuration));
  }

  get<K extends keyof Settings>(key: K): Settings[K];
  get(key: string): unknown;
  get(key: string): unknown {
    return this.#settings.get(key);
  }

  set(key: string, value: unknown): void {
    this.#settings.set(key, value);
  }

  olvaPath(name?: string, ...more: string[]): string {
    return resolveConfigPath({ qz: this.get("qz") }, name, ...more);
  }

  forUI(text: string, ...more: unknown[]): void {
    forUI(text, ...more);
  }

  start(): Server {
    const options = { maxHeaderSize, keepAliveTimeout: idleLimit };
    const server = createServer(options, (req, res) => this.handler(req, res));
    addRequestLog(server, this.olvaPath("log"));
    const host = this.get("host") ?? "0.0.0.0";
    server.listen(this.get("port") ?? 3000, host, () => {
      const url = baseAddress(server, host);
      this.set("url", url);
      const log = createLogger("server");
      this.emit("started", server);
      const started: ServerMessage = { msg: "APP_STARTED", payload: undefined };
      void this.get("msgToHx")?.(started, {});
      this.forUI("lokálny server je naštartovaný");
      log.info("Web server listening at: %s", url.slice(0, -1));
      const explorer = this.get("explorer") as { mountPath?: string } | undefined;
      if (explorer) log.info("Browse your REST API at %s%s", url.slice(0, -1), explorer.mountPath);
    });
    return server;
  }
}
