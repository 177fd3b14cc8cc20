/*
 * Replicates a database inside a browser page with `amb-templates` on a server that runs in the
 * test's own process. The setup stores a token, a template and a patient in a temporary folder,
 * then serves the browser library as a page. The callback given to `evaluate` runs in that page
 * and hands back plain data, which is compared here in Node.
 */
import { mkdtemp, rm } from "node:fs/promises";
import type { Server } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openBrowser } from "../../test/browser.ts";
import { type PageSite, servePage } from "../../test/page-site.ts";
import { accessTokenSource } from "./access-tokens.ts";
import { createConnector } from "./connector.ts";
import type { Database, PouchConstructor } from "./pouch.ts";
import { openStorage, portOf, serveStorage } from "./server.ts";

/**
 * Types alone, for the global that the served page sets; the callback below uses it inside the
 * browser.
 */
declare const pouch: {
  default: PouchConstructor & { sync(a: Database, b: Database): Promise<unknown>; fetch: typeof fetch };
};

let folder: string;
let server: Server;
let site: PageSite;
let browser: Browser;
let Storage: PouchConstructor;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "olva-page-"));
  Storage = await openStorage({ folder });
  server = await serveStorage(Storage, { folder, port: 0 });
  const store = createConnector((name) => new Storage(name));
  await store.create(accessTokenSource, { id: "valid", userId: "u", created: new Date(), ttl: 3600 });
  await new Storage("amb-templates").put({ _id: "t1", title: "Chrípka" });
  await new Storage("ambdata").put({ _id: "p1", code: "NovakJ1" });
  site = await servePage(
    join(import.meta.dirname, "../../node_modules/pouchdb-browser/lib/index.es.js"),
    "pouch",
  );
  browser = await openBrowser();
});
afterAll(async () => {
  // The question marks let the folder still be removed when the setup failed before a browser or
  // server was there.
  await browser?.close();
  site?.close();
  server?.closeAllConnections();
  server?.close();
  await rm(folder, { recursive: true, force: true });
});

it("lets a page of the user interface replicate the templates, and read nothing else", async () => {
  const page = await browser.newPage();
  await page.goto(site.url);
  await page.waitForFunction("window.pouch");
  // The callback is sent to the page as text and can't see variables of this file, so the port
  // goes along as an argument.
  const outcome = await page.evaluate(async (port) => {
    const Pouch = pouch.default;
    const remote = (token: string) =>
      new Pouch(`http://127.0.0.1:${port}/amb-templates`, {
        fetch: (url: string, options: { headers: Headers; credentials: string }) => {
          options.headers.set("authorization", token);
          // The token travels in the header. With credentials included, the browser would demand a
          // further permission from the server.
          options.credentials = "omit";
          return Pouch.fetch(url, options);
        },
      });
    const local = new Pouch("templates");
    await local.put({ _id: "own", title: "Moja" });
    await Pouch.sync(local, remote("valid"));
    // `fetch` rejects when the browser withholds an answer from another origin, so "refused"
    // stands for that and not for a status.
    const read = (path: string) =>
      fetch(`http://127.0.0.1:${port}${path}`, { headers: { authorization: "valid" } }).then(
        (answer) => answer.text(),
        () => "refused",
      );
    return {
      templates: (await local.allDocs()).rows.map((row) => row.id),
      wrongToken: await Pouch.sync(local, remote("wrong")).then(
        () => "replicated",
        (error) => error.status,
      ),
      patient: await read("/ambdata/p1"),
      names: await read("/_all_dbs"),
    };
  }, portOf(server));
  expect(outcome).toEqual({
    templates: ["own", "t1"],
    wrongToken: 401,
    patient: "refused",
    names: "refused",
  });
  expect(await new Storage("amb-templates").get("own")).toMatchObject({ title: "Moja" });
});
