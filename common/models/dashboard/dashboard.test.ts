/*
 * Drives the dashboard's routes through a running REST app, with mocked exports and reports that
 * stay pending until a test ends them. One app, its files under "tmp" and the mocks' call counts
 * are shared by all tests, so their order matters: the first logs in and sets the statistics, and
 * later ones count on the calls made before them.
 */
import { stat, utimes, writeFile } from "node:fs/promises";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { addDays } from "../../../shared/calendar-helper.ts";
import { dateTimeSlovak } from "../../../shared/time-helper.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { attachment } from "../attachment/model.ts";
import { dashboard } from "./model.ts";

let rest: TestRestApp;
const hxToUI = vi.fn();
/**
 * Shortens each message sent to a window to its severity and text, such as "5 disk je plný".
 */
const messages = () => hxToUI.mock.calls.map(([, { text, severity }]) => `${severity} ${text}`);

/** As if the export and the workbook had been finished then: the day may end while the tests run. */
const dateFiles = async (time: Date) => {
  for (const name of ["ambdata.sqlite", "vystupy/olva.xlsx"])
    await utimes(rest.app.olvaPath("tmp", name), time, time);
};

/** Ends the running export or report. */
let finish = (_error?: Error): void => {};
/**
 * Makes a job that hangs until `finish` is called and writes its file only then; ended with an
 * error, it writes nothing. Each start replaces `finish`, so the tests wait for the call count to
 * rise before they call it.
 */
const work = (write: () => Promise<void>) =>
  vi.fn(async () => {
    await new Promise<void>((resolve, reject) => {
      // The executor runs at once, so a job whose call is counted can already be ended.
      finish = (error) => (error ? reject(error) : resolve());
    });
    await write();
  });
const exportRun = work(() => writeFile(rest.app.olvaPath("tmp", "ambdata.sqlite"), "x"));
const reportRun = work(() => writeFile(rest.app.olvaPath("tmp", "vystupy", "olva.xlsx"), "x"));
const sheets = {
  // The sheet functions echo their arguments, which shows the path and sheet that the route passed
  // on.
  getSheets: async (path: string) => [{ id: "a", filepath: path }],
  convert: async (path: string, sheet?: string) => Buffer.from(JSON.stringify({ path, sheet })),
  // The byte 255 never occurs in UTF-8, so a download that was turned into text on its way would
  // not compare equal.
  download: async () => Uint8Array.from([1, 2, 255]),
};

beforeAll(async () => {
  rest = await startRestApp({ models: [dashboard, attachment], withAccounts: true, settings: { hxToUI } });
});
afterAll(() => rest.close());

it("shows strangers only the fixed numbers", async () => {
  const { body } = await rest.get("/dashboard/data");
  expect(body.vszp.kef.map(({ total, value }: { total: number; value: number }) => total / value)).toEqual([
    6563 / 2191,
    13307 / 815,
    27299 / 576,
    9677 / 1386,
  ]);
  for (const path of [
    "to-sqlite",
    "xlsx-report",
    "list-grids",
    "sheet-to-grid?file=a",
    "sheet-download?file=a",
  ]) {
    expect((await rest.get(`/dashboard/${path}`)).status).toBe(401);
  }
  await rest.loginAs("sestra");
  // Without a workbook to list, the handler never asks for the statistics, which are set only
  // below.
  expect((await rest.get("/dashboard/list-grids")).body).toEqual([]);
  rest.app.set("statistics", {
    exportRecords: exportRun,
    buildOverviews: reportRun,
    sheets,
  });
});

describe("overviews", () => {
  it("are built once at a time, the data below them first", async () => {
    const first = rest.get("/dashboard/xlsx-report");
    // From here the first request hangs in the export, so both guards are taken: the one for
    // reports and the one for exports.
    await expect.poll(() => exportRun.mock.calls.length).toBe(1);
    // Even force=2 starts nothing, because the guard is looked at before the force.
    expect((await rest.get("/dashboard/xlsx-report?force=2")).status).toBe(204);
    expect((await rest.get("/dashboard/to-sqlite")).status).toBe(204);
    finish();
    await expect.poll(() => reportRun.mock.calls.length).toBe(1);
    finish();
    const { fn, fnUrl } = (await first).body;
    expect(fn).toBe(rest.app.olvaPath("tmp", "vystupy", "olva.xlsx"));
    expect(await (await fetch(fnUrl)).text()).toBe("x");
    expect(messages()).toEqual([
      "0 začina sa vytváranie prehľadov...",
      expect.stringMatching(/^1 Zostavy boli vytvorené/),
    ]);
    expect(hxToUI.mock.lastCall?.[1]).toMatchObject({ id: "xlsx-report", grid: true, dialog: true });
  });

  it("are built anew when asked or no longer of today", async () => {
    const calls = () => [exportRun.mock.calls.length, reportRun.mock.calls.length];
    // Gives both files the time `built`, sends the request, ends the expected number of jobs one
    // by one and returns the total calls of export and report.
    const ask = async (force: number, runs: number, built = new Date()) => {
      await dateFiles(built);
      const answer = rest.get(`/dashboard/xlsx-report?force=${force}`);
      // The count starts from the calls so far: after [1, 2], two runs wait for a total of 4 and
      // then 5. A job that is expected but never starts fails the poll.
      for (let done = calls()[0]! + calls()[1]!, end = done + runs; done < end; done++) {
        await expect.poll(() => calls()[0]! + calls()[1]!).toBe(done + 1);
        finish();
      }
      await answer;
      return calls();
    };
    // The totals add up from line to line. With both files of today, force 0 runs nothing, 1 only
    // the report and 2 the export as well; files of yesterday need both without any force.
    expect(await ask(0, 0)).toEqual([1, 1]);
    expect(await ask(1, 1)).toEqual([1, 2]);
    expect(await ask(2, 2)).toEqual([2, 3]);
    expect(await ask(0, 2, addDays(new Date(), -1))).toEqual([3, 4]);

    // Built anew of older data, they are as old as these.
    const morning = new Date(new Date().setHours(0, 0, 1, 0));
    // One second past midnight still counts as today, so the export stays and only the forced
    // report runs, then takes over the export's time.
    expect(await ask(1, 1, morning)).toEqual([3, 5]);
    const { mtime } = await stat(rest.app.olvaPath("tmp", "vystupy", "olva.xlsx"));
    expect(mtime).toEqual(morning);
    expect(messages().at(-1)).toContain(`z údajov z ${dateTimeSlovak(morning)}`);
  });

  it("tell why they failed, and can be asked for again", async () => {
    hxToUI.mockClear();
    await dateFiles(new Date());
    const failing = rest.get("/dashboard/xlsx-report?force=1");
    // The sixth report: the tests above made five, so a run added there changes this number.
    await expect.poll(() => reportRun.mock.calls.length).toBe(6);
    finish(new Error("disk je plný"));
    expect((await failing).status).toBe(204);
    expect(messages().at(-1)).toBe("5 disk je plný");
    await dateFiles(new Date());
    // Both files are of today, so no job has to be ended; the status 200 shows that the failure
    // released the guard.
    expect((await rest.get("/dashboard/xlsx-report")).status).toBe(200);
  });
});

it("gives sheets of the practice's workbooks only", async () => {
  const file = rest.app.olvaPath("tmp", "vystupy", "olva.xlsx");
  // Somebody has it open in Excel.
  await writeFile(rest.app.olvaPath("tmp", "vystupy", "~$olva.xlsx"), "sestra");
  expect((await rest.get("/dashboard/list-grids")).body).toEqual([{ id: "a", filepath: file }]);
  const open = (path: string) =>
    rest.get(`/dashboard/sheet-to-grid?sheet=a&file=${encodeURIComponent(path)}`);
  expect((await open(file)).body).toEqual({ path: file, sheet: "a" });
  // None of these lies directly in the folder: the second climbs to "tmp/secret.xlsx", and "." is
  // the folder itself, whose parent is another one.
  for (const path of [rest.app.olvaPath("config.json"), `${file}/../../secret.xlsx`, "", "."]) {
    expect((await open(path)).status).toBeGreaterThanOrEqual(400);
  }
  const download = await fetch(`${rest.url}/dashboard/sheet-download?file=olva.xlsx`, {
    headers: rest.headers,
  });
  expect(new Uint8Array(await download.arrayBuffer())).toEqual(Uint8Array.from([1, 2, 255]));
  expect(download.headers.get("content-type")).toBe("application/octet-stream");
});
