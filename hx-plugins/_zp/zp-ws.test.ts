/*
 * Pins down when `ZpWs` takes an insurer for online and in whose name it asks again, with a stub
 * insurer and fake timers. A separate test runs the real loading of descriptions against a local
 * server that answers when the test lets it. The rest check the login token, the decoding of
 * documents and the code helpers.
 */
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import { Response } from "../../server/hxplugins/response.ts";
import type { PluginConfig } from "../../server/hxplugins/types.ts";
import { fixKodPolozky, foreignInsurance, getPatientIds, monthCode, unfixKodPolozky } from "./codes.ts";
import type { SoapClient } from "./soap/client.ts";
import { SoapError, type SoapFailure } from "./soap/soap-error.ts";
import { type InsurerSettings, ZpWs } from "./zp-ws.ts";

const log = createLogger("test");
/**
 * `config` is looked up by the insurer's `key`, here "test". With `enable` 2 the identity wants
 * prescriptions alone.
 */
const identity = {
  code: "A1",
  pzs: { code: "P1", vz: "V1" },
  config: { test: { enable: 2, username: "prva" } },
} as unknown as SafeIdentity;

/**
 * Replaces `client` and `send`, so that `ask`, `doStatusCheck` and the recheck run their real code
 * without a network. `failure` and `state` are read at each `send`, so changing them between two
 * timer steps decides what the next recheck meets.
 */
class Insurer extends ZpWs {
  readonly key = "test";
  readonly zpCode = "Test";
  protected readonly files = { lieky: "lieky.wsdl" };
  protected readonly folder = "";
  failure: SoapFailure | undefined;
  /**
   * Counted before the failure is thrown, so refused and unreachable requests count too.
   */
  asked = 0;
  state = { JeOnline: true };

  protected override async client(): Promise<SoapClient> {
    return { offers: () => true } as unknown as SoapClient;
  }

  override async send<Output>(): Promise<Output> {
    this.asked += 1;
    if (this.failure) throw new SoapError("failed", this.failure);
    return this.state as Output;
  }
}

/**
 * Shared by the tests, so it has to be emptied before each one of the group below.
 */
const told: unknown[] = [];
const app = {
  get:
    () =>
    (_type: string, { text }: { text: unknown }) =>
      told.push(text),
} as unknown as ServerApp;
/**
 * `olvaPath` and `reqlog` come after the spread, so chosen settings can't replace them.
 */
const given = (chosen: InsurerSettings = {}): ConstructorParameters<typeof ZpWs> => {
  const settings = { ...chosen, olvaPath: () => "", reqlog: { disable: true } };
  return [settings as unknown as PluginConfig<InsurerSettings>, new Response("test", app, {}, log), log];
};
const open = (chosen?: InsurerSettings) => new Insurer(...given(chosen));

describe("whether an insurer answers", () => {
  beforeEach(() => {
    // Has to come before an insurer goes away, as `setIsOnline` starts the recheck interval at
    // that moment.
    vi.useFakeTimers();
    told.length = 0;
  });
  afterEach(() => vi.useRealTimers());

  it("is told once, and asked again in the name of whom he took", async () => {
    const insurer = open();
    await insurer.doStatusCheck(identity, new Response("test", app, {}, log));
    insurer.failure = { isUnreachable: true };
    // The second failure finds the state unchanged, and `setIsOnline` returns before it tells
    // anyone or starts another interval.
    for (let i = 0; i < 2; i++) insurer.checkIfOnline(new SoapError("gone", insurer.failure));
    expect(told).toEqual(["Test online nefunkčné"]);
    // The first recheck, at 30 seconds, still fails and leaves him away; the second, at 60, brings
    // him back.
    await vi.advanceTimersByTimeAsync(30_000);
    expect(insurer.isOnline).toBe(false);
    insurer.failure = undefined;
    await vi.advanceTimersByTimeAsync(30_000);
    expect([insurer.isOnline, told]).toEqual([true, ["Test online nefunkčné", true]]);
    // Coming back clears the interval, so three more periods of 30 seconds add no request.
    const { asked } = insurer;
    await vi.advanceTimersByTimeAsync(90_000);
    expect(insurer.asked).toBe(asked);
  });

  it("is asked again also when he was away at the first login of the day", async () => {
    const insurer = open();
    // He does answer here, but says that he is down. The login fails, yet the identity is
    // remembered for the recheck because it was not refused.
    insurer.state = { JeOnline: false };
    await expect(insurer.doStatusCheck(identity, new Response("test", app, {}, log))).rejects.toThrow(
      "Server je nedostupný: odstávka",
    );
    // This fault must not count as a refused login: `isBack` would then forget the identity, and
    // the recheck after it would send nothing.
    insurer.failure = { fault: "ORA-01017" };
    await vi.advanceTimersByTimeAsync(30_000);
    expect(insurer.isOnline).toBe(false);
    insurer.failure = undefined;
    insurer.state = { JeOnline: true };
    await vi.advanceTimersByTimeAsync(30_000);
    expect(insurer.isOnline).toBe(true);
  });

  it("is asked again also when nobody has logged in since the server's start", async () => {
    const insurer = open();
    insurer.failure = { isUnreachable: true };
    // No login came before, so `ask` itself has to remember the identity before it marks the
    // insurer away.
    await expect(insurer.ask("lieky", "NajdiLieky", identity)).rejects.toThrow("failed");
    expect(insurer.isOnline).toBe(false);
    insurer.failure = undefined;
    await vi.advanceTimersByTimeAsync(30_000);
    expect(insurer.isOnline).toBe(true);
    // Nobody asks in the name of whom he refuses.
    const other = open();
    other.failure = { fault: "Nesprávne prihlasovacie údaje." };
    await expect(other.ask("lieky", "NajdiLieky", identity)).rejects.toThrow("failed");
    // The refused request left him online, so he is set away by hand to start the interval. With
    // no identity remembered the recheck sends nothing, and the count stays at 1.
    other.setIsOnline(false);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(other.asked).toBe(1);
  });

  it("is not known from a silence, and nobody asks in the name of whom he refused", async () => {
    const insurer = open();
    insurer.failure = { fault: "Nesprávne prihlasovacie údaje." };
    await expect(insurer.doStatusCheck(identity, new Response("test", app, {}, log))).rejects.toThrow(
      "nedostupný",
    );
    // An unanswered call leaves the state as it was, here away since the refused login. Two
    // rechecks pass without a request, as there is nobody to ask for.
    insurer.checkIfOnline(new SoapError("silent", { isUnanswered: true }));
    await vi.advanceTimersByTimeAsync(60_000);
    expect([insurer.isOnline, insurer.asked]).toEqual([false, 1]);
    insurer.failure = undefined;
    await insurer.doStatusCheck(identity, new Response("test", app, {}, log));
    // Meanwhile the password has changed.
    insurer.failure = { isUnreachable: true };
    insurer.checkIfOnline(new SoapError("gone", insurer.failure));
    insurer.failure = { fault: "Nesprávne prihlasovacie údaje." };
    const { asked } = insurer;
    await vi.advanceTimersByTimeAsync(90_000);
    // Of the three rechecks in 90 seconds only the first sends: its refusal drops the identity,
    // and the other two return at once.
    expect(insurer.asked).toBe(asked + 1);
    // Anything that he says shows that he is there.
    insurer.checkIfOnline(new SoapError("nie", { fault: "nie" }));
    expect(insurer.isOnline).toBe(true);
  });
});

it("holds a request back while the practice's own description can't be loaded, no longer than its close waits", async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-published-"));
  // The first "test" is the insurer's key, the second the set, which is "test" whenever
  // `hxIsProduction` is not set.
  const own = join(folder, "config-pzs/wsdl/test/test");
  for (const path of [own, join(folder, "wsdl/test")]) mkdirSync(path, { recursive: true });
  const waiting: (() => void)[] = [];
  // Each request is held until the test calls its entry in `waiting`, which ends it with 404. So
  // the test decides when a load fails.
  const site = createServer((_request, response) => waiting.push(() => response.writeHead(404).end()));
  await once(site.listen(0, "127.0.0.1"), "listening");
  const { port } = site.address() as { port: number };
  const imported = `<wsdl:import namespace="a" location="http://127.0.0.1:${port}/"/>`;
  const description = `<wsdl:definitions xmlns:wsdl="http://schemas.xmlsoap.org/wsdl/">${imported}</wsdl:definitions>`;
  writeFileSync(join(own, "erecept.wsdl"), description);
  // The insurer's own copy imports from port 1 instead. A request that reaches the local server
  // thus proves that the practice's file was preferred.
  writeFileSync(join(folder, "wsdl/test/erecept.wsdl"), description.replace(String(port), "1"));
  // Keeps the real `client` and `send`, unlike `Insurer`, since the loading itself is tested here.
  class Published extends ZpWs {
    readonly key = "test";
    readonly zpCode = "Test";
    protected readonly files = { erecept: "erecept.wsdl" };
    protected readonly folder = folder;
  }
  const [settings, ...others] = given();
  const olvaPath = (...names: string[]) => join(folder, ...names);
  const insurer = new Published({ ...settings, olvaPath } as typeof settings, ...others);
  const send = (signal?: AbortSignal) =>
    insurer.send("erecept", "UlozPreskripcnyZaznam", identity, {}, { signal, hasLeft: false });
  const close = new AbortController();
  const closing = send(close.signal);
  await expect.poll(() => waiting.length).toBe(1);
  // The abort ends only this wait; the load goes on, as its request is still held by the server.
  close.abort();
  await expect(closing).rejects.toMatchObject({ isHeldBack: true, insurer: "Test" });
  const later = send();
  // Ends the load that `later` waits for. A failed load is not kept: `again` makes the server see
  // a second request.
  waiting[0]?.();
  await expect(later).rejects.toMatchObject({ isHeldBack: true, insurer: "Test" });
  const again = send();
  await expect.poll(() => waiting.length).toBe(2);
  waiting[1]?.();
  await expect(again).rejects.toMatchObject({ isHeldBack: true });
  site.close();
  rmSync(folder, { recursive: true });
});

it("puts the practice into each request, while developing another one", () => {
  const login = { Login: "prva", DodavatelSW: "SW" };
  // `EHRSystem` goes along for the "erecept" service alone, so the second token below lacks it.
  expect(open({ dodavatelSW: "SW", ehrSystem: "EHR" }).getUserToken(identity, "erecept")).toEqual({
    ...login,
    KodNZ: "P1",
    KodVZ: "V1",
    EHRSystem: "EHR",
  });
  // The forced practice replaces that of the identity, while the login name stays the identity's
  // own.
  const forceIdentity = { code: "X", pzs: { code: "P9", vz: "V9" } };
  expect(open({ dodavatelSW: "SW", forceIdentity }).getUserToken(identity)).toEqual({
    ...login,
    KodNZ: "P9",
    KodVZ: "V9",
  });
  expect(() => open().getUserToken(undefined)).toThrow("missing identity to do eRecept call");
  const insurer = open();
  expect([insurer.isEnabled({ identity }), insurer.isEnabled({ identity }, true)]).toEqual([false, true]);
});

it("reads documents, and nothing of a broken one", () => {
  const packed = gzipSync("<p>č</p>").toString("base64");
  expect(open().decodeHtml(packed)).toBe("<p>č</p>");
  // Asked for as base64, a document is unpacked first and then encoded again, so the result is not
  // the packed input.
  expect(Buffer.from(open().decodeHtml(packed, true) ?? "", "base64").toString()).toBe("<p>č</p>");
  // "xx" is no gzip data: the error is logged and null comes back instead of a failure.
  expect([open().decodeHtml("xx"), open().decodeHtml("")]).toEqual([null, null]);
});

it("names patients and items as the insurers do", () => {
  expect(getPatientIds({ rc: "760216/1237", code: "7602161237" })).toEqual({ RC: "7602161237" });
  // Without an `rc` the part of the code before the hyphen becomes `ICP`.
  expect(getPatientIds({ rc: "", code: "8855123456-CZ" })).toEqual({ RC: "", ICP: "8855123456" });
  expect(foreignInsurance({ code: "8855123456-CZ" })).toEqual({ country: "CZ", id: "8855123456" });
  expect(foreignInsurance({ code: "UA4455667-UA" })).toBeUndefined();
  // A bare number gets a C in front, and a P code of the list "potravina" an S. The other two stay
  // as they are.
  const items = [["12345"], ["N02BE01"], ["P1001", "potravina"], ["S1001", "potravina"]] as const;
  const fixed = items.map(([code, list]) => fixKodPolozky(code, list));
  expect(fixed).toEqual(["C12345", "N02BE01", "SP1001", "S1001"]);
  expect(unfixKodPolozky("C12345")).toBe("12345");
  expect(unfixKodPolozky("SP1001", "potravina")).toBe("P1001");
  // `Date` counts months from 0, so these are the last days of December and March. Eleven months
  // before March 2026 is April 2025, which has no 31st: stepping back with the day kept would roll
  // over into May.
  expect([monthCode(0, new Date(2026, 11, 31)), monthCode(11, new Date(2026, 2, 31))]).toEqual([
    "202612",
    "202504",
  ]);
});
