/** Whose a visit is, and what becomes of its words, when others work at the same time. */
import { afterAll, beforeAll, expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let nurse: PracticeWindow;

beforeAll(async () => {
  practice = await openPractice();
  nurse = await practice.openWindow("sestra");
});
afterAll(() => practice.close());

const called = (name: string) => practice.patients.find(({ lastName }) => lastName === name)!;
/** The patient's record with this text; sections "t" end with a line break. */
const withText = async ({ id }: { id: string }, text: string) =>
  (await practice.records(id)).find(({ data }) =>
    data?.["t"]?.some(({ value }) => value["t"]?.value === `${text}<br>`),
  );

it("belongs to the doctor whom the window shows, whoever was opened before", async () => {
  const { page } = nurse;
  const [hers, colleagues] = ["A90001020@P90001020101", "A90002001@P90001020101"] as const;
  const { code: ofColleague } = called("Klenová");
  const shown = () =>
    page.evaluate(() => window.ui["Store"].instance.getState().get("currentUser").get("user").ci);
  const choose = async (place: string) => {
    await page.getByLabel("Vybrať identitu").click();
    await nurse.press(place).pause(300);
  };
  // The answer comes when her first words are on the server already.
  await page.route("**/checkKapitovany?*", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 2500));
    // Nobody is capitated with a specialist, but with a second general practitioner.
    if (route.request().url().includes(ofColleague!)) await route.fulfill({ json: { identity: colleagues } });
    else await route.continue();
  });
  await choose("2");
  const order = [
    ["Dubový", hers],
    ["Orech", colleagues],
    ["Klenová", colleagues],
    ["Breza", hers],
    // His doctor is none of hers.
    ["Skorocel", colleagues],
  ] as const;
  const stored = (patient: { id: string }, text: string) =>
    expect
      .poll(async () => {
        await nurse.dispatch("sagaStoreForceProcessing");
        return withText(patient, text);
      })
      .toBeDefined();
  for (const [place, [name, doctor]] of order.entries()) {
    const patient = called(name);
    await page.keyboard.press("Alt+h");
    await page.keyboard.type(`${patient.code} `);
    await page.keyboard.press("Enter");
    const text = `Kontrola ${place}`;
    await page.keyboard.type(text);
    if (place % 2 === 0) await stored(patient, text);
    await expect.poll(shown).toBe(doctor);
    await nurse.type(".");
    await nurse.saved();
    expect([name, await shown(), (await withText(patient, `${text}.`))?.ownerId]).toEqual([
      name,
      doctor,
      doctor,
    ]);
  }
  // What she chooses while his visit is open counts for the next one; an older visit stays whose it is.
  await choose("2");
  await choose("1");
  const patient = called("Slivka");
  await nurse.open(patient.id);
  await nurse.type("Recept");
  await nurse.saved();
  const older = await withText(patient, "Recept");
  expect(older?.ownerId).toBe(hers);
  await choose("2");
  await nurse.open(called("Dubový").id);
  await expect.poll(shown).toBe(hers);
  await nurse.open(patient.id);
  await expect.poll(shown).toBe(colleagues);
  await nurse.press("Home").type("Ďalší ");
  await nurse.saved();
  expect(await withText(patient, "Ďalší Recept")).toMatchObject({ id: older?.id, ownerId: hers });
  await page.unrouteAll({ behavior: "wait" });
});
