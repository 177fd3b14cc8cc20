/*
 * Checks the log files on a real disk: rotation over restarts and over midnight, a target that
 * can't be written, and loggers older than the configuration. Setting up the logger changes state
 * of the whole module, so the last two tests each configure it anew with a folder of their own.
 */
import { mkdtempSync, readdirSync, readFileSync, utimesSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, describe, expect, it, vi } from "vitest";
import { createLogger, initLogger } from "./logger.ts";
import { RotatingFile } from "./rotating-file.ts";

/**
 * A new folder for each use, so the file counts are exact.
 */
const folder = () => mkdtempSync(join(tmpdir(), "olva-log-"));

afterEach(() => {
  vi.useRealTimers();
});

describe("log files", () => {
  it("a computer that is switched off every night still keeps only the last days", () => {
    const path = join(folder(), "olva-hx.log");
    vi.useFakeTimers();
    for (let day = 1; day <= 6; day++) {
      const now = new Date(2024, 4, day, 8);
      vi.setSystemTime(now);
      // A new object each day stands for a restart; nothing is remembered but the files.
      const file = new RotatingFile(path, { period: "1d", count: 3 });
      file.write(`day ${day}\n`);
      file.close();
      // The file system stamps files by the real clock, so the faked day has to be set by hand.
      utimesSync(path, now, now);
    }
    const names = readdirSync(join(path, "..")).sort();
    // The current file and three older ones; days 1 and 2 are gone.
    expect(names).toHaveLength(4);
    expect(names.map((name) => readFileSync(join(path, "..", name), "utf8"))).toEqual([
      "day 6\n",
      "day 3\n",
      "day 4\n",
      "day 5\n",
    ]);
  });

  it("one that runs over midnight begins a new file", () => {
    const path = join(folder(), "olva-hx.log");
    vi.useFakeTimers({ now: new Date(2024, 4, 1, 23, 59) });
    const file = new RotatingFile(path, { period: "1d" });
    file.write("before\n");
    utimesSync(path, new Date(), new Date());
    vi.setSystemTime(new Date(2024, 4, 2, 0, 1));
    file.write("after\n");
    expect(readFileSync(path, "utf8")).toBe("after\n");
    expect(readdirSync(join(path, ".."))).toHaveLength(2);
  });
});

it("a log that can't be written fails nobody", () => {
  const complaint = vi.spyOn(console, "error").mockImplementation(() => {});
  const root = folder();
  // The path is a folder, so each write to it as a file fails.
  initLogger({ qz: { olvaPathMap: { root }, initialStreams: [{ type: "file", path: root }] } });
  for (let i = 0; i < 3; i++) createLogger("full").info("call");
  // Three failed calls in a row make a single complaint.
  expect(complaint).toHaveBeenCalledOnce();
  complaint.mockRestore();
});

it("a logger made before the configuration was read writes where the configuration says", () => {
  const early = createLogger("early");
  const root = folder();
  initLogger({ qz: { olvaPathMap: { root }, initialStreams: [{ type: "file", level: "debug" }] } });
  // The level debug was off when this logger was made; the setup has to lower it for existing
  // loggers too.
  early.debug({ req: { method: "GET", url: "/api/hrs?a=1&access_token=secret&token=secret2&b=2" } }, "call");
  early.error(new Error("broken"), "what failed");
  expect(createLogger("early")).toBe(early);

  // Can be read at once, since the lines are written synchronously.
  const lines = readFileSync(join(root, "log/olva-hx.log"), "utf8").trim().split("\n");
  const [call, failure] = lines.map((line) => JSON.parse(line));
  expect(call).toMatchObject({ name: "olva-hx", module: "early", level: "debug", msg: "call" });
  expect(call.req.url).toBe("/api/hrs?a=1&access_token=***&token=***&b=2");
  expect(failure).toMatchObject({ level: "error", msg: "what failed", err: { message: "broken" } });
  expect(failure.err.stack).toContain("logger.test");
});
