import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { demoLogins, demoSettings, installDemo, type Login } from "../demo/install.ts";

const entry = join(import.meta.dirname, "../server/server.ts");

/** What runs the sources of a server as they are, for as long as the test runs. */
export const serverFlags: readonly string[] = [
  "--import",
  import.meta.resolve(`./end-with-parent.mjs?test=${process.pid}`),
  "--import",
  import.meta.resolve("tsx"),
];

/** Milliseconds that a server may take to start while the whole machine is busy. A test waits so long for each one. */
export const startLimit = 120_000;

export interface TestServer {
  /** "http://127.0.0.1:<port>" */
  url: string;
  /** The address of the document databases. */
  dbUrl: string;
  /** The data root. Start another server with it to see what a restart finds. */
  root: string;
  logins: Login[];
  process: ChildProcess;
  /** All that the server wrote so far. */
  output(): string;
  login(username: string): Promise<{ id: string; userId: string }>;
  /** Ends the server: asked by default, "SIGKILL" as a power cut would. */
  stop(signal?: NodeJS.Signals): Promise<void>;
  /** Ends it and removes its data. */
  remove(): Promise<void>;
}

export interface TestServerOptions {
  /** A data root from an earlier run; else an empty one is made. */
  root?: string;
  /** Start with the demo practice; its password is "heslo" for everybody. */
  demo?: boolean;
  /** Server settings. */
  settings?: {
    [key: string]: unknown;
    pouchdb?: { adapter?: string; port?: number };
    qz?: { [key: string]: unknown };
    /** Only plugins that stand here are loaded. */
    hxplugins?: { plugins: { [key: string]: object } };
  };
  env?: { [name: string]: string };
}

/**
 * A server takes seconds until it listens. By then the system could have given any port of its own choice to somebody
 * else, so these lie below them, and each test process has its own.
 */
const portsOfProcess = 3000;
const firstPort = 11_000 + (Number(process.env["VITEST_POOL_ID"] ?? 0) % 7) * portsOfProcess;
let lastPort = Math.floor(Math.random() * portsOfProcess);

const isFree = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const server = createServer().once("error", () => resolve(false));
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(true)));
  });

export async function freePort(): Promise<number> {
  // Several may ask at once: what they have taken meanwhile is not this one's.
  let port: number;
  do {
    lastPort = (lastPort + 1) % portsOfProcess;
    port = firstPort + lastPort;
  } while (!(await isFree(port)));
  return port;
}

/** A data server as a process of its own, on free ports and over a data folder of its own. */
export async function startServer({
  root,
  demo,
  settings,
  env,
}: TestServerOptions = {}): Promise<TestServer> {
  const data = root ?? join(mkdtempSync(join(tmpdir(), "olva-server-")), "data");
  if (demo) installDemo(data, { password: "heslo" });
  mkdirSync(data, { recursive: true });
  const [port, dbPort] = [await freePort(), await freePort()];
  const overrides = join(data, "..", `settings-${port}.json`);
  const configuration = {
    host: "127.0.0.1",
    port,
    mdns: { interface: "127.0.0.1", bind: "0.0.0.0" },
    ...settings,
    pouchdb: { port: dbPort, ...settings?.pouchdb },
    // Each server would write 64 MB.
    qz: { olvaPathMap: { root: data }, diskReserve: false, ...demoSettings(data).qz, ...settings?.qz },
  };
  writeFileSync(overrides, JSON.stringify(configuration));

  const { NODE_ENV: _, OLVA_DB_REMOTE: _remote, VITEST: _vitest, ...inherited } = process.env;
  const child = spawn(process.execPath, [...serverFlags, entry], {
    env: {
      ...inherited,
      HOME: join(data, ".."),
      programdata: join(data, ".."),
      OLVA_CONFIG_OVERRIDE: overrides,
      HXPLUGINS: Object.keys(settings?.hxplugins?.plugins ?? {}).join(),
      ...env,
    },
    stdio: ["ignore", "pipe", "pipe", "ipc"],
  });
  let output = "";
  for (const stream of [child.stdout, child.stderr])
    stream?.on("data", (chunk: Buffer) => {
      output += chunk;
    });
  const closed = once(child, "close");
  const url = await new Promise<string>((resolve, reject) => {
    child.on("message", (message: { msg: string; url?: string }) => {
      if (message.msg === "started" && message.url) resolve(message.url);
    });
    child.once("close", (code) => reject(new Error(`The server ended with ${code}:\n${output}`)));
  });

  const logins = demoLogins(data);
  const stop = async (signal?: NodeJS.Signals) => {
    if (child.exitCode === null && child.signalCode === null) {
      if (signal || !child.connected) child.kill(signal);
      else child.send({ action: "stop" });
    }
    await closed;
  };
  return {
    url,
    dbUrl: `http://127.0.0.1:${dbPort}`,
    root: data,
    logins,
    process: child,
    output: () => output,
    stop,
    async login(username) {
      const password = logins.find((login) => login.username === username)?.password;
      const answer = await fetch(`${url}/api/accounts/login`, {
        method: "POST",
        headers: { "content-type": "application/json" },
        body: JSON.stringify({ username, password }),
      });
      if (!answer.ok) throw new Error(`${username} can't log in: ${answer.status}\n${output}`);
      return answer.json() as Promise<{ id: string; userId: string }>;
    },
    async remove() {
      await stop();
      rmSync(join(data, ".."), { recursive: true, force: true });
    },
  };
}
