/** The wizards that write a field of a record, by keyboard alone. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { InsurersDeeds } from "../../../../demo/services/poistovne/index.ts";
import { type StandIn, startStandIn } from "../../../../demo/services/start.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-wizards-"));
let insurers: StandIn<InsurersDeeds>;
let practice: Practice;
let windows: PracticeWindow[];

beforeAll(async () => {
  insurers = await startStandIn("poistovne", folder);
  practice = await openPractice({ settings: insurers.settings });
  // The order counts: the tests take `windows[0]` as the doctor, and the last one takes the first
  // two as two different people.
  windows = [await practice.openWindow(), await practice.openWindow("admin")];
});
afterAll(async () => {
  await practice.close();
  await insurers.stop();
  rmSync(folder, { recursive: true });
  for (const { faults } of windows) expect(faults).toEqual([]);
});

/**
 * An unknown name gives an empty id here, not an error, so a misspelt one shows only when the
 * record is opened.
 */
const idOf = (lastName: string) =>
  practice.patients.find((patient) => patient["lastName"] === lastName)?.id ?? "";

it("writes a dosage of each type, which stays when it is tabbed through and reaches the insurer", async () => {
  const doctor = windows[0]!;
  const dialog = doctor.page.getByRole("dialog", { name: "Dávkovanie" });
  /** What is typed after the key of the type, the text in the record, and what the insurer gets. */
  const dosages: [key: string, typed: string[], text: string, sent: object][] = [
    [
      "s",
      ["1", "Tab", "Tab", "2"],
      "1-0-2, tableta(y) denne perorálne",
      { TypDavkovania: "PEV", DenneDavkovanie1: { DenneDavkovanie1: ["1", "0", "2", "0"] } },
    ],
    [
      "c",
      ["8", "Tab", "1"],
      "á 8 hod. 1 tableta(y) perorálne",
      { TypDavkovania: "PEV", DenneDavkovanie2: { PocetJednotiek: "1", OpakovanieVHodinach: "8" } },
    ],
    ["v", ["INR"], "variabilné dávkovanie, INR", { TypDavkovania: "VAR", Poznamka: "INR" }],
    ["m", [], "Ad Manus Medici, TBL", { TypDavkovania: "AMM" }],
    ["o", ["x"], "podľa doporučenia, TBL, x", { TypDavkovania: "DOP", Poznamka: "x" }],
    ["r", [], "podľa rozpisu, TBL", { TypDavkovania: "ROZ" }],
    ["d", [], "dľa rady, TBL", { TypDavkovania: "RAD" }],
  ];
  const patient = idOf("Dubový");
  await doctor.open(patient);
  await doctor.press().add("vd", "i10");
  // Each round adds one more line at the end of the same record, so the record holds the dosages
  // in the order of the list. The comparisons below depend on that order.
  for (const [key, typed] of dosages) {
    await doctor.press("Control+End").add("r", "perind").press("Control+Space");
    await dialog.waitFor();
    await doctor.press(`Alt+${key}`);
    // "Tab" is pressed as a key and anything else is typed as text. For "s", the steps 1, Tab,
    // Tab, 2 skip the second field, which comes out as the 0 in "1-0-2".
    for (const step of typed) await (step === "Tab" ? doctor.press(step) : doctor.type(step));
    await doctor.press("Control+Enter");
    // The types o, r and d need one more Enter before the dialog goes away; the other four close
    // on Control+Enter alone.
    if ("ord".includes(key)) await doctor.press("Enter");
    await dialog.waitFor({ state: "detached" });
  }
  // The records are read from the practice and not from the page, so saving has to be over first.
  await doctor.saved();
  // The number of packs has a field of its own.
  expect(JSON.stringify(await practice.records(patient))).not.toContain("pocetBaleni");

  // Another patient is opened in between, so the texts are compared after the record has been left
  // and opened again.
  await doctor.open(idOf("Breza"));
  await doctor.open(patient);
  const texts = () => doctor.page.locator(".session [data-name=schedule]").allTextContents();
  const expected = dosages.map(([, , text]) => text);
  expect(await texts()).toEqual(expected);
  await doctor.press("Control+Home");
  // Seven dosages make 126 presses of Tab from the top of the record. Passing through a field must
  // not rewrite its text.
  for (let field = 0; field < dosages.length * 18; field++) await doctor.press("Tab");
  expect(await texts()).toEqual(expected);

  await doctor.press("F6");
  await doctor.page.getByRole("button", { name: "Pokračovať", exact: true }).waitFor();
  await doctor.press("Enter");
  // One registration for each dosage: who adds a type to the list must raise this 7 too.
  await expect.poll(() => insurers.deeds.registered("vszp")).toHaveLength(7);
  const sent = (await insurers.deeds.registered("vszp")).map(({ record }) => record["Davkovanie"]);
  // Only the listed members are compared, in the order of the list, and the transcript must equal
  // the text in the record. For "s" the insurer gets four parts, 1, 0, 2 and 0, although the text
  // shows three.
  expect(sent).toEqual(
    dosages.map(([, , text, rest]) => expect.objectContaining({ ...rest, PrepisDavkovania: text })),
  );
});

it("gives the first wizard and the first question of a window the key that follows at once", async () => {
  const doctor = await practice.openWindow();
  // Added to the list so that `afterAll` checks its faults too. It stands behind the first two,
  // which the last test picks by position.
  windows.push(doctor);
  const { page } = doctor;
  await page.evaluate('import("/commands/load-ahead.ts").then(({ loadAhead }) => loadAhead())');
  await doctor.open(idOf("Gaštan"));
  // Alt+o follows without waiting for the dialog. The checked radio button below proves that the
  // key was not lost while the wizard was opening.
  await doctor.press("Control+End").add("r", "perind").atOnce("Control+Space", "Alt+o");
  const dialog = page.getByRole("dialog", { name: "Dávkovanie" });
  await dialog.waitFor();
  expect(await dialog.getByRole("radio", { name: "podľa odporúčania" }).isChecked()).toBe(true);
  // The same for the question that this type asks: Enter is sent before anybody has seen it.
  await doctor.press().atOnce("Control+Enter", "Enter");
  await dialog.waitFor({ state: "detached" });
  expect((await doctor.lines()).join()).toContain("podľa doporučenia, TBL");
});

it("begins with what is written, refuses half a dose, and keeps a unit in sight that the new form lacks", async () => {
  const doctor = windows[0]!;
  const dialog = doctor.page.getByRole("dialog", { name: "Dávkovanie" });
  await doctor.open(idOf("Topoľ"));
  await doctor
    .press()
    .add("r", "perind")
    .type("á 8 hod. 1, po jedle")
    .press("Tab", "Shift+Tab", "Control+Space");
  await dialog.waitFor();
  const value = (label: string) => dialog.getByLabel(label, { exact: true }).inputValue();
  // The written text is taken apart again: "á 8 hod. 1, po jedle" gives 8 hours, 1 unit, and what
  // follows the comma as free text.
  expect([await value("Každých ? hodín"), await value("jednotiek"), await value("Voľný text")]).toEqual([
    "8",
    "1",
    "po jedle",
  ]);
  await dialog.getByLabel("Lieková forma").selectOption("SUP");
  const unit = dialog.getByLabel("Jednotka dávkovania").locator("option:checked");
  // The unit stays the chosen one after the change of form, so the dose does not silently turn
  // into another.
  expect(await unit.textContent()).toBe("tableta(y)");
  // The refusal keeps the dialog open with its message. Escape then leaves the wizard, and the
  // line below still has the dose of 1.
  await doctor.press("Alt+p").type("0,5").press("Control+Enter");
  await dialog.getByText("Údaj musí byť číslo.").waitFor();
  await doctor.press("Escape");
  await dialog.waitFor({ state: "detached" });
  expect((await doctor.lines()).join()).toContain("á 8 hod. 1 tableta(y) perorálne, po jedle");
});

it("gives each of two people numbers of his own, also when both were offered the same one", async () => {
  const number = (window: PracticeWindow) => window.page.locator(".session [data-name=cs]");
  const dialog = (window: PracticeWindow) => window.page.getByRole("dialog");
  const result = (window: PracticeWindow) => dialog(window).getByLabel("Výsledné číslo").inputValue();
  // The proposed number arrives later than the dialog, so the wizard counts as open only when
  // eight digits stand in the result.
  const openWizard = async (window: PracticeWindow) => {
    await window.press("Control+Space");
    await dialog(window).waitFor();
    await expect.poll(() => result(window)).toMatch(/^\d{8}$/);
  };
  // Shift+Tab puts the caret back into the number. Callers rely on it when they go on with End and
  // Backspace.
  const confirm = async (window: PracticeWindow) => {
    await window.press("Control+Enter");
    await dialog(window).waitFor({ state: "detached" });
    await window.press("Shift+Tab");
    return (await number(window).textContent()) ?? "";
  };

  async function tenInvoices(window: PracticeWindow, patient: string): Promise<string[]> {
    await window.open(patient);
    await window.page.locator(".session-bar button").first().click();
    await window.page.getByText("účtovný doklad").click();
    await window.press("Escape").inEditor().type("doklad.").press("Tab", "Control+Space");
    // Without a type of document the wizard offers no number. The steps that follow go back one
    // field and pick the type from its list.
    await dialog(window).getByText("Najprv vyberte typ dokladu").waitFor();
    await window
      .press("Enter")
      .inEditor()
      .press("Shift+Tab", "Control+Space")
      .listed()
      .press("ArrowDown", "Enter");
    const numbers: string[] = [];
    // Eight presses of Backspace remove the eight digits just written, so that each round asks for
    // a new number in the same empty field.
    while (numbers.length < 10) {
      await openWizard(window);
      numbers.push(await confirm(window));
      await window.press("End", ...Array<string>(8).fill("Backspace"));
    }
    return numbers;
  }
  const [one, two] = windows as [PracticeWindow, PracticeWindow];
  // Both windows work at the same time, so that their proposals can collide.
  const issued = await Promise.all([tenInvoices(one, idOf("Breza")), tenInvoices(two, idOf("Topoľ"))]);
  const all = issued
    .flat()
    .map(Number)
    .sort((a, b) => a - b);
  // Twenty numbers without a gap or a repetition, whatever the first one is: a number issued twice
  // would make two neighbours equal.
  expect(all).toEqual(Array.from({ length: 20 }, (_, at) => all[0]! + at));

  // A number that somebody wrote is where the next one goes on.
  await openWizard(one);
  // The x is refused. Without it 7 remains, and "00" makes it 700, written as 0700; the other
  // window is then offered 0701.
  await one.press("Alt+p", "Control+a").type("7x");
  await dialog(one).getByText("poradové číslo musí byť číselný údaj").waitFor();
  await one.press("Backspace").type("00");
  expect(await confirm(one)).toMatch(/0700$/);
  await openWizard(two);
  expect(await result(two)).toMatch(/0701$/);
  practice.line.cut();
  await two.press("Control+Enter");
  await dialog(two).getByText("spojenie so serverom prerušené").waitFor();
  practice.line.mend();
  // The attempt on the broken line has used up no number: the dialog stayed open, and the same
  // 0701 goes through once the line is back.
  expect(await confirm(two)).toMatch(/0701$/);

  // The sequence alone, and the field alone.
  await two.press("End", ...Array<string>(8).fill("Backspace"));
  // The delay leaves time to type the 8 before the proposal arrives. The proposal must not
  // overwrite it, so that "00" still completes 800.
  practice.line.slow(300);
  await two.press("Control+Space");
  await dialog(two).waitFor();
  await two.press("Alt+p").type("8");
  // The proposal comes in the middle of the number.
  await expect.poll(() => result(two)).toMatch(/^\d{8}$/);
  practice.line.slow(0);
  await two.type("00").press("Alt+n");
  await dialog(two).waitFor({ state: "detached" });
  expect(await number(two).textContent()).toBe("");
  await openWizard(two);
  // Alt+n moved the sequence to 800 and left the field empty. Alt+d does the reverse: it writes
  // 0801 and leaves the sequence alone, which is why 0801 is offered again further down.
  await two.press("Alt+d");
  await dialog(two).waitFor({ state: "detached" });
  expect(await number(two).textContent()).toMatch(/0801$/);
  await openWizard(one);
  await one.press("Alt+p", "Control+a").type("5").press("Escape");
  await dialog(one).waitFor({ state: "detached" });
  expect(await number(one).textContent()).toMatch(/0700$/);

  // A proposal that somebody else has got meanwhile does not set the sequence back.
  await two.press("Shift+Tab");
  // Both wizards are open before either is confirmed, so both show 0801.
  for (const window of [one, two]) {
    await window.press("End", ...Array<string>(8).fill("Backspace"));
    await openWizard(window);
  }
  expect(await confirm(one)).toMatch(/0801$/);
  // The first window has taken 0801 by now, so this counts as 802 and the next proposal is 0803.
  await two.press("Alt+n");
  await dialog(two).waitFor({ state: "detached" });
  await openWizard(two);
  expect(await result(two)).toMatch(/0803$/);

  // An old document is corrected: the sequence goes back only when somebody says so.
  const question = two.page.getByText("Naposledy bolo vydané číslo 802.");
  await two.press("Alt+p", "Control+a").type("5").press("Control+Enter");
  await question.waitFor();
  // Enter takes the answer that leaves the sequence alone: 0005 is written, and the question comes
  // again below, still naming 802.
  await two.press("Enter");
  await dialog(two).waitFor({ state: "detached" });
  expect(await number(two).textContent()).toMatch(/0005$/);
  await two.press("Shift+Tab", "Control+Space");
  await dialog(two).waitFor();
  await two.press("Alt+n");
  await question.waitFor();
  // Escape closes only the question; the wizard stays open for another number.
  await two.press("Escape");
  await question.waitFor({ state: "detached" });
  await two.press("Alt+p", "Control+a").type("6").press("Alt+n");
  await question.waitFor();
  // Tab moves to the other answer, which sets the sequence back to 6, hence 0007 next.
  await two.press("Tab", "Enter");
  await dialog(two).waitFor({ state: "detached" });
  await two.press("End", ...Array<string>(8).fill("Backspace"));
  await openWizard(two);
  expect(await result(two)).toMatch(/0007$/);
});
