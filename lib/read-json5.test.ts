/*
 * Writes a settings file to a temporary folder in two encodings and expects the same parsed value
 * from both.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import iconv from "iconv-lite";
import { expect, it, onTestFinished } from "vitest";
import { readJson5 } from "./read-json5.ts";

it.each(["utf8", "windows-1250"])(
  "a password is read as it was written, also by an editor that saves %s",
  (encoding) => {
    const folder = mkdtempSync(join(tmpdir(), "olva-json5-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const file = join(folder, "_init-accounts.json");
    // The accented letters have different bytes in each encoding, and the trailing comment would
    // make plain JSON parsing fail.
    writeFileSync(file, Uint8Array.from(iconv.encode('[{ password: "Žltý kôň" }] // zajtra', encoding)));
    expect(readJson5(file)).toEqual([{ password: "Žltý kôň" }]);
  },
);
