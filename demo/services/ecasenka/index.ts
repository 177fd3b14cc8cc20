/** Plays the waiting-room service for the demo practice: signed requests, and notices over a WebSocket on the same port. */
import { createHmac } from "node:crypto";
import { readFileSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { setTimeout as wait } from "node:timers/promises";
import { type WebSocket, WebSocketServer } from "ws";
import { escapeHtml } from "../../../shared/html-text.ts";
import type { EcasenkaPerson, EcasenkaQueue } from "../../../shared/types/ecasenka.ts";
import { installedCast } from "../../install.ts";
import { listen, play } from "../stand-in.ts";
import { Queues, Refusal } from "./queues.ts";

/** How the service behaves until it is told otherwise; an empty mood is its best. */
export interface Mood {
  /** Milliseconds until it answers; what was asked has been done by then. */
  delay?: number;
  /** It does what it was asked for, and never answers. */
  stalls?: boolean;
  /** Says no, in these words. */
  refusal?: string;
  /** Answers with this status, or with this text in place of its own. */
  status?: number;
  nonsense?: string;
  /** The mood holds for these resources alone, such as "dalsi". */
  only?: string[];
}

export type EcasenkaDeeds = {
  behave(mood?: Mood): void;
  /** What was asked since the service started, as "dalsi {...}". */
  seen(): string[];
  status(): EcasenkaQueue[];
  /** Somebody takes a ticket at the terminal. */
  takeTicket(queue: string, person: EcasenkaPerson): void;
  /** Breaks all lines for notices. */
  cutLines(): void;
  /** They stay open, but nothing passes any more: as behind a pulled cable. */
  deafen(): void;
  /** How many lines there are. */
  lines(): number;
};

const practice = join(import.meta.dirname, "../../config-pzs/P90001020101.json");
const { key, secret } = JSON.parse(readFileSync(practice, "utf8")).config.ecasenka;

/** Seconds by which a signed request may be late or early. */
const longestAge = 300;

function isSigned({ headers }: IncomingMessage): boolean {
  const { date = "", authorization = "" } = headers;
  const [scheme, values = ""] = authorization.split(" ");
  const parts = Object.fromEntries(
    [...values.matchAll(/(\w+)="([^"]*)"(?:,|$)/g)].map((one) => one.slice(1)),
  );
  const isNow = Math.abs(Date.now() - Date.parse(date)) < longestAge * 1000;
  const signature = createHmac("sha256", secret).update(`date: ${date}`).digest("base64");
  return (
    scheme === "Signature" &&
    parts["keyId"] === key &&
    parts["algorithm"] === "hmac-sha256" &&
    (parts["headers"] ?? "date") === "date" &&
    parts["signature"] === signature &&
    isNow
  );
}

await play("ecasenka", async ({ root, folder }) => {
  const queues = new Queues(join(folder, "rady.json"), () => installedCast(root));
  const seen: string[] = [];
  const lines = new Set<WebSocket>();
  let mood: Mood = {};
  const moodFor = (name: string): Mood => (mood.only?.includes(name) === false ? {} : mood);

  const changed = <T>(value: T): T => {
    for (const line of lines) line.send(JSON.stringify({ zmena: "rady" }));
    return value;
  };
  // biome-ignore lint/suspicious/noExplicitAny: what comes is judged by the queues
  const resources: { [request: string]: (body: any) => unknown } = {
    "GET status": () => queues.status(),
    "POST recepty": ({ idradu }) => queues.requests(idradu),
    "POST dalsi": ({ idradu }) => changed(queues.call(idradu, 1)),
    "POST predch": ({ idradu }) => changed(queues.call(idradu, -1)),
    "GET volne": ({ idradu, datum }) => queues.freeTimes(idradu, datum),
    "POST recept": ({ id, novystav }) => {
      queues.changeRequest(id, novystav);
      return changed({});
    },
  };

  function answerOf(request: string, body: string): object {
    try {
      return resources[request]?.(JSON.parse(body || "{}")) as object;
    } catch (error) {
      if (error instanceof Refusal) return { error: error.code, errmsg: error.message };
      throw error;
    }
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, name = ""] = /^\/data\/(\w+)\/$/.exec(request.url ?? "") ?? [];
    const body = await text(request);
    if (!Object.hasOwn(resources, `${request.method} ${name}`)) return void response.writeHead(404).end();
    if (!isSigned(request)) return void response.writeHead(401).end();
    seen.push(`${name} ${body}`.trim());
    const { delay, stalls, refusal, status = 200, nonsense } = moodFor(name);
    const isBroken = refusal !== undefined || status !== 200;
    const result = isBroken
      ? { error: "odmietnute", errmsg: refusal }
      : answerOf(`${request.method} ${name}`, body);
    if (stalls) return;
    if (delay) await wait(delay);
    response
      .writeHead(status, { "content-type": "application/json" })
      .end(nonsense ?? JSON.stringify(result));
  }

  /** What people in the waiting room look at. */
  function showTerminal(response: ServerResponse): void {
    const rows = queues.status().map(({ nazovradu = "", nasleduje = [] }) => {
      const numbers = nasleduje.map(({ cislo }) => cislo).join(", ") || "nikto nečaká";
      return `<h2>${escapeHtml(nazovradu)}</h2><p>${numbers}</p>`;
    });
    response.writeHead(200, { "content-type": "text/html; charset=utf-8" });
    response.end(
      `<!doctype html><html lang="sk"><title>eČasenka</title><h1>Čakáreň</h1>${rows.join("")}</html>`,
    );
  }

  const server = createServer((request, response) => {
    if (request.url === "/terminal/index") showTerminal(response);
    else void answer(request, response).catch(() => response.writeHead(400).end());
  });
  const sockets = new WebSocketServer({ noServer: true });
  server.on("upgrade", (request, socket, head) => {
    if (request.url !== `/realtime/realtime/${key.slice(0, 5)}`)
      return void socket.end("HTTP/1.1 404 Not Found\r\n\r\n");
    sockets.handleUpgrade(request, socket, head, (line) => {
      lines.add(line);
      line.on("close", () => lines.delete(line));
      line.on("error", () => {});
    });
  });

  const ecasenkaUrl = `http://127.0.0.1:${await listen(server, folder)}`;
  const deeds: EcasenkaDeeds = {
    behave: (next = {}) => {
      mood = next;
    },
    seen: () => seen,
    status: () => queues.status(),
    takeTicket: (queue, person) => changed(queues.take(queue, person)),
    cutLines: () => {
      for (const line of lines) line.terminate();
    },
    deafen: () => {
      for (const line of lines) line.pause();
      lines.clear();
    },
    lines: () => lines.size,
  };
  return {
    settings: { qz: { installation: { ecasenkaUrl } }, hxplugins: { plugins: { ecasenka: {} } } },
    deeds,
  };
});
