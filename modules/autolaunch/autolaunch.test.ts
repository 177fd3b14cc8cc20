import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { switchOn } from "./entry.ts";
import autolaunch from "./index.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-autostart-"));
const entry = join(folder, "autostart/Olva.desktop");
const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
beforeAll(() => void vi.stubEnv("XDG_CONFIG_HOME", folder));
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

it("switches the start at login by its menu item, as the system's own settings do", () => {
  const item = autolaunch(logger);
  expect(item).toMatchObject({ label: "Zapni pri štarte", checked: false });
  item.action();
  expect(item.checked).toBe(true);
  expect(autolaunch(logger).checked).toBe(true);
  writeFileSync(entry, `${readFileSync(entry, "utf8")}Hidden=true\n`);
  expect(autolaunch(logger).checked).toBe(false);
  item.action();
  expect([item.checked, existsSync(entry)]).toEqual([false, false]);
});

it("tells the log when the entry can't be written", () => {
  writeFileSync(join(folder, "autostart.txt"), "");
  vi.stubEnv("XDG_CONFIG_HOME", join(folder, "autostart.txt"));
  const item = autolaunch(logger);
  item.action();
  expect(item.checked).toBe(false);
  expect(logger.error).toHaveBeenCalledOnce();
  vi.stubEnv("XDG_CONFIG_HOME", folder);
});

it("starts the very command, whatever stands in it", () => {
  const result = join(folder, "result.txt");
  const words = [`with "quotes"`, "back\\slash", "$HOME `id` 100 %f", "čaj; ls"];
  const script = `require("fs").writeFileSync(${JSON.stringify(result)}, JSON.stringify([process.cwd(), ...process.argv.slice(1)]))`;
  switchOn("Olva", [process.execPath, "-e", script, "--", ...words], folder);
  expect(spawnSync("gio", ["launch", entry]).status).toBe(0);
  return expect
    .poll(() => existsSync(result) && JSON.parse(readFileSync(result, "utf8")))
    .toEqual([folder, ...words]);
});
