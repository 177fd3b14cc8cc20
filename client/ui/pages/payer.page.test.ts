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
  patients = practice.patients.filter(({ billTo }) => billTo === "25");
});
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

const choosePayer = async (window: PracticeWindow, payer: string) => {
  await window.page.locator('.demographics [name="billTo"]').selectOption(payer);
};
const chooseVisitPayer = async (payer: string) => {
  await doctor.page.locator(".session-bar .payer").click();
  await doctor.page.locator('.patient-code [name="billTo"]').selectOption(payer);
  await doctor.page.getByText("Potvrdiť").click();
};
/** Of the visits that the texts are about. */
const payersOf = async (patientId: string, ...texts: string[]) => {
  const records = await practice.records(patientId);
  return texts.map((text) => records.find(({ data }) => JSON.stringify(data).includes(text))?.billTo);
};

it("a visit that was opened before the card got its new insurer goes to him", async () => {
  const { id } = patients[0]!;
  await doctor.open(id);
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

it("a visit keeps the payer that was chosen for it while the card's list is stepped through", async () => {
  const { id } = patients[2]!;
  await doctor.open(id);
  await doctor.type("Rana.");
  await doctor.saved();
  await chooseVisitPayer("27");
  await doctor.press("Alt+k", "Alt+u");
  await doctor.page.locator('.demographics [name="billTo"]').focus();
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
  const visit = (await practice.records(id)).find(({ data }) => JSON.stringify(data).includes("Teplota"));
  await practice.call("PATCH", `/patients/${id}`, { billTo: "27" });
  const { _rev, ...stale } = visit!;
  for (const state of [0, 1]) {
    await practice.call("PUT", `/patients/${id}/hrs/${visit!.id}`, { ...stale, state });
    const stored = (await practice.records(id)).find((record) => record.id === visit!.id);
    expect(stored).toMatchObject({ state, billTo: "27" });
  }
});

it("visits of earlier days, closed ones, and those with a payer of their own stay as they are", async () => {
  const { id, code } = patients[1]!;
  const today = new Date();
  const store = (name: string, time: Date, more: object = {}) => {
    const visit = { patientId: id, code, billTo: "25", time, type: "examination", state: 0, ...more };
    return practice.call("POST", `/patients/${id}/hrs`, {
      ...visit,
      ownerId: "A90001020@P90001020101",
      data: content(vd("I10", name), vv("1", {}, 1)),
    });
  };
  await store("open", today);
  await store("chosen", today, { billTo: "0" });
  await store("closed", today, { state: 1 });
  await store("earlier", addDays(today, -1));
  await practice.call("PATCH", `/patients/${id}`, { billTo: "27" });
  const payers = () => payersOf(id, "open", "chosen", "closed", "earlier");
  await expect.poll(payers).toEqual(["27", "0", "25", "25"]);
});
