/*
 * Runs a whole backup and restore against real server processes and checks that nothing the server
 * had confirmed is lost. A month is closed first, then three writers keep posting visits while the
 * backup command runs as its own process. After the first server stops, the backup is restored
 * into a second folder and a new server starts on it. The ids collected before the backup, the
 * list of closed months and the search are then compared with what that server answers.
 */
import { execFile } from "node:child_process";
import { copyFileSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { expect, it } from "vitest";
import { content, vd, vv } from "../../test/builders.ts";
import { serverFlags, startLimit } from "../../test/server.ts";
import { startServerProcess } from "../../test/server-process.ts";

/** A command of the desktop program, with the settings of a data root and nothing else of this computer. */
async function command(words: string[], root: string, adapter: string): Promise<string> {
  // The tool takes these from its environment instead of loading the configuration. The root must
  // be the data root that the command works on, or the tool would not count the settings as that
  // root's own.
  const settings = { qz: { olvaPathMap: { root } }, pouchdb: { port: 1, adapter } };
  const home = join(root, "..");
  const program = [...serverFlags, join(import.meta.dirname, "../tray.ts"), ...words];
  const env = { PATH: process.env["PATH"], HOME: home, programdata: home };
  // A nonzero exit code rejects here with that number as `code`, which the second restore below
  // relies on.
  const { stdout } = await promisify(execFile)(process.execPath, program, {
    env: { ...env, OLVA_BACKUP_SETTINGS: JSON.stringify(settings) },
  });
  return stdout;
}

it.each(["leveldb", "sqlite"])(
  "what was confirmed before a backup is there after a restore, with %s",
  async (adapter) => {
    const settings = { pouchdb: { adapter } };
    const server = await startServerProcess({ settings });
    const window = await server.openWindow("doktor");
    const [patient] = await window.call("GET", "/patients?filter[where][billTo]=25");
    const { id: patientId, code, billTo } = patient;
    const now = new Date();
    // Noon in the middle of the month keeps the date in the same month in every time zone. In
    // January the month index becomes -1, which Date turns into December of the year before.
    const refDate = new Date(now.getFullYear(), now.getMonth() - 1, 15, 12).toISOString();
    const visit = (time: string) => {
      const data = content(vd("Z00.0"), vv("160", {}, 1));
      const record = { patientId, code, billTo, time, type: "session", state: 1, data };
      return window.call("POST", "/hrs", { ...record, ownerId: window.user.ci });
    };
    await visit(refDate);
    const closing = { contextId: "auto", refDate, close: true };
    await window.call("POST", "/months/finishContext", closing);
    const closed = await window.call("GET", "/months/list");

    const confirmed: string[] = [];
    let isOver = false;
    const writing = Promise.all(
      [1, 2, 3].map(async () => {
        // An id is pushed only once the server has answered, so the list holds confirmed visits
        // alone.
        while (!isOver) confirmed.push((await visit(new Date().toISOString())).id);
      }),
    );
    while (confirmed.length < 30) await new Promise((resolve) => setTimeout(resolve, 20));
    const before = [...confirmed];
    const backups = join(server.root, "../backups");
    await command(["backup", server.root, backups], server.root, adapter);
    isOver = true;
    await writing;
    // Proves that visits were still being confirmed after the snapshot, so the backup didn't run
    // beside an idle server.
    expect(confirmed.length).toBeGreaterThan(before.length);
    await server.stop();

    const [name = ""] = readdirSync(backups);
    const root = join(server.root, "../restored");
    await command(["restore", join(backups, name), root], root, adapter);
    // 303, of which a system keeps the low eight bits.
    await expect(command(["restore", join(backups, name), root], root, adapter)).rejects.toMatchObject({
      code: process.platform === "win32" ? 303 : 303 % 256,
    });
    copyFileSync(join(server.root, "demo-logins.json"), join(root, "demo-logins.json"));
    const restored = await startServerProcess({ root, settings });
    const again = await restored.openWindow("doktor");
    const records: { id: string }[] = await again.call("GET", `/patients/${patientId}/hrs`);
    const stored = new Set(records.map(({ id }) => id));
    // Visits confirmed during the backup may be there or not; only the earlier ones are owed.
    // Comparing with an empty array shows the lost ids when it fails.
    expect(before.filter((id) => !stored.has(id))).toEqual([]);
    expect(await again.call("GET", "/months/list")).toEqual(closed);
    const found = await again.call("GET", `/search?query=${encodeURIComponent(patient.lastName)}`);
    expect(JSON.stringify(found)).toContain(patientId);
    // The closing itself must have come back, too: the same month can't be closed a second time.
    await expect(again.call("POST", "/months/finishContext", closing)).rejects.toThrow("už uzavretý");
    await restored.remove();
  },
  4 * startLimit,
);
