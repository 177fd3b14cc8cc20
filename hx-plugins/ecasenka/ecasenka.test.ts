import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, describe, expect, it } from "vitest";
import type { EcasenkaDeeds } from "../../demo/services/ecasenka/index.ts";
import { type StandIn, startStandIn } from "../../demo/services/start.ts";
import type { EcasenkaQueue } from "../../shared/types/ecasenka.ts";
import { shown } from "../../test/insurers.ts";
import { startLimit } from "../../test/server.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "../../test/server-process.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-ecasenka-"));
let service: StandIn<EcasenkaDeeds>;
let server: ServerProcess;
let doctor: UserWindow;
let nurse: UserWindow;

/** Nobody wants to wait half a minute for a broken line here. */
const times = { patience: 2000, reconnectAfter: 200, testEvery: 400 };
/**
 * Also used after a kill: the root of the former process is passed on, so the new one continues
 * with its data. Both END frames per window are consumed here, or send() could take a late one for
 * the end of its own call.
 */
async function start(): Promise<void> {
  const settings = { ...service.settings, hxplugins: { plugins: { ecasenka: times } } };
  server = await startServerProcess({ settings, ...(server && { root: server.root }) });
  [doctor, nurse] = await Promise.all([server.openWindow("doktor"), server.openWindow("sestra")]);
  // Each window is greeted for both of its announcements.
  for (const window of [doctor, doctor, nurse, nurse]) await window.next("END");
}

beforeAll(async () => {
  service = await startStandIn("ecasenka", folder);
  await start();
}, startLimit);
afterAll(async () => {
  await service.stop();
  await server.remove();
  rmSync(folder, { recursive: true });
});
// Without arguments the mood is reset, so that a refusal or stall doesn't leak into the next test.
afterEach(() => service.deeds.behave());

/** "waiting/all" of each queue, as a window was told last. */
const queues = ({ frames }: UserWindow): string => {
  const last = frames.findLast(({ type }) => type === "ECASENKA_DATA");
  const told = (last?.payload ?? []) as EcasenkaQueue[];
  // With pocet 6 and pocetvybavenych 1 a queue reads "5/6"; a window that was told nothing yet
  // gives an empty text.
  return told.map(({ pocet = 0, pocetvybavenych = 0 }) => `${pocet - pocetvybavenych}/${pocet}`).join(" ");
};
const told = (window: UserWindow) => expect.poll(() => queues(window), { interval: 20 });

/** What the window got of it until the plugin was done: messages, and whom it shall open. */
async function send(payload: object, window = doctor): Promise<unknown[]> {
  // Counted before sending, so that END and messages of earlier calls are left out.
  const first = window.frames.length;
  const since = () => window.frames.slice(first);
  window.send("UI_CASENKA_CALL", payload, window.user.ci);
  await expect.poll(() => since().some(({ type }) => type === "END"), { interval: 20 }).toBe(true);
  const opened = since().filter(({ type }) => type === "OPEN_NEW_PATIENT");
  return [...shown(window, first), ...opened.map(({ payload }) => payload)];
}

/** The service has got this request. */
const seen = (request: string) =>
  expect.poll(() => service.deeds.seen(), { interval: 20 }).toContain(request);

/** A link as the record editor writes it: what was chosen stands beside what is shown. */
const link = (id: number, label: string, propValue: string, ref: string) => ({
  id,
  order: id,
  props: { type: "link" },
  value: { label: { value: label, props: { propValue } }, ref: { value: ref } },
});
/** The visit that answers a patient's request. */
async function closeRecordFor(request: string): Promise<void> {
  const [patient] = await doctor.call("GET", "/patients");
  const records = `/patients/${patient.id}/hrs`;
  // The first link has another propValue, so the request has to be found by what was chosen, not
  // by its position.
  const record = {
    ...{ ownerId: doctor.user.ci, u: "doktor", time: new Date().toISOString(), type: "examination" },
    data: { link: [link(1, "iné", "ine", "1"), link(2, "eČasenka", "ecasenka", request)] },
  };
  // Stored open first and closed by the second call, because the plugin reports the request when a
  // record closes.
  const { id } = await doctor.call("POST", records, { ...record, state: 0 });
  await doctor.call("PUT", `${records}/${id}`, { ...record, state: 1 });
}

const unreachable = "5 Chyba komunikácie so serverom eČasenka.";

it("tells all windows how the queues stand, and opens whoever was called where he was called", async () => {
  await told(doctor).toBe("3/3 6/6");
  const [breza] = await send({ posun: 1, idradu: "amb" });
  expect(breza).toMatchObject({
    code: expect.stringMatching(/^\d{10}$/),
    lastName: "Breza",
    firstName: "Milan",
  });
  await told(nurse).toBe("3/3 5/6");
  await service.deeds.takeTicket("odb", { meno: "Ján" });
  await told(nurse).toBe("4/4 5/6");

  // Stepping back returns the ticket to the queue, 5/6 to 6/6, but opens nobody.
  expect(await send({ posun: -1, idradu: "amb" })).toEqual([]);
  await told(doctor).toBe("4/4 6/6");
  // The patient goes only to the window that asked, while the queues go to both.
  expect(nurse.frames.map(({ type }) => type)).not.toContain("OPEN_NEW_PATIENT");
});

it("shows the words of a refusal, and says when the service fails", async () => {
  // The test before has put its only called ticket back, so there is nobody to return to.
  expect(await send({ posun: -1, idradu: "amb" })).toEqual(["5 Z radu ešte nikto nebol zavolaný."]);
  // Limited to this one path, so the refresh after the call still succeeds and adds no second
  // message.
  await service.deeds.behave({ refusal: "Ordinácia <b>nemá</b> lístky", only: ["dalsi"] });
  expect(await send({ posun: 1, idradu: "amb" })).toEqual(["5 Ordinácia &lt;b&gt;nemá&lt;/b&gt; lístky"]);
  // A bad status, a body that is no JSON, a JSON null and an answer that never comes must all end
  // in the same words; the last one takes the whole patience of 2000 ms.
  for (const mood of [{ status: 500 }, { nonsense: "<html>" }, { nonsense: "null" }, { stalls: true }]) {
    await service.deeds.behave({ ...mood, only: ["recepty"] });
    expect(await send({ action: "requests" })).toEqual([unreachable]);
  }
  // What the windows show stays.
  await service.deeds.behave({ nonsense: "{}", only: ["status"] });
  // The call itself goes through; only the refresh after it gets an object where a list is due,
  // and must not replace the queues.
  expect(await send({ posun: 1, idradu: "odb" })).toContain(unreachable);
  await told(doctor).toBe("4/4 6/6");
});

it("lists requests for prescriptions, and reports the one that a closed record answers", async () => {
  await service.deeds.takeTicket("odb", {});
  // send() returns texts alone, so the position is kept to find the whole frame with its grid.
  const first = doctor.frames.length;
  expect(await send({ action: "requests" })).toEqual(["0 Požiadavky na vystavenie receptu"]);
  const message = doctor.frames.slice(first).find(({ type }) => type === "MESSAGE");
  expect(message?.payload.grid).toMatchObject({
    data: [{ id: "4711" }, { id: "4712" }],
    def: { rowToSectionsTransform: "ecasenkaRequest", fields: { id: { hide: true } } },
  });

  await closeRecordFor("4711");
  await seen('recept {"id":"4711","novystav":"vybaveny_erecept"}');
});

it("finds free times of the queue that takes reservations", async () => {
  const search = new URLSearchParams({ "queries[0]": "@kalendar ? 24.12.26" });
  const { items } = await doctor.call("GET", `/search/multi?${search}`);
  // The time is read in the server's own zone: 14:30 equals 13:30 UTC only where December is one
  // hour ahead.
  expect(items.find(({ displayCode1 }: { displayCode1: string }) => displayCode1 === "#115")).toMatchObject({
    sourceId: "ecasenka",
    displayCode2: "14:30 24.12.",
    displayName: "eČasenka #115 dňa 24.12.26 o 14:30",
    itemData: { start: "2026-12-24T13:30:00.000Z" },
  });
});

describe("the line for notices", () => {
  it.each(["cutLines", "deafen"] as const)("comes back after %s, with all that was missed", async (deed) => {
    await service.deeds[deed]();
    // Taken while the line is of no use, so the new count can reach the windows only through the
    // refresh at reconnection.
    await service.deeds.takeTicket("odb", {});
    const { pocet } = (await service.deeds.status())[0] as EcasenkaQueue;
    await told(nurse).toMatch(new RegExp(`^\\d/${pocet} `));
    // Exactly one line may remain; a reconnection that left the old one open would show two.
    await expect.poll(() => service.deeds.lines()).toBe(1);
  });

  it("never leaves an older state of the queues when its answer comes last", async () => {
    const [{ pocet = 0 }] = (await service.deeds.status()) as [EcasenkaQueue];
    const asked = async () => (await service.deeds.seen()).filter((request) => request === "status").length;
    const before = await asked();
    await service.deeds.behave({ delay: 1000, only: ["status"] });
    await service.deeds.takeTicket("odb", {});
    // The slow question has to be on its way before the delay is lifted, or both would be answered
    // quickly and nothing would overtake.
    await expect.poll(asked, { interval: 20 }).toBe(before + 1);
    await service.deeds.behave();
    await service.deeds.takeTicket("odb", {});
    await told(nurse).toMatch(new RegExp(`^\\d/${pocet + 2} `));
    // Longer than the delay of 1000 ms, so the overtaken answer has arrived by now and must have
    // been dropped.
    await new Promise((resolve) => setTimeout(resolve, 1200));
    expect(queues(nurse)).toMatch(new RegExp(`^\\d/${pocet + 2} `));
  });

  it("comes back when the service itself was away", async () => {
    await service.stop();
    // Two messages, because the failed call is followed by a refresh that fails as well.
    expect(await send({ posun: 1, idradu: "amb" })).toEqual([unreachable, unreachable]);
    service = await startStandIn("ecasenka", folder);
    await service.deeds.takeTicket("amb", {});
    await told(nurse).toMatch(/ 7\/7$/);
  });
});

it("calls nobody when the server stopped in the middle of a call, but reports a handled request", async () => {
  await service.deeds.behave({ stalls: true });
  await closeRecordFor("4712");
  doctor.send("UI_CASENKA_CALL", { posun: 1, idradu: "amb" }, doctor.user.ci);
  // Waits until the service has the request, so that the kill hits a call still without an answer.
  await seen('dalsi {"idradu":"amb"}');
  await server.kill();
  await service.deeds.behave();
  // Counted while no server runs, so that what follows comes from the new process alone.
  const before = (await service.deeds.seen()).length;
  await start();
  // The service did carry out the interrupted call, 7/7 to 6/7; a repetition would show 5/7.
  await told(doctor).toMatch(/ 6\/7$/);
  const after = (await service.deeds.seen()).slice(before).map((request) => request.split(" ")[0]);
  expect([after.includes("recept"), after.includes("dalsi")]).toEqual([true, false]);
});
