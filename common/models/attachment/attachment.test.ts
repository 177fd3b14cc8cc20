/*
 * Tests the attachment model against a REST app that is started once for the whole run. Uploads,
 * downloads and removals go through HTTP, while addresses and bundles are made by calling
 * `rest.models.attachment` directly and then fetched. `beforeAll` has to put the file store under
 * `binstore` and log in before a test runs, since the tests share `rest`, `token` and `req`.
 * `folder` is made new before each test, so bundle files don't mix.
 */
import { existsSync } from "node:fs";
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { BlobReader, TextWriter, ZipReader } from "@zip.js/zip.js";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { createFileStore } from "../../../lib/rest/index.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { attachment } from "./model.ts";

let rest: TestRestApp;
let token: string;
let folder: string;
let req: IncomingMessage;
/**
 * The empty header replaces the login, so that a request is let in only by what its address
 * carries.
 */
const anonymous = { headers: { authorization: "" } };

beforeAll(async () => {
  rest = await startRestApp({ models: [attachment], withAccounts: true });
  // The same limit as in `upload`, so the size test meets one boundary and not two.
  const store = createFileStore({ root: rest.app.olvaPath("binstore-files"), maxFileSize: 2_621_440 });
  await store.createContainer("testContainer");
  rest.app.set("binstore", store);
  ({ token } = await rest.loginAs("sestra"));
  // Just enough of a request to build an address from; its host is that of the running app, so
  // `fetch(url)` reaches it.
  req = { headers: { host: new URL(rest.url).host }, socket: {} } as unknown as IncomingMessage;
});
afterAll(() => rest.close());
beforeEach(async () => {
  folder = await mkdtemp(rest.app.olvaPath("bundle-"));
});

function form(files: {
  [part: string]: [content: string | Uint8Array<ArrayBuffer>, name: string];
}): FormData {
  const data = new FormData();
  for (const [part, [content, name]] of Object.entries(files)) data.set(part, new File([content], name));
  return data;
}
const upload = (files: Parameters<typeof form>[0]) =>
  rest.post("/attachments/testContainer/upload", form(files));

describe("files of records", () => {
  it("are kept under names of their own, shown or downloaded, and removed", async () => {
    const first = await upload({ file: ["a", "rana č.1.png"], thumb: ["t", "thumb.png"] });
    // The same name with other content: the store has to choose another name, or the first file
    // would be overwritten.
    const second = await upload({ file: ["<script>", "rana č.1.png"] });
    const page = await upload({ file: ["<script>", "page.html"] });
    const nameOf = ({ body }: typeof first, part = "file") => body.result.files[part][0].name as string;
    expect(nameOf(first)).toBe("rana č.1.png");
    expect(nameOf(first, "thumb")).toBe("thumb.png");
    expect(nameOf(second)).not.toBe(nameOf(first));

    const path = (name: string) => `/attachments/testContainer/download/${encodeURIComponent(name)}`;
    // The token in the query is enough by itself. The same request without it gets 401 below.
    const picture = await rest.get(`${path(nameOf(first))}?access_token=${token}`, anonymous);
    expect([picture.status, picture.body]).toEqual([200, "a"]);
    expect(picture.headers.get("content-type")).toBe("image/png");
    expect(picture.headers.get("content-disposition")).toBeNull();
    expect((await rest.get(path(nameOf(page)))).headers.get("content-disposition")).toContain("attachment");
    expect((await rest.get(path(nameOf(first)), anonymous)).status).toBe(401);

    const stored = `/attachments/testContainer/files/${encodeURIComponent(nameOf(first))}`;
    expect((await rest.delete(stored)).status).toBe(204);
    expect((await rest.get(path(nameOf(first)))).status).toBe(404);
  });

  it("are refused when too large, and paths when they lead elsewhere", async () => {
    // One byte over the limit of 2,621,440.
    const large = new Uint8Array(2_621_441);
    // The small file comes first in the form, so it may be stored already when the large one
    // fails. `storeAll` then has to take it back, which the listing of the container checks.
    const refused = await upload({ file: ["small", "ok.txt"], other: [large, "large.txt"] });
    expect(refused.status).toBe(413);
    expect(refused.body.result).toBeUndefined();
    expect(await readdir(rest.app.olvaPath("binstore-files", "testContainer"))).not.toContain("ok.txt");
    // Without its first byte the array has exactly 2,621,440 bytes: the limit itself is still
    // accepted.
    expect((await upload({ file: [large.subarray(1), "just.txt"] })).status).toBe(200);

    // The file has to exist, otherwise a path leading to it would be answered with an error just
    // because nothing is there.
    await writeFile(rest.app.olvaPath("secret.json"), "{}");
    // Encoded slashes and backslashes stay within one segment of the route, so they reach the
    // handler as part of a name or container.
    for (const path of [
      "testContainer/download/..%2F..%2Fsecret.json",
      "testContainer/download/..%5C..%5Csecret.json",
      "..%2F/download/secret.json",
    ]) {
      expect((await rest.get(`/attachments/${path}`)).status).toBeGreaterThanOrEqual(400);
    }
  });
});

describe("a download address", () => {
  it("serves the file that it was built for, and no other", async () => {
    const file = join(folder, "dávka 1.txt");
    await writeFile(file, "obsah");
    await writeFile(rest.app.olvaPath("secret.json"), "{}");
    const url = rest.models.attachment.buildDownloadUrl(file, req, false);
    const answer = await fetch(url);
    expect([answer.status, await answer.text()]).toEqual([200, "obsah"]);
    expect(answer.headers.get("content-disposition")).toContain("filename*=UTF-8''d%C3%A1vka%201.txt");

    // Alters one parameter of a good address, or drops it when the value is undefined, and gives
    // the status.
    const change = async (name: string, value: string | undefined) => {
      const changed = new URL(url);
      if (value === undefined) changed.searchParams.delete(name);
      else changed.searchParams.set(name, value);
      return (await fetch(changed)).status;
    };
    expect(await change("path", "secret.json")).toBe(403);
    expect(await change("unlink", "true")).toBe(403);
    expect(await change("sig", undefined)).toBe(403);
    // Shorter than a real signature, so this is refused by the comparison of lengths.
    expect(await change("sig", "guess")).toBe(403);
    expect(existsSync(file)).toBe(true);
    expect(() => rest.models.attachment.buildDownloadUrl("../../etc/passwd", req)).toThrow("outside");
  });

  it("with unlink serves one whole download", async () => {
    const file = join(folder, "big.zip");
    // Far more than the first read yields, so the abort below hits a download that is still under
    // way.
    await writeFile(file, new Uint8Array(64 * 1024 * 1024));
    const url = rest.models.attachment.buildDownloadUrl(file, req, true);
    const broken = new AbortController();
    const begun = await fetch(url, { signal: broken.signal });
    await begun.body?.getReader().read();
    broken.abort();
    // A deletion set off by the abort would come a little later; without the pause the next check
    // could pass too early.
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(existsSync(file)).toBe(true);
    expect((await (await fetch(url)).arrayBuffer()).byteLength).toBe(64 * 1024 * 1024);
    // The file is removed after sending, which may be later than the client's last byte, hence the
    // polling.
    await expect.poll(() => existsSync(file)).toBe(false);
    // The signature still holds, so the answer is 404 for the missing file and not 403.
    expect((await fetch(url)).status).toBe(404);
  });
});

it("makes the bundle of a closing, fills it in and packs it", async () => {
  const pages = rest.app.olvaPath("pages");
  await mkdir(pages, { recursive: true });
  // Each page holds its own name, by which its content is recognised after unpacking.
  for (const page of ["doklady", "davka-soc-poist"]) await writeFile(join(pages, `${page}.report.js`), page);
  rest.app.set("closingReportPages", pages);

  const { attachment } = rest.models;
  const script = { head: { dest: "90001020/202601" }, jobs: [] };
  // These bytes are not valid UTF-8. Read and written as such they would be changed, so the
  // replacement has to keep each one as it is.
  const windows1250 = Uint8Array.from([0x8a, 0xe1, 0x0d, 0x0a, 0x40, 0x66, 0x31, 0x40, 0xff]);
  // The slash in a name becomes a hyphen, giving `N-25.txt`, and the function is called only when
  // its file is written.
  const files = { "N/25.txt": windows1250, "fa.json": async () => '{"č": "@f1@", "@f2@": 1}' };
  const made = await attachment.makeUzavierkaBundle("ico", folder, { files, script });
  expect(made).toEqual({ bundlePath: folder });
  expect(await readFile(join(folder, "_post-proc.json"), "utf8")).toBe(JSON.stringify(script, null, 2));

  await mkdir(join(folder, "sub"));
  await writeFile(join(folder, "sub", "a.txt"), "@f1@@f1@");
  await attachment.replaceInFolder(folder, { "@f1@": "$& $1", "@f[23]@": "ž" });
  expect(await readFile(join(folder, "fa.json"), "utf8")).toBe('{"č": "$& $1", "ž": 1}');
  expect(await readFile(join(folder, "sub", "a.txt"), "utf8")).toBe("$& $1$& $1");
  const batch = await readFile(join(folder, "N-25.txt"), "latin1");
  expect(batch).toBe("\x8a\xe1\r\n$& $1\xff");

  const { fn, url } = (await attachment.zipFolder(folder, "ico-751a", req))!;
  expect(fn).toBe(rest.app.olvaPath("tmp", "ico-751a.zip"));
  const entries = await new ZipReader(new BlobReader(await (await fetch(url)).blob())).getEntries();
  expect(entries.map(({ filename }) => filename).sort()).toEqual([
    "N-25.txt",
    "_post-proc.json",
    "davka-soc-poist.report.js",
    "doklady.report.js",
    "fa.json",
    "sub/a.txt",
  ]);
  const page = entries.find(({ filename }) => filename === "doklady.report.js");
  // The directory check narrows the type so that `getData` can be called; a missing entry fails
  // the comparison.
  expect(page && !page.directory && (await page.getData(new TextWriter()))).toBe("doklady");
  await expect.poll(() => existsSync(fn)).toBe(false);
  await rm(folder, { recursive: true });

  // Its invoices could never be printed.
  await rm(join(pages, "doklady.report.js"));
  // The folder was removed above and is made again; the call fails when `copyPages` can't read the
  // page, whose path is in the error.
  await expect(attachment.makeUzavierkaBundle("ico", folder, { files: {}, script })).rejects.toThrow(
    "doklady",
  );
});
