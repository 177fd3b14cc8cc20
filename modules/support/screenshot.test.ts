/*
 * Lets the time limit of capture win its race against a window that answers slowly, and checks
 * that the late picture is not written to disk. The mocked waits end at once, while the fake
 * window needs 50 ms of real time.
 */
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import type { DesktopWindow } from "../shell/window.ts";
import { capture } from "./screenshot.ts";

// All waiting is over at once, so that the page is always too late.
vi.mock("node:timers/promises", () => ({ setTimeout: async () => {} }));

it("keeps no picture that comes late: the patient can be read on it again", async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-late-"));
  // Set before capture runs, so that a temporary folder it made would show up here.
  vi.stubEnv("TMPDIR", folder);
  const asked: unknown[] = [];
  let take = (): void => {};
  const taken = new Promise<void>((resolve) => {
    take = resolve;
  });
  const window = {
    options: {},
    call: async (_name: string, isHidden: boolean) => {
      asked.push(isHidden);
      await new Promise((resolve) => setTimeout(resolve, 50));
      return true;
    },
    screenshot: async () => {
      take();
      return new Uint8Array(9);
    },
  } as unknown as DesktopWindow;
  expect(await capture(window)).toBe(false);
  expect(asked).toEqual([true, false]);
  await taken;
  // By now the late picture has been handed over; this leaves time for a wrong write to reach the
  // folder.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(readdirSync(folder)).toEqual([]);
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});
