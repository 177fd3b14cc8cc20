/*
 * Helpers shared by the server: errors for callers, what a request's headers say, messages to the
 * user interfaces, bzip2 archives and files, numbers and codes, and timing. Most are independent
 * of each other. Unpacking is layered: a child process writes the content to a stream, a consumer
 * passed in reads it as JSON or as a tar archive, and the result counts only if both succeed.
 * Timing keeps its state in closures, where a running average is fed by pairs of start and stop.
 */
import { spawn } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import type { TLSSocket } from "node:tls";
import type { ServerApp } from "./application.ts";
import { byText } from "./lists.ts";
import { createLogger } from "./logger.ts";
import { sevenZipPath } from "./seven-zip.ts";
import { untar } from "./untar.ts";

/** An error for the caller of a REST method: answered with its message, status and details. */
export interface HxError extends Error {
  status: number;
  details: { [name: string]: unknown };
}

/**
 * Takes over the message alone, so a code or other fields of the given error don't reach the
 * caller. The details are copied one level deep and are an empty object when none are given.
 */
export function makeHxError(
  message: string | { message: string },
  status = 422,
  details?: { [name: string]: unknown },
): HxError {
  const error = new Error(typeof message === "string" ? message : message.message);
  return Object.assign(error, { status, details: { ...details } });
}

/** Who receives a realtime frame. */
export const deliverTo = { toAll: 0, onlyForEmitter: 1, toAllExceptEmitter: 2, toIdentity: 3 } as const;
export type DeliveryMode = (typeof deliverTo)[keyof typeof deliverTo];

/** The window from which a call came, and the identity in which it works. */
export interface Emitter {
  spark?: string;
  identity?: string;
}

type WithHeaders = Pick<IncomingMessage, "headers">;
/**
 * Node gives header names in lower case, so `name` must be in lower case too. Of a repeated header
 * the first value counts.
 */
const header = (req: WithHeaders, name: string): string | undefined => {
  const value = req.headers[name];
  return Array.isArray(value) ? value[0] : value;
};

export const getIdentityFromReq = (req: WithHeaders): string | undefined => header(req, "identity");
export const getSparkFromReq = (req: WithHeaders): string | undefined => header(req, "spark");
export const getIdentityFromContext = (ctx: { options?: { identity?: string } }): string | undefined =>
  ctx.options?.identity;
export const getSparkFromContext = (ctx: { req: WithHeaders }): string | undefined =>
  getSparkFromReq(ctx.req);

/** Without a mode, or with false, every window receives the frame. */
export type HxToUI = (
  type: string,
  payload?: unknown,
  emitter?: Emitter | null,
  mode?: DeliveryMode | false,
) => void;

/** Shows a message in the user interfaces; only one for all of them needs no request to say whose it is. */
export function sendMessageToUi(
  payload: object,
  mode: DeliveryMode | undefined,
  req: WithHeaders | undefined,
  app: ServerApp,
): void {
  // A missing mode also needs a request here. The message is then dropped with a debug line, and
  // the caller isn't told.
  if (mode !== deliverTo.toAll && !req) {
    createLogger("utils").debug("sendMessageToUi failed. missing a request argument");
    return;
  }
  const emitter =
    mode === deliverTo.toAll || !req
      ? undefined
      : { spark: getSparkFromReq(req), identity: getIdentityFromReq(req) };
  (app.get("hxToUI" as string) as HxToUI)("MESSAGE", payload, emitter, mode);
}

/** Scheme and host under which the caller reached the server. */
export function hostURL(req: IncomingMessage, options: { proxy?: boolean; app?: ServerApp } = {}): string {
  // Without this trust the forwarded headers are ignored, since a client can send them itself.
  const trusted = Boolean(options.proxy || options.app?.get("trust proxy"));
  const forwarded = (header(req, "x-forwarded-proto") ?? "").toLowerCase().split(",")[0]?.trim();
  // Only a TLS socket has this field; on a plain one it is undefined and gives false. An encrypted
  // connection means https whatever the headers say.
  const encrypted = Boolean((req.socket as TLSSocket).encrypted);
  const scheme = encrypted || (trusted && forwarded === "https") ? "https" : "http";
  const host = (trusted && header(req, "x-forwarded-host")) || header(req, "host");
  return `${scheme}://${host}`;
}

export const isDevMode = (): boolean => process.env["NODE_ENV"] === "development";

export const readJson = (path: string): unknown => JSON.parse(readFileSync(path, "utf8"));

/** Runs `consume` on the unpacked content of a bzip2 file; a damaged file fails even when some of it could be read. */
export async function unpackBz2<T>(path: string, consume: (content: Readable) => Promise<T>): Promise<T> {
  // `-so` sends the content to standard output, and `-tbzip2` fixes the format, so the file name
  // needs no ".bz2".
  const unpacker = spawn(sevenZipPath(), ["x", "-so", "-tbzip2", path], {
    stdio: ["ignore", "pipe", "pipe"],
  });
  // Reading starts at once, as a full pipe of messages would stall the unpacker.
  const complaint = text(unpacker.stderr);
  // A program that can't be started reports "error". "close" comes after the output has ended; its
  // code is null when a signal ended the process, which is a failure as well.
  const ended = new Promise<void>((resolve, reject) => {
    unpacker.once("error", reject);
    unpacker.once("close", async (code) => {
      if (code === 0) resolve();
      else reject(new Error(`${path} can't be unpacked: ${(await complaint).trim()}`));
    });
  });
  // A damaged archive is the cause, what its reader makes of the rest only a consequence.
  const [end, result] = await Promise.allSettled([ended, consume(unpacker.stdout)]);
  if (end.status === "rejected") throw end.reason;
  if (result.status === "rejected") throw result.reason;
  return result.value;
}

/**
 * The whole text is held in memory before it is parsed.
 */
export const readJsonFromBZ2 = (path: string): Promise<unknown> =>
  unpackBz2(path, async (content) => JSON.parse(await text(content)));

type Done = (error?: unknown) => void;

/** Unpacks regular files and folders that stay below the folder; anything else in the archive is passed over. */
export function untarBz2ToFolder(path: string, folder: string, done: Done): void {
  const unpack = async () => {
    await mkdir(folder, { recursive: true });
    await unpackBz2(path, (content) => untar(content, folder));
  };
  // Passing `done` as the second argument, not in a `catch`, keeps it from being called twice when
  // it throws itself after a success.
  unpack().then(() => done(), done);
}

/**
 * Looks only at names directly in the folder. They are sorted as text, so "a10" comes before "a9".
 * An empty result is an error, so callers can rely on at least one path.
 */
export function findFiles(prefix: string, folder: string): string[] {
  const found = readdirSync(folder)
    .filter((name) => name.startsWith(prefix))
    .sort();
  if (!found.length) throw new Error(`no files found at '${folder}/${prefix}*'`);
  return found.map((name) => join(folder, name));
}

/** Removes a file, or a folder with all that is in it; nothing to remove is no error. */
export function unlinkDir(path: string, done: Done): void {
  rm(path, { recursive: true, force: true }).then(() => done(), done);
}

/**
 * A missing step ends the walk: with { a: null } the path "a.b" gives null, and with {} it gives
 * undefined, without an exception.
 */
export function getProp(value: unknown, path: string): unknown {
  let found = value;
  for (const step of path.split(".")) {
    if (found === undefined || found === null) return found;
    found = (found as { [key: string]: unknown })[step];
  }
  return found;
}

/**
 * Works on the top level only and returns a new object; such keys deeper in the record stay.
 */
export const stripStoreMeta = <T extends object>(record: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(record).filter(([key]) => !key.startsWith("$") && key !== "meta"),
  ) as Partial<T>;

/**
 * The order holds for textual keys. JavaScript puts whole-number keys first and in rising order,
 * whatever order they are added in.
 */
export const sortObjectPropertiesByKey = <T>(map: { [key: string]: T }): { [key: string]: T } =>
  Object.fromEntries(Object.entries(map).sort(([a], [b]) => byText(a, b)));

export const parseDate = (value: string): Date => new Date(value);

/**
 * Shifts the decimal point in the text instead of multiplying, as 1.005 * 100 gives slightly less
 * than 100.5. Here 1.005 with 2 decimals becomes "1.005e2", 100.5, rounded 101, then "101e-2",
 * which is 1.01.
 */
const round = (value: number, decimals: number): number =>
  Number(`${Math.round(Number(`${value}e${decimals}`))}e-${decimals}`);

/** A number of a code list: null for text that is none, or 0 when the number is to be rounded. */
function parseDecimal(value: string, decimals?: number): number | null {
  // `Number` judges the whole text, so "12,5" gives null where `parseFloat` alone would stop at
  // the comma and give 12. An empty text passes this check as 0 and then comes out as NaN.
  const number = Number.isNaN(Number(value)) ? null : Number.parseFloat(value);
  if (decimals === undefined) return number;
  return round(number ?? 0, decimals);
}

export { parseDecimal as parseFloat };

/**
 * Nothing counts as 0, but text that is no number gives NaN. Only the first comma is replaced:
 * "12,5" gives 12.5, while "1,234,5" gives NaN.
 */
export function toFloat(value: unknown): number {
  return value === undefined || value === null || value === "" ? 0 : Number(String(value).replace(",", "."));
}

export const currencySign = (currency: string): string => (currency === "euro" ? "€" : currency);

export { dateToMonthId, monthIdToObdobie, monthToString, type Obdobie } from "../shared/month.ts";

/**
 * Without an "@" `lastIndexOf` gives -1, so the slice starts at 0 and the whole text is returned.
 */
export const parsePzsKodFromIdentity = (identity: string | undefined): string | false =>
  identity ? identity.slice(identity.lastIndexOf("@") + 1) : false;

/**
 * Cuts by position, without checking length or check digits: after the country and check digits
 * come four characters of bank code, and the rest is the account. "SK31 1200 0000..." gives the
 * bank code "1200".
 */
export function parseIban(iban: string | undefined): { account: string; bankCode: string } | false {
  if (!iban) return false;
  const packed = iban.replaceAll(" ", "");
  return { account: packed.slice(8), bankCode: packed.slice(4, 8) };
}

export interface MovingAvg {
  push(value: number): number;
  readonly value: number;
  readonly length: number;
}

/**
 * The mean of all values so far, kept without storing them: 10, 20 and 30 give 10, 15 and 20 in
 * turn. Before the first value it is 0.
 */
export function movingAvg(): MovingAvg {
  let length = 0;
  let mean = 0;
  return {
    push(value) {
      length += 1;
      mean += (value - mean) / length;
      return mean;
    },
    get value() {
      return mean;
    },
    get length() {
      return length;
    },
  };
}

/**
 * Must stay ordered from the largest down, as each unit takes its share of what the one before
 * left. A year counts as 365 days.
 */
const units: [string, number][] = [
  ["y", 365 * 86_400_000],
  ["d", 86_400_000],
  ["h", 3_600_000],
  ["m", 60_000],
];

/**
 * Units with a count of 0 are left out, so 86,460,000 gives "1d 1m". Seconds are cut, not rounded,
 * to tenths: 1,999 gives "1.9s".
 */
export function humanDuration(milliseconds: number): string {
  if (milliseconds < 1000) return `${Math.round(milliseconds)}ms`;
  const parts: string[] = [];
  let rest = milliseconds;
  for (const [unit, length] of units) {
    const count = Math.floor(rest / length);
    if (count) parts.push(`${count}${unit}`);
    rest -= count * length;
  }
  if (rest) parts.push(`${(Math.floor(rest / 100) / 10).toFixed(1)}s`);
  return parts.join(" ");
}

interface Mark {
  weight: number;
  startData?: unknown;
  startT: number;
  stats: { max: number | null; movingAvg: MovingAvg; maxStartData?: unknown; maxStopData?: unknown };
}

export interface MarkStats {
  max: string;
  movingAvg: string;
  maxStartData?: unknown;
  maxStopData?: unknown;
}

/** Times repeated work by name; `callback` runs after a stop, at most once in an interval. */
export function movingMarky(interval = 10_000, callback?: () => void) {
  const marks = new Map<string, Mark>();
  let lastTick: number | undefined;
  // The first stop calls back at once, as there is no earlier tick. An interval of 0 turns the
  // callback off.
  const tick = () => {
    const now = Date.now();
    if (!interval || (lastTick !== undefined && now - lastTick < interval)) return;
    // Set before the callback, so a stop made inside it doesn't start another one.
    lastTick = now;
    callback?.();
  };
  return {
    start(markId: string, weight = 1, data?: unknown): void {
      // Maximum and average live on through later starts of the same name; only the start time and
      // data are new. A second start before the stop moves the beginning forward.
      const stats = marks.get(markId)?.stats ?? { max: null, movingAvg: movingAvg() };
      marks.set(markId, { weight, startData: data, startT: Date.now(), stats });
    },
    stop(markId: string, data?: unknown): void {
      const mark = marks.get(markId);
      if (!mark) return;
      const { stats } = mark;
      const duration = Date.now() - mark.startT;
      // The null check lets a first duration of 0 count as a maximum. An equal duration later
      // doesn't replace the data kept with it.
      if (stats.max === null || duration > stats.max) {
        stats.max = duration;
        if (mark.startData !== undefined) stats.maxStartData = mark.startData;
        if (data !== undefined) stats.maxStopData = data;
      }
      stats.movingAvg.push(duration);
      tick();
    },
    getStats(): { [markId: string]: MarkStats } {
      // Replaces the raw numbers by readable text: durations of 60 and 5 ms give a maximum of
      // "60ms" and an average of 32.5, shown as "33ms". Work that was started but not yet stopped
      // shows "0ms" for both.
      return Object.fromEntries(
        [...marks].map(([markId, { stats }]) => [
          markId,
          { ...stats, max: humanDuration(stats.max ?? 0), movingAvg: humanDuration(stats.movingAvg.value) },
        ]),
      );
    },
    reset(): void {},
  };
}
