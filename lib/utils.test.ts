/*
 * Checks the helpers of `utils.ts` against real files, clocks and child processes rather than
 * mocks. Archives are made with the system's `tar` and `bzip2`, which must be installed, and
 * unpacked in fresh temporary folders. The other tests compare plain values, record the frames
 * passed to a fake application, or wait for real timers. The month test also depends on the time
 * zone in which it runs.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import type { IncomingMessage } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import type { ServerApp } from "./application.ts";
import * as utils from "./utils.ts";

const folder = () => mkdtempSync(join(tmpdir(), "olva-utils-"));
/**
 * Turns the callback form into a promise, so that a test can await it or expect a rejection.
 */
const untarBz2 = (archive: string, target: string) =>
  new Promise<void>((resolve, reject) => {
    utils.untarBz2ToFolder(archive, target, (error) => (error ? reject(error as Error) : resolve()));
  });

describe("archives", () => {
  it("unpacks files and folders, but nothing that leaves the folder or leads out of it", async () => {
    const source = folder();
    mkdirSync(join(source, "in/deep"), { recursive: true });
    // The letter takes two bytes in UTF-8, so the file has 200,000 bytes but 100,000 characters; a
    // damaged or cut copy would show in the length.
    writeFileSync(join(source, "in/deep/liek.json"), "ľ".repeat(100_000));
    writeFileSync(join(source, "evil.txt"), "evil");
    symlinkSync("/etc/hostname", join(source, "in/link"));
    const archive = join(folder(), "a.tar.bz2");
    // `-P` keeps the "../" in the member name, which tar would otherwise strip, so the archive
    // really holds an entry that points above its folder.
    execFileSync("tar", ["-cjPf", archive, "-C", join(source, "in"), "deep", "link", "../evil.txt"]);

    // The target doesn't exist yet and has a fresh parent, so an "evil.txt" beside it could only
    // come from the archive.
    const target = join(folder(), "out");
    await untarBz2(archive, target);
    expect(readFileSync(join(target, "deep/liek.json"), "utf8")).toHaveLength(100_000);
    expect(existsSync(join(target, "link"))).toBe(false);
    expect(existsSync(join(target, "evil.txt"))).toBe(false);
    expect(existsSync(join(target, "../evil.txt"))).toBe(false);
  });

  it("reads a compressed JSON file, and reports a cut one", async () => {
    const file = join(folder(), "data.json");
    // The multiplication scatters the numbers in the names, which leaves the text less repetitive
    // and the compressed file long enough to be cut at 20,000 bytes.
    const items = Array.from({ length: 50_000 }, (_, id) => ({ id, name: `čaj ${(id * 7919) % 10007}` }));
    writeFileSync(file, JSON.stringify(items));
    // bzip2 replaces the file by one with ".bz2" added, which frees the plain name for the cut
    // copy below.
    execFileSync("bzip2", [file]);
    expect(await utils.readJsonFromBZ2(`${file}.bz2`)).toEqual(items);

    writeFileSync(file, new Uint8Array(readFileSync(`${file}.bz2`).subarray(0, 20_000)));
    await expect(utils.readJsonFromBZ2(file)).rejects.toThrow("can't be unpacked");
    await expect(untarBz2(file, join(folder(), "x"))).rejects.toThrow();
  });
});

describe("months by the local clock", () => {
  it("names the month of a date and its first and last moment", () => {
    expect(utils.dateToMonthId("2019/03")).toBe("2019/03");
    // Half an hour before midnight UTC is already March only where the clock is at least 30
    // minutes ahead of UTC; in UTC itself this would be "2019/02".
    expect(utils.dateToMonthId("2019-02-28T23:30:00Z")).toBe("2019/03");
    expect(utils.dateToMonthId(undefined)).toBeUndefined();
    // `Date` counts months from 0, so 1 is February, which has 29 days in 2020.
    expect(utils.monthIdToObdobie("2020/02")).toEqual({
      from: new Date(2020, 1, 1),
      to: new Date(2020, 1, 29, 23, 59, 59, 999),
    });
    expect(utils.monthIdToObdobie("")).toBe(false);
    expect(utils.monthToString("2019/01")).toBe("január 2019");
  });
});

describe("numbers and codes", () => {
  // The calls run while the table is built, so one that throws stops the whole file from being
  // collected instead of failing its own row. `toEqual` takes NaN as equal to NaN.
  it.each<[string, unknown, unknown]>([
    ["toFloat takes a decimal comma", utils.toFloat("12,5"), 12.5],
    ["toFloat of nothing", utils.toFloat(undefined), 0],
    ["toFloat of a word", utils.toFloat("abc"), Number.NaN],
    ["parseFloat refuses a comma", utils.parseFloat("12,5"), null],
    ["parseFloat of a word, rounded", utils.parseFloat("abc", 2), 0],
    ["parseFloat rounds halves up", utils.parseFloat("1.005", 2), 1.01],
    ["parseFloat of an empty text", utils.parseFloat(""), Number.NaN],
    ["the practice after the last @", utils.parsePzsKodFromIdentity("a@b@P1"), "P1"],
    ["a code without @", utils.parsePzsKodFromIdentity("P1"), "P1"],
    [
      "an IBAN written in groups",
      utils.parseIban("SK31 1200 0000 1987 4263 7541"),
      { bankCode: "1200", account: "0000198742637541" },
    ],
    [
      "whole numbers stand first in a sorted map",
      Object.keys(utils.sortObjectPropertiesByKey({ b: 1, a: 1, "10": 1, "9": 1 })),
      ["9", "10", "a", "b"],
    ],
  ])("%s", (_name, value, expected) => expect(value).toEqual(expected));
});

// The status passed is undefined, so the default 422 applies.
it("an error for the caller keeps only the message of another error", () => {
  const error = utils.makeHxError(Object.assign(new TypeError("zle"), { code: "E1" }), undefined, { a: 1 });
  expect(error).toMatchObject({ message: "zle", status: 422, details: { a: 1 } });
  expect(error).not.toHaveProperty("code");
});

// "a" and "b" are dropped because they come without a request and aren't meant for all. "c" goes
// out without an emitter, "d" with the one read from the headers.
it("a message for one window needs the request that says which", () => {
  const sent: unknown[][] = [];
  const app = {
    get:
      () =>
      (...frame: unknown[]) =>
        sent.push(frame),
  } as unknown as ServerApp;
  const req = { headers: { spark: "s1", identity: "A@P" } };
  utils.sendMessageToUi({ text: "a" }, utils.deliverTo.onlyForEmitter, undefined, app);
  utils.sendMessageToUi({ text: "b" }, undefined, undefined, app);
  utils.sendMessageToUi({ text: "c" }, utils.deliverTo.toAll, undefined, app);
  utils.sendMessageToUi({ text: "d" }, utils.deliverTo.toAllExceptEmitter, req, app);
  expect(sent).toEqual([
    ["MESSAGE", { text: "c" }, undefined, 0],
    ["MESSAGE", { text: "d" }, { spark: "s1", identity: "A@P" }, 2],
  ]);
});

it("believes a proxy's headers only when proxies are trusted", () => {
  // A chain of proxies lists several schemes; the first counts, whatever its case.
  const headers = { host: "a:3000", "x-forwarded-host": "olva.sk", "x-forwarded-proto": "HTTPS, http" };
  const req = { headers, socket: {} } as unknown as IncomingMessage;
  expect(utils.hostURL(req)).toBe("http://a:3000");
  expect(utils.hostURL(req, { proxy: true })).toBe("https://olva.sk");
});

it("times repeated work", async () => {
  let ticks = 0;
  const marks = utils.movingMarky(60_000, () => ticks++);
  // The longer pause comes first: the second, shorter one must lower the average to about 32 ms
  // but leave the maximum and its start data as they were.
  for (const pause of [60, 5]) {
    marks.start("query", 1, { pause });
    await new Promise((resolve) => setTimeout(resolve, pause));
    marks.stop("query");
  }
  marks.stop("never started");
  const stats = marks.getStats()["query"];
  expect(stats?.maxStartData).toEqual({ pause: 60 });
  expect(Number.parseInt(stats?.movingAvg ?? "", 10)).toBeLessThan(Number.parseInt(stats?.max ?? "", 10));
  // Two stops fall within one interval of a minute, so the callback runs for the first alone.
  expect(ticks).toBe(1);
  // 86,400,000 + 3,600,000 + 60,000 + 1,500 ms.
  expect(utils.humanDuration(90_061_500)).toBe("1d 1h 1m 1.5s");
});
