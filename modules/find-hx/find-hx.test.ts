import os from "node:os";
import { Bonjour } from "bonjour-service";
import { afterAll, expect, it, vi } from "vitest";
import findHx from "./index.ts";

/** The local network of a test: nothing leaves this computer. */
const loopback = { interface: "127.0.0.1", bind: "0.0.0.0" } as object;
const own = `olva-hx@test-${process.pid}`;
const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
// Announced are the addresses by which others reach this computer, of which it may have none.
const card = { address: "192.0.2.7", family: "IPv4", internal: false, mac: "02:00:00:00:00:07" };
vi.spyOn(os, "networkInterfaces").mockReturnValue({ eth0: [card as os.NetworkInterfaceInfo] });
const responder = new Bonjour(loopback);
afterAll(() => responder.destroy());

const announce = (name: string, port: number) =>
  responder.publish({ name, type: "http", port, host: `${name.replace(/\W/g, "")}.local`, probe: false });

it("reports data servers that come and go, and nobody else", async () => {
  const seen: unknown[][] = [];
  // Other tests on this computer announce servers as well.
  const note =
    (what: string) =>
    (...words: unknown[]) =>
      void seen.push([what, ...words]);
  const ofTest = () => seen.filter((words) => String(words[2]).includes(card.address));

  announce(`printer-${process.pid}`, 47001);
  const first = announce(own, 47002);
  const search = findHx(logger, note("up"), note("down"), loopback);
  try {
    await expect.poll(ofTest).toEqual([["up", true, "http://192.0.2.7:47002", own]]);
    await new Promise<void>((resolve) => first.stop?.(() => resolve()));
    await expect.poll(ofTest).toHaveLength(2);
    expect(ofTest()[1]).toEqual(["down", true, "http://192.0.2.7:47002"]);
  } finally {
    search.stop();
  }
  announce(`${own}b`, 47003);
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(ofTest()).toHaveLength(2);
});
