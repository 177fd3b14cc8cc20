import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import type { Msg } from "./msg.ts";
import { Response } from "./response.ts";

let frames: [type: string, payload: { [member: string]: unknown }, from: object, mode: number][];
const app = {
  // The key is ignored: whatever setting is asked for, the caller gets the recorder. Response asks
  // for `hxToUI` at each frame.
  get:
    () =>
    (...frame: (typeof frames)[number]) =>
      frames.push(frame),
} as unknown as ServerApp;
const params = { uiId: "window", uiInfo: { ci: "A@P" }, forPatient: "p1", forSession: "s1" };
/**
 * What Response derives from `params`: `uiId` becomes `spark`, and `uiInfo.ci` becomes `identity`.
 */
const from = { spark: "window", identity: "A@P" };

let response: Response;
beforeEach(() => {
  vi.useFakeTimers();
  frames = [];
  response = new Response("plug", app, params, createLogger("test"));
});
afterEach(() => vi.useRealTimers());

/**
 * `when` is left out on purpose: this object is built before the clock is faked, so each test adds
 * the time itself.
 */
const message = { severity: 0, from: "plug", processId: null, patient: "p1", session: "s1" };
const end = { id: "plug", processId: null };

it("tells one window of a job from its start to its end", async () => {
  // The process id given here is kept by the response, so the later MESSAGE and END carry it too.
  response.start("Recept", "predpis_1");
  response.send("hotovo", "x").end(["a"], false);
  const of = { processId: "predpis_1" };
  expect(frames).toEqual([
    ["START", { id: "plug", text: "Recept", from: "plug", ...of }, from, 1],
    ["MESSAGE", { ...message, ...of, id: "plug|x", text: "hotovo", when: new Date() }, from, 1],
    ["END", { id: "plug", ...of }, from, 1],
  ]);
  expect(await response).toEqual({ error: false, data: ["a"] });
  // `end` must have cleared the guard of 30 seconds. Were it still running, it would add a MESSAGE
  // and an END, and the list would hold five frames.
  vi.advanceTimersByTime(60_000);
  expect(frames).toHaveLength(3);
});

describe("a failure", () => {
  // It has a `body` as well, yet the fault string wins and no `html` is sent. Without a fault, as
  // in `page`, the body goes out as `html` under a general text.
  const soap = Object.assign(new Error("500"), {
    body: "<soap/>",
    root: { Envelope: { Body: { Fault: { faultstring: "Neplatný poistenec" } } } },
  });
  const page = Object.assign(new Error("502"), { body: "<h1>Bad gateway</h1>" });
  it.each<[string, () => void, object]>([
    ["of an error", () => response.end(new TypeError("zle"), "x"), { id: "plug|x", text: "TypeError: zle" }],
    ["of a text", () => response.end("pacient nebol nájdený"), { text: "pacient nebol nájdený" }],
    ["of a SOAP call", () => response.end(soap), { text: "Neplatný poistenec" }],
    [
      "of a web page",
      () => response.endWithError("VšZP", page).end(),
      { text: "VšZP: chyba spracovania", html: page.body },
    ],
    [
      "that was sent before the end",
      () => response.send(new Error("zle"), "y").end(),
      { id: "plug|y", text: "Error: zle" },
    ],
  ])("%s is shown, and ends the job with an error", async (_what, act, shown) => {
    act();
    expect(frames.map(([type, payload]) => [type, payload])).toEqual([
      ["MESSAGE", { ...message, severity: 5, when: new Date(), ...shown }],
      ["END", { ...end, error: true }],
    ]);
    expect(await response).toEqual({ error: true, data: false });
  });

  it("keeps the data that came all the same", async () => {
    // The error marks the job as failed for good, while the `false` given to `end` still passes
    // `[1]` on as data.
    response.send(new Error("zle")).end([1], false);
    expect(await response).toEqual({ error: true, data: [1] });
  });

  it("is a job that was started and does not end", async () => {
    const warn = vi.spyOn(console, "warn").mockReturnValue();
    response.start("Recept");
    // The guard of the first start is still set, so this call only warns: one frame, one warning.
    response.start("Recept");
    expect([frames.length, warn.mock.calls.length]).toEqual([1, 1]);
    vi.advanceTimersByTime(30_000);
    expect(frames.slice(1).map((frame) => frame.slice(0, 2))).toMatchObject([
      ["MESSAGE", { text: "Error: príliš dlhá doba spracovania", severity: 5 }],
      ["END", { error: true }],
    ]);
    expect(await response).toEqual({ error: true, data: false });
    warn.mockRestore();
  });
});

describe("a message", () => {
  const section = { id: "r1" };
  // A row without a payload expects no frame at all: `warn` alone sets neither text, data nor
  // dialog. The last member is the delivery mode, 1 unless given. In the row "for all", `limitTo:
  // 0` in the payload overrides the default mode, since zero is not nullish.
  it.each<[string, (msg: Msg) => unknown, object | undefined, number?]>([
    ["empty", (msg) => msg.warn(), undefined],
    ["with data alone", (msg) => msg.data(1), { text: "", data: 1 }],
    ["removed", (msg) => msg.key("k").remove(), { id: "k", text: true }],
    [
      "for all",
      (msg) => msg.text("a").toUser("x").clearPatient(),
      { text: "a", limitTo: 0, patient: undefined },
      0,
    ],
    [
      "for a field",
      (msg) => msg.text("a").forField("id", section),
      { text: "a", section: "r1", field: "id" },
    ],
    ["with a dialog", (msg) => msg.dialog({ body: "b" }).dialog(false), { text: "", dialog: { body: "b" } }],
    ["that goes by itself", (msg) => msg.text("a").autoRemove(), { text: "a", autoremove: 10_000 }],
    ["that stays", (msg) => msg.text("a").autoRemove().autoRemove(0), { text: "a" }],
    [
      "with choices and a file",
      (msg) => msg.text("a").action("PAY", "Zaplatiť", { n: 1 }).action("NO", "Nie").pdf({ fn: "a.pdf" }),
      {
        text: "a",
        actions: [
          { code: "PAY", title: "Zaplatiť", payload: { n: 1 } },
          { code: "NO", title: "Nie" },
        ],
        download: { fn: "a.pdf", pdf: true },
      },
    ],
  ])("%s", (_what, fill, payload, mode = 1) => {
    response.send(fill);
    const expected = [["MESSAGE", { ...message, when: new Date(), ...payload }, from, mode]];
    expect(frames).toEqual(payload ? expected : []);
  });

  it("about an outside service reaches all windows, and goes when it works again", () => {
    response.status("VšZP online", false);
    // Both frames share one id, so the text `true` takes back the earlier notice.
    response.status("VšZP online", true);
    const id = "__status_VšZP online";
    expect(frames.map(([type, payload, , mode]) => [type, payload, mode])).toEqual([
      ["STATUS", { id, from: "plug", text: "VšZP online nefunkčné", severity: 10 }, 0],
      ["STATUS", { id, from: "plug", text: true }, 0],
    ]);
  });
});
