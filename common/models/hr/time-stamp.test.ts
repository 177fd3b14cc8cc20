/*
 * Checks that Seconds gives out distinct whole seconds, with a restart played by a second instance
 * on the same file. The folder goes after each test, so no note is carried over.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, it } from "vitest";
import { Seconds } from "./time-stamp.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-seconds-"));
const file = join(folder, "hr", "seconds");
const noon = Date.parse("2026-03-02T12:00:00.400Z");
const iso = (date: Date) => date.toISOString().slice(0, 19);
afterEach(() => rmSync(folder, { recursive: true, force: true }));

it("gives each second once, also when the server is started again after a burst", () => {
  const first = new Seconds(file);
  const burst = Array.from({ length: 500 }, () => iso(first.next(noon)));
  expect(burst.slice(0, 2)).toEqual(["2026-03-02T12:00:00", "2026-03-02T12:00:01"]);
  const second = new Seconds(file);
  // The burst ran ahead to 12:08:19, far beyond this clock; only the note in the file keeps the
  // second instance from repeating seconds.
  const later = Array.from({ length: 500 }, () => iso(second.next(noon + 5000)));
  expect(new Set([...burst, ...later]).size).toBe(1000);
  expect(iso(second.next(noon + 3_600_000))).toBe("2026-03-02T13:00:00");
});

it("follows a clock that was wrong and is set right", () => {
  const seconds = new Seconds(file);
  // More than a day ahead of noon, so the next call drops both counter and note.
  for (let i = 0; i < 5; i++) seconds.next(Date.parse("2062-01-01"));
  expect(iso(seconds.next(noon))).toBe("2026-03-02T12:00:00");
  expect(iso(new Seconds(file).next(noon))).toBe("2026-03-02T12:00:00");
});
