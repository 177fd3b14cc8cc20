/*
 * Runs `refresh` against a local HTTP server that knows ten of the eleven services, then reads
 * what was written into a temporary folder.
 */
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { refresh } from "./refresh-wsdl.ts";

it("fetches what is there, with addresses that can be reached from outside", async () => {
  const server = createServer(({ url = "", headers }, response) => {
    const isKnown = url.endsWith(".CLS?WSDL=1") && !url.includes("V02.ERecept");
    // A wrong login gets 404 for each service, which the last `refresh` below relies on.
    response.statusCode = headers.authorization === "Basic dTpw" && isKnown ? 200 : 404;
    response.end(`<w:definitions><soap:address location="http://inside:8080/esb${url}"/></w:definitions>`);
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as { port: number };
  const folder = mkdtempSync(join(tmpdir(), "olva-wsdl-"));
  const base = new URL(`http://127.0.0.1:${port}/b2b/`);
  // The pattern stops at the question mark, so the query is left out of the comparison.
  const locations = () => {
    const text = readFileSync(join(folder, "ESB.Service.WS.B2B.V01.System.wsdl"), "utf8");
    return /location="([^?]+)/.exec(text)?.[1];
  };

  expect(await refresh("prod", base, "u:p", folder)).toEqual(["ESB.Service.WS.B2B.V02.ERecept"]);
  expect(readdirSync(folder)).toHaveLength(10);
  // For "prod" protocol and host come from `base`, while the path under /esb stays.
  expect(locations()).toBe(`http://127.0.0.1:${port}/esb/b2b/ESB.Service.WS.B2B.V01.System.CLS`);
  await refresh("test", base, "u:p", folder);
  // For "test" only the protocol changes: the inner host and port 8080 remain.
  expect(locations()).toBe("https://inside:8080/esb/b2b/ESB.Service.WS.B2B.V01.System.CLS");
  // All eleven fail now, yet the ten files of the earlier runs stay.
  expect(await refresh("test", base, "wrong", folder)).toHaveLength(11);
  expect(readdirSync(folder)).toHaveLength(10);

  server.close();
  rmSync(folder, { recursive: true });
});
