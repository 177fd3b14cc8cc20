/*
 * Runs the real download against a local file server, once for each way of connecting, and looks
 * at what then lies in the practice's folder and on the server. All tests share one server, one
 * temporary root and one known-hosts file, so each has to leave these usable for the next. A test
 * puts files on the server, fetches as a practice, and compares the waiting files, the logged
 * errors and what is left on the server. Importing is imitated by deleting the waiting files.
 */
import { execFileSync } from "node:child_process";
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { LaboratoryDeeds } from "../../../demo/services/laboratorium/index.ts";
import { startStandIn } from "../../../demo/services/start.ts";
import { sevenZipPath } from "../../../lib/seven-zip.ts";
import { FileServer } from "../../../test/file-server.ts";
import { transferOf, waitingFiles } from "../folders.ts";
import type { LabServiceDef } from "../services.ts";
import { download } from "./download.ts";

const server = new FileServer();
const root = mkdtempSync(join(tmpdir(), "olva-lab-"));
const knownHosts = join(root, "known-hosts");
const home = process.env["HOME"];

beforeAll(async () => {
  process.env["HOME"] = root;
  const ssh = `ssh -a -x -o UserKnownHostsFile=${knownHosts}`;
  writeFileSync(join(root, ".lftprc"), `set sftp:connect-program "${ssh}"\n`);
  await server.start();
});
afterAll(async () => {
  process.env["HOME"] = home;
  await server.remove();
  rmSync(root, { recursive: true });
});
// The folder "slow" outlives each test, with whatever is in it. A test that puts a file there has
// to take it away itself.
beforeEach(() => {
  for (const name of readdirSync(server.files))
    if (name !== "slow") rmSync(join(server.files, name), { recursive: true });
});

interface Way extends Partial<LabServiceDef> {
  way: string;
  at: keyof FileServer["ports"];
}
/**
 * The filter runs while the tests are being collected, before beforeAll starts the server, so the
 * ports must be known as soon as the server is constructed. A way without a port is left out and
 * gets no tests.
 */
const ways: Way[] = [
  { way: "FTP with explicit TLS", at: "ftp" },
  { way: "FTP with implicit TLS", at: "ftps" },
  { way: "SFTP", at: "sftp", protocol: "sftp" },
  { way: "lftp with explicit TLS", at: "ftp", useExternal: true },
  { way: "lftp with implicit TLS", at: "ftps", protocol: "ftps", useExternal: true },
  { way: "lftp over SFTP", at: "sftp", protocol: "sftp", useExternal: true },
].filter(({ at }) => server.ports[at as Way["at"]] !== undefined) as Way[];

/** What a practice has of a laboratory. */
class Practice {
  readonly folder: string;
  readonly #way: Way;

  constructor(way: Way, name: string) {
    this.#way = way;
    // A test that is tried again begins anew.
    this.folder = join(mkdtempSync(join(root, `${way.way}, ${name}-`)), "lab");
  }

  async fetch(changes: Partial<LabServiceDef> = {}, patience = 60_000) {
    const { way: _, at, ...service } = this.#way;
    const { host, files: remoteDir } = server;
    const login = { host, port: server.ports[at]!, user: "lab", pass: "tajne heslo", remoteDir };
    const log: string[] = [];
    // Later parts win: the login, then the settings of the way, then the changes of the single
    // test. So a test can replace the password alone, or the whole server.
    const def = { ...login, verifyCertificate: false, ...service, ...changes };
    const code = await download({ targetPath: this.folder, def, patience }, (type, ...parts) =>
      log.push(`${type}: ${parts.join("; ")}`),
    );
    // Each log entry became one line, as "error: first; second". The tests match these separators,
    // so changing them here breaks their patterns.
    return { code, errors: log.filter((line) => line.startsWith("error")) };
  }

  /** What waits for the import, by path. */
  async waiting(): Promise<{ [path: string]: string }> {
    const files = await waitingFiles(this.folder);
    return Object.fromEntries(
      files.map((path) => [relative(this.folder, path), readFileSync(path, "utf8")] as const).sort(),
    );
  }

  async import(): Promise<void> {
    // Archives stay, so in the ways that don't unpack them they are still waiting at the next
    // fetch.
    for (const path of await waitingFiles(this.folder)) if (!path.endsWith(".zip")) rmSync(path);
  }
}

/** A message that shows its end. */
const whole = (content: string) => `<a>${content}</a>`;

function put(files: { [path: string]: string }): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(join(server.files, path, ".."), { recursive: true });
    writeFileSync(join(server.files, path), content);
  }
}

/** An archive on the server with these files, which lie in folders of the same name. */
function pack(name: string, password: string, ...contents: string[]): void {
  // Each content gets a folder of its own, "0", "1" and so on, but the same file name. Unpacked
  // into one place they collide, which is how ň.xml and ň_1.xml come about.
  const folder = mkdtempSync(join(root, "pack-"));
  for (const [place, content] of contents.entries()) {
    mkdirSync(join(folder, String(place)));
    writeFileSync(join(folder, String(place), "ň.xml"), content);
  }
  const words = ["a", "-tzip", `-p${password}`, join(server.files, name), "."];
  execFileSync(sevenZipPath(), words, { cwd: folder, env: { LC_ALL: "C.UTF-8" } });
}

describe.each(ways)("$way", (way) => {
  const isExternal = way.useExternal === true;

  it("brings each file of a tree once, and deletes what is safe here", async () => {
    const practice = new Practice(way, "tree");
    // Quotes, a dollar sign, spaces and accents: a name that is put unquoted into an lftp or shell
    // command would come out as another one.
    const [name, deep] = ['výsledok "1" $HOME.xml', "2026/máj a jún/b.xml"];
    const [a, b] = [whole("a"), whole("b")];
    put({ [name]: a, [deep]: b, "prázdny.xml": "" });
    // Three kinds of links: one to a file is fetched like a file, while one to a folder and one
    // that leads nowhere bring nothing.
    symlinkSync(name, join(server.files, "posledný.xml"));
    symlinkSync("2026", join(server.files, "rok"));
    symlinkSync("nič", join(server.files, "preč"));
    pack("c.zip", "tajne", "c", "d");
    // Only the lftp ways get a password here. They unpack the archive into its two files, and the
    // others bring it as it is.
    const found = isExternal ? ["ň.xml", "ň_1.xml"] : ["c.zip"];
    const decrypt = isExternal ? { decrypt: "tajne" } : {};

    const { errors } = await practice.fetch(decrypt);
    expect(errors.join()).toContain("file is empty, removing it");
    const waiting = await practice.waiting();
    expect(waiting).toMatchObject({ [name]: a, [deep]: b, "posledný.xml": a });
    expect(Object.keys(waiting).sort()).toEqual([name, deep, "posledný.xml", ...found].sort());

    await practice.import();
    await practice.fetch(decrypt);
    // What was imported isn't brought again, although it still lies on the server. Only the
    // archive that import() left is waiting.
    expect(Object.keys(await practice.waiting())).toEqual(isExternal ? [] : found);
    put({ [name]: whole("changed") });
    rmSync(join(server.files, "posledný.xml"));
    await practice.fetch({ ...decrypt, removeFromFtp: true });
    expect(await practice.waiting()).toMatchObject({ [name]: whole("changed") });
    // What still waits here stays there, too.
    expect(readdirSync(server.files).sort()).toEqual([
      "2026",
      ...(isExternal ? [] : found),
      "preč",
      "prázdny.xml",
      "rok",
      "slow",
    ]);

    // Laboratories use a name again, also at once.
    await practice.import();
    const minute = new Date("2026-03-05T08:15:00");
    // Both contents are 12 characters long (3 + 5 + 4) and get the same time, so neither size nor
    // time tells them apart. The second is brought only if the download doesn't take it for the
    // first, which it deleted from the server.
    for (const content of [whole("first"), whole("other")]) {
      put({ "new.xml": content });
      utimesSync(join(server.files, "new.xml"), minute, minute);
      await practice.fetch({ ...decrypt, removeFromFtp: true });
      expect(await practice.waiting()).toMatchObject({ "new.xml": content });
      await practice.import();
    }
  });

  it.each([true, false])(
    "never takes half a file for the whole; the server is silent: %s",
    async (isSilent) => {
      const practice = new Practice(way, `half, ${isSilent}`);
      const content = whole("0123456789".repeat(1_000_000));
      put({ "slow/big.xml": content });
      const fetching = practice.fetch({ removeFromFtp: true }, isSilent ? 8000 : undefined);
      const part = join(transferOf(practice.folder), "part");
      // Waits for the first bytes on the disk, so that the connection breaks in the middle of the
      // 10 MB and not before the transfer.
      await expect.poll(() => existsSync(part) && statSync(part).size > 0, { interval: 20 }).toBe(true);
      if (isSilent) server.freeze();
      else await server.stop();
      const { code, errors } = await fetching;
      await server.stop();
      await server.open();
      // Either break gives exactly one error, but the exit code differs: 1 with lftp, 0 without.
      expect([code, errors.length]).toEqual([isExternal ? 1 : 0, 1]);
      expect(await practice.waiting()).toEqual({});

      // Out of the slow folder the same file comes whole. It leaves the server only now, which
      // shows that the broken attempt deleted nothing.
      renameSync(join(server.files, "slow/big.xml"), join(server.files, "big.xml"));
      expect((await practice.fetch({ removeFromFtp: true })).errors).toEqual([]);
      expect(await practice.waiting()).toEqual({ "big.xml": content });
      expect(readdirSync(server.files)).toEqual(["slow"]);
    },
  );

  it("takes a name that comes again while its file waits, and each file when it is whole", async () => {
    const practice = new Practice(way, "again");
    // Plain "ftp" keeps its files on the server and the other ways delete them, so the same
    // expectations are checked with and without deletion.
    const removeFromFtp = way.at !== "ftp";
    const bring = async (name: string, content: string, minute = 0) => {
      put({ [name]: content });
      // Some listings name the time only of young files, and no seconds.
      const time = new Date(Date.now() - (9 - minute) * 60_000);
      utimesSync(join(server.files, name), time, time);
      await practice.fetch({ removeFromFtp });
    };
    // The times lie whole minutes apart: 9, 8, 7 and 6 minutes ago. The second "7" is newer but
    // has the same content, so it makes no version of its own. As nothing is imported meanwhile,
    // "7" and "8" get new names beside "5".
    for (const [minute, content] of ["5", "7", "7", "8"].entries())
      await bring("a.xml", whole(content), minute);
    await practice.fetch({ removeFromFtp });
    const versions = { "a.xml": whole("5"), "a-2.xml": whole("7"), "a-3.xml": whole("8") };
    expect(await practice.waiting()).toEqual(versions);

    // An upload that pauses, for longer each time.
    await bring("b.xml", "<a><b></b>");
    expect(await practice.waiting()).toEqual(versions);
    await bring("b.xml", "<a><b></b>half");
    expect(await practice.waiting()).toEqual(versions);
    await practice.fetch({ removeFromFtp });
    // The file has no end, but was the same at two fetches in a row, so it's taken as it is. It
    // stays on the server even where files are deleted, since more may follow.
    expect(await practice.waiting()).toEqual({ ...versions, "b.xml": "<a><b></b>half" });
    expect(readdirSync(server.files)).toContain("b.xml");
    await bring("b.xml", "<a><b></b>half</a>");
    // The finished file replaces the half one under the same name instead of becoming b-2.xml.
    // Only then may it leave the server.
    expect(await practice.waiting()).toEqual({ ...versions, "b.xml": "<a><b></b>half</a>" });
    expect(readdirSync(server.files).includes("b.xml")).toBe(!removeFromFtp);
  });

  it("goes on behind what the server refuses", async () => {
    const practice = new Practice(way, "refused");
    const names = ["a.xml", "closed.xml", "closed/b.xml", "open/c.xml", "z.xml"];
    put(Object.fromEntries(names.map((name) => [name, whole(name)])));
    const { code, errors } = await practice.fetch();
    // One error for the file and one for the folder, and the exit code is still 0. That z.xml
    // arrives shows that the download went on after both.
    expect([code, errors.length]).toEqual([0, 2]);
    expect(errors.sort().join()).toMatch(/closed\.xml;.*closed\/;/);
    expect(Object.keys(await practice.waiting())).toEqual(["a.xml", "open/c.xml", "z.xml"]);
  });

  it("says why nobody answers", async () => {
    const practice = new Practice(way, "refusals");
    put({ "a.xml": "a" });
    expect((await practice.fetch({ pass: "ine" })).errors.join()).toMatch(/incorrect|authentication/i);
    // SFTP has no certificate; its host key has a test of its own below.
    if (way.at !== "sftp")
      expect((await practice.fetch({ verifyCertificate: true })).errors.join()).toMatch(/certificate/i);
    expect(await practice.waiting()).toEqual({});
  });
});

it.each(ways.filter(({ at }) => at === "ftp"))(
  "$way takes what was finished after its listing",
  async (way) => {
    const practice = new Practice(way, "finished");
    const content = whole("0123456789".repeat(200_000));
    // Cuts off exactly the four characters of the closing tag. The listing sees 2,000,003 bytes,
    // and the tag is added while they are on their way, so a download that stopped at the listed
    // size would end without it.
    put({ "slow/a.xml": content.slice(0, -4) });
    const fetching = practice.fetch();
    const part = join(transferOf(practice.folder), "part");
    await expect.poll(() => existsSync(part) && statSync(part).size > 0, { interval: 20 }).toBe(true);
    appendFileSync(join(server.files, "slow/a.xml"), "</a>");
    expect((await fetching).errors).toEqual([]);
    expect(await practice.waiting()).toEqual({ "slow/a.xml": content });
    rmSync(join(server.files, "slow/a.xml"));
  },
);

it.each(ways.filter(({ at }) => at === "sftp"))("$way refuses a server with another key", async (way) => {
  const practice = new Practice(way, "key");
  // The first fetch finds nothing to bring, but makes the server's key known. Without it the new
  // key would have nothing to differ from.
  await practice.fetch();
  await server.stop();
  server.makeHostKey();
  await server.open();
  put({ "a.xml": whole("a") });
  const { errors } = await practice.fetch();
  expect(errors.join()).toMatch(way.useExternal ? /host key/i : /has another key than before/);
  // All lftp fetches share this file, so the old key has to go, or the later lftp tests over SFTP
  // would be refused as well.
  if (way.useExternal) return rmSync(knownHosts);

  // The practice is warned, and finds what to do.
  const [[name, notice] = ["", ""]] = Object.entries(await practice.waiting());
  expect(name).toBe("zmeneny-kluc-servera.txt");
  // The notice names the file that holds the remembered key. Once that is deleted, the next fetch
  // accepts the new key, and the notice itself no longer waits.
  rmSync(/zmažte súbor (.*)/.exec(notice)![1]!);
  await practice.fetch();
  expect(await practice.waiting()).toEqual({ "a.xml": whole("a") });
});

it("leaves alone what a server lists outside of its folder", async () => {
  const laboratory = await startStandIn<LaboratoryDeeds>("laboratorium", root);
  const service = await laboratory.deeds.service();
  await laboratory.deeds.pretend(["../x.xml", ".."]);
  for (const way of ways.filter(({ at }) => at === "sftp")) {
    const practice = new Practice(way, "x");
    const { errors } = await practice.fetch({ ...service, remoteDir: "/" });
    // Only "../x.xml" is reported; ".." is passed over silently. The four ordinary files arrive
    // all the same.
    expect(errors).toEqual(['error: skipping the name "../x.xml"']);
    expect(Object.keys(await practice.waiting())).toHaveLength(4);
  }
  await laboratory.stop();
});

it.each(ways.filter(({ way }) => way.includes("SFTP")))(
  "$way tries archives again that could not be unpacked",
  async (way) => {
    const practice = new Practice(way, "archives");
    pack("a.zip", "tajne", "a");
    pack("b.zip", "tajne", "b");
    const service = { removeFromFtp: true, decrypt: "ine" };
    const { errors } = await practice.fetch(service);
    expect(errors.join()).toMatch(/wrong password/i);
    // Deleting is switched on, yet both archives stay on the server, because they couldn't be
    // unpacked here.
    expect(readdirSync(server.files)).toEqual(["a.zip", "b.zip", "slow"]);
    put({ "c.xml": whole("c") });
    await practice.fetch({ ...service, decrypt: "tajne" });
    // Contents are compared without names, as both archives hold a file of the same name. The
    // message sorts first because "<" comes before the letters.
    expect(Object.values(await practice.waiting()).sort()).toEqual([whole("c"), "a", "b"]);
  },
);
