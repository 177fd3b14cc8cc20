import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type DesktopHost, startDesktop } from "../../test/desktop-host.ts";
import { type Screen, startScreen } from "../../test/screen.ts";

let screen: Screen;
let host: DesktopHost;
let about: Page;

beforeAll(async () => {
  screen = await startScreen();
  host = await startDesktop({
    // Nobody listens there.
    server: "http://127.0.0.1:9/",
    env: {
      ...screen.env,
      OLVA_DB_REMOTE: "http://admin:tajne/h@slo@127.0.0.1:5984/",
      OLVA_VSZP_LOGIN: "lekar:tajne",
      olva_other: "<b>1</b>",
    },
  });
});
afterAll(async () => {
  await host?.stop();
  await screen?.stop();
});

it("opens by its key, and tells about everything but passwords", async () => {
  const main = await host.page("Olva");
  await main.waitForFunction("document.hasFocus()");
  screen.run("xdotool", "key", "ctrl+F10");
  about = await host.page("O aplikácii");
  const text = await about.locator("body").innerText();
  expect(text).toMatch(/^Olva v\d+\.\d+\.\d+\n/);
  expect(text).toMatch(
    /Pribalený server:\n\d.* \(vypnuté\)\nPribalené UI:\náno\nPosledné pripojenie:\nhttp:\/\/127\.0\.0\.1:9\/\nOperačný systém:\nLinux\n/,
  );
  expect(text).toContain("OLVA_DB_REMOTE: http://admin@127.0.0.1:5984/");
  expect(text).toContain("olva_other: <b>1</b>");
  expect(text).not.toContain("tajne");
});

it("offers what the tray's menu has, until Escape closes it", async () => {
  const entry = join(host.home, ".config/autostart/Olva.desktop");
  const start = about.getByRole("switch", { name: "Zapni pri štarte" });
  await start.click();
  await about.locator("[aria-checked=true]").waitFor();
  expect(existsSync(entry)).toBe(true);
  await start.click();
  await expect.poll(() => existsSync(entry)).toBe(false);
  const closed = about.waitForEvent("close");
  screen.run("xdotool", "key", "Escape");
  await closed;
  screen.run("xdotool", "key", "ctrl+F10");
  await (await host.page("O aplikácii")).getByRole("button", { name: "Ukončiť" }).click();
  await expect.poll(() => host.process.exitCode).toBe(0);
});
