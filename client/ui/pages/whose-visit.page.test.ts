/** Whose a visit is, and what becomes of its words, when others work at the same time. */
import { expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

let practice: Practice;
let nurse: PracticeWindow;

// The returned function closes the practice. The nurse's window is shared, so the doctor chosen in
// one test is still chosen in the next, and tests choose anew before they rely on it.
shareForTries(async () => {
  practice = await openPractice();
  nurse = await practice.openWindow("sestra");
  return () => practice.close();
});

/**
 * In the order of the list in the window: key 1 chooses hers, key 2 her colleague's.
 */
const [hers, colleagues] = ["A90001020@P90001020101", "A90002001@P90001020101"] as const;
/** The nurse works for two doctors. */
const choose = async (place: string) => {
  await nurse.page.getByLabel("Vybrať identitu").click();
  await nurse.press(place).pause(300);
};
const called = (name: string) => practice.patients.find(({ lastName }) => lastName === name)!;
/** The patient's record with this text; sections "t" end with a line break. */
const withText = async ({ id }: { id: string }, text: string) =>
  (await practice.records(id)).find(({ data }) =>
    data?.["t"]?.some(({ value }) => value["t"]?.value === `${text}<br>`),
  );

it("belongs to the doctor whom the window shows, whoever was opened before", async () => {
  const { page } = nurse;
  const { code: ofColleague } = called("Klenová");
  const shown = () =>
    page.evaluate(() => window.ui["Store"].instance.getState().get("currentUser").get("user").ci);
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
  // Pushes the waiting saves out on each try instead of waiting for their turn, so that the words
  // are stored before the delayed answer about the doctor.
  const stored = (patient: { id: string }, text: string) =>
    expect
      .poll(async () => {
        await nurse.dispatch("sagaStoreForceProcessing");
        return withText(patient, text);
      })
      .toBeDefined();
  for (const [place, [name, doctor]] of order.entries()) {
    const patient = called(name);
    // Plain keyboard calls wait for nothing in the page, so the first words are typed while it is
    // still open whose patient this is.
    await page.keyboard.press("Alt+h");
    await page.keyboard.type(`${patient.code} `);
    await page.keyboard.press("Enter");
    const text = `Kontrola ${place}`;
    await page.keyboard.type(text);
    // Patients 0, 2 and 4 have their words stored before the answer comes, 1 and 3 need not. The
    // owner must come out right in both orders.
    if (place % 2 === 0) await stored(patient, text);
    await expect.poll(shown).toBe(doctor);
    // One more character after the answer makes the window save again. The name in the comparison
    // below tells which patient failed.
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
  // The window shows the colleague by now, but the visit was begun as hers and keeps both its id
  // and its owner when it is written on.
  expect(await withText(patient, "Ďalší Recept")).toMatchObject({ id: older?.id, ownerId: hers });
  // Answers still held back for their 2.5 seconds are let through first, so that none runs on into
  // the next test.
  await page.unrouteAll({ behavior: "wait" });
});

it("belongs to the doctor who is chosen before its first word, also when the waiting room has given it a reason", async () => {
  const { page } = nurse;
  const patient = called("Agát");
  await choose("1");
  await nurse.press("Alt+h").type(`${patient.code} `).found();
  await nurse.press("Alt+c").type("EKG u internistu").press("Escape").pause(300);
  await page.locator(".patient-line .name", { hasText: "Agát" }).dblclick();
  await nurse.inEditor();
  // The visit is open already and has a reason, but no word of its own. The choice must still
  // count, and the reason from the waiting room must stay.
  await choose("2");
  await nurse.type("Tlak 131/71.");
  await nurse.saved();
  expect(await withText(patient, "Tlak 131/71.")).toMatchObject({
    summary: "EKG u internistu",
    ownerId: colleagues,
    owner: expect.stringContaining("Javor"),
  });
});

it("says whose it is once the nurse has chosen another doctor, and is his by a click, with every word", async () => {
  const { page } = nurse;
  const { id } = called("Topoľ");
  const owner = page.locator(".session-bar").getByRole("button", { name: "MUDr." });
  await choose("1");
  await nurse.open(id);
  await nurse.type("Tlak 130/80.");
  await nurse.saved();
  expect(await owner.count()).toBe(0);
  await choose("2");
  await nurse.type(" Kašeľ.");
  expect(await owner.innerText()).toContain("Lipová");
  await nurse.press("Alt+k", "Alt+h");
  await page.locator(".history-header.current .chip", { hasText: "Lipová" }).waitFor();
  await nurse.open(id);
  await nurse.press("End").type(" Teplota.");
  await owner.dblclick();
  await expect.poll(() => owner.count()).toBe(0);
  await nurse.type(" Recept.");
  await nurse.press("F6");
  await page
    .getByRole("button", { name: /Pokračovať|Potvrdiť/ })
    .first()
    .waitFor();
  await nurse.press("Enter");
  // withText compares the whole text, so this fails if one word from before or after the change of
  // doctor is missing.
  await expect
    .poll(() => withText({ id }, "Tlak 130/80. Kašeľ. Teplota. Recept."))
    .toMatchObject({ state: 1, ownerId: colleagues, owner: expect.stringContaining("Javor") });
});

it("is there again for the doctor who went on with what the nurse had prepared, after another patient", async () => {
  const [{ id, code }, other] = [called("Bukový"), called("Breza")];
  await choose("1");
  await nurse.open(id);
  await nurse.type("Tlak 150/95.");
  await nurse.saved();
  const doctor = await practice.openWindow();
  const call = async (patient: { code?: string }) => {
    await doctor.press("Alt+h").type(`${patient.code} `).found();
    await doctor.press("Enter");
    await doctor.settled();
  };
  const text = () => doctor.page.locator(".session .dekurz").innerText();
  const goOn = async () => {
    await doctor.press("Alt+k", "Alt+h");
    await doctor.page.locator(".history-header", { hasText: "sestra" }).click();
    await doctor.press("Control+Enter");
    await expect.poll(text).toContain("Tlak 150/95.");
  };
  await call({ code });
  await goOn();
  // Whoever has only looked at it writes a visit of his own.
  await call(other);
  await call({ code });
  expect(await text()).not.toContain("Tlak");
  await goOn();
  await doctor.press("End").type(" Srdce");
  await call(other);
  await call({ code });
  // Having written into it makes the difference: now the nurse's visit opens again by itself,
  // without the way through the history.
  await expect.poll(text).toContain("Tlak 150/95. Srdce");
  await doctor.press("End").type(" pravidelné.");
  await doctor.saved();
  // The visit keeps the nurse as its user, although the doctor wrote the last words.
  expect(await withText({ id }, "Tlak 150/95. Srdce pravidelné.")).toMatchObject({ u: "sestra" });
  await doctor.page.context().close();
});

/** Two windows have the same visit open. */
async function writeTogether(name: string, registered: object = {}) {
  const { id } = called(name);
  const doctor = await practice.openWindow();
  await doctor.open(id);
  await doctor.press().add("vd", "i10").press("Control+End").type("Spoločný text");
  await doctor.saved();
  // Found by its exact text, so nothing else may have been typed yet. The rest of the record goes
  // back unchanged with the PUT below, and the registered sections replace those of the same name
  // as a whole.
  const { id: visit, data, ...record } = (await withText({ id }, "Spoločný text"))!;
  await practice.call("PUT", `/patients/${id}/hrs/${visit}`, { ...record, data: { ...data, ...registered } });
  await nurse.open(id, "session", { sessionId: visit });
  return { id, visit: visit!, doctor, end: () => doctor.page.context().close() };
}
/**
 * A locator searches anew at each use, so it also finds messages that come later.
 */
const messages = () => nurse.page.locator(".messages .rows > div");

it("loses no word when a colleague closes it meanwhile: what came too late can be copied", async () => {
  const { id, doctor, end } = await writeTogether("Hruška");
  const saves = "**/api/patients/*/hrs/*";
  // Stops just the nurse's saving; what she reads still arrives. Her words therefore cannot reach
  // the server before the doctor closes the visit.
  await nurse.page.route(saves, (route) =>
    route.request().method() === "PUT" ? route.abort() : route.continue(),
  );
  await nurse.press("Control+End").type("Teplota 38,5.");
  await doctor.press("F6");
  await doctor.page
    .getByRole("button", { name: "Pokračovať" })
    .or(doctor.page.getByRole("button", { name: "Potvrdiť" }))
    .first()
    .waitFor();
  await doctor.press("Enter");
  // The exact text proves that the visit was closed without the nurse's words, which now exist in
  // her window alone.
  await expect.poll(async () => (await withText({ id }, "Spoločný text"))?.state).toBe(1);
  const notice = messages().filter({ hasText: "Váš aktuálny dekurz bol práve uzavretý" });
  await notice.waitFor();
  await nurse.page.unroute(saves);
  await nurse.open(called("Orech").id);
  // The notice has to outlast both the next patient and some time, or the words would be gone
  // before anybody copied them.
  await nurse.press().pause(2500);
  await notice.dblclick();
  const text = nurse.page.frameLocator("iframe[title='Obsah správy']").locator("body");
  await expect.poll(() => text.textContent()).toContain("Teplota 38,5.");
  await nurse.press("Escape");
  await notice.focus();
  await nurse.press("Control+Delete");
  await expect.poll(() => notice.count()).toBe(0);
  await end();
});

/**
 * Already has a barcode. If the deleted visit goes on as a new one, the prescription must keep
 * that number.
 */
const prescription = {
  id: 50,
  order: 50,
  props: { type: "r" },
  value: { title: { value: "Paralen" }, status: { value: "1" }, barcode: { value: "1234567890123" } },
};

it("goes on as a new one when a colleague deletes it while somebody writes", async () => {
  const { id, visit, doctor, end } = await writeTogether("Slivka", { r: [prescription] });
  await nurse.press("Control+End").type("Teplota 38,5.");
  await doctor.dispatch("sagaDevDeleteHrs", { hrIds: [visit], silent: true });
  await expect
    .poll(async () => (await practice.records(id)).some((record) => record.id === visit))
    .toBe(false);
  await nurse.press("F6");
  await messages()
    .filter({ hasText: "Tento dekurz niekto zmazal" })
    .getByRole("button", { name: "Uložiť ako nový dekurz" })
    .click();
  await nurse.press("Control+End").type(" Kašeľ.");
  await nurse.saved();
  const kept = (await practice.records(id)).filter(({ data }) =>
    JSON.stringify(data).includes("Teplota 38,5."),
  );
  // An array must match in length too, so there is exactly one such record and the text was not
  // saved twice. State 0 shows that the F6 pressed before has not closed it.
  expect(kept).toMatchObject([
    { state: 0, data: { r: [{ value: { barcode: { value: "1234567890123" } } }] } },
  ]);
  expect(JSON.stringify(kept[0]?.data)).toContain("Kašeľ.");
  expect(await messages().filter({ hasText: "zmazal" }).count()).toBe(0);
  await end();
});

it("says what to do with a text whose patient a colleague has deleted, also behind the next patient", async () => {
  // A patient made for this test, because he is deleted and the demo patients are needed by
  // others.
  const card = { code: "9001011239", firstName: "Peter", lastName: "Dvojitý", billTo: "25" };
  const { id } = await practice.call("POST", "/patients", card);
  await nurse.open(id);
  await nurse.press().type("Teplota 38,5.");
  await nurse.saved();
  // The visits go first and the patient after them, so the window is left with a text that belongs
  // to nobody.
  for (const path of [`/patients/${id}/hrs`, `/patients/${id}`]) await practice.call("DELETE", path);
  await nurse.type(" Kašeľ.").press("F7");
  // Saving as a new visit is still offered, but it cannot work without the patient. The answer has
  // to be a notice that says so, not silence.
  await messages().getByRole("button", { name: "Uložiť ako nový dekurz" }).click();
  const notice = messages().filter({ hasText: "Tohto pacienta niekto zmazal" });
  await notice.waitFor();
  await nurse.open(called("Orech").id);
  // Exactly one: the notice has neither gone with the change of patient nor come a second time.
  expect(await notice.count()).toBe(1);
});
