/*
 * Checks which payer and identifier a visit is claimed under when the patient's card changes
 * around it. A visit is written in the doctor's window, the card is then changed there, in a
 * nurse's window or by a direct call, and the stored records tell what became of the visit. Open
 * visits of the day follow the card until something else is chosen for them. The tests share one
 * practice and one doctor's window, so they use different patients, and visits are told apart by
 * words in their text.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { addDays } from "../../../shared/calendar-helper.ts";
import { content, vd, vv } from "../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let doctor: PracticeWindow;
let patients: Practice["patients"];

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow("doktor");
  // The tests take their patients from this list by position, a different one each time. Changing
  // an insurer in one test thus doesn't disturb the starting value of 25 in another.
  patients = practice.patients.filter(({ billTo }) => billTo === "25");
});
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

const choosePayer = async (window: PracticeWindow, payer: string) => {
  await window.page.locator('.demographics [name="billTo"]').selectOption(payer);
};
/**
 * This sets the payer of the open visit alone, in the dialog behind the visit's bar; the card
 * keeps its own.
 */
const chooseVisitPayer = async (payer: string) => {
  await doctor.page.locator(".session-bar .payer").click();
  await doctor.page.locator('.patient-code [name="billTo"]').selectOption(payer);
  await doctor.page.getByText("Potvrdiť").click();
};
/** Of the visits that the texts are about. */
const payersOf = async (patientId: string, ...texts: string[]) => {
  // A visit is recognised by a word anywhere in its data, and the first match counts, so the words
  // must be unique for the patient. Without a match the result is undefined, which a polling
  // caller simply tries again.
  const records = await practice.records(patientId);
  return texts.map((text) => records.find(({ data }) => JSON.stringify(data).includes(text))?.billTo);
};

it("a visit that was opened before the card got its new insurer goes to him", async () => {
  const { id } = patients[0]!;
  await doctor.open(id);
  // These keys lead to the card, and Alt+k with Alt+v leads back to the visit. The visit has been
  // opened by then, still with the former insurer.
  await doctor.press("Alt+k", "Alt+u");
  await choosePayer(doctor, "27");
  await doctor.press("Alt+k", "Alt+v").inEditor().type("Teplota.");
  await doctor.saved();
  expect(await payersOf(id, "Teplota")).toEqual(["27"]);

  // The nurse finds out that it is yet another one, while he writes.
  const nurse = await practice.openWindow("sestra");
  await nurse.open(id, "demographics");
  await choosePayer(nurse, "24");
  await nurse.saved();
  await expect.poll(() => payersOf(id, "Teplota")).toEqual(["24"]);
  // The state of the doctor's window is read, not the server's. Only when that window knows the
  // new payer does further typing show that its next save doesn't return the visit to 27.
  const shown = () =>
    doctor.page.evaluate(() => {
      const { Store, selCurrentPatientSession } = window.ui;
      return selCurrentPatientSession(Store.instance.getState()).billTo;
    });
  await expect.poll(shown).toBe("24");
  await doctor.type(" Kasel.");
  await doctor.saved();
  expect(await payersOf(id, "Kasel")).toEqual(["24"]);
  expect(nurse.faults).toEqual([]);
});

/** As whom and by whom the visits with these texts are claimed. */
const claimedAs = async (patientId: string, ...texts: string[]) => {
  const records = await practice.records(patientId);
  return texts.map((text) => {
    // When no record has the text yet, the empty object makes the result "undefined undefined", so
    // polling goes on instead of failing on a missing record.
    const { code, billTo } = records.find(({ data }) => JSON.stringify(data).includes(text)) ?? {};
    return `${code} ${billTo}`;
  });
};
/**
 * The code doubles as the last name, and the insurer is up to the caller: "0" for somebody
 * unknown, "25" for an insured foreigner.
 */
const stranger = async (code: string, billTo: string): Promise<string> =>
  (await practice.call("POST", "/patients", { code, billTo, firstName: "Ján", lastName: code })).id;

it("a visit of somebody unknown is that of the person whom the card names while he is examined", async () => {
  const id = await stranger("BE003", "0");
  await doctor.open(id);
  await doctor.type("Omrzliny.");
  await doctor.saved();
  // The visit is stored under the unknown person first, so the next expectation proves that an
  // existing record was changed and not merely a new one created correctly.
  expect(await claimedAs(id, "Omrzliny")).toEqual(["BE003 0"]);
  await doctor.press("Alt+k", "Alt+u");
  const field = (name: string) => doctor.page.locator(`.demographics [name="${name}"]`);
  await field("rc").fill("780304/1232");
  await field("code").fill("7803041232");
  await choosePayer(doctor, "25");
  await doctor.press("Alt+k", "Alt+v").inEditor();
  const shown = doctor.page.locator(".session-bar .payer");
  // Another kind of insured person would stand behind the insurer.
  expect(await shown.innerText()).not.toContain("/");
  await doctor.type(" Zlepšené.");
  await doctor.saved();
  expect(await claimedAs(id, "Zlepšené")).toEqual(["7803041232 25"]);

  // At reception his country is found out, while the doctor writes.
  const nurse = await practice.openWindow("sestra");
  await nurse.open(id, "demographics");
  // The suffix alone changes the kind of insured person: the insurer remains 25, while the visit's
  // bar now shows "eu" behind it.
  await nurse.page.locator('.demographics [name="code"]').fill("7803041232-DE");
  await nurse.press("Tab");
  await nurse.saved();
  await expect.poll(() => claimedAs(id, "Zlepšené")).toEqual(["7803041232-DE 25"]);
  await expect.poll(() => shown.innerText()).toContain("eu");
  await doctor.type(" Preväz.");
  await doctor.saved();
  expect(await claimedAs(id, "Preväz")).toEqual(["7803041232-DE 25"]);
  expect(nurse.faults).toEqual([]);
});

it("a visit keeps the identifier that was chosen for it, also one that the card had before", async () => {
  const id = await stranger("MULLER1", "25");
  await doctor.open(id);
  await doctor.type("Rana.");
  await doctor.saved();
  await practice.call("PATCH", `/patients/${id}`, { code: "MULLER1-DE" });
  await expect.poll(() => claimedAs(id, "Rana")).toEqual(["MULLER1-DE 25"]);
  await doctor.page.locator(".session-bar .payer", { hasText: "eu" }).click();
  // Emptying the country turns MULLER1-DE into MULLER1 for this visit, which is just what the card
  // had at the start. It must still count as chosen and not as a leftover that follows the card.
  await doctor.page.locator('.patient-code [name="stat"]').fill("");
  await doctor.page.getByText("Potvrdiť").click();
  await doctor.type(" Sutura.");
  await doctor.saved();
  expect(await claimedAs(id, "Sutura")).toEqual(["MULLER1 25"]);
  // Both the identifier and the insurer of the card change here, and the visit takes neither.
  await practice.call("PATCH", `/patients/${id}`, { code: "MULLER1-AT", billTo: "27" });
  await doctor.type(" Preväz.");
  await doctor.saved();
  expect(await claimedAs(id, "Preväz")).toEqual(["MULLER1 25"]);
});

it("a visit keeps the payer that was chosen for it while the card's list is stepped through", async () => {
  const { id } = patients[2]!;
  await doctor.open(id);
  await doctor.type("Rana.");
  await doctor.saved();
  await chooseVisitPayer("27");
  await doctor.press("Alt+k", "Alt+u");
  await doctor.page.locator('.demographics [name="billTo"]').focus();
  // Stepping down from 25, the card passes through 27, the very payer chosen for the visit, before
  // it reaches 0. That moment of agreement must not tie the visit to the card again, so it ends
  // with 27.
  for (const payer of ["27", "0"]) {
    await doctor.press("ArrowDown");
    await doctor.saved();
    expect((await practice.call("GET", `/patients/${id}`)).billTo).toBe(payer);
  }
  await doctor.press("Alt+k", "Alt+v").inEditor().type("Sutura.");
  await doctor.saved();
  expect(await payersOf(id, "Sutura")).toEqual(["27"]);
});

it("a visit whose payer was chosen by mistake, and put back, follows the card again", async () => {
  const { id } = patients[4]!;
  await doctor.open(id);
  await doctor.type("Rana.");
  await doctor.saved();
  // The second choice equals the card's own insurer, which takes back the first. The visit then
  // follows the card to 24.
  for (const payer of ["24", "25"]) {
    await chooseVisitPayer(payer);
    await doctor.saved();
  }
  await doctor.press("Alt+k", "Alt+u");
  await choosePayer(doctor, "24");
  await doctor.saved();
  expect(await payersOf(id, "Rana")).toEqual(["24"]);
});

it("a window that hasn't heard of the new insurer doesn't bring back the former one", async () => {
  const { id } = patients[3]!;
  await doctor.open(id);
  await doctor.type("Teplota.");
  await doctor.saved();
  // The visit is read before the card changes, so this copy still has the former insurer and
  // identifier, as a window without the news would.
  const visit = (await practice.records(id)).find(({ data }) => JSON.stringify(data).includes("Teplota"));
  await practice.call("PATCH", `/patients/${id}`, { billTo: "27", code: "NEW1" });
  const { _rev, ...stale } = visit!;
  // The stale copy is stored first as an open visit and then as a closed one. Both times the
  // server has to put in the card's present values, as closing is the last moment to do so.
  for (const state of [0, 1]) {
    await practice.call("PUT", `/patients/${id}/hrs/${visit!.id}`, { ...stale, state });
    const stored = (await practice.records(id)).find((record) => record.id === visit!.id);
    expect(stored).toMatchObject({ state, billTo: "27", code: "NEW1" });
  }
});

it("a visit gets no identifier that was refused for the card, as it is somebody else's", async () => {
  const [id, other] = [await stranger("SCHMIDT1-DE", "25"), await stranger("SCHMIDT2-DE", "25")];
  await doctor.open(id);
  await doctor.type("Rana.");
  await doctor.saved();
  await doctor.press("Alt+k", "Alt+u");
  const code = doctor.page.locator('.demographics [name="code"]');
  await code.fill("SCHMIDT2-DE");
  await doctor.press("Tab");
  await doctor.page.getByText("Duplicitný kód pacienta").first().waitFor();
  await doctor.press("Alt+k", "Alt+v").inEditor().type(" Sutura.");
  // The card's field shows the refused identifier at this point, but the visit keeps the one that
  // the server has for the patient.
  await expect.poll(() => claimedAs(id, "Sutura")).toEqual(["SCHMIDT1-DE 25"]);
  await doctor.press("Alt+k", "Alt+u");
  await code.fill("SCHMIDT3-DE");
  await doctor.press("Tab");
  await expect.poll(() => claimedAs(id, "Sutura")).toEqual(["SCHMIDT3-DE 25"]);
  expect((await practice.call("GET", `/patients/${other}`)).code).toBe("SCHMIDT2-DE");
  // The refusal is an expected fault. Taking the entries out of the list keeps the check after all
  // tests from failing on them, and the set allows the same refusal to be reported several times.
  expect(new Set(doctor.faults.splice(0))).toEqual(new Set([expect.stringMatching(/^422 .*patients/)]));
});

it("visits of earlier days, closed ones, and those with a payer or an identifier of their own stay as they are", async () => {
  const { id, code } = patients[1]!;
  const today = new Date();
  const store = (name: string, time: Date, more: object = {}) => {
    // What a caller passes comes last and wins over the defaults, so each stored visit differs
    // from the plain open one in a single respect.
    const visit = { patientId: id, code, billTo: "25", time, type: "examination", state: 0, ...more };
    return practice.call("POST", `/patients/${id}/hrs`, {
      ...visit,
      ownerId: "A90001020@P90001020101",
      data: content(vd("I10", name), vv("1", {}, 1)),
    });
  };
  await store("open", today);
  await store("chosen", today, { billTo: "0" });
  await store("foreign", today, { code: "X1-DE" });
  await store("closed", today, { state: 1 });
  await store("earlier", addDays(today, -1));
  await practice.call("PATCH", `/patients/${id}`, { billTo: "27", code: "NEW2" });
  const visits = () => claimedAs(id, "open", "chosen", "foreign", "closed", "earlier");
  // Of the five, only the open visit of today with the card's former values takes both new ones.
  // The chosen payer and the foreign identifier also protect the other value of their visit:
  // "chosen" keeps the old code, and "foreign" keeps insurer 25.
  await expect.poll(visits).toEqual(["NEW2 27", `${code} 0`, "X1-DE 25", `${code} 25`, `${code} 25`]);
});
