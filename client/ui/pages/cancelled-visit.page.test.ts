/** A visit was written into the wrong patient's record, closed and cancelled: nothing of it goes into his next one. */
import { afterAll, expect, it } from "vitest";
import { content, r, type SectionDraft, section, td } from "../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

let practice: Practice;
let doctor: PracticeWindow;

shareForTries(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
  return () => practice.close();
});
afterAll(() => expect(doctor.faults).toEqual([]));

/**
 * Writes straight to the server, past the editor, and gives back its answer, whose time the test
 * needs later. The age is counted in days of 86,400,000 milliseconds: 30 puts the visit thirty
 * days before now.
 */
const write = (patientId: string, daysAgo: number, ...sections: SectionDraft[]) =>
  practice.call("POST", `/patients/${patientId}/hrs`, {
    ownerId: "A90001020@P90001020101",
    u: "doktor",
    time: new Date(Date.now() - daysAgo * 86_400_000).toISOString(),
    type: "examination",
    state: 1,
    data: content(...sections),
  });
/**
 * Each argument ends up in a section of its own kind, so a word that turns up later tells which
 * visit it came from. The pressure is used twice, as a measurement and as a laboratory value, and
 * the barcode is made from the drug: "Warfarin" gives "B-Warfarin".
 */
const visit = (allergy: string, pressure: string, employer: string, diagnosis: string, drug: string) => [
  section("aa", { text: allergy }),
  section("zfp", { sys: pressure }),
  section("b-lv", { date: "Dnes" }),
  section("lv", { id: "Glukóza", value: pressure }),
  section("b-rd", { zamestnanie: employer }),
  td(diagnosis),
  r(drug, "1-0-0", { barcode: `B-${drug}` }),
];
/**
 * One alternative for each of the five arguments of the wrong visit below; whoever changes one
 * there has to change it here too. The word boundaries keep 111 from matching inside a longer
 * number.
 */
const wrong = /neguje|\b111\b|Škola|E11|Ibalgin/;

it("leaves the summary, last values, searches, templates and prints as if it had never been", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Bukový")!;
  const { time } = await write(id, 30, ...visit("Penicilín", "185", "Oceliareň", "I10", "Warfarin"));
  // The wrong visit is the newer of the two, so it would win wherever the latest value is taken.
  await write(id, 1, ...visit("neguje", "111", "Škola", "E11", "Ibalgin"));
  await doctor.open(id, "history");
  const summary = doctor.page.locator(".summary");
  // The wrong allergy has to be seen first: its absence later proves something only if it once
  // stood there.
  await summary.getByText("neguje").waitFor();
  // The menu hears of a chosen visit a moment later.
  const cancel = doctor.page.getByText("Stornovať dekurz");
  // Each try chooses the visit and opens the menu again, since a menu opened too early would not
  // gain the item by waiting.
  const offered = async () => {
    await doctor.page.locator(".history-header").first().click();
    await doctor.press("Alt+Shift+a", "F2");
    return cancel.count();
  };
  await expect.poll(offered).toBe(1);
  await cancel.click();
  await doctor.page.getByRole("button", { name: "Potvrdiť", exact: true }).waitFor();
  await doctor.press("Enter");
  await doctor.page.locator(".history-header.state-2").waitFor();

  // The older allergy coming back shows that the summary was drawn anew; only then is its text
  // worth reading.
  await summary.getByText("Penicilín").waitFor();
  expect(await summary.innerText()).not.toMatch(wrong);
  // Both drugs are listed with the code 12345, so the two visits compete for this one key. What
  // must remain is the time that the server returned for the older visit.
  const lastPrescribed = () =>
    doctor.page.evaluate(() => {
      const { Store, selCurrentPatientBilance } = window.ui;
      return selCurrentPatientBilance(Store.instance.getState())["liek/12345"];
    });
  await expect.poll(lastPrescribed).toBe(time);
  // Passed as a string, so that the page itself resolves the imports and works with its own
  // modules and state. The answer comes back as one JSON text, which a single pattern can search
  // as a whole.
  const known = await doctor.page.evaluate(`Promise.all([
    import("/commands/template-language.ts"), import("/prints/run/job.ts"),
  ]).then(([{ getCurrentPatientContext }, { startJob }]) => {
    const _keys = { patientKey: ${JSON.stringify(id)}, sessionKey: null };
    const { data } = startJob({ displayName: "", payloadSlim: { _includeHistory: true }, _keys });
    return JSON.stringify([getCurrentPatientContext().sessions, data.p, data.sessions]);
  })`);
  // Without this an empty answer would satisfy the next line as well.
  expect(known).toContain("Penicilín");
  expect(known).not.toMatch(wrong);

  await doctor.open(id);
  await doctor.type("aa.").press("Control+End").type("zfp.").press("Control+End").type("pn.");
  await expect.poll(async () => (await doctor.lines()).join("\n")).toContain("Oceliareň");
  const lines = (await doctor.lines()).join("\n");
  expect(lines).toContain("Penicilín");
  expect(lines).toContain("185");
  expect(lines).not.toMatch(wrong);

  const found = () =>
    doctor.page.evaluate(() => {
      const { getVmRef, vmRegister } = window.ui;
      const items: { displayName: string }[] = getVmRef(vmRegister.searchBar).state.items;
      return items.map(({ displayName }) => displayName);
    });
  await doctor.press("Control+End").type("r.").found().press("F3").found();
  expect(await found()).toEqual(["r: [12345] Warfarin"]);
  await doctor.press("Escape").inEditor();
  // Its prescriptions are still valid at the insurer, and have to be cancelled.
  await doctor.press("Control+End").type("xr.").found();
  expect(await found()).toEqual(["r: [12345] Ibalgin", "r: [12345] Warfarin"]);
  // Typing a name narrows the same list, here from two prescriptions to one.
  await doctor.type("warfarin").found();
  expect(await found()).toEqual(["r: [12345] Warfarin"]);
  await doctor.press("Escape").inEditor();

  await doctor.press("Alt+s");
  const overview = doctor.page.locator(".overview-table");
  await overview.getByText("185").waitFor();
  expect(await overview.innerText()).not.toMatch(wrong);
});
