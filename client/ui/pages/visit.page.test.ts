/*
 * Follows a visit record through its life in real browser windows: written, checked, sent to the
 * insurer, closed or cancelled, and seen by other windows meanwhile. The insurer is a plugin of
 * the test practice. Tests set its behaviour through one file in the server's folder and count
 * what it was sent in another. They act by keyboard or by dispatching in the page, then compare
 * what the window shows with what the server has stored. All of them share the practice and the
 * doctor's window, so line speed, window size and the insurer's mood have to be put back after
 * use.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { InsurerMood } from "../../../test/plugins/poistovna/index.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

/**
 * The plugin is told of a record's closing and cancelling and is given the session. With waitForMe
 * the closing waits for its answer, which is what lets the insurer refuse or delay it.
 */
const poistovna = {
  subscribeTo: { DATA_SESSION_CLOSE: null, DATA_SESSION_CANCEL: null },
  data: ["session"],
  waitForMe: true,
};

let practice: Practice;
let doctor: PracticeWindow;
let lastPatient = 0;
/**
 * Hands out patients from the front of the list. Tests that need particular neighbours take them
 * from the end with slice(-4), slice(-6) or at(-1), so the two must not meet when tests are added.
 */
const nextPatient = () => practice.patients[lastPatient++]!.id;

/**
 * Replaces the whole mood, so an empty object also takes back an earlier refusal or delay.
 */
const insurer = (mood: InsurerMood) =>
  writeFileSync(join(practice.server.root, "poistovna.json"), JSON.stringify(mood));
/** How often prescriptions were sent to the insurer since the test began. */
const sent = () => {
  const log = join(practice.server.root, "poistovna.log");
  // Splitting gives one part more than there are matches: two sendings make three parts. The count
  // covers the whole log, so tests note it beforehand and compare the difference.
  return existsSync(log) ? readFileSync(log, "utf8").split("DATA_SESSION_CLOSE").length - 1 : 0;
};
const newest = async (patientId: string) =>
  (await practice.records(patientId)).sort((a, b) => String(b.time).localeCompare(String(a.time)))[0]!;
const mode = (window: PracticeWindow) =>
  window.page.evaluate(() => {
    const { Store, selCurrentPatientMode } = window.ui;
    return selCurrentPatientMode(Store.instance.getState());
  });
const button = (window: PracticeWindow, name: string) =>
  window.page.getByRole("button", { name, exact: true });

/** A record with one prescription. */
const write = async (window: PracticeWindow, patientId: string) => {
  await window.open(patientId);
  await window.press().add("r", "parac").press("Control+End").type("Text");
};

beforeAll(async () => {
  practice = await openPractice({ plugins: { poistovna } });
  doctor = await practice.openWindow();
});
// A refusal or delay set by one test would otherwise hold for the next, even after a failure.
beforeEach(() => insurer({}));
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

/** Reads the failures that the check found and closes all the same. */
const close = async (window: PracticeWindow) => {
  // Returns as soon as Enter is pressed, not when the record is closed. Callers have to wait for
  // the outcome themselves, with isClosed, isIn or a message.
  await window.press("F6");
  await button(window, "Pokračovať").waitFor();
  await window.press("Enter");
};
const isClosed = (patientId: string) => expect.poll(async () => (await newest(patientId)).state).toBe(1);
const isIn = (window: PracticeWindow, wanted: string) => expect.poll(() => mode(window)).toBe(wanted);

it("is written by keyboard alone, checked, refused, mended and closed, while other windows follow or notice nothing", async () => {
  const patient = nextPatient();
  const [nurse, other] = [await practice.openWindow("sestra"), await practice.openWindow()];
  await doctor.open(patient);
  await doctor.type("Kasel a teplota");
  for (const [code, query] of [
    ["vd", "i10"],
    ["r", "parac"],
    ["vv", "62"],
  ]) {
    await doctor.press("F1").add(code!, query!);
  }
  await doctor.press("F1").type("pn.");
  await expect.poll(() => doctor.lines()).toContainEqual(expect.stringMatching(/^pn:/));
  await doctor.press("Control+End");
  const codes = (await doctor.lines()).map((line) => line.split(":")[0]);
  expect(codes).toEqual(expect.arrayContaining(["t", "vd", "r", "vv", "pn"]));

  await doctor.press("Control+k");
  await doctor.page.getByText("Kontrola dekurzu").waitFor();
  await doctor.press("Enter").inEditor();
  await doctor.saved();

  await nurse.open(patient, "history");
  await other.open(nextPatient());
  await other.type("Nerusene");

  insurer({ status: -1 });
  const before = sent();
  await close(doctor);
  await doctor.page.getByText("Poisťovňa recept odmietla.").first().waitFor();
  await doctor.settled();
  await doctor.inEditor();
  expect((await doctor.lines()).join()).toContain("chýba odporúčanie");
  expect(await mode(doctor)).toBe("session");

  // In the empty line in which he was before.
  await doctor.type("Opravene");
  expect((await doctor.lines()).at(-1)).toBe("t: Opravene");
  insurer({});
  await close(doctor);
  await isIn(doctor, "history");
  await doctor.settled();
  const record = await newest(patient);
  expect(record).toMatchObject({ state: 1, u: "doktor" });
  expect(record.data?.["r"]?.[0]?.value["barcode"]?.value).toMatch(/^B/);
  // Two sendings: the one that was refused and the one after the text was mended.
  expect(sent() - before).toBe(2);

  await nurse.page.locator(".history-header.state-1").first().waitFor();
  await nurse.page.getByText("Opravene").waitFor();
  // Typing goes on where it stopped. The caret would give other text if the closing had moved the
  // focus or reloaded this window.
  await other.type(" dalej");
  expect(await other.caret()).toBe("t:Nerusene dalej");
  // The check after all tests looks at the doctor's window alone, so the faults of these two are
  // checked before they go.
  for (const window of [nurse, other]) {
    expect(window.faults).toEqual([]);
    await window.page.context().close();
  }
}, 120_000);

it("prescribes the strength that was typed, not the cheapest one", async () => {
  await doctor.open(nextPatient());
  // The pattern asks for the 5 and the 4 right after the names, and for both drugs in the order in
  // which they were added.
  await doctor.type("").add("r", "warfarin 5").press("Control+End").add("r", "metylsol 4mg");
  expect((await doctor.lines()).join()).toMatch(/WARFADEM 5 .*METYLSOL 4 /);
});

it("lets the doctor call the next patient while the insurer is still asked", async () => {
  const [patient, next] = [nextPatient(), practice.patients.at(-1)!];
  await write(doctor, patient);
  await doctor.saved();
  insurer({ delay: 1500 });
  await close(doctor);
  // The overlay proves that the insurer has not answered yet. Without this wait the next patient
  // might be called before the closing began, or after it was over.
  await doctor.page.locator(".busy-overlay").waitFor();
  await doctor.press("Alt+h").type(`${next.code}`).press("Enter").type("Kasel");
  await isClosed(patient);
  await expect.poll(() => doctor.lines()).toEqual(["t: Kasel"]);
  await doctor.page.locator(".patient-header h2", { hasText: next.lastName! }).waitFor();
});

it("gets what a table or a template brings for it, and never that of the patient before", async () => {
  const [patient, next] = practice.patients.slice(-4).map(({ id }) => id) as [string, string];
  const request = {
    patientId: patient,
    changeMode: "session",
    applyDekurz: { sections: { t: "Z tabulky" } },
  };
  await doctor.dispatch("sagaSwitchCurrentPatient", request);
  await doctor.open(next);
  await doctor.type("Kasel");
  expect(await doctor.lines()).toEqual(["t: Kasel"]);
  await doctor.open(patient);
  expect(await doctor.lines()).toEqual(["t: Z tabulky"]);

  // Evaluated as text in the page, so the browser loads the module from the server, where it
  // shares the state of the running application.
  const templates = `import("/sagas/apis/templates.ts").then(({ default: all }) => all.rows())`;
  const fever = () =>
    doctor.page.evaluate(
      `${templates}.then((rows) => rows.find(({ doc }) => /teplote/.test(doc.title))?.id)`,
    );
  await expect.poll(fever).toBeTruthy();
  await doctor.open(patient, "history");
  await doctor.page.evaluate(
    (id) => {
      const { createCbAppendVzorToDekurz, createCbSwitchPatient } = window.ui;
      createCbSwitchPatient("session", createCbAppendVzorToDekurz(id))();
    },
    await fever(),
  );
  await doctor.open(next);
  // Gives a template that arrives late the time to do harm. Checked at once, the text would look
  // right even if the template were still on its way.
  await doctor.press().pause(300);
  expect(await doctor.lines()).toEqual(["t: Kasel"]);
});

it("takes nothing from a menu that was opened for the patient before", async () => {
  const [patient, next] = practice.patients.slice(-6).map(({ id }) => id) as [string, string];
  await doctor.open(patient);
  await doctor.type("Kasel");
  await doctor.page.evaluate(`import("/resources/components/action-dropdown.ts").then(({ actionDropdown }) => {
    const data = { id: 7, order: 7, props: { type: "odp" }, value: { odp: { value: "Kontrola" } } };
    const callback = ui.createCbAppendSectionToDekurz({ title: "Kontrola", data });
    actionDropdown.open(document.querySelector(".patient-header"), [{ label: "Kontrola", callback }]);
  })`);
  await doctor.press("ArrowDown");
  // A slow line keeps the change of patient under way while Enter chooses from the old menu.
  practice.line.slow(300);
  await doctor.dispatch("sagaSwitchCurrentPatient", { patientId: next, changeMode: "session" });
  await doctor.press("Enter").inEditor();
  await doctor.settled();
  practice.line.slow(0);
  await doctor.open(next);
  expect(await doctor.lines()).toEqual(["t:"]);
});

it("is left where another window closes it, and can be cancelled", async () => {
  const patient = nextPatient();
  const other = await practice.openWindow();
  await write(doctor, patient);
  await doctor.saved();
  await other.open(patient);
  await other.press("Control+End").type(" zbytocne");
  await close(doctor);
  await isIn(other, "history");
  await isIn(doctor, "history");
  // The other window's words came into a record that was being closed, and must not change what
  // was closed.
  expect(JSON.stringify(await newest(patient))).not.toContain("zbytocne");

  await other.open(nextPatient());
  // This window now shows something else of the same patient, and the cancelling must not take it
  // away from there.
  await other.open(patient, "demographics");
  await doctor.settled();
  await doctor.press("Alt+Shift+a", "F2");
  await doctor.page.getByText("Stornovať dekurz").click();
  await button(doctor, "Potvrdiť").waitFor();
  await doctor.press("Enter");
  await doctor.page.locator(".history-header.state-2").waitFor();
  await expect.poll(async () => (await newest(patient)).state).toBe(2);
  expect(await mode(other)).toBe("demographics");
  await other.page.context().close();
});

it("is left by a window that could not hear of its closing, and his new address is shown there", async () => {
  const patient = nextPatient();
  await write(doctor, patient);
  await doctor.saved();
  const { id, ...record } = await newest(patient);
  // Two versions of the same record: the PUT sends _id and _rev back because it changes what is
  // stored, while the POST must do without them to create a second record.
  const { _id, _rev, ...copy } = record as Record<string, unknown>;
  // Cuts off the windows, while the calls below still reach the server. The doctor's window learns
  // of all three changes after the line is mended.
  practice.line.cut();
  await practice.call("PATCH", `/patients/${patient}`, { address: "Nova 7" });
  await practice.call("PUT", `/patients/${patient}/hrs/${id}`, { ...record, state: 1 });
  await practice.call("POST", `/patients/${patient}/hrs`, { ...copy, u: "sestra" });
  practice.line.mend();
  await isIn(doctor, "history");
  await doctor.page.locator(".history-header.state-1").first().waitFor();
  await doctor.page.locator(".history-header.state-0").first().waitFor();
  await doctor.open(patient, "demographics");
  expect(await doctor.page.getByLabel("Ulica a číslo", { exact: true }).inputValue()).toBe("Nova 7");
});

it("shows what the nurse changes of the patient and writes into the record", async () => {
  const patient = nextPatient();
  await doctor.open(patient);
  await doctor.type("Kasel.");
  await doctor.saved();
  const nurse = await practice.openWindow("sestra");
  practice.line.slow(100);
  const { id: sessionId } = await newest(patient);
  // The session id makes the nurse open the doctor's record. Both then write into the same one,
  // and neither may lose the other's words.
  await nurse.open(patient, "session", { sessionId });
  await nurse.press("F1").type("zfp.").pause(300).type("130").press("Tab").type("85");
  await nurse.saved();
  await expect.poll(() => doctor.lines()).toEqual(["t: Kasel.", "zfp: 130, 85"]);
  await nurse.open(patient, "demographics");
  await nurse.page.getByLabel("Ulica a číslo", { exact: true }).fill("Nova 8");
  await nurse.saved();
  const address = () =>
    doctor.page.evaluate(() => {
      const { Store, selCurrentPatient } = window.ui;
      return selCurrentPatient(Store.instance.getState()).address;
    });
  await expect.poll(address).toBe("Nova 8");
  await doctor.type(" Teplota.");
  // The nurse's section and address have arrived in the meantime, yet the doctor's caret is still
  // behind his own last word.
  expect(await doctor.caret()).toBe("t:Kasel. Teplota.");
  practice.line.slow(0);
  await nurse.page.context().close();
});

it("names all its keys, also in a small window", async () => {
  const { page } = doctor;
  const usual = page.viewportSize()!;
  await doctor.open(nextPatient());
  await page.setViewportSize({ width: 1024, height: 614 });
  const hidden = await page.locator(".status-keys").evaluate((keys) => keys.scrollWidth - keys.clientWidth);
  // The usual size is set again before the comparison, so that a failure does not leave the small
  // window to the tests that follow.
  await page.setViewportSize(usual);
  expect(hidden).toBe(0);
});

describe("when the network fails while a record closes", () => {
  // Each case has a name, the insurer's mood, and whether the insurer is reached at all. If not,
  // the line is cut before Enter and nothing may be sent, not even once it is mended.
  it.each([
    ["before the post", {}, false],
    ["while the insurer is asked", { delay: 4000 }, true],
    ["for good, so that the answer is lost", { delay: 1500 }, true],
  ] as const)(
    "%s, nothing hangs and the prescription goes out once",
    async (_name, mood, isAsked) => {
      const patient = nextPatient();
      await write(doctor, patient);
      await doctor.saved();
      insurer(mood);
      const before = sent();
      await doctor.press("F6");
      await button(doctor, "Pokračovať").waitFor();
      if (!isAsked) practice.line.cut();
      await doctor.press("Enter");
      // Asks every 20 ms, because the line has to be cut after the sending but before the
      // insurer's delayed answer.
      if (isAsked) await expect.poll(sent, { interval: 20 }).toBe(before + 1);
      practice.line.cut();
      await doctor.settled();
      practice.line.mend();
      // The server finishes the closing although the window is cut off. The window has to find
      // that out afterwards and must not send the prescription a second time.
      if (isAsked) await isClosed(patient);
      await doctor.page.locator(".top-bar.topBarNormal").waitFor();
      if (isAsked) await isIn(doctor, "history");
      expect(sent() - before).toBe(isAsked ? 1 : 0);
    },
    90_000,
  );
});
