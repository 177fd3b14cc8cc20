/** A closed visit is opened again: its doctor reads what the insurer has of the prescriptions that he changes. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { InsurersDeeds } from "../../../demo/services/poistovne/index.ts";
import { type StandIn, startStandIn } from "../../../demo/services/start.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-insurers-"));
let insurers: StandIn<InsurersDeeds>;
let practice: Practice;
let doctor: PracticeWindow;

beforeAll(async () => {
  insurers = await startStandIn("poistovne", folder);
  const { plugins } = insurers.settings["hxplugins"] as { plugins: { [key: string]: object } };
  const wanted = ["vszp-predpis", "vszp-recovery"].map((key) => [key, plugins[key]]);
  practice = await openPractice({ plugins: Object.fromEntries(wanted) });
  doctor = await practice.openWindow();
});
afterAll(async () => {
  await practice.close();
  await insurers.stop();
  rmSync(folder, { recursive: true });
});

it("reads that the insurer has the old dose, until it stands there again", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Dubový")!;
  const stored = async () =>
    (await practice.records(id)).find(({ data }) =>
      data?.["t"]?.some(({ value }) => value["t"]?.value === "Text<br>"),
    );
  const doses = async () => (await stored())?.data?.["r"]?.map(({ value }) => value["schedule"]?.value);
  const dose = doctor.page.locator(".session .dekurz [data-name=schedule]");
  const message = doctor.page.getByText("Poisťovňa má pôvodnú podobu");

  await doctor.open(id);
  await doctor.press().add("vd", "i10").press("F1").add("r", "parac").type("1-0-1");
  await doctor.press("Control+End").type("Text").press("F6");
  await doctor.page.getByRole("button", { name: "Pokračovať" }).waitFor();
  await doctor.press("Enter");
  await expect.poll(async () => (await stored())?.state).toBe(1);
  await doctor.settled();

  // Looked at, and left as it is.
  await doctor.press("Alt+Enter").inEditor();
  await dose.click();
  await doctor.press("End", "Tab", "Control+End").type(".");
  await doctor.saved();
  const [before] = (await doses()) ?? [];
  expect(await message.count()).toBe(0);
  await dose.click();
  await doctor.press("End").type("-9");
  await doctor.saved();
  await message.waitFor();

  await dose.click();
  await doctor.press("End", "Backspace", "Backspace", "Control+End");
  await doctor.saved();
  expect(await doses()).toEqual([before]);
  await message.waitFor({ state: "detached" });
});
