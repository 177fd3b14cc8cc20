/*
 * Checks isWhole on real files: a message, two archives packed by 7-Zip and a gzipped message,
 * first complete and then cut to half. The rows are built while the module loads, so the report
 * has to be written before them.
 */
import { execFileSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { afterAll, expect, it } from "vitest";
import { sevenZipPath } from "../../../lib/seven-zip.ts";
import { isWhole } from "./whole.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-whole-"));
afterAll(() => rmSync(folder, { recursive: true }));

const report = join(folder, "a.xml");
// Random hex packs to no less than about half its size, so the archives stay long and half of one
// is a real loss.
writeFileSync(report, `<?xml version="1.0"?><dasta>${randomBytes(20_000).toString("hex")}</dasta>\r\n`);
const bytesOf = (path: string) => new Uint8Array(readFileSync(path));
const packed = (name: string) => {
  execFileSync(sevenZipPath(), ["a", join(folder, name), report]);
  return bytesOf(join(folder, name));
};

it.each([
  ["a message", bytesOf(report), true],
  ["a ZIP archive", packed("a.zip"), true],
  ["a 7z archive", packed("a.7z"), true],
  // Nothing at its end tells of the whole: it has to be found unchanged.
  ["a packed message", new Uint8Array(gzipSync(bytesOf(report))), false],
])("%s shows that it is whole: never half of it", async (_, content, isShown) => {
  const part = join(folder, "part");
  writeFileSync(part, content);
  expect(await isWhole(part, undefined)).toBe(isShown);
  // An odd length gives a fraction here, which subarray rounds down.
  writeFileSync(part, content.subarray(0, content.length / 2));
  expect(await isWhole(part, undefined)).toBe(false);
});
