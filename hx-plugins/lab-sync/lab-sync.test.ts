import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import type { LaboratoryDeeds } from "../../demo/services/laboratorium/index.ts";
import { type StandIn, startStandIn } from "../../demo/services/start.ts";
import { createLogger } from "../../lib/logger.ts";
import type { PluginConfig } from "../../server/hxplugins/types.ts";
import type { Hr, Patient } from "../../shared/types/record.ts";
import { startLimit } from "../../test/server.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "../../test/server-process.ts";
import { shareForTries } from "../../test/tries.ts";
import { inWords } from "./failures.ts";
import { serviceFolder } from "./folders.ts";
import { getNextRunTimeout } from "./schedule.ts";
import { collectServices } from "./services.ts";

let laboratory: StandIn<LaboratoryDeeds>;
let server: ServerProcess;
let window: UserWindow;

shareForTries(async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-laboratory-"));
  laboratory = await startStandIn("laboratorium", folder);
  // Two doctors of the practice have the same account.
  const service = await laboratory.deeds.service();
  // 0.05 minutes bring a run every 3 seconds; the floor of 10 seconds holds only with `allowedAt`.
  // Without `hxIsProduction` no service would be collected at all.
  const settings = { hxIsProduction: true, delayMin: 0.05, services: [service, service] };
  server = await startServerProcess({ plugins: { "lab-sync": settings } });
  window = await server.openWindow("doktor");
  // The server goes first, or its repeated runs would still ask a laboratory that has stopped.
  return async () => {
    await server.remove();
    await laboratory.stop();
    rmSync(folder, { recursive: true });
  };
});

/** How often each value of today was recorded with the patient. */
async function resultsOf(lastName: string): Promise<string[]> {
  const patients: (Patient & { id: string })[] = await window.call("GET", "/patients");
  const { id } = patients.find((patient) => patient.lastName === lastName)!;
  const records: Hr[] = await window.call("GET", `/patients/${id}/hrs`);
  // Only records whose `b-lv` header names a laboratory count. Doubles stay in the list, so a
  // value recorded twice fails the exact comparisons below.
  return records
    .filter(({ data }) => data?.["b-lv"]?.some(({ value }) => value["lab"]?.value))
    .flatMap(({ data }) => data?.["lv"] ?? [])
    .map(({ value }) => `${value["id"]?.props?.["propLabTestId"]} ${value["value"]?.value}`);
}

/** A run starts four processes, one after another for the sake of the second doctor. */
const busy = { timeout: startLimit };
/**
 * Older frames stay in the list, so the last one with this id tells the present state.
 */
const said = () =>
  window.frames.findLast(({ payload }) => payload?.id === "lab-sync|labres-error-count")?.payload;
const warning = () => said()?.text;

it(
  "records what the laboratory has released, and warns of what finds no patient until somebody helps",
  async () => {
    // The warning goes out after all imports of a run have ended, so the records can be read right
    // after it without polling.
    await expect.poll(warning, busy).toBe("nespracované laboratórne výsledky (1)");
    expect(await resultsOf("Topoľ")).toEqual(["CRP 112", "HGB 91", "FOB pozitívne"]);
    expect(await resultsOf("Šípková")).toEqual(["INR 4.6"]);

    const own = serviceFolder(join(server.root, "lab-results"), await laboratory.deeds.service());
    const failure = readFileSync(join(own, "error.log"), "utf8");
    const [code] = failure.split(",");
    expect(said().html).toMatch(`<p>Cudzia (${code}): pacienta s týmto číslom nemáte v evidencii.</p><p>Keď`);
    const helena = (await window.call("GET", "/patients")).find(
      ({ lastName }: Patient) => lastName === "Šípková",
    );
    writeFileSync(join(own, "oprava.txt"), `${code},${helena.code},Cudzia`);
    // `true` in place of a text comes once, when the count falls from 1 to 0.
    await expect.poll(warning, busy).toBe(true);
    expect(await resultsOf("Šípková")).toEqual(["INR 4.6", "TSH 2.1"]);

    // A zero must arrive as "0": `result` makes a string of it before `field` turns what is empty
    // into null.
    const reported = { lastName: "Šípková", patientCode: helena.rc, taken: "2026-02-03T07:00:00" };
    await laboratory.deeds.deliver("late.xml", [
      { ...reported, values: [{ code: "NA", name: "Sodík", value: "0" }] },
    ]);
    // The count stays at 0, so no new message tells of this run, and the records themselves are
    // polled.
    await expect.poll(() => resultsOf("Šípková"), busy).toContain("NA 0");
  },
  3 * startLimit,
);

const log = createLogger("lab-sync");

// At 12:59:55 the next start is 5 seconds away and is raised to the shortest wait of 10. At
// 13:00:01 it is 07:00 tomorrow, 18 hours less a second. One wrong time, or a bare string in place
// of a list, gives the 300 seconds passed in.
it.each([
  { allowedAt: ["13:00", "07:00"], now: "12:59:55", seconds: 10 },
  { allowedAt: ["07:00", "13:00"], now: "13:00:01", seconds: 18 * 3600 - 1 },
  { allowedAt: ["07:00", "25:00"], now: "06:00:00", seconds: 300 },
  { allowedAt: "07:00", now: "06:00:00", seconds: 300 },
])("runs at $allowedAt, asked at $now, in $seconds s", ({ allowedAt, now, seconds }) => {
  const date = new Date(`2026-05-05T${now}`);
  expect(getNextRunTimeout({ allowedAt, delayMin: 5 }, 300_000, log, date)).toBe(seconds * 1000);
});

it("says in words what is wrong with results that wait, each patient once", () => {
  // Each line holds number, name, file and reason. The two of Cudzia become one sentence, while
  // Nováková and Bukový stay apart despite their equal number.
  const lines = [
    "6001019999,Cudzia,a.xml,neznamy patientCode '6001019999'",
    "6001019999,Cudzia,b.xml,neznamy patientCode '6001019999'",
    "7602161237,Nováková,a.xml,RC pacienta '7602161237' nie je unikatne!",
    ",Nikto,a.xml,chyba RC pacienta",
    ",,c.zip,nie je to XML",
    ",,odd.xml,chyba lab name",
    "7602161237,Bukový,half.xml,poškodená správa (unclosed xml tag(s): dasta, is)",
    ",,quarter.xml,poškodená správa (unclosed xml tag(s): dasta)",
  ];
  expect(inWords(lines).match(/(?<=<p>).*?(?=<\/p>)/g)).toEqual([
    "Cudzia (6001019999): pacienta s týmto číslom nemáte v evidencii.",
    "Nováková (7602161237): toto číslo majú v evidencii viacerí pacienti.",
    "Nikto: laboratórium neposlalo rodné číslo, výsledky si vyžiadajte znova.",
    "súbor c.zip: nie je to správa, ktorá sa dá zapísať, prezrite si ju v priečinku laboratória.",
    "súbor odd.xml: výsledky sa nedajú zapísať (chyba lab name).",
    "Bukový (7602161237): správa laboratória je poškodená, výsledky si vyžiadajte znova.",
    "súbor quarter.xml: správa laboratória je poškodená, výsledky si vyžiadajte znova.",
    "Keď pacienta založíte alebo opravíte jeho rodné číslo, výsledky sa zapíšu samy.",
  ]);
});

it("takes the laboratories that doctors have switched on", () => {
  const lab = { host: "lab", user: "a" };
  const collect = (more: object) =>
    collectServices(
      {
        hxIsProduction: true,
        // `off` lacks `enable`, and the host ".." can't name a folder, so both drop out.
        userConfigs: () => ({
          "A1@P1": { first: { ...lab, enable: 1 }, off: lab, evil: { enable: 1, host: "..", user: "x" } },
          "A2@P1": { second: { ...lab, enable: true, label: "Druhé", useExternal: false } },
        }),
        ...more,
      } as unknown as PluginConfig,
      log,
    );
  expect(collect({}).map(({ label, useExternal }) => [label, useExternal])).toEqual([
    ["first", undefined],
    ["Druhé", false],
  ]);
  // Needs an `lftp` that can be started; a service's own `false` still wins over it.
  expect(collect({ useExternal: "auto" }).map(({ useExternal }) => useExternal)).toEqual([true, false]);
  expect(collect({ services: [lab] })).toEqual([lab]);
  // Null counts as set: the identities aren't asked instead.
  expect(collect({ services: null })).toEqual([]);
  expect(collect({ hxIsProduction: false })).toEqual([]);
});
