/*
 * Chooses one server three times while nothing listens at its port, then starts it and counts how
 * often the window is sent there. Each choice ends the wait of the one before, so only the last
 * may show the address.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, it, vi } from "vitest";
import { freePort } from "../../test/server.ts";
import type { DesktopWindow } from "../shell/window.ts";
import { openServer } from "./servers.ts";

it("opens a server once, however often it was chosen while it was away", async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-servers-"));
  vi.stubEnv("OLVA_DESKTOP_DATA", folder);
  const port = await freePort();
  const url = `http://127.0.0.1:${port}/`;
  const show = vi.fn(async (_next: { url?: string; page?: string }) => {});
  // It never closes, so only a newer choice or an answer can end a wait.
  const window = { closed: new Promise(() => {}), show } as unknown as DesktopWindow;
  const choices = [openServer(url, window)];
  for (let more = 0; more < 2; more++) {
    await pause(300);
    choices.push(openServer(url, window));
  }
  await pause(300);
  const server = createServer((_request, response) => void response.end(`{"serverVersion":"1.0.0"}`));
  await once(server.listen(port, "127.0.0.1"), "listening");
  await Promise.all(choices);
  // The waiting page is shown without a url, so those calls don't count.
  expect(show.mock.calls.filter(([next]) => next.url)).toEqual([[{ url }]]);
  server.close();
  rmSync(folder, { recursive: true });
  vi.unstubAllEnvs();
});
