/*
 * Tests the code-list plugin against local services: an HTTP server and an rsync daemon that both
 * hand out the `published` folder, and an archive network of its own. A test fills that folder
 * with `publish`, chooses the way by its settings, runs the plugin through `start` and looks at
 * the copy in `folder`; only the first test goes through a whole server process. The services and
 * `published` outlive a single test, while `beforeEach` names a new `folder` and empties `told`,
 * `silent` and `asked`.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { availableParallelism, tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { createLogger } from "../../lib/logger.ts";
import { bundleTurns } from "../../lib/sources/bundle-index.ts";
import { makeBundles } from "../../scripts/make-bundles.ts";
import { Response } from "../../server/hxplugins/response.ts";
import type { PluginConfig } from "../../server/hxplugins/types.ts";
import {
  type ArchivePublisher,
  type ArchiveTestNetwork,
  startArchiveNetwork,
} from "../../test/archive-publisher.ts";
import { freePort, startLimit } from "../../test/server.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";
import olvaLetaky from "../olva-letaky/index.ts";
import olvaDat from "./index.ts";

const top = mkdtempSync(join(tmpdir(), "olva-dat-"));
const published = join(top, "published");
const log = createLogger("test");
let network: ArchiveTestNetwork;
let archive: ArchivePublisher;
let site: Server;
let address: string;
let rsyncPort: number;
let daemon: ChildProcess;
/** Requests for these get no answer. */
const silent = new Set<string>();
/**
 * Decoded paths in the order of their requests. A path is noted before the check for silence, so
 * unanswered requests count too.
 */
const asked: string[] = [];

beforeAll(async () => {
  network = await startArchiveNetwork();
  archive = await network.newArchive();
  site = createServer((request, response) => {
    const path = decodeURIComponent(request.url ?? "");
    asked.push(path);
    // The request stays open without an answer, so only the patience of the one who asks can end
    // it.
    if (silent.has(path)) return;
    const file = join(published, path);
    // The file is looked up at each request, so a test can spoil it after `publish` and the next
    // download meets the damage.
    response.statusCode = existsSync(file) ? 200 : 404;
    response.end(existsSync(file) ? readFileSync(file) : "");
  }).listen(0, "127.0.0.1");
  await once(site, "listening");
  // Port 0 lets the system choose, so the address is known only once the server listens. It ends
  // with a slash, and names are appended directly.
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`;

  rsyncPort = await freePort();
  const secrets = join(top, "secrets");
  // With its usual strict modes the rsync daemon refuses a secrets file that other users can read.
  writeFileSync(secrets, "lipa:tajne heslo\n", { mode: 0o600 });
  // A chroot would need the rights of root. The module `data` is the same folder that the HTTP
  // server reads, so one `publish` serves both.
  const settings = `use chroot = no\n[data]\npath = ${published}\nauth users = lipa\nsecrets file = ${secrets}\n`;
  writeFileSync(join(top, "rsyncd.conf"), settings);
  const options = ["--address=127.0.0.1", `--port=${rsyncPort}`, `--config=${join(top, "rsyncd.conf")}`];
  // Without `--no-detach` the daemon would leave this child process, and `daemon.kill()` would not
  // reach it.
  daemon = spawn("rsync", ["--daemon", "--no-detach", ...options], { stdio: "ignore" });
});
afterAll(async () => {
  daemon.kill();
  site.close();
  await archive.stop();
  await network.stop();
  rmSync(top, { recursive: true });
});

/**
 * Has to come after `publish`, which removes the whole folder and this document with it.
 */
const keyDocument = (content: object) => writeFileSync(join(published, "key.json"), JSON.stringify(content));

let publications = 0;
/**
 * A list of places with one of them. Each has a time of its own, as the maker's have: rsync takes files of one size and
 * one second for the same.
 */
function publish(code: string): void {
  rmSync(published, { recursive: true, force: true });
  makeBundles({ psc: [{ id: code, displayName: `Obec ${code}` }] }, published);
  // In seconds, as `utimesSync` takes them: the first publication is dated 60 minutes back, the
  // second 59, the third 58. So two lists of equal size still differ in time.
  const time = Date.now() / 1000 - 3600 + 60 * publications++;
  for (const name of readdirSync(published, { recursive: true, encoding: "utf8" }))
    utimesSync(join(published, name), time, time);
}

it(
  "brings what is published before the server starts, whichever way, and a search finds it",
  async () => {
    let server: ServerProcess | undefined;
    const rsyncUrl = `rsync://lipa@127.0.0.1:${rsyncPort}/data/`;
    // Each of these becomes the key document in its turn, so the settings of the server stay the
    // same and the document alone decides the way.
    const ways = [
      { useType: "get", getUrl: address },
      { useType: "rsync", rsyncUrl },
      { useType: "dat", datHash: archive.key },
    ];
    const found: string[][] = [];
    for (const [place, way] of ways.entries()) {
      publish(`9000${place}`);
      // The other two ways read `published` directly; an archive has only what was put into it.
      if (way.useType === "dat") await archive.publish(published);
      keyDocument(way);
      const settings = {
        keyDocumentUrl: `${address}key.json`,
        rsyncPassword: "tajne heslo",
        network: network.network,
        // A busy computer needs longer than a practice would wait for news.
        timeout: 120,
      };
      // The first round has no server yet and gets a new root. The later ones take over the root
      // of the round before, so they have to replace code lists that are already there.
      server = await startServerProcess({
        plugins: { "olva-dat": settings },
        ...(server && { root: server.root }),
      });
      const window = await server.openWindow("doktor");
      const { items } = await window.call("GET", `/search?query=${encodeURIComponent("@psc obec")}`);
      found.push(items.map(({ displayCode1 }: { displayCode1: string }) => displayCode1));
      await server.stop();
    }
    await server?.remove();
    // One code for each round shows that a new list replaces the former one: with a mere addition
    // the second round would find 90000 as well.
    expect(found).toEqual([["90000"], ["90001"], ["90002"]]);
  },
  3 * startLimit,
);

let count = 0;
let folder: string;
const told: string[] = [];
beforeEach(() => {
  // Only a name: the folder isn't created here, so a test can see whether the plugin makes it, and
  // one that needs it beforehand makes it itself.
  folder = join(top, `data-${count++}`);
  told.length = 0;
  silent.clear();
  asked.length = 0;
});
/**
 * Whatever name is asked for, `get` returns a function that only notes the text of a message in
 * `told`.
 */
const app = {
  get:
    () =>
    (_type: string, { text }: { text: string }) =>
      void told.push(text),
};
/**
 * Patience is in milliseconds, so a silent line costs a test little time. The settings come last
 * and may replace it. The result is passed on as it is: `false`, the handler, or a promise of it.
 */
const start = (settings: object) => {
  const config = { olvaPath: () => folder, patience: 300, ...settings } as unknown as PluginConfig;
  return olvaDat(config, new Response("olva-dat", app as never, {}, log), log);
};
/**
 * Leaves out hidden names such as `.archive`, where the network keeps its own files, but shows the
 * marks `_ready` and `_former`.
 */
const content = () => readdirSync(folder).filter((name) => !name.startsWith("."));
const places = () => readFileSync(join(folder, "pouchdb/psc.str"), "utf8");

it("fetches only what differs, and removes what is no longer listed", async () => {
  publish("1");
  const settings = { getUrl: address, forceType: "get" };
  await start(settings);
  expect(content()).toEqual(["_ready", "index.md5", "pouchdb"]);
  mkdirSync(join(folder, "old/folder"), { recursive: true });
  writeFileSync(join(folder, "old/folder/file"), "");
  writeFileSync(join(folder, "pouchdb/psc.str"), "damaged");
  // Forgets the requests of the first start, so that the next expectation sees those of the second
  // alone.
  asked.length = 0;
  await start(settings);
  // The index is fetched at each start, since only it tells what differs; of the files only the
  // damaged one follows.
  expect(asked).toEqual(["/index.md5", "/pouchdb/psc.str"]);
  expect(existsSync(join(folder, "old/folder/file"))).toBe(false);
});

it.each([
  ["an empty list", () => writeFileSync(join(published, "index.md5"), "")],
  ["another content", () => writeFileSync(join(published, "pouchdb/psc.str"), "half")],
  ["a missing file", () => rmSync(join(published, "pouchdb/psc.str"))],
  ["silence", () => void silent.add("/pouchdb/psc.str")],
])(
  "keeps the folder after a download with %s, marks it as unfinished and lets the server start",
  async (_, spoil) => {
    publish("1");
    const settings = { getUrl: address, forceType: "get" };
    await start(settings);
    publish("2");
    // The damage comes after the second publication, when the folder already holds a good copy of
    // the first: that copy is what could be lost.
    spoil();
    expect(await start(settings)).toBeTypeOf("function");
    // `_former` has taken the place of `_ready`, and the places are still those of the first
    // publication.
    expect(content()).toEqual(["_former", "index.md5", "pouchdb"]);
    expect(places()).toContain("Obec 1");
  },
);

it("writes nothing outside of its folder", async () => {
  publish("1");
  const index = readFileSync(join(published, "index.md5"), "utf8");
  // An MD5 sum has 32 hexadecimal digits, and a line of the index begins with it. A real sum makes
  // the two added lines well-formed, so their paths alone can be the reason to leave them out.
  const sum = index.slice(0, 32);
  writeFileSync(join(published, "index.md5"), `${index}${sum} ../stolen\n${sum} /${top}/stolen\n`);
  const other = mkdtempSync(join(top, "other-"));
  mkdirSync(folder);
  // A link in place of a listed folder: writing through it would put the code lists into `other`.
  symlinkSync(other, join(folder, "pouchdb"));
  await start({ getUrl: address, forceType: "get" });
  expect(asked.filter((path) => path.includes("stolen"))).toEqual([]);
  expect(readdirSync(other)).toEqual([]);
  // The copy still counts as whole, so the two lines that lead outside are passed over and don't
  // make it fail.
  expect(content()).toContain("_ready");
  expect(places()).toContain("Obec 1");
});

it("waits once for a server that falls silent, however many files are missing", async () => {
  publish("1");
  const names = Array.from({ length: 10 * availableParallelism() }, (_, place) => `/file-${place}`);
  for (const name of names) silent.add(name);
  // No file has the sum `0`, so each one would have to be fetched.
  writeFileSync(join(published, "index.md5"), names.map((name) => `0 .${name}\n`).join(""));
  await start({ getUrl: address, forceType: "get" });
  // On 8 processors 80 files are listed, and fewer than 40 requests may come, the index included.
  // The first silence has to stop the rest, or the start would wait again and again.
  expect(asked.length).toBeLessThan(names.length / 2);
});

it("takes from rsync only what is whole, and what is damaged here anew", async () => {
  publish("1");
  keyDocument({ useType: "rsync", rsyncUrl: `rsync://lipa@127.0.0.1:${rsyncPort}/data/` });
  // `rsync` rounds patience up to whole seconds: 30 000 gives 30, where the usual 300 would give
  // just 1.
  const settings = { keyDocumentUrl: `${address}key.json`, rsyncPassword: "tajne heslo", patience: 30_000 };
  await start(settings);
  expect(content()).toContain("_ready");

  const path = join(folder, "pouchdb/psc.str");
  const { size, atime, mtime } = statSync(path);
  // Same size and, by the next line, same time: rsync compares these two by default and takes the
  // damaged file for unchanged.
  writeFileSync(path, "\0".repeat(size));
  utimesSync(path, atime, mtime);
  await start(settings);
  // The sums reveal what rsync passed over, so the folder isn't marked as ready. The start after
  // this one brings the file anew.
  expect(content()).toContain("_former");
  await start(settings);
  expect(content()).toContain("_ready");
  expect(places()).toContain("Obec 1");

  // The maker is still at it: a start with this folder would end the server.
  appendFileSync(join(published, "index.md5"), "0 pouchdb/later.str\n");
  await start(settings);
  expect(content()).toContain("_former");
});

it.each([
  ["no key document", { keyDocumentUrl: "{address}nothing" }],
  ["a silent one", { keyDocumentUrl: "{address}key.json" }],
  ["a path for rsync", { keyDocumentUrl: "{address}rsync.json" }],
  ["no key of an archive", { getUrl: "{address}" }],
])("lets the server start with %s", async (_, settings) => {
  publish("1");
  keyDocument({});
  silent.add("/key.json");
  writeFileSync(
    join(published, "rsync.json"),
    JSON.stringify({ useType: "rsync", rsyncUrl: `${published}/` }),
  );
  // The table of cases is built before `beforeAll` has run, when the address isn't known yet, so
  // it is filled in here.
  const own = JSON.parse(JSON.stringify(settings).replace("{address}", address));
  expect(await start(own)).toBeTypeOf("function");
  expect(existsSync(join(folder, "_ready"))).toBe(false);
});

it("is not there without an address, and leaves the folder alone", () => {
  // A plain `false` and no promise: the plugin decides this before it does any work.
  expect(start({})).toBe(false);
  expect(existsSync(folder)).toBe(false);
});

it("follows an archive while the server runs, and announces what is new once", async () => {
  const own = await network.newArchive();
  publish("1");
  await own.publish(published);
  const settings = { hashKey: own.key, network: network.network, timeout: 1, delayToAnounce: 1 };
  await start(settings);
  expect(content()).toContain("_ready");
  expect(told).toEqual([]);
  for (const code of ["2", "3"]) {
    publish(code);
    await own.publish(published);
    await expect.poll(places).toContain(`Obec ${code}`);
  }
  // Exactly one message for publications 2 and 3, and none for the first, which came before the
  // start had ended.
  await expect.poll(() => told).toEqual(["Nové číselníky"]);
  await expect.poll(content).toContain("_ready");

  // The server imports them at this moment.
  publish("4");
  appendFileSync(join(published, "index.md5"), "0 pouchdb/later.str\n");
  // Holds the turn of this folder as an import does. Publication 4 arrives meanwhile, but the copy
  // may change files only when the turn is free.
  await bundleTurns.run(folder, async () => {
    await own.publish(published);
    await wait(500);
    expect(places()).toContain("Obec 3");
  });
  await expect.poll(places).toContain("Obec 4");
  // If it ends now, the next start waits no longer than usual for the rest.
  expect(content()).toContain("_former");

  // The practice has a new computer.
  publish("5");
  await own.publish(published);
  await expect.poll(content).toContain("_ready");
  const moved = join(top, `data-${count++}`);
  // The network's own files move along and may refuse to open in another place;
  // `ArchiveClient.open` then removes them and fetches the archive again.
  cpSync(folder, moved, { recursive: true });
  folder = moved;
  await start({ ...settings, timeout: 60 });
  expect(content()).toContain("_ready");
  await own.stop();
});

it("waits for the first code lists, and later only for a while", async () => {
  const own = await network.newArchive();
  const settings = { hashKey: own.key, network: network.network, timeout: 0.5 };
  const first = start(settings) as Promise<unknown>;
  // Nothing is published yet, so the start must still be pending after 1.5 seconds.
  expect(await Promise.race([first, wait(1500, "waits")])).toBe("waits");
  publish("1");
  await own.publish(published);
  await first;
  await own.stop();

  // Two starts with a dead line: nobody has these archives.
  folder = join(top, `data-${count++}`);
  mkdirSync(folder);
  writeFileSync(join(folder, "_ready"), "");
  for (const sign of ["a", "b"]) {
    // 64 hexadecimal digits pass as a key, so the start fails to meet anybody, not to read the
    // key. The second round finds only `_former`, and that mark too must be enough for a start
    // that doesn't wait forever.
    expect(await start({ ...settings, hashKey: sign.repeat(64) })).toBeTypeOf("function");
    expect(content()).toEqual(["_former"]);
  }
});

it("starts with what it has when the publication stays unfinished", async () => {
  const own = await network.newArchive();
  publish("1");
  // The archive will lack a file that its index lists, so no copy of it can become whole.
  appendFileSync(join(published, "index.md5"), "0 pouchdb/later.str\n");
  await own.publish(published);
  expect(await start({ hashKey: own.key, network: network.network, timeout: 0.5 })).toBeTypeOf("function");
  expect(content()).not.toContain("_ready");
  await own.stop();
});

it("holds nothing when told so, and announces only what comes after the first code lists", async () => {
  const own = await network.newArchive();
  publish("1");
  await own.publish(published);
  mkdirSync(folder);
  writeFileSync(join(folder, "_ready"), "");
  const settings = { hashKey: own.key, network: network.network, timeout: 0.01, waitOnBoot: false };
  // A function and no promise, so the boot isn't held. The mark has already changed by then, as
  // the next expectation sees without any waiting.
  expect(start(settings)).toBeTypeOf("function");
  // The import comes now.
  expect(content()).toEqual(["_former"]);
  await expect.poll(content).toContain("_ready");
  // Leaves time for a message that must not come; without it the check could pass too early.
  await wait(100);
  expect(told).toEqual([]);
  publish("2");
  await own.publish(published);
  await expect.poll(() => told).toEqual(["Nové číselníky"]);
  await own.stop();
});

it("reads a leaflet from an archive of which nothing else comes", async () => {
  const own = await network.newArchive();
  const source = join(top, "leaflets");
  mkdirSync(join(source, "Dokumenty"), { recursive: true });
  writeFileSync(join(source, "Dokumenty/PIL100193.doc"), "Príbalový leták");
  await own.publish(source);
  const config = { olvaPath: () => folder, hashKey: own.key, network: network.network };
  const response = new Response("olva-letaky", app as never, { uiInfo: { uiId: "1" } }, log);
  const handler = olvaLetaky(config as unknown as PluginConfig, response, log);
  if (typeof handler !== "function") throw new Error("there is no handler");
  // The handler answers at once, and the leaflet is read afterwards, so its message has to be
  // polled for.
  expect(handler("LETAK", {}, response)).toBe(true);
  await expect.poll(() => told).toContain("PIL100193.doc");
  await own.stop();
});
