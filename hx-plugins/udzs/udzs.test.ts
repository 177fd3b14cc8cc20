import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { InsurersDeeds } from "../../demo/services/poistovne/index.ts";
import { type StandIn, startStandIn } from "../../demo/services/start.ts";
import { startLimit } from "../../test/server.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "../../test/server-process.ts";

let folder: string;
let authority: StandIn<InsurersDeeds>;
let server: ServerProcess;
let window: UserWindow;
let patients: { lastName: string; rc?: string }[];

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "olva-urad-"));
  authority = await startStandIn("poistovne", folder);
  server = await startServerProcess({ settings: authority.settings });
  window = await server.openWindow("doktor");
  patients = await window.call("GET", "/patients");
}, startLimit);
afterAll(async () => {
  await authority.stop();
  await server.remove();
  rmSync(folder, { recursive: true });
});

/** What the window shows after it has opened a patient. */
async function activate(lastName: string, changes: object = {}): Promise<string[]> {
  const patient = patients.find((one) => one.lastName === lastName);
  const before = window.frames.length;
  window.send("UI_PATIENT_ACTIVATED", { patient: { ...patient, ...changes } }, window.user.ci);
  await window.next("END");
  return window.frames
    .slice(before)
    .flatMap(({ type, payload }) => (type === "MESSAGE" ? [`${payload.severity} ${payload.text}`] : []));
}

it("tells when the practice has noted another insurer than the authority knows", async () => {
  expect(await activate("Dubový")).toEqual([]);
  expect(await activate("Lopúchová")).toEqual(["0 Odlišná ZP: 27"]);
  expect(await activate("Orech")).toEqual(["0 Poznámka o ZP: Osoba nie je verejne zdravotne poistená."]);
  expect(await activate("Smrek", { rc: "850101/0001" })).toEqual([
    "10 Neúspešné overenie ZP: Osoba nie je v registri.",
  ]);
});

it("remembers answers, but no failures", async () => {
  await authority.deeds.behave("udzs", { page: "<html><body>Údržba</body></html>" });
  expect(await activate("Dubový")).toEqual([]);
  expect(await activate("Breza")).toEqual(["5 502: Bad Gateway"]);
  await authority.deeds.behave("udzs");
  expect(await activate("Breza")).toEqual([]);

  await authority.stop();
  expect(await activate("Gaštan")).toEqual(["5 Problém s pripojením"]);
  authority = await startStandIn("poistovne", folder);
  expect(await activate("Gaštan")).toEqual([]);
  expect(server.output()).not.toContain("demo-udzs");
});
