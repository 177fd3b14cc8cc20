import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer as createHttpServer, type Server as HttpServer, type RequestListener } from "node:http";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { InsurersDeeds } from "../../../demo/services/poistovne/index.ts";
import { type StandIn, startStandIn } from "../../../demo/services/start.ts";
import { freePort } from "../../../test/server.ts";
import { SoapClient, type SoapClientOptions, whenNeeded } from "./client.ts";

const root = mkdtempSync(join(tmpdir(), "olva-soap-"));
const description = join(import.meta.dirname, "../vszp/wsdl/test/ESB.Service.WS.B2B.V03.ERecept.wsdl");

let insurers: StandIn<InsurersDeeds>;
let endpoint: string;
let proxy: ChildProcess;
let socksPort: number;

beforeAll(async () => {
  const folder = join(root, "demo-services/poistovne");
  mkdirSync(folder, { recursive: true });
  const pem = join(folder, "tls.pem");
  const request =
    "req -x509 -newkey rsa:2048 -nodes -days 2 -subj /CN=127.0.0.1 -addext subjectAltName=IP:127.0.0.1";
  execFileSync("openssl", [...request.split(" "), "-keyout", pem, "-out", pem], { stdio: "ignore" });
  insurers = await startStandIn("poistovne", root);
  const { plugins } = insurers.settings["hxplugins"] as {
    plugins: { [key: string]: { soap: { endpoint: string } } };
  };
  endpoint = plugins["vszp-predpis"]?.soap.endpoint ?? "";
  socksPort = await freePort();
  proxy = spawn("microsocks", ["-i", "127.0.0.1", "-p", String(socksPort)], { stdio: "ignore" });
});
afterAll(async () => {
  proxy.kill();
  await insurers.stop();
  rmSync(root, { recursive: true });
});

const login = { username: "lipova", password: "demo-vszp" };

/** Asks for something harmless; the members stand in no order, and one has a letter that XML does not know. */
async function ask(options: SoapClientOptions, signal?: AbortSignal): Promise<unknown> {
  const client = await SoapClient.create(description, { endpoint, ...options });
  // Before sending, arrange drops RodneCislo for its null, takes the control character out of
  // Diagnoza, which leaves I83.0, and sorts the members as the description has them.
  const Vstup = {
    Mnozstvo: 1,
    KodOdbLekara: "020",
    Diagnoza: "I83.0\u0007",
    KodPomocky: "A10001",
    RodneCislo: null,
    TokenPouzivatela: { KodNZ: "P90001020101", Login: login.username },
  };
  return client.call("SkontrolujPredpisPomocky", { Vstup }, client.token(login), { signal, hasLeft: false });
}
const allowed = { Vystup: { PovolenyPredpis: true } };

it("speaks HTTPS, also through a proxy, and only with a service whose certificate is right", async () => {
  expect(endpoint).toMatch(/^https:/);
  // The handshake fails after the connection was made, so the error has none of the codes that
  // count as unreachable.
  await expect(ask({})).rejects.toMatchObject({
    message: expect.stringContaining("certificate"),
    isUnreachable: false,
  });
  expect(await ask({ rejectUnauthorized: false })).toEqual(allowed);
  expect(await ask({ rejectUnauthorized: false, socksHost: "127.0.0.1", socksPort })).toEqual(allowed);
});

/** A published description: the rest of it lies at a web address. */
async function publish(serve: RequestListener): Promise<{ file: string; site: HttpServer }> {
  const site = createHttpServer(serve).listen(0, "127.0.0.1");
  await once(site, "listening");
  const { port } = site.address() as { port: number };
  const file = join(root, `published-${port}.wsdl`);
  const content = readFileSync(description, "utf8");
  // Only the first occurrence is replaced, as the pattern is a plain string. The port in the
  // file's name keeps two published descriptions apart.
  writeFileSync(file, content.replace("../../../wsdl/", `http://127.0.0.1:${port}/`));
  return { file, site };
}

it("loads what a description imports by web address, also through a proxy, and again after a failure", async () => {
  const imports = join(import.meta.dirname, "../wsdl");
  const asked: string[] = [];
  let isBroken = true;
  // Each import takes two requests: /ERecept.wsdl is sent on to /new/ERecept.wsdl, and cutting off
  // the five characters of /new/ gives the file to read.
  const { file, site } = await publish((request, response) => {
    const { method, url = "" } = request;
    asked.push(`${method} ${url}`);
    // As a site does that has gone over to HTTPS.
    if (!url.startsWith("/new/")) response.writeHead(301, { location: `/new${url}` }).end();
    else response.writeHead(isBroken ? 503 : 200).end(readFileSync(join(imports, url.slice(5))));
  });
  const load = whenNeeded(() => SoapClient.create(file));
  await expect(load()).rejects.toThrow("503");
  isBroken = false;
  // The first way is the very loader that has just failed: whenNeeded must have forgotten the
  // rejected promise, or the 503 would come back here.
  const ways = [load, whenNeeded(() => SoapClient.create(file, { socksHost: "127.0.0.1", socksPort }))];
  for (const way of ways) {
    // Emptied for each way, so that the requests of the direct one can't stand in for those
    // through the proxy.
    asked.length = 0;
    expect((await way()).offers("UlozPreskripcnyZaznam")).toBe(true);
    expect(asked).toContain("GET /ERecept.wsdl");
    // Once loaded, every use gives the same client.
    expect(await way()).toBe(await way());
  }
  const noProxy = { socksHost: "127.0.0.1", socksPort: await freePort() };
  await expect(SoapClient.create(file, noProxy)).rejects.toThrow("ECONNREFUSED");
  site.close();
});

it("tells a request that never left from one that may have arrived", async () => {
  // It takes the connection, and then says nothing that would make it a safe one.
  const early = new AbortController();
  // The first data is the client's TLS greeting. Aborting at that moment catches the request while
  // it still waits for the handshake, so hasLeft is false.
  const silent = createServer((socket) => socket.once("data", () => early.abort())).listen(0, "127.0.0.1");
  await once(silent, "listening");
  const { port } = silent.address() as { port: number };
  await expect(ask({ endpoint: `https://127.0.0.1:${port}/` }, early.signal)).rejects.toMatchObject({
    isHeldBack: true,
    isUnanswered: false,
  });
  silent.close();
  // A line that breaks carries nothing before it is a safe one, but perhaps all of a plain request.
  const cutting = createServer((socket) => socket.once("data", () => socket.resetAndDestroy()));
  await once(cutting.listen(0, "127.0.0.1"), "listening");
  const { port: cut } = cutting.address() as { port: number };
  // Without secureConnect the connection never counts as open, so isCutOff is set and the request
  // is held back. Over plain HTTP below, connect is enough, and the same break leaves the outcome
  // unknown.
  await expect(ask({ endpoint: `https://127.0.0.1:${cut}/` })).rejects.toMatchObject({
    isHeldBack: true,
    isUnanswered: false,
  });
  await expect(ask({ endpoint: `http://127.0.0.1:${cut}/` })).rejects.toMatchObject({
    isHeldBack: false,
    isUnanswered: true,
  });
  cutting.close();
  // The answer to one that has left may come, also when nobody waits for it any longer.
  await insurers.deeds.behave("vszp", { delay: 3000 });
  const late = new AbortController();
  const arrived = async () => (await insurers.deeds.seen("vszp")).length;
  const before = await arrived();
  const answer = ask({ rejectUnauthorized: false }, late.signal);
  // The abort must come after the request has arrived; earlier it would hold the request back, and
  // no answer would follow.
  await expect.poll(arrived).toBeGreaterThan(before);
  late.abort();
  expect(await answer).toEqual(allowed);
  // The limit of 1500 ms runs out before the delay of 3000, with the request already gone. The
  // call before had the default of 30 seconds.
  await expect(ask({ rejectUnauthorized: false, timeLimit: 1500 })).rejects.toMatchObject({
    isUnanswered: true,
  });
  await insurers.deeds.behave("vszp");

  // A server on the way got no answer, and says so.
  const gateway = createHttpServer((_request, response) => response.writeHead(504).end("<html></html>"));
  await once(gateway.listen(0, "127.0.0.1"), "listening");
  const { port: way } = gateway.address() as { port: number };
  await expect(ask({ endpoint: `http://127.0.0.1:${way}/` })).rejects.toMatchObject({ isUnanswered: true });
  gateway.close();
});

it("knows when there is no way to the service", async () => {
  const free = await freePort();
  const closed = `http://127.0.0.1:${free}/`;
  // In turn: a closed port, a name that may stand for several addresses, a name that can't be
  // found, a closed port behind a working proxy, which tells it in words, and a proxy that isn't
  // there itself.
  const ways: SoapClientOptions[] = [
    { endpoint: closed },
    { endpoint: "http://localhost:1/" },
    { endpoint: "http://poistovna.invalid/" },
    { endpoint: closed, socksHost: "127.0.0.1", socksPort },
    { socksHost: "127.0.0.1", socksPort: free },
  ];
  for (const way of ways)
    await expect(ask(way), JSON.stringify(way)).rejects.toMatchObject({ isUnreachable: true });
});

it("signs what the doctor answers for, and sends nothing when that fails", async () => {
  const bodies: string[] = [];
  const sign = async (body: string) => {
    // push returns the new length: 1 lets the first request through, 2 makes the second fail.
    if (bodies.push(body) > 1) throw new Error("no card");
    // The two added letters take two bytes each in UTF-8, so the content length has to be reckoned
    // from the signed body; counted in characters, or before signing, it would cut the request
    // short.
    return body.replace("I83.0", "I83.0 žš");
  };
  const before = (await insurers.deeds.seen("vszp")).length;
  expect(await ask({ rejectUnauthorized: false, prepare: sign })).toEqual(allowed);
  await expect(ask({ rejectUnauthorized: false, prepare: sign })).rejects.toMatchObject({
    message: "no card",
  });
  await expect(ask({ rejectUnauthorized: false, prepare: sign }, AbortSignal.abort())).rejects.toMatchObject({
    isHeldBack: true,
  });
  // The third call was given up before it began, so its body never came to the signing step.
  expect(bodies).toHaveLength(2);
  const seen = (await insurers.deeds.seen("vszp")).slice(before);
  // The list must match in length, too: of three calls only the first arrived.
  expect(seen).toMatchObject([{ input: { Vstup: { Diagnoza: "I83.0 žš" } } }]);
});
