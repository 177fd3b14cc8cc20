/** A closed visit is opened again: its doctor reads what the insurer has of the prescriptions that he changes. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import type { InsurersDeeds } from "../../../demo/services/poistovne/index.ts";
import { type StandIn, startStandIn } from "../../../demo/services/start.ts";
import { content, r } from "../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-insurers-"));
let insurers: StandIn<InsurersDeeds>;
let practice: Practice;
let doctor: PracticeWindow;

// Behind the end of those who write there.
afterAll(() => rmSync(folder, { recursive: true }));
shareForTries(async () => {
  insurers = await startStandIn("poistovne", folder);
  const { plugins } = insurers.settings["hxplugins"] as { plugins: { [key: string]: object } };
  const wanted = ["vszp-predpis", "vszp-recovery"].map((key) => [
    key,
    { ...plugins[key], recoveryPause: 500 },
  ]);
  practice = await openPractice({ plugins: Object.fromEntries(wanted) });
  doctor = await practice.openWindow();
  // The practice goes first, so that it doesn't call insurers that are already gone.
  return async () => {
    await practice.close();
    await insurers.stop();
  };
});

it("reads that the insurer has the old dose, until it stands there again", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Dubový")!;
  // Finds the visit by the text typed into it, because the patient may have other records. It asks
  // the server anew on each call, and gives undefined until such a record is stored.
  const stored = async () =>
    (await practice.records(id)).find(({ data }) =>
      data?.["t"]?.some(({ value }) => value["t"]?.value === "Text<br>"),
    );
  // Without a stored record, or without prescriptions in it, this is undefined and not an empty
  // list.
  const doses = async () => (await stored())?.data?.["r"]?.map(({ value }) => value["schedule"]?.value);
  const dose = doctor.page.locator(".session .dekurz [data-name=schedule]");
  const message = doctor.page.getByText("má pôvodnú podobu");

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
  // The dose is only walked through; the full stop at the end of the record gives the save
  // something to write.
  await doctor.press("End", "Tab", "Control+End").type(".");
  await doctor.saved();
  // The dose as it is stored after the first closing, kept for comparison at the end.
  const [before] = (await doses()) ?? [];
  // Saving a reopened visit is no reason for the message as long as the dose is the same.
  expect(await message.count()).toBe(0);
  await dose.click();
  await doctor.press("End").type("-9");
  await doctor.saved();
  await message.waitFor();

  await dose.click();
  // Two Backspaces take away just the "-9" added above, and Control+End leaves the field.
  await doctor.press("End", "Backspace", "Backspace", "Control+End");
  await doctor.saved();
  // The stored dose has to equal the first one exactly, since the message goes only when the
  // insurer's version stands in the record again.
  expect(await doses()).toEqual([before]);
  await message.waitFor({ state: "detached" });
});

it("keeps his words and gets the barcode when a late answer comes while he corrects the dose", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Borievková")!;
  // Takes only a closed visit whose first prescription already has a status, so the fields read
  // below are undefined before that.
  const closed = async () =>
    (await practice.records(id)).find(({ data, state }) => state === 1 && data?.["r"]?.[0]?.value["status"]);
  const now = async (field: string) => (await closed())?.data?.["r"]?.[0]?.value[field]?.value;
  const dose = doctor.page.locator(".session .dekurz [data-name=schedule]");

  await doctor.open(id);
  await doctor.press().add("vd", "i10").press("F1").add("r", "parac").type("1-0-1");
  // Stopped before the visit is closed: the prescription can't get its barcode now, and the answer
  // comes only after the restart further down.
  await insurers.stop();
  await doctor.press("F6");
  await doctor.page.getByRole("button", { name: "Pokračovať" }).waitFor();
  await doctor.press("Enter");
  // With the insurer away the visit is closed all the same, and its prescription waits with this
  // status.
  await expect.poll(() => now("status")).toBe(2);
  await doctor.settled();

  await doctor.press("Alt+Enter").inEditor();
  await dose.click();
  await doctor.press("End").type("-7");
  await doctor.saved();
  await dose.click();
  // This part is typed but not waited for: the answer should arrive while the field holds
  // something that may not be stored yet.
  await doctor.press("End").type("-8");
  insurers = await startStandIn("poistovne", folder);
  await expect.poll(() => now("barcode")).toMatch(/^25/);
  // Typed without a new click, so it also shows that the late answer has left the caret where it
  // was. A field drawn anew from the stored "-7" would not end in "-7-8-9".
  await doctor.type("-9");
  await doctor.saved();
  expect(await now("schedule")).toMatch(/-7-8-9$/);
  expect(await now("barcode")).toMatch(/^25/);
});

it("registers another drug in the same line once, and reads which prescription stays valid", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Javorina")!;
  const known = (await insurers.deeds.registered("vszp")).length;
  const registered = async () =>
    (await insurers.deeds.registered("vszp")).slice(known).map(({ record }) => record.KodProduktPZSVykaz);
  // Waits until the window has settled and not for a closed state, because the first closing here
  // is meant to be refused.
  const close = async () => {
    await doctor.press("F6");
    await doctor.page.getByRole("button", { name: "Pokračovať" }).waitFor();
    await doctor.press("Enter");
    await doctor.settled();
  };
  await doctor.open(id);
  await doctor.press().add("vd", "i10").press("F1").add("r", "parac").type("1-0-1");
  // Without a dosage it is refused: the visit stays open.
  await doctor.press("Control+End").add("r", "warfarin").press("Control+End").type("Text");
  await close();
  // The complete prescription was registered although the visit stayed open; the one without a
  // dosage was not.
  expect(await registered()).toEqual(["C66882"]);

  const drugs = doctor.page.locator(".session .dekurz [data-type=r] [data-name=id]");
  await drugs.first().click();
  // Searches for another drug inside the existing line, so the record still has two prescriptions,
  // not three.
  await doctor.press("Control+Space").found().type("vitaden").found().press("Enter").inEditor();
  // The dosage of the former drug is not taken over: the caret waits in an empty field.
  expect(await doctor.caret()).toBe("schedule:");
  await doctor.type("5-0-0");
  await doctor.saved();
  const message = doctor.page.locator(".messages", { hasText: "Odstránené z dekurzu" });
  // The replaced prescription is still registered, so the message has to give its name and its
  // barcode.
  await message.getByText(/PARAMAL ČAPÍKY 125, 25\d+/).waitFor();
  // The last line is the one refused before; its dosage lets the second closing succeed.
  await doctor.page.locator(".session .dekurz [data-type=r] [data-name=schedule]").last().click();
  await doctor.type("1-0-0");
  await close();
  const stored = async () => (await practice.records(id)).find(({ data }) => data?.["r"]?.length === 2);
  await expect.poll(async () => (await stored())?.state).toBe(1);
  // Sorted, as the two new ones may be registered in either order. C66882 stands here once: the
  // second closing has not sent it again.
  expect((await registered()).sort()).toEqual(["C29178", "C43930", "C66882"]);
  expect(await drugs.count()).toBe(0);
});

it("reads before he cancels a visit that its prescription is valid while the cancellation waits", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Klenová")!;
  // The visit is written as already closed an hour ago and brings its own barcode, so no insurer
  // is needed to prepare it.
  const time = new Date(Date.now() - 3_600_000).toISOString();
  const data = content(r("Paralen", "1-0-1", { barcode: "250000000001" }));
  const visit = { ownerId: "A90001020@P90001020101", u: "doktor", type: "examination", state: 1 };
  await practice.call("POST", `/patients/${id}/hrs`, { ...visit, time, data });
  // With the insurer away the cancellation can only be put aside, which is the state that the
  // dialog has to tell of.
  await insurers.stop();
  await doctor.open(id, "history");
  await doctor.settled();
  await doctor.page.locator(".history-entry").getByText("Recept:").first().click({ button: "right" });
  await doctor.page.getByText("stornovať recept").click();
  await doctor.inEditor();
  await doctor.press("F6");
  await doctor.page.getByRole("button", { name: "Pokračovať" }).waitFor();
  await doctor.press("Enter");
  await doctor.page.getByText("Storno sa odošle neskôr").waitFor();
  await doctor.settled();

  await doctor.open(id, "history");
  // The menu hears of a chosen visit a moment later.
  const cancel = doctor.page.getByText("Stornovať dekurz");
  const offered = async () => {
    // The record in which the cancellation was written is newer and stands first, so the visit
    // itself is the second one.
    await doctor.page.locator(".history-header").nth(1).click();
    await doctor.press("Alt+Shift+a", "F2");
    return cancel.count();
  };
  await expect.poll(offered).toBe(1);
  await cancel.click();
  // The pattern takes the whole text of an element: 25 and ten more digits, as in 250000000001.
  await doctor.page
    .getByRole("dialog")
    .getByText(/^25\d{10}$/)
    .waitFor();
  // The question is only read; the visit stays as it is.
  await doctor.press("Escape");
  // The next test registers a prescription and needs a running insurer.
  insurers = await startStandIn("poistovne", folder);
});

it("learns what others keep of a visit that he deletes, and cancels its prescription by the barcode", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Dubový")!;
  const { page } = doctor;
  // Changes the user only in the state of this window; the account on the server stays as it was.
  await page.evaluate(`import("/reducers/current-user.ts").then(({ cuUpdated, selCurrentUser }) => {
    const user = { ...selCurrentUser(ui.Store.instance.getState()), ispzsInstallId: "90001" };
    ui.Store.instance.dispatch(cuUpdated({ user }));
  })`);
  // The fifth of January of the next year lies ahead on whatever day the test runs.
  const next = new Date().getFullYear() + 1;
  await doctor.open(id);
  await doctor
    .press()
    .type("Omyl")
    .press("Control+End")
    .type("obj.")
    .press("Tab", "Tab")
    .type(`5.1.${next} 10:00`);
  await doctor.press("Control+End").add("vd", "i10").press("F1").add("r", "parac").type("1-0-1");
  await doctor.press("F6");
  await page.getByRole("button", { name: "Pokračovať" }).waitFor();
  await doctor.press("Enter");
  await expect.poll(async () => (await practice.records(id)).every(({ state }) => state === 1)).toBe(true);
  await doctor.settled();
  await doctor.open(id, "history");
  await page.locator(".history-entry").getByText("Omyl").first().click({ button: "right" });
  await page.getByText("Zmazať dekurz").click();
  await page.getByRole("button", { name: "Potvrdiť" }).waitFor();
  const question = await page.getByRole("dialog").innerText();
  expect(question).toContain("V eZdraví vyšetrenie zostane, Olva ho odtiaľ nezmaže.");
  expect(question).toContain("Objednanie zostane v kalendári, kým ho nezmažete aj tam.");
  // The barcode is given by the insurer during the test, so it is picked out of the question: the
  // first 25 followed by ten digits.
  const [barcode = ""] = /25\d{10}/.exec(question) ?? [];
  await page.getByRole("button", { name: "Potvrdiť" }).click();
  const message = page.locator(".messages").getByText(`Dubový Jozef 1955, PARAMAL ČAPÍKY 125, ${barcode}`);
  await message.waitFor();
  await doctor.settled();
  // Searched in the text of all the patient's records, so the barcode may not survive in any
  // field. From here on the message is the only place where the doctor can read it.
  expect(JSON.stringify(await practice.records(id))).not.toContain(barcode);

  await doctor.open(id);
  // The cancellation is written into a new record with nothing but the barcode, as the visit it
  // came from is gone.
  await doctor.press().type("xr.").type(barcode).press("Enter", "F6");
  await page.getByRole("button", { name: "Pokračovať" }).waitFor();
  await doctor.press("Enter");
  // The message stays until the prescription is cancelled, and its going is the proof that it was.
  await message.waitFor({ state: "detached" });
});
