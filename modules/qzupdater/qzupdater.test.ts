import { createHash } from "node:crypto";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { UpdateManifest } from "../../shared/types/updates.ts";
import { dialogs } from "../shell/dialogs.ts";
import type { DesktopWindow } from "../shell/window.ts";
import qzupdater from "./index.ts";

const root = mkdtempSync(join(tmpdir(), "olva-updater-"));
const [application, home, drive] = ["application", "home", "drive"].map((name) => join(root, name)) as [
  string,
  string,
  string,
];
const downloads = join(home, "Downloads");
const started = join(root, "started.txt");

/** An installer that tells how it was started. */
const script = (name: string) => `#!/bin/sh\necho "${name} $@" >> ${started}\n`;
/**
 * The names carry meaning: entry() takes the type from the part before the first "-", and the
 * updater tells the program by the ending.
 */
const files: { [name: string]: string } = {
  "nsis-2.0-olvaui-setup.exe": script("ui"),
  "nsis-2.0-olvahx-setup.exe": script("hx"),
  "zip-2.0-olvaui-setup.exe": script("zip"),
  "nsis-2.0-cut-olvaui-setup.exe": script("cut"),
};
/**
 * Takes the names in the order in which they stand above, so a new file belongs at the end.
 */
const [ui, hx, zip, cut] = Object.keys(files) as [string, string, string, string];
const fetched: string[] = [];
const server = createServer((request, response) => {
  const name = decodeURIComponent((request.url ?? "").replace("/updates/", ""));
  fetched.push(name);
  // For the `cut` file 100 bytes are announced, but only the nine of "#!/bin/sh" are sent before
  // the connection breaks.
  if (name !== cut) return response.end(files[name]);
  response.writeHead(200, { "content-length": 100 });
  response.write("#!/bin/sh", () => response.destroy());
});

/**
 * A name that is not in `files` still gets a well-formed sum, so the updater refuses such an entry
 * for its name and not for a missing sum.
 */
const sum = (text = "") => createHash("sha256").update(text).digest("hex");
const entry = (name: string, ver = "2.0") => ({
  [name]: { type: name.split("-")[0]!, ver, sha256: sum(files[name]) },
});

const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
const ask = vi.spyOn(dialogs, "ask");
const told: string[] = [];
const close = vi.fn(async () => {});
const update = (manifest: UpdateManifest, baseUrl?: string) =>
  qzupdater(logger, { close } as unknown as DesktopWindow, application)(
    baseUrl ?? `http://127.0.0.1:${(server.address() as AddressInfo).port}/updates`,
    manifest,
    true,
  );
/**
 * The installers run detached, and the update ends before they have written their lines. The file
 * is therefore read again and again until the count is right.
 */
const runs = (count: number) =>
  expect
    .poll(() => (existsSync(started) ? readFileSync(started, "utf8").trim().split("\n").sort() : []))
    .toHaveLength(count);

beforeAll(async () => {
  for (const folder of [join(application, "server"), downloads, drive])
    mkdirSync(folder, { recursive: true });
  // The user interface has 1.1 and the server 2.1, so the 2.0 that entry() gives by default
  // differs from both.
  writeFileSync(join(application, "package.json"), '{ "version": "1.1" }');
  writeFileSync(join(application, "server/package.json"), '{ "version": "2.1" }');
  vi.stubEnv("HOME", home);
  vi.stubEnv("XDG_CONFIG_HOME", "");
  vi.spyOn(dialogs, "message").mockImplementation(async (text, title) => void told.push(`${title}: ${text}`));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
});
beforeEach(() => {
  // The reset also drops the refusal that a test may have set, and the user agrees again.
  ask.mockReset().mockResolvedValue(true);
  close.mockClear();
  told.length = 0;
  fetched.length = 0;
  // Otherwise the lines of an earlier test would count in runs().
  rmSync(started, { force: true });
  for (const name of readdirSync(downloads)) rmSync(join(downloads, name));
});
afterAll(() => {
  server.close();
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true });
});

// The "ui-win" entry must have no effect on Linux. The two 2.0 in the question belong to the
// server and the user interface.
it("starts what differs from the installed versions, and asks the window to close", async () => {
  // An older server is meant as well.
  await update({ "ui-linux": entry(ui), "hx-linux": entry(hx), "ui-win": entry(zip) });
  expect(ask.mock.calls[0]?.[0]).toContain("Sú dostupné nové aktualizácie. (2.0, 2.0)\n");
  await runs(2);
  // Both scripts run at the same time, so their order is open and the lines are sorted. The empty
  // one stands for the text behind the last line break.
  expect(readFileSync(started, "utf8").split("\n").sort()).toEqual(["", "hx --updated", "ui --updated"]);
  expect(close).toHaveBeenCalledOnce();
});

// Each manifest leaves no installer to bring, so the updater must end before it asks or fetches
// anything.
it.each<[string, UpdateManifest]>([
  ["what is installed already", { "ui-linux": entry(ui, "1.1"), "hx-linux": entry(hx, "2.1") }],
  ["what is no installer of ours", { "ui-linux": entry("nsis-2.0-other.exe") }],
  [
    "a file for another folder",
    { "ui-linux": { ...entry("../olvaui-setup.exe"), ...entry("a\\olvaui-setup.exe") } },
  ],
  ["a file without a sum", { "ui-linux": { [ui]: { type: "nsis", ver: "2.0" } as never } }],
  ["an empty manifest", {}],
])("doesn't ask about %s", async (_, manifest) => {
  await update(manifest);
  expect([ask.mock.calls, fetched]).toEqual([[], []]);
});

it("starts nothing when the sum is wrong, a download breaks off, or the user has no time", async () => {
  // The server's installer comes first and passes its check. The wrong sum of the second must
  // still keep it from being started.
  await update({
    "hx-linux": entry(hx),
    "ui-linux": { [ui]: { type: "nsis", ver: "2.0", sha256: sum("other") } },
  });
  expect(told).toEqual([expect.stringMatching(/^Problém stiahnutia aktualizácie: .*kontrolným súčtom/)]);
  // The file that failed its check has been removed, while the good one remains in the folder.
  expect(readdirSync(downloads)).toEqual([hx]);
  await update({ "hx-linux": entry(hx), "ui-linux": entry(cut) });
  expect(told).toHaveLength(2);
  // Forgets the downloads so far, so that the next check speaks of the refused update alone.
  fetched.length = 0;
  ask.mockResolvedValue(false);
  await update({ "ui-linux": entry(ui) });
  expect(fetched).toEqual([]);
  // That nothing happens can't be polled for: a script started by mistake would need a moment to
  // write its line.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([existsSync(started), close.mock.calls]).toEqual([false, []]);
});

it("leaves other kinds to the user, and asks for the right to start an installer from a drive", async () => {
  await update({ "ui-linux": entry(zip) });
  // The zip was downloaded but not started, as there is no runs() to wait for, and the window was
  // closed nevertheless.
  expect([readdirSync(downloads), close.mock.calls.length]).toEqual([[zip], 1]);
  // Written without the right to execute, so starting it directly fails with EACCES. The updater
  // doesn't change files on a drive.
  writeFileSync(join(drive, ui), files[ui]!);
  // There is no elevate.exe yet, so the second attempt fails as well and the count of closed
  // windows stays at one.
  await update({ "ui-linux": entry(ui) }, drive);
  expect([logger.error.mock.calls.length > 0, close.mock.calls.length]).toEqual([true, 1]);
  // From here on a script takes the place of elevate.exe and writes down the words it gets.
  writeFileSync(join(application, "elevate.exe"), script("elevate"));
  chmodSync(join(application, "elevate.exe"), 0o755);
  await update({ "ui-linux": entry(ui) }, drive);
  await runs(1);
  // The installer itself has left no line: its path only arrives as the first word, with
  // "--updated" behind it.
  expect(readFileSync(started, "utf8")).toBe(`elevate ${join(drive, ui)} --updated\n`);
  expect(close).toHaveBeenCalledTimes(2);
});
