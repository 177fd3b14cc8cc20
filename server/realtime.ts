import { randomUUID } from "node:crypto";
import type { IncomingMessage, Server } from "node:http";
import type { Duplex } from "node:stream";
import { WebSocket, WebSocketServer } from "ws";
import type { ServerApp } from "../lib/application.ts";
import { isMap } from "../lib/is-map.ts";
import { createLogger } from "../lib/logger.ts";
import type { Caller } from "../lib/rest/index.ts";
import { type DeliveryMode, deliverTo, type Emitter } from "../lib/utils.ts";
import { realtimePath, silenceLimit, tokenRefused, type WindowFrame } from "../shared/types/frames.ts";

type UiInfo = { ci?: string; [member: string]: unknown };

/** An open window. */
interface Connection {
  socket: WebSocket;
  caller: Caller;
  /** The user as the window announced him last. */
  uiInfo?: UiInfo;
  /** False from a ping until its answer. */
  isAlive: boolean;
}

interface Waiting {
  type: string;
  payload: unknown;
  from: Emitter | null | undefined;
  limitTo: DeliveryMode | false | undefined;
}

class RefusedToken extends Error {}

/** A window that sent one would speak for the server: prescriptions of an invented visit would go to the insurer. */
const isServersOwn = (msg: unknown): boolean => /^(APP_STARTED$|DATA_)/.test(String(msg));

const largestFrame = 64 * 1024 * 1024;

/** Pushes frames to the open windows and hands theirs to the plugins. */
export class RealtimeChannel {
  readonly #app: ServerApp;
  readonly #log = createLogger("realtime");
  readonly #waiting: Waiting[] = [];
  readonly #connections = new Map<string, Connection>();
  #isOpen = false;

  constructor(app: ServerApp) {
    this.#app = app;
  }

  /**
   * Sends a frame to the windows that `limitTo` names: all of them, `from` alone, all but `from`, or those that work in
   * the identity of `from`.
   */
  hxToUI(
    type?: string,
    payload?: unknown,
    from: Waiting["from"] = null,
    limitTo: Waiting["limitTo"] = false,
  ) {
    if (type) this.#waiting.push({ type, payload, from, limitTo });
    if (!this.#isOpen) return;
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) {
      try {
        const receivers = this.#receiversOf(next);
        if (!receivers.length) continue;
        const text = JSON.stringify({ type: next.type, payload: next.payload });
        for (const { socket } of receivers) socket.send(text);
      } catch (error) {
        this.#log.error({ err: error }, "a frame '%s' can't be sent", next.type);
      }
    }
  }

  #receiversOf({ from, limitTo }: Waiting): Connection[] {
    const open = [...this.#connections].filter(([, { socket }]) => socket.readyState === WebSocket.OPEN);
    if (limitTo === deliverTo.toAllExceptEmitter)
      return from ? open.filter(([id]) => id !== from.spark).map(([, connection]) => connection) : [];
    if (limitTo === deliverTo.toIdentity)
      return open.flatMap(([, one]) => (from?.identity && one.uiInfo?.ci === from.identity ? one : []));
    if (limitTo !== deliverTo.onlyForEmitter) return open.map(([, connection]) => connection);

    if (!from?.spark) {
      this.#log.warn({ from }, "hxToUI called without spark");
      return [];
    }
    const connection = open.find(([id]) => id === from.spark)?.[1];
    if (!connection) {
      this.#log.error({ from }, "spark not found by hxToUI");
      return [];
    }
    if (!from.identity) this.#log.error({ from }, "hxToUI called without identity");
    else if (connection.uiInfo?.ci !== from.identity) {
      this.#log.error({ from }, "spark identity not the same in hxToUI");
      return [];
    }
    return [connection];
  }

  /** Takes connections on the server's own port from now on. */
  open(server: Server): void {
    const sockets = new WebSocketServer({ noServer: true, maxPayload: largestFrame });
    server.on("upgrade", (req, socket, head) => void this.#admit(sockets, req, socket, head));
    this.#isOpen = true;
    this.#log.info("Real-time message provider was started");
    this.hxToUI();
    const timer = setInterval(() => this.#keepAlive(), (silenceLimit / 2) * 1000);
    timer.unref();
    server.once("close", () => clearInterval(timer));
  }

  async #admit(sockets: WebSocketServer, req: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    // The window may go while its token is looked up.
    socket.on("error", () => socket.destroy());
    const [path = "", query] = (req.url ?? "").split("?");
    if (path.replace(/\/$/, "") !== `/${realtimePath}`) {
      socket.end("HTTP/1.1 404 Not Found\r\nConnection: close\r\n\r\n");
      return;
    }
    let caller: Caller | undefined;
    let refusal: unknown;
    try {
      caller = await this.#findUserByToken(new URLSearchParams(query).get("token"));
    } catch (error) {
      refusal = error;
      this.#log.error({ err: error }, "connection refused");
    }
    if (socket.destroyed) return;
    sockets.handleUpgrade(req, socket, head, (opened) => {
      opened.on("error", (error) => this.#log.debug({ err: error }, "connection"));
      if (caller) this.#connect(opened, caller);
      // A page learns nothing from a refused handshake, but it does from the code of a close.
      else if (refusal instanceof RefusedToken) opened.close(tokenRefused, refusal.message);
      else opened.close(1011);
    });
  }

  async #findUserByToken(token: string | null): Promise<Caller> {
    if (!token) throw new RefusedToken("no token");
    const caller = await this.#app.models.account.findCaller(token);
    if (!caller) throw new RefusedToken("could not find accessToken");
    if (!caller.username) throw new RefusedToken("could not find a valid user");
    return caller;
  }

  #connect(socket: WebSocket, caller: Caller): void {
    const id = randomUUID();
    const connection: Connection = { socket, caller, isAlive: true };
    this.#connections.set(id, connection);
    this.#log.debug("connection");
    let turn = Promise.resolve();
    socket.on("message", (data) => {
      const text = String(data);
      // One after the other, since the look at an identity may take a moment.
      turn = turn
        .then(() => this.#receive(id, connection, text))
        .catch((error) => this.#log.error({ err: error }, "a frame can't be handed over"));
    });
    socket.on("pong", () => {
      connection.isAlive = true;
    });
    socket.on("close", () => this.#connections.delete(id));
    socket.send(JSON.stringify({ spark: id }));
  }

  async #receive(uiId: string, connection: Connection, text: string): Promise<void> {
    const frame = parse(text);
    if (!isMap(frame)) return;
    const { msg, payload, identity } = frame as Partial<WindowFrame>;
    this.#log.debug("received message: %s", msg);
    if (isServersOwn(msg)) {
      this.#log.error("%s may not speak for the server: frame '%s' dropped", connection.caller.username, msg);
      return;
    }
    const isLogin = typeof msg === "string" && msg.startsWith("LOGIN_INFO");
    const named = [identity, isLogin && isMap(payload) ? payload["ci"] : undefined];
    for (const one of named) {
      if (!one || (await this.#mayWorkIn(connection.caller, one))) continue;
      this.#log.error("%s may not work as %s: frame '%s' dropped", connection.caller.username, one, msg);
      return;
    }
    if (isLogin) connection.uiInfo = payload as UiInfo;
    const info = { uiId, ...(isMap(connection.uiInfo) && connection.uiInfo) };
    void this.#app.get("msgToHx")?.(frame as unknown as WindowFrame, info);
  }

  async #mayWorkIn(caller: Caller, identity: unknown): Promise<boolean> {
    return typeof identity === "string" && this.#app.models.account.mayWorkIn(caller, identity);
  }

  /** Drops windows whose computer went without a word, and shows the others that the server is there. */
  #keepAlive(): void {
    for (const connection of this.#connections.values()) {
      if (!connection.isAlive) {
        connection.socket.terminate();
        continue;
      }
      connection.isAlive = false;
      connection.socket.ping();
      connection.socket.send("{}");
      void this.#endWithLogin(connection);
    }
  }

  /** After a logout, a new password or the end of the account, the window has to log in anew. */
  async #endWithLogin({ socket, caller }: Connection): Promise<void> {
    try {
      await this.#findUserByToken(caller.token);
    } catch (error) {
      // Accounts that can't be read for the moment end no login.
      if (error instanceof RefusedToken) socket.close(tokenRefused, error.message);
      else this.#log.error({ err: error }, "the login of a window can't be checked");
    }
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
