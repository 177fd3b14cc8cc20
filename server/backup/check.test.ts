/*
 * Drives `BackupCheck` through whole days without a real backup: the clock is set by hand, and a
 * fake tool in place of `forkTool` ends with the code that a test picks. Each test gets a new data
 * root in the temporary folder, where the date of the last backup and the scripts lie as real
 * files. Timers have to be faked before `watch` is called, or its interval would be a real one.
 * After the clock has been moved, `settle` lets the looks finish, and then the tests count the
 * starts of the tool, the messages in `hxToUI` and the texts in `said`.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ServerApp } from "../../lib/application.ts";
import { BackupCheck, type BackupSettings, substitutePath, wantedBackups } from "./check.ts";
import { busy, diskAway, diskFull, type RunningTool } from "./fork.ts";
import { noteBackup } from "./last-backup.ts";

let root: string;
const said: string[] = [];
const hxToUI = vi.fn();
/**
 * Both paths and settings read `root` when they are called, so this one object serves all tests.
 * `forUI` has to work without its object, because `#runTool` takes it out of the app.
 */
const app = {
  olvaPath: (...names: string[]) => join(root, ...names),
  get: (key: string) =>
    ({ qz: { olvaPathMap: { root } }, pouchdb: { port: 5984 }, hxToUI })[key as "qz" | "pouchdb" | "hxToUI"],
  forUI: (text: string) => said.push(text),
} as unknown as ServerApp;

// Clearing `looks` matters as well: `settle` would otherwise wait for looks of an earlier test.
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "olva-check-"));
  said.length = 0;
  hxToUI.mockClear();
  looks.mockClear();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true });
});

/**
 * Local time, and months count from zero: `at(10)` is the tenth of March at seven.
 */
const at = (day: number, hour = 7, minute = 0) => new Date(2026, 2, day, hour, minute);
const never = new Promise<never>(() => {});
const buildIn: BackupSettings = { buildIn: true, target: "/zalohy" };
/**
 * The spy still calls the real method. It is there for its results, the promises that `settle`
 * waits for.
 */
const looks = vi.spyOn(BackupCheck.prototype, "checkTheNeed");
/** Ends when a step has done what follows from the files that it reads. */
async function settle(): Promise<void> {
  await Promise.all(looks.mock.results.map(({ value }) => value));
  // `#look` goes on after `checkTheNeed` has answered, to start the tool or send the message.
  // `setImmediate` isn't among the faked timers, so this turn really comes.
  await nextTurn();
}

// Ages are rounded up to whole days: 23 hours make 1, which isn't more than 1, while 25 hours make
// 2. Zero `days` count as 1, and two days are within 3.
it.each<[string, Partial<BackupSettings>, string | undefined, boolean]>([
  ["before the first backup", {}, undefined, true],
  ["after 23 hours", {}, String(at(9, 8)), false],
  ["after 25 hours", { days: 0 }, String(at(9, 6)), true],
  ["within the given days", { days: 3 }, String(at(8)), false],
  ["when its date can't be read", {}, "Mon Ja", true],
])("%s a backup is due or not", async (_, settings, date, isDue) => {
  vi.useFakeTimers({ now: at(10), toFake: ["Date"] });
  if (date !== undefined) writeFileSync(join(root, "backup-ts.dat"), date);
  expect(await new BackupCheck(app, settings).checkTheNeed()).toBe(isDue);
  // The constructor looks for the script, so it must exist before the second `BackupCheck` is
  // made.
  writeFileSync(join(root, "zaloha-kontrola.sh"), "");
  expect(await new BackupCheck(app, { ...settings, check: true }).checkTheNeed()).toBe(false);
});

it("a computer switched on at seven each day has a backup of each day, and nobody is told to make one", async () => {
  const days: number[] = [];
  let noted: Promise<void> | undefined;
  const tool = (): RunningTool => {
    days.push(new Date().getDate());
    return {
      safe: Promise.resolve(),
      ended: new Promise((resolve) => {
        setTimeout(() => {
          // The date is written before the tool ends, so no look can find an ended tool beside the
          // old date.
          noted = noteBackup(root).then(() => resolve(0));
        }, 30_000);
      }),
    };
  };
  for (let day = 1; day <= 10; day++) {
    // Each day has a new `BackupCheck`, as after a start of the server, so yesterday's try isn't
    // remembered. A backup noted at 7:00:30 is less than 24 hours old at seven the next day and
    // not yet due. The look at 7:03 then has to start the tool.
    vi.useFakeTimers({ now: at(day), toFake: ["Date", "setInterval", "clearInterval", "setTimeout"] });
    const check = new BackupCheck(app, buildIn, tool);
    check.watch();
    if (await check.checkTheNeed()) await check.execBackup();
    for (let minute = 0; minute < 60; minute++) {
      // Steps of a minute leave room for file work between two looks. One jump over the hour would
      // fire them all before the first had read its date.
      vi.advanceTimersByTime(60_000);
      // The clock stands while files are read and written.
      await noted;
      await settle();
    }
    // Otherwise the interval of yesterday's check would go on looking beside the new one.
    vi.clearAllTimers();
  }
  expect(days).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
  expect(hxToUI).not.toHaveBeenCalled();
});

it("people are told when the tool has failed, which is tried again a day later", async () => {
  vi.useFakeTimers({ now: at(1), toFake: ["Date", "setInterval"] });
  // As `safe` never comes, `execBackup` returns only once the end of the tool has been told.
  const tool = vi.fn((): RunningTool => ({ safe: never, ended: Promise.resolve(666) }));
  const check = new BackupCheck(app, buildIn, tool);
  check.watch();
  await check.execBackup();
  expect(said.at(-1)).toBe("interný zálohovací systém skončil s chybou (666)");
  vi.advanceTimersByTime(180_000);
  await settle();
  expect(hxToUI.mock.lastCall?.slice(0, 2)).toEqual([
    "MESSAGE",
    { id: "hx_backup", text: "Vykonajte zálohu databázy. Manuálne.", severity: 5 },
  ]);
  expect(tool).toHaveBeenCalledTimes(1);
  // Setting the clock fires no timer, so the look comes with the next three minutes, at 7:03, more
  // than a day after the try.
  vi.setSystemTime(at(2));
  vi.advanceTimersByTime(180_000);
  await settle();
  expect(tool).toHaveBeenCalledTimes(2);
});

it.each([
  [diskAway, "Disk so zálohami nie je pripojený: /zalohy", "Pripojte disk so zálohami.", 15],
  [diskFull, "Na disku so zálohami nie je miesto: /zalohy", "Na disku so zálohami nie je miesto.", 60],
])("%s: people are told, and the next try comes soon", async (outcome, failure, reminder, minutes) => {
  vi.useFakeTimers({ now: at(1), toFake: ["Date", "setInterval"] });
  const tool = vi.fn((): RunningTool => ({ safe: never, ended: Promise.resolve(outcome) }));
  const check = new BackupCheck(app, buildIn, tool);
  check.watch();
  await check.execBackup();
  expect(said.at(-1)).toBe(failure);
  vi.advanceTimersByTime(180_000);
  await settle();
  expect(hxToUI.mock.lastCall?.[1]).toMatchObject({ text: `Vykonajte zálohu databázy. ${reminder}` });
  expect(tool).toHaveBeenCalledTimes(1);
  // Three minutes have passed already, so with 15 this adds 12 and ends at 7:15, just when the
  // pause is over. The looks fired on the way go on only after the clock has stopped there: the
  // first tries again, and the others find that try fresh.
  vi.advanceTimersByTime((minutes - 3) * 60_000);
  await settle();
  expect(tool).toHaveBeenCalledTimes(2);
});

it("nobody is told to make a backup while the tool of an earlier server makes it, unless that takes too long", async () => {
  vi.useFakeTimers({ now: at(1), toFake: ["Date", "setInterval"] });
  const tool = vi.fn((): RunningTool => ({ safe: never, ended: Promise.resolve(busy) }));
  const check = new BackupCheck(app, buildIn, tool);
  check.watch();
  await check.execBackup();
  const lookAt = async (hour: number, minute: number) => {
    vi.setSystemTime(at(1, hour, minute));
    vi.advanceTimersByTime(180_000);
    await settle();
    return [tool.mock.calls.length, hxToUI.mock.calls.length];
  };
  // The looks come three minutes after the given times. At 7:53 the other tool has been busy for
  // 53 minutes, so all is quiet. At 8:13 the hour is over and a second try is made, busy again. At
  // 8:23 that try is ten minutes old, but the tool has been busy since 7:00, so people are told.
  expect(await lookAt(7, 50)).toEqual([1, 0]);
  expect(await lookAt(8, 10)).toEqual([2, 0]);
  expect(await lookAt(8, 20)).toEqual([2, 1]);
});

it("runs the practice's own script to its end, and tells the tool all it has to know", async () => {
  const script = join(root, "zaloha-urob.sh");
  // The script writes its arguments beside itself, into the data root.
  writeFileSync(script, '#!/bin/sh\necho "$@" > "$(dirname "$0")/args"\n');
  chmodSync(script, 0o700);
  await new BackupCheck(app, { backup: true }).execBackup();
  const folders = ["pouchdb", "config-pzs", "binstore-files"].map((name) => join(root, name));
  expect(readFileSync(join(root, "args"), "utf8").trim()).toBe(folders.join(" "));
  expect(await new BackupCheck(app, {}).checkTheNeed()).toBe(false);
  // Overwriting keeps the mode of the file, so it can still be run.
  writeFileSync(script, "#!/bin/sh\nexit 3\n");
  await new BackupCheck(app, { backup: true }).execBackup();
  expect(said.at(-1)).toBe("CHYBA pri zálohovaní");

  const tool = vi.fn((): RunningTool => ({ safe: Promise.resolve(), ended: never }));
  const rotation = { days: 7, weeks: 4 };
  const all = { target: "~/zalohy", compression: 5, encryption: "tajné", rotation, backup: true as const };
  await new BackupCheck(app, { ...buildIn, ...all }, tool).execBackup();
  // With `buildIn` the practice's script doesn't make the backup but goes to the tool as
  // `--run-after`. The periods follow in the order of `rotation`.
  expect((tool.mock.lastCall as unknown[])[1]).toEqual(
    ["backup", root, join(homedir(), "zalohy"), "-c", "5", "-e", "tajné", "--gfs", "--days", "7"].concat([
      "--weeks",
      "4",
      "--run-after",
      script,
    ]),
  );
  // Without a target `#words` throws before the tool is started, and `execBackup` tells it instead
  // of throwing.
  await new BackupCheck(app, { buildIn: true, compression: 0 }, tool).execBackup();
  expect(said.at(-1)).toBe("CHYBA pri zálohovaní");
});

it("the environment switches it on and off", () => {
  const outcomes = ["0", "1", "2"].map((force) => {
    vi.stubEnv("OLVA_BACKUP_FORCE", force);
    return [{ days: 1 }, { disabled: true }, undefined].map((own) => Boolean(wantedBackups(own)));
  });
  // A row for each value, a column for each of the settings. "0" leaves the decision to the
  // settings, "1" overrules `disabled`, "2" switches off, and missing settings stay off whatever
  // is forced.
  expect(outcomes).toEqual([
    [true, false, false],
    [true, true, false],
    [false, false, false],
  ]);
  expect(substitutePath("%HOME%/zalohy")).toBe(join(homedir(), "zalohy"));
  expect(() => substitutePath("%NIEKDE%/zalohy")).toThrow("%NIEKDE%");
});
