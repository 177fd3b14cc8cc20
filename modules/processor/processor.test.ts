/*
 * Runs processBundle as a whole against an HTTP server on the loopback address, which serves a zip
 * that pack() builds in memory. The two dialogs are stubbed, so run() can choose a folder and
 * `told` collects what the user would read. A test packs a bundle, runs it and then looks at the
 * chosen folder, with pdftotext and pdfinfo reading the printed pages. The variables below are
 * shared by the tests, which therefore have to run one after another.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { TextReader, Uint8ArrayWriter, ZipWriter } from "@zip.js/zip.js";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import type { PostProcJob } from "../../shared/types/closing-bundle.ts";
import { dialogs } from "../shell/dialogs.ts";
import processBundle from "./index.ts";

/**
 * Made once, yet removed after each test. Later tests get it back only when a job makes its target
 * folder.
 */
let folder: string;
let server: Server;
let bundle: Uint8Array = new Uint8Array();
/** Of what the server announces, how much it sends. */
let sent = 1;
const told: string[] = [];

beforeAll(async () => {
  // Both folders are made before the stub takes effect, so they lie in the system's own temporary
  // folder. On POSIX systems tmpdir() then answers with the second one, where the program works
  // too.
  folder = mkdtempSync(join(tmpdir(), "olva-results-"));
  // What a run leaves behind would be seen here.
  vi.stubEnv("TMPDIR", mkdtempSync(join(tmpdir(), "olva-temporary-")));
  server = createServer((request, response) => {
    if (request.url !== "/bundle.zip") return response.writeHead(404).end("nie je");
    response.writeHead(200, { "content-length": bundle.length });
    // With `sent` at 0.5 the header announces the full length, half of the bytes go out, and the
    // connection is destroyed once they are written. The client thus sees a body that breaks off.
    response.write(bundle.subarray(0, bundle.length * sent), () => sent < 1 && response.destroy());
    if (sent === 1) response.end();
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  vi.spyOn(dialogs, "message").mockImplementation(async (text) => void told.push(text));
});
afterEach(() => {
  rmSync(folder, { recursive: true, force: true });
  told.length = 0;
  sent = 1;
  // Holds after failed runs as well as good ones, so cleanup must have removed the archive, the
  // unpacked files and the pages.
  expect(readdirSync(tmpdir())).toEqual([]);
});
afterAll(() => {
  // Has to come before the stubs are undone: tmpdir() would otherwise name the system's temporary
  // folder, and that would be deleted.
  rmSync(tmpdir(), { recursive: true, force: true });
  vi.unstubAllEnvs();
  server.close();
});

/**
 * Puts the job list and the given files into a new `bundle`, which the server sends from then on.
 * The default `dest` is the folder in which result() looks.
 */
async function pack(jobs: PostProcJob[], files: { [name: string]: string }, dest = "123/202612") {
  const writer = new ZipWriter(new Uint8ArrayWriter());
  const script = { head: { jobUuid: "0", title: "", dest }, jobs };
  for (const [name, text] of Object.entries({ "_post-proc.json": JSON.stringify(script), ...files }))
    await writer.add(name, new TextReader(text));
  bundle = await writer.close();
}

/** The folder that comes back, when all lies there. */
async function run(path = "bundle.zip", chosen: string | null = folder): Promise<string | undefined> {
  // A null stands for a cancelled dialog. An undefined would bring in the default folder instead.
  vi.spyOn(dialogs, "folder").mockResolvedValue(chosen ?? undefined);
  const done = vi.fn();
  await processBundle(`http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`, null, done);
  return done.mock.calls[0]?.[1];
}

const copy = (src: string, dest: string): PostProcJob => ({ cmd: "cp", title: src, src, dest });
/**
 * The `_print` value selects the report page: "doklady" leads to "doklady.report.js" in the
 * bundle.
 */
const print = (src: string, dest: string): PostProcJob => ({
  cmd: "print-pdf",
  title: src,
  src,
  dest,
  data: { _print: "doklady" },
});
const shows = `document.body.append(qzprint.data.items[0].name);`;
const result = (path: string): string => join(folder, "123/202612", path);

it("puts batches and printed invoices into the chosen folder, over what is there", async () => {
  // The name would end the page's inline script if its "<" were written as it is. Found again in
  // the PDF, it proves that the data passed through unchanged.
  const invoice = JSON.stringify({ items: [{ name: "Žofia </script><b>& synovia" }] });
  // The target "sp\" ends with a separator, so the file keeps its own name there and becomes
  // "sp/soc.xml".
  const jobs = [copy("a.001", "25/a.001"), copy("soc.xml", "sp\\"), print("fa.json", "25/fa.pdf")];
  const files = { "fa.json": invoice, "soc.xml": "<x/>", "doklady.report.js": shows };
  await pack(jobs, { ...files, "a.001": "old" });
  await run();
  // As if the program had been killed over it.
  const { pid } = spawnSync(process.execPath, ["--version"]);
  // The folder bears the number of a process that has already ended. The next run has to remove
  // it, or the check after the test finds it.
  mkdirSync(join(tmpdir(), `olva-processing-${pid}-x`, "bundle"), { recursive: true });
  await pack(jobs, { ...files, "a.001": "new" });
  expect(await run()).toBe(folder);
  expect(told).toEqual([]);
  expect(readFileSync(result("25/a.001"), "utf8")).toBe("new");
  expect(readFileSync(result("sp/soc.xml"), "utf8")).toBe("<x/>");
  const { stdout } = spawnSync("pdftotext", [result("25/fa.pdf"), "-"], { encoding: "utf8" });
  expect(stdout).toContain("Žofia </script><b>& synovia");
  const info = spawnSync("pdfinfo", [result("25/fa.pdf")], { encoding: "utf8" });
  expect(info.stdout).toMatch(/Pages: +1\n/);
  expect(info.stdout).toContain("(A4)");
});

it("goes on behind a page that has nothing to show", async () => {
  // A page that closes itself gives no PDF: no "fa.pdf" is written, and the copy behind it still
  // takes place.
  const files = { "fa.json": "{}", "doklady.report.js": "window.close()", "a.001": "x" };
  await pack([print("fa.json", "fa.pdf"), copy("a.001", "a.001")], files);
  expect(await run()).toBe(folder);
  expect(readdirSync(result(""))).toEqual(["a.001"]);
});

it("does nothing without a folder, and is done at once without jobs", async () => {
  await pack([], {});
  expect(await run("bundle.zip", null)).toBeUndefined();
  expect(await run()).toBe(folder);
  // Earlier tests have removed the folder, and without jobs nothing makes it again.
  expect(existsSync(folder)).toBe(false);
});

// Each row has a text that the message must contain. For a failed job this may be its `src`, which
// is put before the error; for a path that leads outside it is the path itself, with "..\x"
// already turned into "../x".
it.each<[string, string, () => Promise<unknown>]>([
  ["a refused download", "404", () => run("gone.zip")],
  [
    "a cut download",
    "Stiahnutie výsledkov",
    async () => {
      await pack([], { "a.001": "x".repeat(5000) });
      sent = 0.5;
      return run();
    },
  ],
  [
    "a missing report page",
    "fa.json",
    () => pack([print("fa.json", "fa.pdf")], { "fa.json": "{}" }).then(() => run()),
  ],
  [
    "a page that fails",
    "nothing here",
    async () => {
      await pack([print("fa.json", "fa.pdf")], {
        "fa.json": "{}",
        "doklady.report.js": "throw new Error('nothing here')",
      });
      return run();
    },
  ],
  ["a missing file", "b.001", () => pack([copy("b.001", "b.001")], {}).then(() => run())],
  ["a target outside", "../../../x", () => pack([copy("a", "../../../x")], { a: "" }).then(() => run())],
  ["a folder outside", "../x", () => pack([copy("a", "a")], { a: "" }, "..\\x").then(() => run())],
  ["a source outside", "../a", () => pack([copy("../a", "a")], { a: "" }).then(() => run())],
])("tells of %s", async (_, reason, work) => {
  // run() gives undefined because `done` was never called, and the user hears of the failure
  // exactly once.
  expect(await work()).toBeUndefined();
  expect(told).toEqual([expect.stringContaining(reason)]);
});
