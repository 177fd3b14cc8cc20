/*
 * Starts the server as a real process with the plugin `ozvena` and talks to it through windows, as
 * a workstation would. What the plugin heard is read from its log in the server's folder, and the
 * jobs still open from the queue's database. All tests share `server` and that growing log, so
 * they look at its last line or count from a length taken before. The last test stops, kills and
 * restarts the server in the same folder, and puts each new process into `server`, where
 * `afterAll` finds it.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { hr, r } from "../test/builders.ts";
import { startLimit } from "../test/server.ts";
import { type ServerProcess, startServerProcess } from "../test/server-process.ts";

// The last test starts the server three times.
vi.setConfig({ testTimeout: 3 * startLimit });

/**
 * `data` lists what the plugin gets to see: the `secret` that a window sends below must not turn
 * up in the log. The `result` is what the closed record is later expected to hold as its barcode.
 */
const ozvena = {
  subscribeTo: { HELLO: { where: ["text != ''"] }, DATA_SESSION_CLOSE: null },
  data: ["text", "forPatient"],
  waitForMe: true,
  result: [{ sectionCode: "r", sectionId: "s0", result: { status: 1, barcode: "B123" } }],
};

let server: ServerProcess;
beforeAll(async () => {
  server = await startServerProcess({ plugins: { ozvena } });
});
afterAll(() => server.remove());

/**
 * Without the trim, the newline at the end would leave an empty last line, which JSON.parse
 * refuses.
 */
const heard = (): unknown[] =>
  readFileSync(join(server.root, "ozvena.log"), "utf8")
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line));

/**
 * Opens the file for reading alone and closes it each time, as this is polled while the server
 * works with it. `pluck` gives the bare number in place of a row.
 */
function openJobs(): unknown {
  const store = new Database(join(server.root, "queuedb/jobs.sqlite"), { readonly: true });
  try {
    return store.prepare("SELECT COUNT(*) FROM job").pluck().get();
  } finally {
    store.close();
  }
}

it("answers a window's message in that window alone", async () => {
  const [asking, other] = [await server.openWindow("doktor"), await server.openWindow("doktor")];
  expect(asking.user.identities).toHaveProperty([asking.user.ci]);
  expect(asking.spark).not.toBe(other.spark);

  asking.send("HELLO", { text: "ahoj", secret: 1, patient: { id: "p1" } }, asking.user.ci);
  expect((await asking.next("START")).payload).toMatchObject({ id: "ozvena", processId: "ozvena_1" });
  expect((await asking.next("MESSAGE")).payload).toMatchObject({
    id: "ozvena|answer",
    text: "ahoj ahoj",
    patient: "p1",
  });
  expect((await asking.next("END")).payload).toEqual({ id: "ozvena", processId: "ozvena_1" });
  // That nothing came proves something only once whatever was under way has had time to arrive.
  await other.settled();
  // What is told of patients is for everybody.
  expect(other.frames.filter(({ type }) => type !== "PATIENT_INFO_CHANGED")).toEqual([]);
  expect(heard().at(-1)).toEqual(["HELLO", { text: "ahoj", forPatient: "p1" }]);
});

it("answers a caller who waits: a closed record holds what the plugin said", async () => {
  const window = await server.openWindow("doktor");
  const { id: _id, ...draft } = hr(r("Paralen"));
  const { id } = await window.call("POST", "/hrs", { ...draft, patientId: "p1" });
  await window.call("PATCH", "/hrs", { id, state: 1 });
  const { state, data } = await window.call("GET", `/hrs/${id}`);
  expect([state, data.r[0].value.barcode.value]).toEqual([1, "B123"]);
  expect((await window.next("SAGA_SESSION_CLOSED")).payload.emitterSparkId).toBe(window.spark);
  expect(heard().at(-1)).toEqual(["DATA_SESSION_CLOSE", { forPatient: "p1" }]);
});

it("runs a job after a restart that was open when the process was killed", async () => {
  const { root } = server;
  await server.stop();
  // With `stall` the job is still open when the process is killed.
  server = await startServerProcess({ root, plugins: { ozvena: { ...ozvena, stall: true } } });
  const window = await server.openWindow("doktor");
  const before = heard().length;
  window.send("HELLO", { text: "nezabudni" });
  await expect.poll(heard).toHaveLength(before + 1);
  await server.kill();

  // Once more by the next start, and then never again.
  server = await startServerProcess({ root, plugins: { ozvena } });
  // If the log had 2 lines before, it has 3 after the message and 4 after this start, the last two
  // alike.
  await expect.poll(() => heard().slice(before)).toEqual(Array(2).fill(["HELLO", { text: "nezabudni" }]));
  // A kill before the job is closed would leave it open, and the next start would run it a third
  // time.
  await expect.poll(openJobs).toBe(0);
  await server.kill();
  server = await startServerProcess({ root, plugins: { ozvena } });
  expect(heard()).toHaveLength(before + 2);
});
