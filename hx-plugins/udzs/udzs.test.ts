/*
 * Activates patients in a user's window and compares what the window then shows about their
 * insurers. Both tests share one practice and one window, so answers remembered in the first still
 * count in the second, and their order matters.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { InsuredPractice, shown } from "../../test/insurers.ts";
import { startLimit } from "../../test/server.ts";
import type { UserWindow } from "../../test/server-process.ts";

let practice: InsuredPractice;
let window: UserWindow;
beforeAll(async () => {
  practice = await InsuredPractice.open({ udzs: {} });
  window = await practice.server.openWindow("doktor");
}, startLimit);
afterAll(() => practice.remove());

/** What the window shows after it has opened a patient. */
async function activate(lastName: string, changes: object = {}): Promise<string[]> {
  // Frames before this position belong to earlier patients.
  const from = window.frames.length;
  window.send(
    "UI_PATIENT_ACTIVATED",
    { patient: { ...practice.patient(lastName), ...changes } },
    window.user.ci,
  );
  // The plugin ends its response even when it has nothing to tell, so an empty result means
  // agreement and not haste.
  await window.next("END");
  return shown(window, from);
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
  await practice.insurers.deeds.behave("udzs", { page: "<html><body>Údržba</body></html>" });
  // Known from the test before, so the broken service isn't asked.
  expect(await activate("Dubový")).toEqual([]);
  expect(await activate("Breza")).toEqual(["5 502: Bad Gateway"]);
  await practice.insurers.deeds.behave("udzs");
  // Had the failure been remembered, it would show again here.
  expect(await activate("Breza")).toEqual([]);

  await practice.insurers.stop();
  // Without any HTTP answer there is no status to show, hence the general text.
  expect(await activate("Gaštan")).toEqual(["5 Problém s pripojením"]);
  await practice.startInsurers();
  expect(await activate("Gaštan")).toEqual([]);
  expect(practice.server.output()).not.toContain("demo-udzs");
});
