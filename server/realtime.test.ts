/*
 * Connects real WebSocket windows to a RealtimeChannel on an HTTP server of its own and checks who
 * gets in, which window receives a frame, and what reaches the plugins. Frames from windows end in
 * msgToHx, which here only records them in a shared list that tests empty before use. Frames to
 * windows start with hxToUI. As nothing signals that a frame was held back, the tests send a
 * further one behind it and wait for that.
 */
import { once } from "node:events";
import { createServer, type Server } from "node:http";
import { type AddressInfo, connect } from "node:net";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { PzsConfig } from "../lib/practice/types.ts";
import type { DeliveryMode } from "../lib/utils.ts";
import { silenceLimit, tokenRefused } from "../shared/types/frames.ts";
import { startRestApp, type TestRestApp } from "../test/rest-app.ts";
import { connectWindow, type TestWindow } from "../test/window.ts";
import { RealtimeChannel } from "./realtime.ts";

const doctor = "A11111020@P22222333444";
const colleague = "B55555008@P22222333444";
/**
 * The identities that exist here. Their settings are empty, as only the keys matter to these
 * tests.
 */
const pzsConfig = { [doctor]: {}, [colleague]: {} } as unknown as PzsConfig;

let rest: TestRestApp;
let server: Server;
let url: string;
let channel: RealtimeChannel;
let token: string;
/**
 * Emptied through its length and never replaced, because msgToHx keeps adding to this same array.
 */
const handed: { message: { msg: unknown }; info: unknown }[] = [];

beforeAll(async () => {
  rest = await startRestApp({
    models: [],
    withAccounts: true,
    settings: {
      pzsConfig,
      pzsAccount: { lekar: { [doctor]: { roles: ["lekar"] } }, sestra: { [doctor]: { roles: ["sestra"] } } },
      msgToHx: async (message: { msg: string }, info: object) => handed.push({ message, info }),
    },
  });
  ({ token } = await rest.loginAs("lekar"));
  channel = new RealtimeChannel(rest.app);
  // No server is attached yet, so this must neither throw nor be kept: a late delivery would upset
  // the counts of MESSAGE below.
  channel.hxToUI("MESSAGE", { text: "too early" });
  // Port 0 lets the system choose a free one, which is read from the address once the server
  // listens.
  server = createServer().listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  channel.open(server);
});
afterAll(async () => {
  server.close();
  await rest.close();
});

describe("who may connect", () => {
  it.each([
    ["no token", async () => undefined, "4401 no token"],
    ["an empty token", async () => "", "4401 no token"],
    ["an unknown token", async () => "x", "4401 could not find accessToken"],
    [
      "a token of a removed account",
      async () => {
        // The token itself is valid for 60 seconds; only the account it names doesn't exist.
        const { id } = await rest.models.AccessToken.create({
          userId: "gone",
          created: new Date().toISOString(),
          ttl: 60,
        });
        return id;
      },
      "4401 could not find a valid user",
    ],
    [
      "an account without a role",
      async () => (await rest.loginAs("byvala")).token,
      "4401 could not find a valid user",
    ],
  ])("refuses %s so that a page sees it", async (_what, make, refusal) => {
    // Scripts in a browser can't read the HTTP status of a failed WebSocket handshake, but they
    // can read a close code. So the refusal has to arrive as code 4401 with its reason.
    await expect(connectWindow(url, await make())).rejects.toThrow(refusal);
  });

  it("speaks on its own path only", async () => {
    await expect(connectWindow(`${url}/other`, token)).rejects.toThrow("404");
    // No address at all, which only a stranger's program sends.
    const socket = connect(Number(new URL(url).port), "127.0.0.1");
    // Written by hand on a plain socket, since a WebSocket client would not send such a request
    // line.
    socket.write("GET *[ HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n");
    // Reading ends only when the server closes the connection, so this also checks that it isn't
    // left open.
    expect(await text(socket)).toMatch(/^HTTP\/1.1 404/);
  });
});

describe("frames to windows", () => {
  let windows: [TestWindow, TestWindow];
  beforeEach(async () => {
    // Two windows of the same login and identity, so only the connection can tell them apart.
    windows = [await connectWindow(url, token), await connectWindow(url, token)];
    windows[0].send("LOGIN_INFO", { ci: doctor });
    windows[1].send("LOGIN_INFO", { ci: doctor });
    await Promise.all(windows.map((window) => window.settled()));
    // Vitest runs a function returned from beforeEach as the cleanup after each test.
    return () => Promise.all(windows.map((window) => window.close()));
  });

  // Builds the emitter from the connections' ids, which are known only once the windows are open.
  type From = (sparks: string[]) => { spark?: string; identity?: string } | null;
  const first: From = ([spark]) => ({ ...(spark && { spark }), identity: doctor });
  // Mode 1 reaches the emitter alone and mode 2 all others; any other value in the table reaches
  // both windows. With mode 1 an identity that is given has to match too. Without an emitter modes
  // 1 and 2 reach nobody, while an emitter without a connection excludes no window from mode 2.
  it.each<[string, number | boolean | undefined, From, string]>([
    ["all without a mode", undefined, () => null, "both"],
    ["all for false", false, first, "both"],
    ["all for an unknown mode", 7, first, "both"],
    ["the emitter", 1, first, "first"],
    ["the emitter without an identity", 1, ([spark]) => ({ ...(spark && { spark }) }), "first"],
    ["nobody for an emitter with another identity", 1, (s) => ({ ...first(s), identity: colleague }), "none"],
    ["nobody for a connection that is gone", 1, () => ({ spark: "old", identity: doctor }), "none"],
    ["nobody without an emitter", 1, () => null, "none"],
    ["all but the emitter", 2, first, "second"],
    ["all for an emitter without a connection", 2, () => ({ identity: doctor }), "both"],
    ["nobody for all but nobody", 2, () => null, "none"],
  ])("reach %s", async (_who, mode, from, receivers) => {
    const sparks = windows.map(({ spark }) => spark);
    channel.hxToUI("MESSAGE", { text: "one" }, from(sparks), mode as DeliveryMode);
    // Whatever became of the first, the next one follows it.
    channel.hxToUI("STATUS");
    // Frames of one connection keep their order, so a MESSAGE that is missing when STATUS arrives
    // was not sent. No waiting time is needed to prove it.
    await Promise.all(windows.map((window) => window.next("STATUS")));
    const got = windows.map(({ frames }) => frames.filter(({ type }) => type === "MESSAGE"));
    const expected = { both: [1, 1], first: [1, 0], second: [0, 1], none: [0, 0] }[receivers];
    expect(got.map(({ length }) => length)).toEqual(expected);
    for (const frame of got.flat()) expect(frame).toEqual({ type: "MESSAGE", payload: { text: "one" } });
  });
});

describe("frames from windows", () => {
  it("go to the plugins with the connection and the user announced last, in order", async () => {
    handed.length = 0;
    const window = await connectWindow(url, token);
    // Sent before any login, so the plugins learn only the connection.
    window.send("EARLY");
    window.send("LOGIN_INFO_OPEN", { ci: doctor, userName: "lekar" });
    // Replaces what the frame before announced and doesn't add to it: userName is gone from the
    // following entries.
    window.send("LOGIN_INFO", { ci: doctor, display: "Lekár" }, doctor);
    // A type that isn't a text is handed on unchanged, and an empty identity counts as none.
    window.send(5 as unknown as string, { a: 1 }, "");
    await window.settled();
    const uiId = window.spark;
    expect(handed.map(({ message, info }) => [message.msg, info])).toEqual([
      ["EARLY", { uiId }],
      ["LOGIN_INFO_OPEN", { uiId, ci: doctor, userName: "lekar" }],
      ["LOGIN_INFO", { uiId, ci: doctor, display: "Lekár" }],
      [5, { uiId, ci: doctor, display: "Lekár" }],
    ]);
    await window.close();
  });

  it("can't be messages of the server, however they are written", async () => {
    handed.length = 0;
    const window = await connectWindow(url, token);
    const own = ["APP_STARTED", "DATA_SESSION_CLOSE", "DATA_SESSION_CANCEL", "DATA_PATIENT_NEW"];
    // The array turns into a reserved name when it is read as text, and the object throws when it
    // is converted. Neither may get through or end the connection.
    for (const msg of [...own, ["DATA_SESSION_CLOSE"], { toString: 1 }])
      window.send(msg as string, {}, doctor);
    // Contains DATA_ but doesn't begin with it, and is let through. As the last frame it also
    // shows that those before it have been dealt with.
    window.send("MY_DATA_ACTION", {}, doctor);
    await expect.poll(() => handed.at(-1)?.message.msg).toBe("MY_DATA_ACTION");
    expect(handed).toHaveLength(1);
    await window.close();
  });

  it("may name the identities of the account alone, all of them for an administrator", async () => {
    const { userId, token: adminToken } = await rest.loginAs("admin");
    // The settings of this test application name no administrator, so the role and its link to the
    // account are stored here.
    const { id: roleId } = await rest.models.Role.create({ name: "admin" });
    await rest.models.RoleMapping.create({ roleId, principalType: "account", principalId: userId });
    const names = async (window: TestWindow) => {
      handed.length = 0;
      window.send("FOREIGN", {}, colleague);
      // Names the identity in its content and not beside it, and the same rule has to hold for
      // that.
      window.send("LOGIN_INFO", { ci: colleague });
      // This identity is not in the configuration, so even the administrator's frame is dropped.
      window.send("UNKNOWN", {}, "X@P22222333444");
      window.send("OWN", {}, doctor);
      // The look at roles takes longer than an answer to a ping.
      await expect.poll(() => handed.at(-1)?.message.msg).toBe("OWN");
      await window.close();
      return handed.map(({ message }) => message.msg);
    };
    // One after the other, as both runs empty and fill the same list.
    expect(await names(await connectWindow(url, token))).toEqual(["OWN"]);
    expect(await names(await connectWindow(url, adminToken))).toEqual(["FOREIGN", "LOGIN_INFO", "OWN"]);
  });
});

describe("a connection", () => {
  beforeEach(() => {
    // Only intervals are faked. Sockets and the waiting in the tests need the real timers.
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
    return () => void vi.useRealTimers();
  });

  it("ends with its login, but not while the accounts can't be read", async () => {
    // A server and channel of their own, created while intervals are faked, so that the test can
    // drive the channel's repeated check. The shared channel was made before that.
    const checked = createServer().listen(0, "127.0.0.1");
    await once(checked, "listening");
    const checking = new RealtimeChannel(rest.app);
    checking.open(checked);
    const address = `http://127.0.0.1:${(checked.address() as AddressInfo).port}`;
    const logins = [await rest.loginAs("sestra"), await rest.loginAs("lekar")];
    const [ended, open] = await Promise.all(logins.map((login) => connectWindow(address, login.token)));
    const findCaller = vi.spyOn(rest.models.account, "findCaller");

    // An error while reading accounts says nothing about a login, so both windows must stay
    // connected.
    findCaller.mockRejectedValue(new Error("the disk is gone"));
    vi.advanceTimersByTime(silenceLimit * 500);
    // Both windows still answer after the failed check.
    await Promise.all([ended!.settled(), open!.settled()]);
    findCaller.mockRestore();
    // Only the first login is withdrawn; the next check has to end its window and leave the other.
    await rest.models.AccessToken.deleteById(logins[0]!.token);
    vi.advanceTimersByTime(silenceLimit * 500);
    expect(await ended!.ended).toBe(tokenRefused);

    // The remaining window is still served, and the ended one has received no frame at all.
    checking.hxToUI("STATUS");
    await open!.next("STATUS");
    expect(ended!.frames).toEqual([]);
    await open!.close();
    checked.close();
  });
});
