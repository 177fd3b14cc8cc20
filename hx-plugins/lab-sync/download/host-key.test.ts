/*
 * Checks that a host key file emptied on disk counts as no key, so the next login stores one
 * again.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, truncateSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { transferOf } from "../folders.ts";
import { HostKey } from "./host-key.ts";

it("a power cut doesn't make a stranger of the laboratory's server", () => {
  const root = mkdtempSync(join(tmpdir(), "olva-key-"));
  const transfer = transferOf(join(root, "lab"));
  mkdirSync(transfer, { recursive: true });
  const key = new HostKey(join(root, "lab"), 22);
  expect(key.accepts("first")).toBe(true);
  key.remember();
  expect(key.accepts("other")).toBe(false);
  // The key file is the only one in this folder.
  truncateSync(join(transfer, readdirSync(transfer)[0]!));
  // Must come before `remember`, which stores the key offered last; that was "other".
  expect(key.accepts("first")).toBe(true);
  key.remember();
  expect([key.accepts("first"), key.accepts("other")]).toEqual([true, false]);
  rmSync(root, { recursive: true });
});
