/** Laboratories send the results of a sample in parts, and correct them: what the doctor reads then, and hands on. */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { isoDay } from "../../../demo/calendar.ts";
import { messageOf } from "../../../demo/services/laboratorium/message.ts";
import { ProcessorDasta } from "../../../hx-plugins/lab-sync/import/dasta.ts";
import { importFiles } from "../../../hx-plugins/lab-sync/import/import-files.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { startLimit } from "../../../test/server.ts";

/**
 * The temporary folder belongs to this run alone. Reports are written into its subfolder, which
 * the importer is pointed at, and afterAll removes both together.
 */
const folder = mkdtempSync(join(tmpdir(), "olva-results-"));
const incoming = join(folder, "laboratory");
mkdirSync(incoming);

let practice: Practice;
let doctor: PracticeWindow;
let patient: { id: string; code: string };
/**
 * Counts patients and reports together and is never reset, so no patient code, file name or minute
 * of a report comes twice. It has to stay below 60, because it also becomes the minute in
 * `reported`.
 */
let number = 0;
beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
});
/** A test that is tried again finds nothing of what it wrote before. */
beforeEach(async () => {
  // The counter goes up before it is added, so the first patient gets 7501011001. Each test writes
  // to a patient of its own, and results from an earlier test can't appear in its overview.
  const card = { code: `750101${1000 + ++number}`, firstName: "Eva", lastName: "Nová", billTo: "25" };
  patient = { ...card, id: (await practice.call("POST", "/patients", card)).id };
});
afterAll(async () => {
  await practice.close();
  rmSync(folder, { recursive: true });
  // Checked last, so that faults of the shared window during any of the tests count, not only
  // those of the last one.
  expect(doctor.faults).toEqual([]);
});

const yesterday = new Date();
// On the first of a month this sets day 0, which Date turns into the last day of the month before.
yesterday.setDate(yesterday.getDate() - 1);

/** Of one sample; each report is made a minute after the one before it. */
async function report(values: [code: string, name: string, value: string][], lastName = "Nová") {
  // All reports share the day and the time taken, 06:15, which makes them parts of one sample.
  // Only `reported` differs: with the counter at 7 it is 12:07, later than the 12:06 of the report
  // before, and so a correction can be told from what it corrects.
  const day = isoDay(yesterday);
  const message = {
    patientCode: patient.code,
    lastName,
    taken: `${day}T06:15:00`,
    reported: `${day}T12:${String(++number).padStart(2, "0")}:00`,
    values: values.map(([code, name, value]) => ({ code, name, value })),
  };
  writeFileSync(join(incoming, `${number}.xml`), messageOf([message]));
  const login = { login: "doktor", password: "heslo", url: `${practice.server.url}/api/` };
  // The importer gets the folder, not the single file, and sends what it reads to the practice's
  // server under the doctor's login. Once this has resolved, a test may look for the results.
  await importFiles(new ProcessorDasta(), [incoming], { host: "lab", user: "lab" }, login);
}

/** The overview of results as lines of cells. */
async function overview(): Promise<string[]> {
  // The table is read while the overview is open. Escape then closes it, so that the next keys of
  // a test go to the record again.
  await doctor.press("Alt+s");
  const table = doctor.page.locator(".overview-table table");
  await table.waitFor();
  const rows = await table.locator("tr").allInnerTexts();
  await doctor.press("Escape");
  // White space, line breaks between cells included, shrinks to single blanks. Then the date at
  // the start of a row is cut off, as it changes with the day of the run: a row of date, 152 and 5
  // becomes "152 5". The heading begins with a letter and stays whole.
  return rows.map((row) => row.replace(/\s+/g, " ").trim()).map((row) => row.replace(/^[\d.]+ /, ""));
}

it("marks that part as read whose first result the doctor has chosen", async () => {
  await report([["UREA", "Urea", "31"]]);
  await report([["TSH", "Tyreotropín", "2,1"]]);
  await report([["ALT", "ALT", "0,5"]]);
  await doctor.open(patient.id);
  await doctor.page.locator(".summary .chip", { hasText: "Výsledky" }).click({ button: "right" });
  const menu = doctor.page.locator(".actions-dropdown li");
  await menu.filter({ hasText: "Urea 31" }).waitFor();
  // The newest report comes first in the menu. The s flag lets the dots run over line breaks, and
  // \W after each number makes sure that the number ends there. The decimal comma of the message
  // is shown as a point.
  expect((await menu.allInnerTexts()).join()).toMatch(/: ALT 0.5\W.*: Tyreotropín 2.1\W.*: Urea 31\W/s);
  await menu.filter({ hasText: "Urea 31" }).click();
  await menu.filter({ hasText: "Prečítané" }).click();
  // Gives one priority for each stored part, 0 where none is set. Without a record the result is
  // undefined, which lets the poll go on instead of throwing.
  const unread = async () => {
    const [{ data } = {}] = await practice.records(patient.id);
    return data?.["b-lv"]?.map(({ props }) => props["priority"] ?? 0);
  };
  // The parts stand in the order they came: Urea is read, TSH and ALT still have their 20. That is
  // also why the chip counts (2).
  await expect.poll(unread).toEqual([0, 20, 20]);
  await doctor.page.locator(".summary .chip", { hasText: "(2)" }).waitFor();
  // The same by keyboard: "tyreo" narrows the list to the second part, "pre" to the entry that
  // marks it as read. Only ALT keeps its priority then.
  await doctor.press("Alt+Shift+s").listed().type("tyreo").press("Enter").listed().type("pre").press("Enter");
  await expect.poll(unread).toEqual([0, 0, 20]);
});

it("writes what was not corrected into a letter", async () => {
  await report([
    ["HGB", "Hemoglobín", "45"],
    ["CRP", "C-reaktívny proteín", "3,1"],
  ]);
  // This second part repeats only HGB. The letter therefore has to take 145 from here and CRP 3.1
  // from the first part, and must not mention 45.
  await report([["HGB", "Hemoglobín", "145"]]);
  await doctor.open(patient.id);
  // The letters that find the entry are no part of the letter.
  const results = doctor.type("V krvi: ").press("F9").listed().type("lab").press("Enter").found();
  await results.press("Enter").inEditor();
  await doctor.saved();
  const [text] = await doctor.lines();
  // The 15 is the minute at which the sample was taken, not a minute of a report.
  expect(text).toMatch(
    /^t: V krvi: [\d.]+ \d\d:15\. \[CRP\] C-reaktívny proteín:3\.1, \[HGB\] Hemoglobín:145$/,
  );
});

it("shows the correction of a value that a visit has taken over, also under the name of the code list", async () => {
  await report([
    ["HGB", "Hemoglobín", "52"],
    ["GLU", "S-Glukóza", "2"],
  ]);
  await doctor.open(patient.id);
  const taken = doctor.type("lv.").press("F3").found().press("Enter").inEditor();
  await taken.press("F1").type("lv.").press("F3").found().press("ArrowDown", "Enter").inEditor();
  await doctor.saved();
  // Cuts off only the last item, the date, so the value before it stays. GLU came as "S-Glukóza",
  // but the record has it as "Glukóza", and the correction must find it all the same.
  expect((await doctor.lines()).map((line) => line.replace(/, [\d.]+$/, ""))).toEqual([
    "lv: [HGB] Hemoglobín, 52",
    "lv: [GLU] Glukóza, 2",
  ]);
  // The correction comes in while another patient is open, so the record is opened anew with it.
  await doctor.open(practice.patients[4]!.id);
  await report([
    ["HGB", "Hemoglobín", "152"],
    ["GLU", "S-Glukóza", "5"],
  ]);
  await doctor.open(patient.id);
  // One row only: 152 and 5 have replaced 52 and 2. The heading keeps the name that the laboratory
  // sent.
  expect(await overview()).toEqual(["Dátum Hemoglobín S-Glukóza", "152 5"]);
  // Taken over now, it is the corrected one.
  await doctor.press("F1").type("lv.").press("F3").found().press("Enter").inEditor();
  await expect
    .poll(() => doctor.lines())
    .toContainEqual(expect.stringMatching(/^lv: \[HGB\] Hemoglobín, 152,/));
});

it("keeps results under another surname apart", async () => {
  await report([["BIL", "Bilirubín", "12"]]);
  await report([["BIL", "Bilirubín", "310"]], "Kováčik");
  await doctor.open(patient.id);
  // Both reports carry the same patient code and test. Because of the surname, 310 gets a column
  // of its own, named after Kováčik, and doesn't pass for a correction of 12.
  expect(await overview()).toEqual(["Dátum Bilirubín Bilirubín na meno Kováčik", "12 310"]);
});

it("lists whose results have come, also those that came after the day's list was made", async () => {
  // Prints the summary and returns the text of its sheet of laboratory results. `keys` decides how
  // the entry that was found is taken, and the print opens a viewer window of its own, which is
  // closed again after reading. The sheet is looked up by its label, since the select needs the
  // option's value.
  const listAfter = async (keys: () => PromiseLike<unknown>): Promise<string> => {
    const viewer = await doctor.windowAfter(async () => {
      await doctor.press("Control+p").type("sumarne").found();
      await keys();
      await doctor.page.getByRole("button", { name: "Prezerať" }).click({ timeout: startLimit });
    });
    const sheet = viewer.locator("#sheets option", { hasText: "Lab.výsledky" });
    await viewer.locator("#sheets").selectOption((await sheet.getAttribute("value")) ?? "");
    const rows = await viewer.locator(".grid", { hasText: "Priezvisko" }).innerText();
    await viewer.close();
    return rows;
  };
  // This first run makes the day's list before any result has come. Without it the second run
  // couldn't show that later results are added.
  expect(await listAfter(() => doctor.press("Enter"))).not.toContain(patient.code);
  await report([["CRP", "CRP", "5"]]);
  const chosen = () =>
    doctor.press("Control+Shift+p").inForm().press("F2").listed().press("ArrowDown", "Enter");
  expect(await listAfter(() => chosen().press("Control+p"))).toContain(patient.code);
});
