import { BlobReader, TextWriter, ZipReader } from "@zip.js/zip.js";
import { afterAll, beforeAll, expect, it } from "vitest";
import { content, vd, vv } from "../test/builders.ts";
import { type ServerProcess, startServerProcess } from "../test/server-process.ts";

let server: ServerProcess;
beforeAll(async () => {
  server = await startServerProcess();
});
afterAll(() => server.remove());

it("the demo practice closes its last month, each company for itself", async () => {
  const now = new Date();
  const refDate = new Date(now.getFullYear(), now.getMonth() - 1, 15, 12).toISOString();
  const data = content(vd("Z00.0"), vv("160", {}, 1));
  for (const [username, provider] of [
    ["doktor", "P90001020101"],
    ["pediater", "P90002008201"],
  ] as const) {
    const window = await server.openWindow(username);
    const [patient] = await window.call("GET", "/patients?filter[where][billTo]=25");
    const { id: patientId, code, billTo } = patient;
    const visit = { patientId, code, billTo, time: refDate, type: "session", state: 1, data };
    await window.call("POST", "/hrs", { ...visit, ownerId: window.user.ci });
    const preview = await window.call("POST", "/months/makeContext", { contextId: "auto", refDate });
    expect(preview._final).toBe(false);

    const closing = { contextId: "auto", refDate, close: true, serveBundle: true };
    const { zipUrl } = await window.call("POST", "/months/finishContext", closing);
    await window.settled();
    expect(window.frames).toContainEqual({ type: "PROCESS_BUNDLE", payload: { url: zipUrl } });
    const archive = new ZipReader(new BlobReader(await (await fetch(zipUrl)).blob()));
    const providers = new Set<string | undefined>();
    for (const entry of await archive.getEntries()) {
      if (entry.directory || !/^davka-.*\.\d{3}$/.test(entry.filename)) continue;
      const [, header] = (await entry.getData(new TextWriter())).split("\r\n");
      providers.add(header?.split("|")[1]);
    }
    expect([...providers]).toEqual([provider]);
    await expect(window.call("POST", "/months/finishContext", closing)).rejects.toThrow("už uzavretý");
  }
});
