/*
 * Gives each module a named child of one pino logger, all writing to one fixed destination that
 * passes lines on to the current sinks. Until the setup, records from info upwards go to the
 * standard output. The setup opens the configured sinks, exchanges them for the old ones and sets
 * every logger to the lowest level that a sink wants. Loggers made earlier therefore follow the
 * configuration without being made again.
 */
import { format } from "node:util";
import pino from "pino";
import { type PathConfiguration, resolveConfigPath } from "./config-path.ts";
import { maskUrl } from "./mask-url.ts";
import { forUI } from "./progress.ts";
import { RotatingFile } from "./rotating-file.ts";

export type Logger = pino.Logger;

export interface LogStream {
  type: "stream" | "file" | "rotating-file";
  /** For the type "stream": "process.stdout", "process.stderr" or an open stream. */
  stream?: "process.stdout" | "process.stderr" | { write(line: string): unknown };
  /**
   * Required for both file types once the stream is opened; initLogger fills it in when absent.
   */
  path?: string;
  level?: pino.Level;
  /**
   * Period and count take effect for the type "rotating-file" only.
   */
  period?: string;
  count?: number;
}

export interface LogOptions {
  initialStreams?: LogStream[];
  /** One more stream. */
  rotatingFile?: LogStream;
  /** Also writes records for the human eye to the standard output: from this level, or the usual one. */
  prettyPrint?: boolean | pino.Level;
}

/**
 * The level is pino's number, so it can be compared with that of a record.
 */
interface Sink {
  level: number;
  write(line: string): unknown;
  close?(): void;
}

const levels = pino.levels.values;
/**
 * An unknown name counts as info, which is 30.
 */
const levelOf = (name: string): number => levels[name] ?? 30;
const isDevelopment = () => process.env["NODE_ENV"] === "development";

let sinks: Sink[] = [{ level: levelOf("info"), write: (line) => process.stdout.write(line) }];
let isSetUp = false;

// One destination for good, whose sinks are exchanged: modules make their loggers while they are loaded,
// before any configuration has been read.
const destination = {
  [Symbol.for("pino.metadata")]: true,
  lastLevel: 30,
  // The metadata symbol makes pino set lastLevel before each write. A warning (40) reaches sinks
  // of level 30 and 40, but not one of 50.
  write(line: string): void {
    for (const sink of sinks) if (this.lastLevel >= sink.level) sink.write(line);
  },
};

/**
 * Only these three fields of a request are logged, and the URL only after masking: "token=secret2"
 * becomes "token=***".
 */
const request = (req: { method?: string; url?: string; socket?: { remoteAddress?: string } }) => ({
  method: req.method,
  url: req.url === undefined ? undefined : maskUrl(req.url),
  remoteAddress: req.socket?.remoteAddress,
});
const response = (res: { statusCode?: number }) => ({ statusCode: res.statusCode });

/**
 * The level is written as a label such as "info", not as a number; writePretty chooses its colour
 * by it, while the destination relies on lastLevel.
 */
const root = pino(
  {
    name: "olva-hx",
    level: "info",
    timestamp: pino.stdTimeFunctions.isoTime,
    formatters: { level: (label) => ({ level: label }) },
    serializers: {
      err: pino.stdSerializers.err,
      error: pino.stdSerializers.err,
      req: request,
      res: response,
    },
  },
  destination,
);
/**
 * Also needed by the setup: a pino child keeps a level of its own, so changing that of the root
 * wouldn't reach existing children.
 */
const children = new Map<string, Logger>();

/** The logger of one module; always the same one for a name. */
export function createLogger(name?: string): Logger;
/** Sets up anew where all loggers write. */
export function createLogger(options: LogOptions, reset: true): void;
export function createLogger(nameOrOptions: string | LogOptions = "_", reset = false): Logger | undefined {
  if (typeof nameOrOptions !== "string") {
    if (!reset) throw new TypeError("createLogger: options need the second argument true");
    return setUp(nameOrOptions);
  }
  let child = children.get(nameOrOptions);
  if (!child) {
    // Takes over the root's level of this moment, so loggers made after the setup are right at
    // once.
    child = root.child({ module: nameOrOptions });
    children.set(nameOrOptions, child);
  }
  return child;
}

function setUp({ initialStreams = [], rotatingFile, prettyPrint }: LogOptions): undefined {
  if (isSetUp) console.warn("multiple logger reconfigurations");
  isSetUp = true;
  // Opened before the old sinks are closed: when a stream is misconfigured and this throws,
  // logging goes on where it went before.
  const next = [...initialStreams, ...(rotatingFile ? [rotatingFile] : [])].map(openStream);
  if (prettyPrint) {
    const usual = isDevelopment() ? "debug" : "info";
    next.push({ level: levelOf(prettyPrint === true ? usual : prettyPrint), write: writePretty });
  }
  for (const sink of sinks) sink.close?.();
  sinks = next;
  // Pino drops what no sink wants: sinks of debug (20) and info (30) give debug. Including fatal
  // keeps the minimum finite when there are no sinks.
  const lowest = Math.min(...sinks.map((sink) => sink.level), levelOf("fatal"));
  const level = pino.levels.labels[lowest] ?? "info";
  for (const logger of [root, ...children.values()]) logger.level = level;
}

/**
 * Turns one configured stream into a sink; an unknown stream or a missing path throws during the
 * setup, not at the first record.
 */
function openStream(stream: LogStream): Sink {
  const level = levelOf(stream.level ?? "info");
  if (stream.type === "stream") {
    const { stream: target } = stream;
    if (target === "process.stdout") return { level, write: (line) => process.stdout.write(line) };
    if (target === "process.stderr") return { level, write: (line) => process.stderr.write(line) };
    if (typeof target === "object") return { level, write: (line) => target.write(line) };
    throw new Error(`Unknown log stream '${target}'`);
  }
  if (!stream.path) throw new Error(`A log stream of type '${stream.type}' needs a path`);
  const { path } = stream;
  const file = new RotatingFile(path, stream.type === "rotating-file" ? stream : undefined);
  // One complaint per series of failures: a successful write resets it, so a later failure is
  // reported again.
  let isBroken = false;
  const write = (line: string) => {
    try {
      file.write(line);
      isBroken = false;
    } catch (error) {
      // A full disk must not fail what is being logged.
      if (!isBroken) console.error(`${path} can't be written:`, error);
      isBroken = true;
    }
  };
  return { level, write, close: () => file.close() };
}

const colours: { [level: string]: number } = { debug: 90, info: 36, warn: 33, error: 31, fatal: 35 };

/**
 * Parses the JSON line that pino made. The stack, from either error key, follows on lines of its
 * own.
 */
function writePretty(line: string): void {
  const { level, time, module, msg = "", err, error } = JSON.parse(line);
  const stack = (err ?? error)?.stack;
  const label = String(level).toUpperCase().padEnd(5);
  // No escape sequences on Windows; a level without a colour gets 0, the terminal's normal style.
  const mark = process.platform === "win32" ? label : `\x1b[${colours[level] ?? 0}m${label}\x1b[0m`;
  const clock = new Date(time).toLocaleTimeString("sk-SK");
  process.stdout.write(
    `${format("%s %s %s: %s", clock, mark, module ?? "-", msg)}${stack ? `\n${stack}` : ""}\n`,
  );
}

/**
 * The file stream has no path yet, so these streams have to go through initLogger.
 */
export function getDefaultStreams(): LogStream[] {
  return [
    { type: "stream", stream: "process.stdout", level: isDevelopment() ? "debug" : "info" },
    { type: "rotating-file", period: "1d", count: 3 },
  ];
}

/** Sets up the logger from the server's configuration; log files without a path lie in the folder `log`. */
export function initLogger(
  configuration: PathConfiguration & { qz?: { initialStreams?: LogStream[] } },
): void {
  // Configured streams replace the default ones entirely, even when the list is empty.
  const streams = configuration.qz?.initialStreams ?? getDefaultStreams();
  createLogger(
    {
      prettyPrint: isDevelopment() || process.argv.includes("--log-pretty-print"),
      initialStreams: streams.map((stream) => {
        // Only file streams without a path are completed; the rest pass unchanged.
        if (stream.type === "stream" || stream.path) return stream;
        const path = resolveConfigPath(configuration, "log", "olva-hx.log");
        forUI(`log súbor: ${path}`);
        return { ...stream, path };
      }),
    },
    true,
  );
}
