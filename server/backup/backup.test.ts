/*
 * Runs the backup tool as a child process over a small practice and judges it by the messages it
 * sends and by what lies on the disk afterwards. The practice in `data` is made once and shared,
 * with a write to one of its SQLite files left open throughout; each try gets a `folder` of its
 * own. Kills, stops and pulled disks come from a module loaded into the tool, which runs a shell
 * command when the tool reaches a given path. Tests that mount a disk need Linux and the
 * administrator.
 */
import { execFileSync, fork, spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "better-sqlite3";
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { createStorage, type StorageKind } from "../../lib/db/pouch.ts";
import { freeSpace } from "../../lib/free-space.ts";
import { serverFlags } from "../../test/server.ts";
import { nameAt } from "./folders.ts";
import type { ToolMessage } from "./run.ts";
import { settingsVariable } from "./settings.ts";

vi.setConfig({ testTimeout: 180_000, hookTimeout: 60_000 });

let all: string;
/** Of one try. */
let folder: string;
let data: string;
/**
 * Two of them are `x/1` and `x1`, so the loop in the set-up makes 2998 and the database gets 3000.
 */
const visits = 3000;
const laboratory = "lab-results/lab.example";
/** An import that is at work during the backups: what it has recorded, and what it is about to record. */
let values: Sqlite.Database;
beforeAll(async () => {
  all = mkdtempSync(join(tmpdir(), "olva-backup-"));
  data = join(all, "data");
  // The file of 30 MB sets the scale for the disk tests: their sizes are chosen so that one more
  // copy of it does or doesn't fit. The other files are a few bytes each and stand for a kind of
  // path that is kept, left out or mended.
  const files: { [path: string]: string | Uint8Array } = {
    "binstore-files/nález č. 1.bin": new Uint8Array(randomBytes(30_000_000)),
    "uzavierka/90001020/_sequences.json": "{}",
    "ez-recovery/a.json": "{}",
    // One that can't be read stays until somebody mends it.
    "config-pzs/patch.json": "{",
    [`${laboratory}/lipa/čaká.xml`]: "<dasta/>",
    [`${laboratory}/_transfer/lipa/fetched.sqlite`]: "damaged",
    [`${laboratory}/_archive/lipa/2026/2026-01-05/a.xml`]: "<dasta/>",
    "olva-hx.config": "{}",
    "log/olva-hx.log": "x",
  };
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(join(data, path, ".."), { recursive: true });
    writeFileSync(join(data, path), content);
  }
  // Its folder exists already: the loop above made it for `čaká.xml`.
  values = new Sqlite(join(data, laboratory, "lipa/dedup.sqlite"));
  values.exec("CREATE TABLE last (id); INSERT INTO last VALUES ('recorded')");
  // This transaction stays open until `afterAll`. A backup has to cope with a writer at work, and
  // must bring back "recorded" without "not yet".
  values.exec("BEGIN IMMEDIATE; INSERT INTO last VALUES ('not yet')");
  mkdirSync(join(data, "pouchdb"));
  const db = new (createStorage(join(data, "pouchdb"), "leveldb"))("ambdata");
  const docs = Array.from({ length: visits - 2 }, (_, i) => ({ _id: `v${i}`, patientId: `p${i % 99}` }));
  // The last two ids differ by a slash alone. If it got lost on the way through the export, one
  // document would overwrite the other.
  await db.bulkDocs([...docs, { _id: "x/1", text: "a" }, { _id: "x1", text: "b" }]);
  // LevelDB lets one process at a time open a database, so the tool couldn't read it while it is
  // open here.
  await db.close();
});
beforeEach(() => {
  folder = mkdtempSync(join(all, "try-"));
});
afterAll(() => {
  // Closing gives up the open transaction and lets go of the file before the folder is removed.
  values.close();
  rmSync(all, { recursive: true, force: true });
});

interface Settings {
  /**
   * The form of the databases; LevelDB, in which the shared practice is kept, when it isn't named.
   */
  adapter?: StorageKind;
  /**
   * Laid over `root: data` in `olvaPathMap`, so a `root` given here replaces the shared folder.
   */
  map?: { [name: string]: string };
}

/** What happens to the tool when it comes to such a path. */
type Event = [path: string, command: string];
/**
 * `$PPID` is the process that started the shell, here the tool. The signal can't be caught, so the
 * tool has no chance to tidy up.
 */
const killedAt = (path: string): Event => [path, "kill -9 $PPID"];

/** Starts the tool as the server does. */
function start(words: string[], { adapter = "leveldb", map }: Settings = {}, event?: Event) {
  // The tool gets these through an environment variable, and doesn't have to look for
  // configuration files.
  const settings = { qz: { olvaPathMap: { root: data, ...map } }, pouchdb: { port: 1, adapter } };
  const child = fork(join(import.meta.dirname, "../forks/backup.ts"), words, {
    execArgv: [...serverFlags, ...(event ? ["--import", onTheWay(event)] : [])],
    env: { ...process.env, OLVA_DB_REMOTE: "", [settingsVariable]: JSON.stringify(settings) },
    silent: true,
  });
  const messages: ToolMessage[] = [];
  child.on("message", (message: ToolMessage) => messages.push(message));
  // `ended` listens from the start, so an exit that comes before anybody awaits it isn't missed.
  return { child, messages, ended: once(child, "exit") };
}

/**
 * Path and command travel in the query of the module's address, encoded, so that slashes, quotes
 * and spaces arrive whole. `--import` loads the module before the tool itself.
 */
const onTheWay = ([path, command]: Event): string =>
  import.meta.resolve(`../../test/on-the-way.mjs?${new URLSearchParams({ path, command })}`);

/** Gives what the tool told. */
async function run(...given: Parameters<typeof start>) {
  // The exit code isn't looked at. A tool that was killed yields what it had sent by then, perhaps
  // nothing, and `.at(-1)` is then undefined.
  const { messages, ended } = start(...given);
  await ended;
  return messages;
}

const success = { type: "end" };
/**
 * The log lies beside the backups. Whatever else is there is listed, also unfinished or foreign
 * things.
 */
const backupsIn = (root: string) => readdirSync(root).filter((name) => name !== "backup.log");

// The adapter is that of the restore. The backup is made from LevelDB in both cases, so the second
// one also changes the form.
it.each<[string, StorageKind]>([
  ["comes back as it was", "leveldb"],
  ["comes back in the form that the settings name", "sqlite"],
])("a practice %s", async (_, adapter) => {
  const root = join(folder, `backups-${adapter}`);
  const script = join(folder, "after.sh");
  // It gets the path of the backup as its argument, and what it prints must turn up in
  // `backup.log`.
  writeFileSync(script, '#!/bin/sh\necho "hotovo $1"\n');
  chmodSync(script, 0o700);
  // The word after `-e` is a secret, which the log must not repeat.
  const words = ["backup", data, root, "--run-after", script, "-e", "tajné", "-v"];
  const elsewhere = join(folder, `closings-${adapter}`);
  // The closings lie outside the data folder here, with one file that `data` doesn't have. It
  // comes back if the tool follows `olvaPathMap` and not the usual place.
  cpSync(join(data, "uzavierka"), elsewhere, { recursive: true });
  writeFileSync(join(elsewhere, "iba-tu.json"), "{}");

  const began = Date.now();
  // "safe" comes as soon as the copy stands, before the later stages; "end" closes the run.
  const [safe, end] = await run(words, { map: { uzavierka: elsewhere } });
  const [name = ""] = backupsIn(root);
  const backup = join(root, name);
  expect([safe, end]).toEqual([{ type: "safe", path: backup }, success]);
  const log = readFileSync(join(root, "backup.log"), "utf8");
  expect(log).toContain(`hotovo ${backup}`);
  expect(log).not.toContain("tajné");
  const noted = new Date(readFileSync(join(data, "backup-ts.dat"), "utf8"));
  expect(noted.getTime()).toBeGreaterThanOrEqual(began);
  // There is no `pouchdb`: once exported, the databases lie in `_export_` and their copy goes.
  // `log` isn't backed up at all.
  expect(readdirSync(backup).sort().join(" ")).toBe(
    "_export_ _quick-done.json binstore-files config-pzs ez-recovery lab-results olva-hx.config uzavierka",
  );

  const restored = join(folder, `restored-${adapter}`);
  expect(await run(["restore", backup, restored], { adapter, map: { root: restored } })).toEqual([success]);
  expect(existsSync(join(restored, "uzavierka/iba-tu.json"))).toBe(true);
  // `_archive` stays behind, while the damaged `fetched.sqlite` comes along like any other file.
  expect(readdirSync(join(restored, laboratory), { recursive: true }).sort().join(" ")).toBe(
    "_transfer _transfer/lipa _transfer/lipa/fetched.sqlite lipa lipa/dedup.sqlite lipa/čaká.xml",
  );
  const known = new Sqlite(join(restored, laboratory, "lipa/dedup.sqlite"), { readonly: true });
  expect(known.prepare("SELECT id FROM last").pluck().all()).toEqual(["recorded"]);
  known.close();
  // The practice had an unreadable "{" here. The restore puts a readable list in its place, which
  // orders the indexes to be built anew.
  expect(JSON.parse(readFileSync(join(restored, "config-pzs/patch.json"), "utf8"))).toEqual({
    patches: [{ cmd: "rebuild-index-patient" }, { cmd: "rebuild-info", params: { rebuildView: false } }],
  });
  const db = new (createStorage(join(restored, "pouchdb"), adapter))("ambdata");
  // With limit 0 no rows are fetched, but `total_rows` still counts the whole database. "At least"
  // leaves room for documents beyond the 3000.
  expect((await db.allDocs({ endkey: "_", limit: 0 })).total_rows).toBeGreaterThanOrEqual(visits);
  expect([(await db.get("x/1"))["text"], (await db.get("x1"))["text"]]).toEqual(["a", "b"]);
  await db.close();

  // A folder that already holds a restored practice is refused.
  const [refused] = await run(["restore", backup, restored], { adapter });
  expect(refused).toMatchObject({ exitCode: 303 });
});

it("the server's settings come back, wherever they lay", async () => {
  const write = (path: string, settings: object) => {
    mkdirSync(join(path, ".."), { recursive: true });
    writeFileSync(path, JSON.stringify(settings));
  };
  /** Without what a server hands over: the tool finds the settings by itself. */
  const tool = async (home: string, ...words: string[]) => {
    // `home` serves as the home folder, as `programdata` and as the place of the override, so the
    // tool meets three files and none of this computer's own settings.
    const child = fork(join(import.meta.dirname, "../forks/backup.ts"), words, {
      execArgv: [...serverFlags],
      env: {
        ...process.env,
        OLVA_DB_REMOTE: "",
        HOME: home,
        programdata: home,
        OLVA_CONFIG_OVERRIDE: join(home, "vlastne.json"),
      },
      silent: true,
    });
    // The arguments of "exit" are the code and the signal; a tool that was killed would give null
    // here.
    expect((await once(child, "exit"))[0]).toBe(0);
  };
  const old = join(folder, "old");
  const root = join(folder, "practice");
  // Each of the three files holds a key that the others lack, so a file that was overlooked would
  // show. The backup itself needs the third: the database below is in SQL form, and nothing else
  // says so.
  write(join(old, ".olva/olva-hx.config"), { qz: { olvaPathMap: { root }, installId: "12" } });
  write(join(old, "olva/olva-hx.config"), { port: 3100 });
  write(join(old, "vlastne.json"), { pouchdb: { adapter: "sqlite" } });
  // Left there by an earlier restore. Nobody reads the first any more, and the second has not been put into its place.
  write(join(root, "olva-hx.config"), { port: 1 });
  write(join(root, "plugins.local.yml"), { plugins: {} });
  mkdirSync(join(root, "pouchdb"));
  const db = new (createStorage(join(root, "pouchdb"), "sqlite"))("ambdata");
  await db.put({ _id: "p1" });
  await db.close();

  const backups = join(folder, "with-settings");
  await tool(old, "backup", root, backups);
  const [name = ""] = backupsIn(backups);
  const restored = join(folder, "new-root");
  const home = join(folder, "new");
  mkdirSync(home);
  // The new home is empty, so whatever the restore knows of settings comes out of the backup.
  await tool(home, "restore", join(backups, name), restored);
  const read = (file: string) => JSON.parse(readFileSync(join(restored, file), "utf8"));
  // Two of the files have the same name. The one from the home folder keeps it, and the one from
  // `programdata` gets `.program` at its end.
  expect(read("olva-hx.config")).toMatchObject({ qz: { installId: "12" } });
  expect(read("olva-hx.config.program")).toEqual({ port: 3100 });
  const log = readFileSync(join(restored, "restore.log"), "utf8");
  // The restored settings lie in the new data folder, and the log tells for each file where it
  // belongs.
  expect(log).toContain(`'${restored}/olva-hx.config' patrí do '${home}/.olva/olva-hx.config'`);
  expect(log).toContain(`'${restored}/olva-hx.config.program' patrí do '${home}/olva/olva-hx.config'`);
  expect(log).toContain(`'${restored}/vlastne.json' patrí do '${home}/vlastne.json'`);
  const program = join(import.meta.dirname, "..");
  expect(log).toContain(`'${restored}/plugins.local.yml' patrí do '${program}/plugins.local.yml'`);
  // Once they lie there, the server reads SQL databases, and looks for them where they were.
  expect(log).toContain(`v olvaPathMap root: ${restored} (teraz ${root})`);
  // This is the name in SQL form; LevelDB would have made `pouchdb/ambdata`. The restore took the
  // form from the restored settings.
  expect(existsSync(join(restored, "pouchdb/db-ambdata"))).toBe(true);
});

it("a run that was cut off in any stage leaves nothing that the next one can't put right", async () => {
  const root = join(folder, "killed");
  mkdirSync(root);
  const backUp = async (event?: Event) => {
    // Each has the name of its second, also while it is unfinished.
    await expect.poll(() => backupsIn(root).some((name) => name.endsWith(nameAt(new Date())))).toBe(false);
    // `-c` asks for the archive too, so a whole run goes through all three stages.
    return (await run(["backup", data, root, "-c", "1"], {}, event)).at(-1);
  };
  // In the copy, in the export, and in the archive, which 7-Zip goes on to write.
  expect(await backUp(killedAt("/binstore-files"))).toBeUndefined();
  // Both kills come after the copy, so "safe" has been sent and is the last message. After the
  // kill during the copy above there was none.
  for (const path of ["/pacient/p98/", "7za"])
    expect(await backUp(killedAt(path))).toMatchObject({ type: "safe" });
  // This run makes its own backup and also finishes what the killed ones left.
  expect(await backUp()).toEqual(success);
  // That archive may be written still.
  const left = backupsIn(root).filter((name) => !name.endsWith(".7z"));
  // The two that were killed after "safe", and the last one.
  expect(left.length).toBeGreaterThanOrEqual(3);
  for (const name of left) {
    const files = readdirSync(join(root, name));
    // The older ones must have caught up as well: archive and export are there, and the copied
    // databases are gone.
    expect(files).toEqual(expect.arrayContaining([`${name}.7z`, "_quick-done.json", "_export_"]));
    expect(files).not.toContain("pouchdb");
    expect(existsSync(join(root, name, "_export_/_native-done.json"))).toBe(true);
  }
});

/** A small disk of its own, which only the administrator can make. */
async function onDisk(megabytes: number, work: (root: string) => Promise<void>): Promise<void> {
  const root = mkdtempSync(join(folder, "disk-"));
  execFileSync("mount", ["-t", "tmpfs", "-o", `size=${megabytes}m`, "tmpfs", root]);
  try {
    await work(root);
  } finally {
    // `-l` takes the disk away even if something still uses it. Left mounted, it would keep the
    // clean-up from removing the folder.
    execFileSync("umount", ["-l", root]);
  }
}

it.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "a full disk gets its next backup as soon as unneeded ones can make room, but never loses the last one",
  async () => {
    // Makes earlier backups by hand. The sizes are in megabytes, and the mark in each folder makes
    // the tool count it as finished.
    const files = (root: string, sizes: { [path: string]: number }) => {
      for (const [path, megabytes] of Object.entries(sizes)) {
        mkdirSync(join(root, path, ".."), { recursive: true });
        writeFileSync(join(root, path), new Uint8Array(megabytes * 1_000_000));
      }
      for (const name of readdirSync(root))
        writeFileSync(join(root, name, "_quick-done.json"), '{"endTime":1}');
    };
    const daily = ["--gfs", "--days", "1"];
    // The 95 MB are a half-made export, without its mark, beside the copied databases from which
    // it can be made again. It may go, even with no rule for old backups given. 120 MiB are 125.8
    // MB, so about 30.8 MB are free at first, which the file of 30 MB would nearly use up alone.
    await onDisk(120, async (root) => {
      files(root, { "20-01-01-07-00-00/pouchdb/x": 1, "20-01-01-07-00-00/_export_/data/x": 95 });
      expect((await run(["backup", data, root])).at(-1)).toEqual(success);
    });
    // With two old backups, the big one can go before the new one stands. In the end the new one
    // alone is left.
    await onDisk(120, async (root) => {
      files(root, { "20-01-01-07-00-00/binstore-files/x": 95, "20-01-02-07-00-00/binstore-files/x": 1 });
      expect((await run(["backup", data, root, ...daily])).at(-1)).toEqual(success);
      expect(backupsIn(root)).toHaveLength(1);
    });
    // The same 95 MB are now the last backup. It stays, and the new one fails before any "safe".
    await onDisk(120, async (root) => {
      files(root, { "20-01-01-07-00-00/binstore-files/x": 95 });
      const [end] = await run(["backup", data, root, ...daily]);
      expect(end).toMatchObject({ exitCode: 666, isDiskFull: true });
      expect(backupsIn(root)).toEqual(["20-01-01-07-00-00"]);
    });
    await onDisk(20, async (root) => {
      cpSync(join(data, "pouchdb"), join(root, "pouchdb"), { recursive: true });
      // Takes up all the space that is left, so the tool can't write beside the databases it
      // reads.
      writeFileSync(join(root, "x"), new Uint8Array(freeSpace(root)));
      // The databases' own disk is full, not the one of the backups.
      const end = (await run(["backup", root, join(folder, "elsewhere")])).at(-1);
      // `toEqual` also demands that `isDiskFull` is missing; that word is for the disk of the
      // backups.
      expect(end).toEqual({ type: "end", exitCode: 666, err: expect.stringContaining(root) });
    });
    const whole = join(folder, "whole");
    await run(["backup", data, whole]);
    const copied = join(whole, backupsIn(whole)[0]!);
    // Without the big file it is the databases that don't fit on the disk of 1 MB.
    rmSync(join(copied, "binstore-files"), { recursive: true });
    await onDisk(1, async (root) => {
      const restoring = run(["restore", copied, join(root, "data")], { adapter: "sqlite" });
      expect(await restoring).toMatchObject([{ exitCode: 666, err: "disk je plný" }]);
    });
  },
);

it.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "a data folder that moved onto the disk of its backups has some there, as long as they leave it room",
  async () => {
    const before = join(folder, "before-move");
    cpSync(data, before, { recursive: true });
    // Data and one backup hold the big file twice, 57 MiB. Of 320 MiB some 263 stay free, of 250
    // only 193, which is below the 200 MiB that must be left.
    for (const [megabytes, end] of [
      [320, success],
      [250, expect.objectContaining({ isDiskFull: true })],
    ] as const) {
      await onDisk(megabytes, async (disk) => {
        const [moved, backups] = [join(disk, "data"), join(disk, "zalohy")];
        // The data still lie on another disk here, so the backup succeeds on the smaller disk,
        // too. What the tool notes in the data folder then goes along with the move.
        expect((await run(["backup", before, backups], { map: { root: before } })).at(-1)).toEqual(success);
        rmSync(backups, { recursive: true });
        cpSync(before, moved, { recursive: true });
        expect((await run(["backup", moved, backups], { map: { root: moved } })).at(-1)).toEqual(end);
        expect(freeSpace(disk)).toBeGreaterThan(200 * 2 ** 20);
      });
    }
  },
);

it.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "a disk that is pulled, or wasn't plugged in again, is a failed backup and leaves nothing on the system's own",
  async () => {
    const root = mkdtempSync(join(folder, "pulled-"));
    // Each plugging in gives a new, empty disk. Once it is pulled, `root` is a bare folder on the
    // system's own disk.
    const plugIn = () => execFileSync("mount", ["-t", "tmpfs", "tmpfs", root]);
    const pull = () => execFileSync("umount", ["-l", root]);
    // Still there when it failed half way.
    onTestFinished(() => void spawnSync("umount", ["-l", root]));
    const away = [{ type: "end", exitCode: 666, isDiskAway: true, err: expect.stringContaining(root) }];
    // One path is met during the copy, the other during the export, when "safe" has already been
    // sent; hence the look at the last message alone.
    for (const path of ["/binstore-files", "/pacient/p98/"]) {
      plugIn();
      const messages = await run(["backup", data, root], {}, [path, `umount -l '${root}'`]);
      expect(messages.slice(-1)).toEqual(away);
      // What the tool wrote after the disk was gone would lie here.
      expect(readdirSync(root)).toEqual([]);
    }
    plugIn();
    expect((await run(["backup", data, root])).at(-1)).toEqual(success);
    pull();
    // The folder exists and could be written to, but the last backup there was on a disk of its
    // own, so the tool refuses.
    expect(await run(["backup", data, root])).toEqual(away);
    expect(readdirSync(root)).toEqual([]);
    plugIn();
    expect((await run(["backup", data, root])).at(-1)).toEqual(success);
    pull();
    // Another folder is a wish of its own.
    expect((await run(["backup", data, join(folder, "doma")])).at(-1)).toEqual(success);
    // No backup was ever made here, yet a place under `/media` without a disk is refused as well,
    // and the folder isn't made.
    const never = "/media/olva-test/zalohy";
    expect(await run(["backup", data, never])).toMatchObject([{ isDiskAway: true }]);
    expect(existsSync(never)).toBe(false);
  },
);

it("half a restore is taken for no practice, and the next one begins anew", async () => {
  const root = join(folder, "for-restore");
  await run(["backup", data, root]);
  const backup = join(root, backupsIn(root)[0]!);
  const half = join(folder, "half");
  await run(["restore", backup, half], {}, killedAt("/pacient/p0/"));
  // The databases are there already, so by its look alone the folder could pass for a practice.
  expect(existsSync(join(half, "pouchdb/ambdata"))).toBe(true);
  // Something that came into the folder after the restore was cut off. The next restore must leave
  // it there.
  mkdirSync(join(half, "log"));
  expect(await run(["backup", half, join(folder, "of-half")])).toMatchObject([
    { exitCode: 666, err: "Obnova zo zálohy nebola dokončená. Spustite ju znova." },
  ]);
  expect(await run(["restore", backup, half])).toEqual([success]);
  expect(existsSync(join(half, "log"))).toBe(true);
  const db = new (createStorage(join(half, "pouchdb"), "leveldb"))("ambdata");
  expect((await db.allDocs({ endkey: "_", limit: 0 })).total_rows).toBeGreaterThanOrEqual(visits);
  await db.close();
  // Now that the restore is complete, the folder is refused, while the half one was accepted.
  expect(await run(["restore", backup, half])).toMatchObject([{ exitCode: 303 }]);
});

it("beside a tool that stands still, another one ends and says why", async () => {
  const root = join(folder, "stopped");
  mkdirSync(root);
  const stands = join(folder, "stands");
  // The file is touched after the stop, so once it exists the tool stands still for certain.
  const event: Event = ["/binstore-files", `kill -STOP $PPID; touch '${stands}'`];
  const { child, ended } = start(["backup", data, root], {}, event);
  await expect.poll(() => existsSync(stands)).toBe(true);
  expect(await run(["backup", data, root])).toMatchObject([{ exitCode: 666, isBusy: true }]);
  // SIGKILL ends a stopped process too; a milder signal would wait until it goes on.
  child.kill("SIGKILL");
  await ended;
});

it("only one works on a folder, and what it doesn't know there stops the clean-up", async () => {
  const root = join(folder, "shared");
  // `fotky` is unknown to the tool and holds up its clean-up. `lost+found`, which Linux file
  // systems make by themselves, doesn't.
  mkdirSync(join(root, "fotky"), { recursive: true });
  mkdirSync(join(root, "lost+found"));
  const both = await Promise.all([run(["backup", data, root]), run(["backup", data, root])]);
  const codes = both.map((messages) => (messages.at(-1) as { exitCode?: number }).exitCode);
  // Whichever comes second finds the folder taken and gives 666. The other makes its backup but
  // can't clean up, which is 203. Sorting makes the order of the two irrelevant.
  expect(codes.sort()).toEqual([203, 666]);
  const [name = ""] = backupsIn(root).filter((one) => /^\d/.test(one));
  // The copied databases, which the clean-up would have removed, are still there.
  expect(existsSync(join(root, name, "pouchdb"))).toBe(true);

  rmSync(join(root, "fotky"), { recursive: true });
  // Makes no new backup, so there is no "safe", and does the clean-up that was held up.
  expect(await run(["backup", data, root, "--maintain-only"])).toEqual([success]);
  expect(existsSync(join(root, name, "pouchdb"))).toBe(false);
  // A data folder that doesn't exist and a folder that is no backup have a code each.
  expect(await run(["backup", join(data, "niet"), root])).toMatchObject([{ exitCode: 100 }]);
  expect(await run(["restore", join(root, "lost+found"), join(folder, "new")])).toMatchObject([
    { exitCode: 301 },
  ]);
});
