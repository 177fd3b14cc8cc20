import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { type IncomingMessage, request, type Server } from "node:http";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, it } from "vitest";
import { accessTokenSource } from "../lib/db/access-tokens.ts";
import { createConnector } from "../lib/db/connector.ts";
import { guard } from "../lib/db/guard.ts";
import { createIfMissing, remoteDatabases } from "../lib/db/pouch.ts";
import { listen, openStorage, portOf, serveStorage } from "../lib/db/server.ts";
import { freePort, startServer } from "../test/server.ts";
import { foreignRemote, forwardTemplates } from "./databases.ts";

let folder: string;
const servers: Server[] = [];
const addressOf = (server: Server) => `http://127.0.0.1:${portOf(server)}`;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "olva-remote-"));
});
afterAll(async () => {
  for (const server of servers) {
    server.closeAllConnections();
    server.close();
  }
  await rm(folder, { recursive: true, force: true });
});

it("hands the templates of workstations on to the server that keeps the data", async () => {
  const Storage = await openStorage({ folder });
  const keeper = await serveStorage(Storage, { folder, port: 0 });
  const open = remoteDatabases(addressOf(keeper));
  const front = await listen(guard(forwardTemplates(addressOf(keeper)), open), 0);
  servers.push(keeper, front);
  await createConnector(open).create(accessTokenSource, {
    id: "t",
    userId: "u",
    created: new Date(),
    ttl: 3600,
  });
  for (const name of ["amb-templates", "ambdata"]) {
    await createIfMissing(open(name));
    await open(name).put({ _id: "one", title: "Chrípka" });
  }

  const ask = async (path: string, body?: object) => {
    const headers = {
      origin: "http://ordinacia:3000",
      authorization: "t",
      "content-type": "application/json",
      // As behind a proxy. The keeper would refuse whoever brings it.
      "x-forwarded-for": "192.0.2.7",
    };
    const answer = await fetch(addressOf(front) + path, {
      headers,
      ...(body && { method: "POST", body: JSON.stringify(body) }),
    });
    return [answer.status, await answer.json()];
  };
  expect(await ask("/amb-templates/one")).toEqual([200, expect.objectContaining({ title: "Chrípka" })]);
  expect(await ask("/amb-templates/_revs_diff", { two: ["1-a"] })).toEqual([
    200,
    { two: { missing: ["1-a"] } },
  ]);
  expect(await ask("/amb-templates/_bulk_docs", { docs: [{ _id: "two" }] })).toMatchObject([
    201,
    [{ ok: true }],
  ]);
  expect(await open("amb-templates").get("two")).toBeTruthy();
  expect((await ask("/ambdata/one"))[0]).toBe(403);
  const own = await fetch(`${addressOf(front)}/ambdata/one`);
  expect(own.status).toBe(403);

  // A request in the body of another one would come from the server itself.
  const hidden = `PUT /ambdata/hidden HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Length: 2\r\n\r\n{}`;
  const headers = { authorization: "t", "content-length": hidden.length };
  const outer = request(`${addressOf(front)}/amb-templates`, { headers }).end(hidden);
  const [answer] = (await once(outer, "response")) as [IncomingMessage];
  expect(JSON.parse(await text(answer))).toMatchObject({ db_name: "amb-templates" });
  expect((await ask("/amb-templates/one"))[0]).toBe(200);
  expect(await open("ambdata").allDocs()).toMatchObject({ total_rows: 1 });

  // A window that waits for news hears when the keeper has gone.
  const news = `${addressOf(front)}/amb-templates/_changes?feed=longpoll&heartbeat=10&since=now`;
  const waiting = await fetch(news, { headers: { authorization: "t" } });
  keeper.closeAllConnections();
  await expect(waiting.text()).rejects.toThrow();
});

it("reaches the databases in a process of their own, also under this computer's name", async () => {
  const port = await freePort();
  const server = await startServer({
    demo: true,
    settings: { pouchdb: { port }, qz: { forkDbServer: true } },
    env: { OLVA_DB_REMOTE: `http://${hostname()}:${port}` },
  });
  try {
    expect(await server.login("doktor")).toHaveProperty("id");
    await server.stop();
    expect(server.process.exitCode).toBe(0);
    expect(server.output()).toContain("withdrawing the server from the local network");
  } finally {
    await server.remove();
  }
});

it("gives a CouchDB server names without capital letters", async () => {
  const asked: string[] = [];
  const couch = await listen((req, res) => {
    asked.push(req.url!);
    res.end(JSON.stringify(req.url === "/" ? { couchdb: "Welcome" } : { doc_count: 3 }));
  }, 0);
  servers.push(couch);
  const open = remoteDatabases(addressOf(couch));
  expect(await open("col-termIndex-pacient").info()).toMatchObject({ doc_count: 3 });
  await open("ambdata").info();
  expect(asked).toEqual(["/", "/col-term%24index-pacient/", "/ambdata/"]);
});

it.each([
  ["http://127.0.0.1:5984", undefined],
  ["http://localhost:5984/", undefined],
  ["http://127.0.0.1:5985", "http://127.0.0.1:5985"],
  ["https://admin:heslo@couch.example", "https://admin:heslo@couch.example"],
])("keeps the data here unless %s leads elsewhere", (remote, expected) => {
  const before = process.env["OLVA_DB_REMOTE"];
  process.env["OLVA_DB_REMOTE"] = remote;
  expect(foreignRemote(5984)).toBe(expected);
  if (before === undefined) delete process.env["OLVA_DB_REMOTE"];
  else process.env["OLVA_DB_REMOTE"] = before;
});
