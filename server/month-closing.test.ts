/*
 * Runs a month's closing from end to end against a real server process. For each of two users it
 * records a visit in the previous month, closes that month, unpacks the resulting bundle into a
 * temporary folder and reads the batch files and the invoices there. The steps depend on their
 * order: the visit must exist before the closing, and the refusal at the end needs a month that is
 * already closed.
 */
import { spawnSync } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import processBundle from "../modules/processor/index.ts";
import { dialogs } from "../modules/shell/dialogs.ts";
import { content, vd, vv } from "../test/builders.ts";
import { type ServerProcess, startServerProcess } from "../test/server-process.ts";

let server: ServerProcess;
beforeAll(async () => {
  server = await startServerProcess();
});
afterAll(() => server.remove());

/** Where the user finds the results. */
async function putIntoFolder(zipUrl: string): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "olva-closed-"));
  vi.spyOn(dialogs, "folder").mockResolvedValue(folder);
  // A message shown during unpacking fails the test with its text.
  vi.spyOn(dialogs, "message").mockImplementation(async (text) => expect.fail(text));
  const done = vi.fn();
  await processBundle(zipUrl, null, done);
  expect(done).toHaveBeenCalledWith(null, folder);
  return folder;
}

it("the demo practice closes its last month, each company for itself", async () => {
  const now = new Date();
  // The 15th at noon exists in every month and stays in it when converted to UTC. In January,
  // month -1 gives December of the year before.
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

    const folder = await putIntoFolder(zipUrl);
    const files = readdirSync(folder, { recursive: true, encoding: "utf8" });
    // The listing is recursive and gives paths with their folders, so the pattern is tried on the
    // bare file name.
    const batches = files.filter((fn) => /^davka-.*\.\d{3}$/.test(basename(fn)));
    const headers = batches.map((fn) => readFileSync(join(folder, fn), "latin1").split("\r\n")[1]);
    // The set folds equal providers into one, so this fails when another provider's batch is in
    // the folder, and also when there is no batch at all.
    expect([...new Set(headers.map((header) => header?.split("|")[1]))]).toEqual([provider]);

    const months = await window.call("GET", "/months/list");
    const { list } = Object.values<{ seqIdx: { list: { zp: string; result: string }[] } }>(months)[0]!.seqIdx;
    // Dashes and slashes are dropped before the search in the printed text: a result such as
    // 2024/001 is looked for as 2024001.
    const invoice = list.find(({ zp }) => zp === "25")!.result.replace(/[-/]/g, "");
    const pages = files.filter((fn) => /25.fa-.*pdf$/.test(fn));
    // Needs the `pdftotext` program on the computer; the dash makes it write to standard output.
    const print = (fn: string) =>
      spawnSync("pdftotext", [join(folder, fn), "-"], { encoding: "utf8" }).stdout;
    expect(pages.map(print).join()).toContain(invoice);
    rmSync(folder, { recursive: true });

    // Its files can be had again, at an address that no window has taken yet.
    const again = await window.call("POST", "/months/finishContext", { ...closing, close: false });
    expect(again.zipUrl).not.toBe(zipUrl);
    expect((await fetch(again.zipUrl)).status).toBe(200);
    // The same request that succeeded above, with `close: true`, is now refused.
    await expect(window.call("POST", "/months/finishContext", closing)).rejects.toThrow("už uzavretý");
  }
});
