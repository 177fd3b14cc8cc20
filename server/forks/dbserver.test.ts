/*
 * Runs the database server as a child process and checks from outside what it promises: confirmed
 * documents survive a kill, and a taken port is reported before the process ends. `start` forks it
 * and waits for the first message that tells how the start went; after that the tests talk to it
 * over its port. Each child is kept in `children`, so that `afterAll` can kill those still running
 * before it removes the folder they write to.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { createConnector } from "../../lib/db/connector.ts";
import { type Database, remoteDatabases } from "../../lib/db/pouch.ts";
import { freePort } from "../../test/server.ts";
import type { ForkMessage } from "../boot/dbserver-forked.ts";

const children: ChildProcess[] = [];
let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "olva-fork-"));
});
afterAll(async () => {
  for (const child of children) child.kill("SIGKILL");
  await rm(folder, { recursive: true, force: true });
});

/**
 * Passes over the "info" message, which the server sends before it tries the port. A child that
 * ends without a word rejects the promise; an exit after the message changes nothing, as the
 * promise is settled by then.
 */
async function start(...options: string[]): Promise<{ child: ChildProcess; last: ForkMessage }> {
  const child = fork(join(import.meta.dirname, "dbserver.ts"), options, {
    execArgv: ["--import", import.meta.resolve("tsx")],
    silent: true,
  });
  children.push(child);
  const last = await new Promise<ForkMessage>((resolve, reject) => {
    child.on("message", (message: ForkMessage) => message.type !== "info" && resolve(message));
    child.on("exit", (code) => reject(new Error(`ended with ${code}`)));
  });
  return { child, last };
}

describe.each(["leveldb", "sqlite"])("the database server as a process of its own, with %s", (adapter) => {
  it("has every document that it confirmed before it was killed", async () => {
    const port = await freePort();
    const options = ["--db-path", join(folder, adapter), "--port", String(port), "--adapter", adapter];
    const confirmed: string[] = [];
    // Writes without end until the killed server makes a request fail. An id such as "0-3-19" is
    // made of writer, turn and place in the batch. It counts as confirmed once the answer has come
    // without an error, so what was stored but never answered is left out.
    const write = async (db: Database, writer: number, bulk: boolean) => {
      for (let n = 0; ; n++) {
        const ids = Array.from({ length: bulk ? 20 : 1 }, (_, i) => `${writer}-${n}-${i}`);
        const results = await db.bulkDocs(ids.map((_id) => ({ _id, text: "x".repeat(500) })));
        confirmed.push(...results.flatMap((result) => (result.error ? [] : result.id)));
      }
    };

    // The second round opens what the first kill left behind. Its writers are 4 to 7 after 0 to 3,
    // so no id comes twice.
    for (let round = 0; round < 2; round++) {
      const { child, last } = await start(...options);
      expect(last).toEqual({ type: "connected", pouchDbUrl: `http://localhost:${port}` });
      const open = remoteDatabases(`http://127.0.0.1:${port}`);
      await createConnector(open).autoupdate([{ name: "hr", database: "ambdata" }]);
      // The kill makes all four writers reject; `allSettled` takes that as their normal end.
      const writing = Promise.allSettled(
        [0, 1, 2, 3].map((writer) => write(open("ambdata"), round * 4 + writer, writer === 0)),
      );
      // Counted from what is confirmed already, so that the second round also gets 200 new ones
      // before its kill.
      const target = confirmed.length + 200;
      while (confirmed.length < target) await new Promise((resolve) => setTimeout(resolve, 5));
      child.kill("SIGKILL");
      // The next start needs the port and the files that this process holds until it is gone.
      await once(child, "exit");
      await writing;
    }

    await start(...options);
    const { rows } = await remoteDatabases(`http://127.0.0.1:${port}`)("ambdata").allDocs();
    const stored = new Set(rows.map((row) => row.id));
    // Looks in one direction only: documents stored without having been confirmed are no failure.
    expect(confirmed.filter((id) => !stored.has(id))).toEqual([]);
    // With hardly anything confirmed, the empty list above would prove nothing.
    expect(confirmed.length).toBeGreaterThan(400);
  }, 120_000);
});

it("says that the port is taken, and ends", async () => {
  const other = createServer().listen(0);
  await once(other, "listening");
  const { port } = other.address() as { port: number };
  const { child, last } = await start("--db-path", join(folder, "taken"), "--port", String(port));
  expect(last).toEqual({ type: "fail", reason: `port "${port}" is already taken` });
  // The child may have ended by now, and its "exit" event would not come a second time; `exitCode`
  // is null as long as it runs.
  const [code] = child.exitCode === null ? await once(child, "exit") : [child.exitCode];
  expect(code).toBe(1);
  other.close();
});
