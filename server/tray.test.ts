/*
 * Starts the tray program as a process of its own and follows it by its output and exit code. Each
 * test has a fresh folder, which serves as home, holds the settings and receives the data. `start`
 * writes the settings, spawns the program and notes it in `started`, from which the cleanup kills
 * what still runs. On Linux a script takes the place of the program that shows messages, and
 * leaves its text in a file for the tests.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { freePort, serverFlags, startLimit } from "../test/server.ts";

vi.setConfig({ testTimeout: 2 * startLimit });

let folder: string;
let started: ChildProcess[];
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "olva-tray-"));
  started = [];
});
afterEach(async () => {
  for (const child of started) {
    // A process that has ended won't emit "close" again, so waiting for it would never finish.
    if (child.exitCode !== null || child.signalCode !== null) continue;
    child.kill("SIGKILL");
    // The folder may only go once nobody writes to it any more.
    await once(child, "close");
  }
  rmSync(folder, { recursive: true });
});

/** Starts the program as a user without a desktop session would. */
async function start(settings: object | string = {}, more: NodeJS.ProcessEnv = {}, flags = serverFlags) {
  // An object replaces whole sections, so `{ ezdravie: null }` leaves the others as they are. A
  // string becomes the text of the file itself, which allows settings that don't parse. Unless
  // `port` is given, each start gets other ports; what two starts share is the folder.
  const configuration = {
    host: "127.0.0.1",
    port: await freePort(),
    pouchdb: { port: await freePort() },
    mdns: { interface: "127.0.0.1", bind: "0.0.0.0" },
    qz: { olvaPathMap: { root: join(folder, "data") }, diskReserve: false },
    ...(typeof settings === "object" && settings),
  };
  mkdirSync(join(folder, "olva"), { recursive: true });
  const text = typeof settings === "string" ? settings : JSON.stringify(configuration);
  writeFileSync(join(folder, "olva/olva-hx.config"), text);
  // Built from scratch, so that a `DISPLAY` of whoever runs the tests doesn't get in.
  const env = { PATH: process.env["PATH"], HOME: folder, programdata: folder, ...more };
  const child = spawn(process.execPath, [...flags, join(import.meta.dirname, "tray.ts")], {
    env,
    stdio: ["ignore", "pipe", "pipe"],
  });
  started.push(child);
  let output = "";
  for (const stream of [child.stdout, child.stderr])
    stream.on("data", (chunk) => {
      output += chunk;
    });
  // "close" comes after both streams have ended, so `output` is complete by then; "exit" could
  // come earlier.
  const ended = once(child, "close").then(([code]) => code as number);
  // Waits for more output or for the end, whichever is first. A program that ends without the text
  // fails the test at once and shows what it wrote, instead of running into the time limit.
  const written = async (text: string) => {
    while (!output.includes(text)) {
      const code = await Promise.race([once(child.stdout, "data").then(() => undefined), ended]);
      if (code !== undefined) throw new Error(`ended with ${code} without "${text}":\n${output}`);
    }
  };
  return { child, output: () => output, written, ended };
}

it("serves without a desktop, and only once", async () => {
  const first = await start();
  await first.written("lokálny server je naštartovaný [UI]");
  // The folder was empty.
  expect(first.output()).toContain("Nikto sa nemôže prihlásiť");
  await first.written("Prax nemá žiadneho lekára");
  expect(first.output().match(/no icon in the tray: .*/g)).toHaveLength(1);

  // Uses the folder of the first, which is still running. The second has to leave with 0 and the
  // first has to stay.
  const second = await start();
  expect(await second.ended).toBe(0);
  expect(second.output()).toContain("dátový server už bol spustený samostatne [UI]");
  expect(first.child.exitCode).toBe(null);
});

it("ends with an error when the server can't start", async () => {
  const { ended, output } = await start({ ezdravie: null });
  expect(await ended).toBe(1);
  expect(output()).toContain("no section 'ezdravie'");
});

describe.runIf(process.platform === "linux")("on a screen, a server that can't start", () => {
  /** Stands in for the system's program for messages, which stays until somebody has read them. */
  const reader =
    '#!/bin/sh\necho "$$ $*" > "$HOME/said.new"\nmv "$HOME/said.new" "$HOME/said"\nexec sleep 600\n';
  // Empty until the message is there, so it can be polled. The script renames its finished file,
  // so no half-written text is ever read. The text starts with the script's process id, which
  // `exec` passes on to `sleep`.
  const said = () => (existsSync(join(folder, "said")) ? readFileSync(join(folder, "said"), "utf8") : "");
  const startOnScreen = (settings: object | string) => {
    mkdirSync(join(folder, "bin"), { recursive: true });
    writeFileSync(join(folder, "bin/zenity"), reader, { mode: 0o755 });
    // The folder with the script comes first in `PATH`, so it is found before an installed zenity.
    const env = { DISPLAY: ":none", PATH: `${folder}/bin:${process.env["PATH"]}` };
    // The other flags would end the message, whose parent has gone.
    return start(settings, env, ["--import", import.meta.resolve("tsx")]);
  };
  // The message outlives the program and isn't in `started`. Its number has to be read while the
  // folder exists; without a message `parseInt` gives NaN and nothing is killed.
  afterEach(() => {
    const reading = Number.parseInt(said(), 10);
    if (reading) process.kill(reading);
  });

  it("says why, and the next one starts while the message is open", async () => {
    // Keeps a port busy that the server is then told to use.
    const other = createServer().listen(0, "127.0.0.1");
    await once(other, "listening");
    const { port } = other.address() as { port: number };
    expect(await (await startOnScreen({ port })).ended).toBe(1);
    await expect.poll(said).toContain(`Server sa nespustil: port ${port} už používa iný program.`);
    // Frees the port, so the next start with the same number can succeed.
    other.close();
    await (await start({ port })).written("lokálny server je naštartovaný [UI]");
    // Signal 0 only asks whether the process exists, and throws if it doesn't: the message is
    // still open.
    expect(process.kill(Number.parseInt(said(), 10), 0)).toBe(true);
  });

  it("says which settings can't be read", async () => {
    expect(await (await startOnScreen("{ port: 1")).ended).toBe(1);
    await expect.poll(said).toContain("Server sa nespustil: nastavenia sa nedajú prečítať.");
    expect(said()).toContain("olva/olva-hx.config");
  });

  // The exit code wraps at 256: 677 − 2 × 256 = 165.
  it("says that a restore was cut off", async () => {
    mkdirSync(join(folder, "data"));
    writeFileSync(join(folder, "data/restore-unfinished.json"), "{}");
    // Systems keep the low eight bits of 677.
    expect(await (await startOnScreen({})).ended).toBe(165);
    await expect.poll(said).toContain("Obnova zo zálohy nebola dokončená. Spustite ju znova.");
  });
});
