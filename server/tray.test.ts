import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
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
    if (child.exitCode !== null || child.signalCode !== null) continue;
    child.kill("SIGKILL");
    await once(child, "close");
  }
  rmSync(folder, { recursive: true });
});

/** Starts the program as a user without a desktop session would. */
async function start(settings: object = {}) {
  const configuration = {
    host: "127.0.0.1",
    port: await freePort(),
    pouchdb: { port: await freePort() },
    mdns: { interface: "127.0.0.1", bind: "0.0.0.0" },
    qz: { olvaPathMap: { root: join(folder, "data") } },
    ...settings,
  };
  mkdirSync(join(folder, "olva"), { recursive: true });
  writeFileSync(join(folder, "olva/olva-hx.config"), JSON.stringify(configuration));
  const env = { PATH: process.env["PATH"], HOME: folder, programdata: folder };
  const child = spawn(process.execPath, [...serverFlags, join(import.meta.dirname, "tray.ts")], {
    env,
    stdio: ["ignore", "pipe", "pipe"],
  });
  started.push(child);
  let output = "";
  for (const stream of [child.stdout, child.stderr])
    stream.on("data", (chunk) => {
      output += chunk;
    });
  const ended = once(child, "close").then(([code]) => code as number);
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
  expect(first.output().match(/no icon in the tray: .*/g)).toHaveLength(1);

  const second = await start();
  expect(await second.ended).toBe(0);
  expect(second.output()).toContain("dátový server už bol spustený samostatne [UI]");
  expect(first.child.exitCode).toBe(null);
});

it("ends with an error when nobody could see that the server does not serve", async () => {
  const { ended, output } = await start({ ezdravie: null });
  expect(await ended).toBe(1);
  expect(output()).toContain("no section 'ezdravie'");
});
