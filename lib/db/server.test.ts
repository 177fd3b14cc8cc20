/*
 * Starts the database server on a free port over a temporary folder and asks it by replication, by
 * single HTTP requests and through the connector. The two groups share that server and its
 * databases. The first acts as a page on another computer, with an origin and usually a token, and
 * is confined to the templates; the second acts as a program on the server's own computer, which
 * needs no token to read patients. Tests that need another disk state or storage kind start
 * servers of their own in sub-folders, which go when the whole folder is removed. Tests that
 * rewrite `p1` keep its code, since later ones read it.
 */
import { once } from "node:events";
import fs from "node:fs";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { type IncomingHttpHeaders, request, type Server } from "node:http";
import { syncBuiltinESMExports } from "node:module";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import PouchCore from "pouchdb-core";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { accessTokenSource } from "./access-tokens.ts";
import { isOwnAddress } from "./callers.ts";
import { createConnector } from "./connector.ts";
import { createStorage, type Database, type PouchConstructor, remoteDatabases } from "./pouch.ts";
import { openStorage, portOf, serveStorage } from "./server.ts";

// As the browser's database: in a page of the user interface, which brings its token with every request.
const Browser = PouchCore as unknown as PouchConstructor & {
  sync(a: Database, b: Database): Promise<unknown>;
};
/**
 * The origin of the pretended page. The server has to repeat it in `access-control-allow-origin`
 * before a browser shows the page an answer.
 */
const page = "http://ordinacia:3000";

let folder: string;
let server: Server;
let port: number;
let Storage: PouchConstructor;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "olva-dbserver-"));
  Storage = await openStorage({ folder: join(folder, "server") });
  server = await serveStorage(Storage, { folder: join(folder, "server"), port: 0 });
  port = portOf(server);

  const store = createConnector((name) => new Storage(name));
  // Stores a record whose id is the token itself. Another `source` puts it under another tag, so
  // that a record can exist by that id without being an access token.
  const token = (id: string, ttl: number, source = accessTokenSource) =>
    store.create(source, { id, userId: "u1", created: new Date().toISOString(), ttl });
  await token("valid", 3600);
  // With -1 the lifetime has run out before the first request, so no test has to wait for it.
  await token("expired", -1);
  await token("account", 3600, { ...accessTokenSource, tag: "account" });
  await store.autoupdate([
    {
      name: "template",
      database: "amb-templates",
      designDocs: { template: { views: { byTitle: { map: "function (doc) { emit(doc.title); }" } } } },
    },
    { name: "patient", database: "ambdata" },
  ]);
  await new Storage("amb-templates").bulkDocs([
    { _id: "t1", title: "Chrípka" },
    { _id: "t2", title: "Angína" },
  ]);
  // The refusals below search their answers for "Novak", which would show that this record had
  // leaked into one.
  await new Storage("ambdata").put({ _id: "p1", code: "NovakJ1" });
});
afterAll(async () => {
  // Connections kept alive would hold the server open after `close`, so they are cut first.
  server.closeAllConnections();
  server.close();
  await rm(folder, { recursive: true, force: true });
});

async function ask(
  method: string,
  path: string,
  headers: { [name: string]: string } = {},
  body?: unknown,
): Promise<{ status: number; headers: IncomingHttpHeaders; body: string }> {
  // `request` sends the path as it is written. `fetch` would resolve
  // `/amb-templates/../ambdata/p1` to `/ambdata/p1` before sending it, and the rows about such
  // paths would test nothing.
  const req = request({ port, method, path, headers: { "content-type": "application/json", ...headers } });
  req.end(body === undefined ? undefined : JSON.stringify(body));
  const [res] = await once(req, "response");
  return { status: res.statusCode, headers: res.headers, body: await text(res) };
}

describe("a workstation", () => {
  it("replicates the templates both ways, and brings no code along", async () => {
    const Local = createStorage(join(folder, "page"), "leveldb");
    await openStorage({ folder: join(folder, "page") });
    const local = new Local("templates");
    const remote = new Browser(`http://127.0.0.1:${port}/amb-templates`, {
      adapter: "http",
      // Does what a browser and its page would do between them: the page adds the token, the
      // browser the origin.
      fetch: (url: string, options: { headers: Headers }) => {
        options.headers.set("authorization", "valid");
        options.headers.set("origin", page);
        return (PouchCore as unknown as { fetch: typeof fetch }).fetch(url, options as RequestInit);
      },
    });
    await local.bulkDocs([
      { _id: "own", title: "Moja" },
      { _id: "_design/evil", views: { x: { map: "function () {}" } } },
    ]);
    // The push counts as complete although the server doesn't keep `_design/evil`; a refused
    // design document must not stop the templates beside it.
    const result = await Browser.sync(local, remote);
    expect(result).toMatchObject({
      push: { ok: true, status: "complete" },
      pull: { ok: true, status: "complete" },
    });

    // The query also proves the pull: this view's design document was stored on the server alone.
    // Its key is the title, hence the alphabetical order.
    const titles = (await local.query("template/byTitle")).rows.map((row) => row.key);
    expect(titles).toEqual(["Angína", "Chrípka", "Moja"]);
    const stored = (await new Storage("amb-templates").allDocs()).rows.map((row) => row.id);
    // `_design/evil` is absent, while `own` has arrived.
    expect(stored).toEqual(["_design/find", "_design/template", "own", "t1", "t2"]);

    // Changed here and removed there.
    const own = await local.get("own");
    // The spread carries `_rev` along; without it the write would be a conflict.
    await local.put({ ...own, title: "Naša" });
    const old = await new Storage("amb-templates").get("t1");
    // A removal is stored as a further revision and replicates like a change, so the local copy
    // answers 404 afterwards.
    await new Storage("amb-templates").remove("t1", old._rev!);
    await Browser.sync(local, remote);
    expect(await new Storage("amb-templates").get("own")).toMatchObject({ title: "Naša" });
    await expect(local.get("t1")).rejects.toMatchObject({ status: 404 });
  });

  it("gets them from SQL storage too", async () => {
    const place = { folder: join(folder, "sql") };
    const Sql = await openStorage({ ...place, adapter: "sqlite" });
    const sqlServer = await serveStorage(Sql, { ...place, port: 0 });
    await new Sql("amb-templates").put({ _id: "t1", title: "Chrípka" });
    const remote = `http://127.0.0.1:${portOf(sqlServer)}/amb-templates`;
    // The source begins with `http:` and is opened as a remote database, while `from-sql` becomes
    // a LevelDB one in the folder of `Storage`. No token is given, as the request comes from this
    // computer.
    await Storage.replicate(remote, "from-sql");
    expect(await new Storage("from-sql").get("t1")).toMatchObject({ title: "Chrípka" });
    sqlServer.closeAllConnections();
    sqlServer.close();
  });

  // Status, method, path and headers. 401 stands for templates asked without a valid token, 403
  // for what a page may not do even with one. Several rows write a path in unusual ways, with
  // dots, doubled slashes or percent codes, because a check of the raw text and the library's own
  // decoding could disagree on where it leads.
  const refused: [number, string, string, { [name: string]: string }?][] = [
    [401, "GET", "/amb-templates"],
    [401, "GET", "/amb-templates", { authorization: "unknown" }],
    [401, "GET", "/amb-templates?access_token=expired"],
    [401, "GET", "/amb-templates?access_token=account"],
    [401, "GET", "/amb-templates?access_token=_all_docs"],
    [403, "GET", "/ambdata/p1", { authorization: "valid" }],
    [403, "OPTIONS", "/ambdata/p1"],
    [403, "GET", "/_all_dbs", { authorization: "valid" }],
    [403, "GET", "/_utils/", { authorization: "valid" }],
    [403, "POST", "/_replicate", { authorization: "valid" }],
    [403, "GET", "/amb-templates/../ambdata/p1", { authorization: "valid" }],
    [403, "GET", "/amb-templates/%2e%2e/ambdata/p1", { authorization: "valid" }],
    [403, "GET", "//amb-templates/t2", { authorization: "valid" }],
    [403, "GET", "/amb%2Dtemplates%2F..%2Fambdata/p1", { authorization: "valid" }],
    [403, "DELETE", "/amb-templates", { authorization: "valid" }],
    [403, "PUT", "/amb-templates/_design/evil", { authorization: "valid" }],
    [403, "PUT", "/amb-templates/%5fdesign%2fevil", { authorization: "valid" }],
    [403, "POST", "/amb-templates/_temp_view", { authorization: "valid" }],
    [403, "GET", "/amb-templates/_design/template/_view/byTitle", { authorization: "valid" }],
    [403, "GET", "/amb-templates/_changes?filter=template/x", { authorization: "valid" }],
  ];
  it.each(refused)("is answered with %i to %s %s %j", async (status, method, path, headers) => {
    // The row's headers come last, so that a row could replace the origin.
    const answer = await ask(method, path, { origin: page, ...headers });
    expect(answer.status).toBe(status);
    expect(answer.body).not.toContain("Novak");
    // A refusal about the templates still names the origin, so that the page can read its status.
    // `/amb-templates?access_token=expired` matches; `/amb-templates/../ambdata/p1` fails at the
    // lookahead, and `//amb-templates/t2` at the start of the pattern.
    const isTemplates = /^\/amb-templates(?!\/(\.|%2e))/.test(path);
    expect(answer.headers["access-control-allow-origin"]).toBe(isTemplates ? page : undefined);
  });

  it("may ask beforehand without a token", async () => {
    // A browser asks with OPTIONS before it sends an `authorization` header, and that question
    // carries no token. Were it refused, or the header not listed in the answer, the request
    // itself would never be sent.
    const answer = await ask("OPTIONS", "/amb-templates/_bulk_docs", { origin: page });
    expect(answer).toMatchObject({ status: 204, headers: { "access-control-allow-origin": page } });
    expect(answer.headers["access-control-allow-headers"]).toContain("authorization");
  });
});

describe("this computer", () => {
  // An origin has to agree with the host, port included: 3000 against 5984 is refused. Agreement
  // alone isn't enough, as the row with a foreign name in both shows. The 5984 is just text in the
  // header; the server listens on another port.
  it.each<[number, { [name: string]: string }]>([
    [200, {}],
    [200, { host: "localhost:5984", origin: "http://localhost:5984", "sec-fetch-site": "same-origin" }],
    [403, { host: "localhost:5984", origin: "http://localhost:3000" }],
    [403, { host: "localhost:5984", origin: "null" }],
    [403, { host: "attacker.example:5984", origin: "http://attacker.example:5984" }],
    [403, { host: "localhost:5984", "sec-fetch-site": "cross-site" }],
    // A proxy here speaks for everybody who reaches it.
    [403, { "x-forwarded-for": "192.0.2.7" }],
    [403, { forwarded: "for=192.0.2.7" }],
  ])("reads patients with %i as %j", async (status, headers) => {
    expect((await ask("GET", "/ambdata/p1", headers)).status).toBe(status);
  });

  it("takes who speaks HTTP/1.0 for a proxy that names nobody", async () => {
    const statusOf = async (version: string) => {
      const socket = connect(port, "127.0.0.1");
      // Written by hand because `request` speaks HTTP/1.1. `Connection: close` makes the server
      // end the socket, without which `text` would wait on. From "HTTP/1.1 200 OK" the split takes
      // "200".
      socket.write(`GET /ambdata/p1 HTTP/${version}\r\nHost: 127.0.0.1\r\nConnection: close\r\n\r\n`);
      return (await text(socket)).split(" ", 2)[1];
    };
    expect([await statusOf("1.1"), await statusOf("1.0")]).toEqual(["200", "403"]);
  });

  // The whole 127 block is this computer, also in its IPv6 spelling, but a name that merely begins
  // with "127." isn't. A socket that is already gone has no address, which counts as foreign.
  it.each([
    ["::ffff:127.0.0.1", true],
    ["::1", true],
    ["127.8.0.1", true],
    ["192.0.2.7", false],
    ["127.attacker.example", false],
    [undefined, false],
  ])("has the address %s: %s", (address, expected) => {
    expect(isOwnAddress(address)).toBe(expected);
  });

  // Requests whose error may arise outside the handler's own promise, such as in a change feed
  // with an unknown filter. They run in one test further down, which watches for stray rejections.
  const broken: [number, string, string, unknown?][] = [
    [404, "GET", "/ambdata/_changes?filter=no/filter"],
    [404, "GET", "/ambdata/_changes?filter=_view&view=no/view"],
    [400, "GET", "/ambdata/_changes?filter=_view"],
    [404, "GET", "/ambdata/_changes?feed=continuous&filter=no/filter"],
    [404, "GET", "/ambdata/_changes?feed=longpoll&filter=no/filter"],
    [400, "GET", "/ambdata/_changes?selector=5"],
    [400, "POST", "/ambdata/_revs_diff", { p1: 5 }],
  ];
  it("has its databases also when a start on a full disk has emptied the settings", async () => {
    const emptied = join(folder, "emptied");
    const Emptied = await openStorage({ folder: emptied });
    // Emptied between opening the storage and serving it, since an empty text isn't valid JSON and
    // the start has to cope with that.
    await writeFile(join(emptied, "dbserver.config.json"), "");
    const again = await serveStorage(Emptied, { folder: emptied, port: 0 });
    const answer = await fetch(`http://127.0.0.1:${portOf(again)}/_all_dbs`);
    expect(answer.status).toBe(200);
    again.closeAllConnections();
    again.close();
  });

  it.each(["leveldb", "sqlite"])(
    "reads after a start on a full disk, and writes once there is room, with %s",
    async (adapter) => {
      const full = await mkdtemp(join(folder, "full-"));
      const Full = await openStorage({ folder: full, adapter });
      // Written while there is still room, so that the full server has something to read.
      await new Full("ambdata").put({ _id: "before" });
      const makeRoom = () => {
        vi.restoreAllMocks();
        syncBuiltinESMExports();
      };
      // The spy still calls the real function while its argument is worked out, so the result is
      // genuine except for a single free block.
      vi.spyOn(fs, "statfsSync").mockReturnValue({ ...fs.statfsSync(full), bavail: 1 });
      // Modules that import `statfsSync` by name see the replacement only after this call, and the
      // original only after the same call in `makeRoom`.
      syncBuiltinESMExports();
      const started = await serveStorage(Full, { folder: full, port: 0 });
      const statusOf = async (method: string, id: string) => {
        // For GET this is `false`, which spreads to nothing; `fetch` throws on a GET with a body.
        const body = method === "PUT" && { body: "{}", headers: { "content-type": "application/json" } };
        return (await fetch(`http://127.0.0.1:${portOf(started)}/ambdata/${id}`, { method, ...body })).status;
      };
      try {
        expect([await statusOf("GET", "before"), await statusOf("PUT", "later")]).toEqual([200, 507]);
        makeRoom();
        // The same server takes the write without a restart, so the free space can't be judged
        // once at the start.
        expect(await statusOf("PUT", "later")).toBe(201);
      } finally {
        // Repeated for the case that an expectation failed earlier; otherwise the following tests
        // would find the disk full too.
        makeRoom();
        started.closeAllConnections();
        started.close();
      }
    },
  );

  it("gets an error for a request that no library expected, and the server goes on", async () => {
    const uncaught: unknown[] = [];
    const note = (error: unknown) => uncaught.push(error);
    process.on("unhandledRejection", note);
    for (const [status, method, path, body] of broken) {
      // The path is compared along with the status so that a failure tells which request it was.
      expect([path, (await ask(method, path, {}, body)).status]).toEqual([path, status]);
    }
    // A rejection can surface after its answer was sent, so the listener stays a little longer.
    await new Promise((resolve) => setTimeout(resolve, 50));
    process.off("unhandledRejection", note);
    expect(uncaught).toEqual([]);
  });

  // The library would throw on each of them while it writes, and never write again.
  const malformed: [number, string, string, unknown?][] = [
    [400, "POST", "/ambdata/_bulk_docs", { docs: [{ _id: "x", _attachments: { a: { data: 5 } } }] }],
    [
      400,
      "POST",
      "/ambdata/_bulk_docs",
      { docs: [{ _id: "x", _rev: "1-a", _revisions: 5 }], new_edits: false },
    ],
    [200, "GET", '/ambdata/p1?latest=true&open_revs=["1-unknown"]'],
  ];
  // `encodeURI` turns the quotes and brackets of `open_revs` into percent codes but leaves `?`,
  // `&` and `=` as they are.
  it.each(malformed)("can still write after %i to %s %s %j", async (status, method, path, body) => {
    expect((await ask(method, encodeURI(path), {}, body)).status).toBe(status);
    const { _id, _rev } = await new Storage("ambdata").get("p1");
    // If the request had blocked the database's queue, this write would never end and the test
    // would time out. The revision is read anew because each row adds one.
    await new Storage("ambdata").put({ _id, _rev, code: "NovakJ1" });
  });

  it("gets its rows while the views are built after an update", async () => {
    const store = createConnector((name) => new Storage(name));
    // Another value gives another map text, and with it another index, which has to be built from
    // the start.
    const update = (value: number) => {
      const map = `function (doc) { emit(null, ${value}); }`;
      return store.autoupdate([
        { name: "x", database: "updated", designDocs: { x: { views: { all: { map } } } } },
      ]);
    };
    const first = async () =>
      JSON.parse((await ask("GET", "/updated/_design/x/_view/all")).body).rows[0].value;
    // Enough documents that building the index takes a while and questions arrive in the meantime.
    await new Storage("updated").bulkDocs(Array.from({ length: 3000 }, (_, n) => ({ _id: `d${n}` })));
    await update(1);
    expect(await first()).toBe(1);
    let isUpdated = false;
    // Not awaited, so that the loop can ask while the update runs. The flag is set on failure too,
    // which ends the loop; the later `await` then reports the error.
    const updating = update(2).finally(() => {
      isUpdated = true;
    });
    // Old and new rows are both right here. An answer without rows would fail inside `first`.
    while (!isUpdated) expect([1, 2]).toContain(await first());
    await updating;
    expect(await first()).toBe(2);
  });

  it("copies a database to another server", async () => {
    // The target is this same server, but given as an address, so the copy is written over HTTP.
    const target = `http://127.0.0.1:${port}/copy`;
    const answer = await ask("POST", "/_replicate", {}, { source: "ambdata", target });
    expect([answer.status, JSON.parse(answer.body).ok]).toEqual([200, true]);
    expect(await new Storage("copy").get("p1")).toMatchObject({ code: "NovakJ1" });
  });

  it("finds by the same connector over HTTP", async () => {
    const store = createConnector(remoteDatabases(`http://127.0.0.1:${port}`));
    const hr = { name: "hr", tag: "hr", database: "fresh" };
    // The database `fresh` isn't there yet; looking into it gives nothing instead of failing.
    expect(await store.findById(hr, "a")).toBeUndefined();
    // Three records: two share a value, and the third has characters with a meaning in addresses,
    // which must survive the way over HTTP. An array in `where` matches any of its values.
    // Removing the two leaves one.
    for (const patientId of ["a", "a", "b@c/d"]) await store.create(hr, { patientId });
    expect(await store.find(hr, { where: { patientId: "a" } })).toHaveLength(2);
    expect(await store.find(hr, { where: { patientId: ["b@c/d", "x"] } })).toHaveLength(1);
    expect(await store.removeAll(hr, { patientId: "a" })).toBe(2);
    expect(await store.find(hr)).toHaveLength(1);
  });
});
