/*
 * Drives real client windows against one practice and compares what they do with stored records,
 * dialog texts and rendered warnings. The practice, its first window and the patient on sick leave
 * are set up once and shared, so whatever one test writes is still there for those after it. Tests
 * post records straight to the server where they need a past, then act through keys and clicks.
 * They wait for saving or settling before they read back, since the stored records are fetched
 * separately from what a window shows.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { content, r, section } from "../../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";

let practice: Practice;
let window: PracticeWindow;
let patient: string;

const owner = { ownerId: "A90001020@P90001020101", u: "doktor" };
/** The open records with their sections, in any order. */
const written = async () => {
  // State 0 alone counts here; the prescription posted during setup has state 1 and stays out of
  // the result.
  const open = (await practice.records(patient)).filter(({ state }) => state === 0);
  // A record without data yields an empty list. The "_" entry is skipped, and a section is
  // represented by the first of its values, so "xr" shows its barcode.
  const sectionsOf = ({ data = {} }: (typeof open)[number]) =>
    Object.entries(data).flatMap(([code, sections]) =>
      code === "_" ? [] : sections.map(({ value }) => `${code}: ${Object.values(value)[0]?.value}`),
    );
  // Sorted twice, within a record and across records, so that the expected strings don't depend on
  // which window's sections reached the server first.
  return open.map((record) => sectionsOf(record).sort().join("; ")).sort();
};

beforeAll(async () => {
  practice = await openPractice();
  window = await practice.openWindow();
  // On sick leave.
  patient = practice.patients.find(({ lastName }) => lastName === "Javorina")!.id;
  // Dated one second back, so that this record is older than what the tests write afterwards. Its
  // barcode is the one that the first test cancels.
  await practice.call("POST", `/patients/${patient}/hrs`, {
    ...owner,
    time: new Date(Date.now() - 1000).toISOString(),
    type: "examination",
    state: 1,
    data: content(r("Paralen", "1-0-1", { barcode: "1234567890" })),
  });
});
afterAll(async () => {
  await practice.close();
});

it("ends a sick leave and cancels a prescription while two windows write and the server is away, each once", async () => {
  await window.open(patient);
  await window.type("Bolesť hlavy");
  await window.saved();
  const other = await practice.openWindow();
  await other.open(patient);
  // The second window writes a section of its own for the same patient; it has to end up in the
  // same record as the first window's text.
  await other.press("F1").type("z.").type("Bez nálezu");

  await window.open(patient, "history");
  await window.page.locator(".history-entry").nth(1).getByText("Recept:").waitFor();
  await window.press("ArrowDown", "ArrowRight", "Enter");
  await window.page.getByText("stornovať recept").waitFor();
  // Cut once the menu is on screen: the cancellation and the end of the sick leave both happen
  // without the server.
  practice.line.cut();
  await window.press("ArrowUp", "Enter");
  await window.inEditor();
  // The cancellation stands in the open record at once. The other window's "z" is missing here, as
  // nothing can arrive while the line is cut.
  expect(await window.lines()).toEqual(["t: Bolesť hlavy", "xr: 1234567890"]);
  await window
    .press("Alt+Shift+S")
    .listed()
    .press("ArrowDown", "ArrowDown", "Enter")
    .listed()
    .press("Digit2");
  // Polled, because the editor changes some time after the last key. A single line shows that
  // "xpn" went into a record of its own.
  await expect.poll(() => window.lines()).toEqual([expect.stringContaining("xpn: A000101")]);
  practice.line.mend();
  await window.saved();
  await other.saved();
  // Compared whole, so a section or record that was sent twice after the reconnection would fail
  // the test.
  expect(await written()).toEqual(["t: Bolesť hlavy<br>; xr: 1234567890; z: Bez nálezu<br>", "xpn: A000101"]);
});

it("changes what a doctor recommended at all prescriptions that name him", async () => {
  const { id } = practice.patients.find(({ birthDate }) => String(birthDate) > "1990")!;
  // The doctor's name doubles as his id, so A and C share one doctor and B has another.
  const recommended = (drug: string, doctor: string) =>
    r(drug, "1-0-0", { recommendedBy: [`MUDr. ${doctor}`, { id: doctor }], recommendedDate: "01.02.2026" });
  await practice.call("POST", `/patients/${id}/hrs`, {
    ...owner,
    time: new Date().toISOString(),
    type: "examination",
    state: 0,
    data: content(recommended("A", "Javor"), recommended("B", "Buk"), recommended("C", "Javor")),
  });
  await window.open(id);
  await window.press("Control+Shift+a");
  await window.page.getByText("Zmena odporúčania").click();
  await window.page.locator(".page", { hasText: "Odporučenie" }).waitFor();
  await window.press("Tab").type("03.03.2026").press("Control+Enter");
  await window.inEditor();
  await window.saved();
  const record = (await practice.records(id)).find(({ state }) => state === 0);
  const dates = record?.data?.["r"]?.map(({ value }) => value["recommendedDate"]?.value);
  // A and C name Javor and get the new date; B names Buk and keeps 01.02.2026.
  expect(dates).toEqual(["03.03.2026", "01.02.2026", "03.03.2026"]);
});

it("says which prescriptions stay valid before a record is cancelled or deleted", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Cukor")!;
  const write = (...sections: Parameters<typeof content>) =>
    practice.call("POST", `/patients/${id}/hrs`, {
      ...owner,
      time: new Date().toISOString(),
      type: "examination",
      state: 1,
      data: content(...sections),
    });
  // Opens the dialog, takes its text and leaves with Escape, so the record survives and can be
  // asked about again.
  const question = async (action: string) => {
    await window.press("Alt+Shift+a", "F2");
    await window.page.getByText(action).click();
    const dialog = window.page.getByRole("dialog");
    await dialog.getByRole("button", { name: "Zrušiť", exact: true }).waitFor();
    const text = await dialog.innerText();
    await window.press("Escape");
    // The next call looks for a dialog by role and must not find this one while it is still
    // closing.
    await dialog.waitFor({ state: "detached" });
    return text;
  };
  await write(
    r("Paralen <500>", "1-0-1", { barcode: "270000000001" }),
    r("Ibalgin", "", { barcode: "270000000002" }),
    // Written there after the close: it was never sent.
    section("xr", { barcode: "270000000001" }),
  );
  // A later record cancels the second prescription, so that one no longer counts as valid when the
  // first record is asked about.
  await write(section("xr", { barcode: "270000000002" }));
  await window.open(id, "history");
  await window.page.getByText("270000000001").first().waitFor();
  await window.settled();
  // The shared beginning of both barcodes rules out either of them: this record holds a
  // cancellation and no prescription.
  expect(await question("Stornovať dekurz")).not.toContain("27000000000");
  expect(await question("Zmazať dekurz")).not.toContain("27000000000");
  await window.page.locator(".history-header").nth(1).click();
  for (const action of ["Stornovať dekurz", "Zmazať dekurz"]) {
    const text = await question(action);
    // The first prescription is still listed although its own record has an "xr" for it. The angle
    // brackets must come out as text, not as markup.
    expect(text).toMatch(/270000000001\s+\[12345\] Paralen <500>/);
    expect(text).not.toContain("270000000002");
  }
});

it("says before a deletion only what the national system and the calendar really keep", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Šípková")!;
  const day = 86_400_000;
  // The offset is in days from now: -1 gives an appointment that has passed, 30 one that is still
  // to come.
  const obj = (days: number) =>
    section("obj", { time: ["", { propValue: new Date(Date.now() + days * day).toISOString() }] });
  const text = section("t", { t: "Text" });
  const [nation, calendar] = ["V eZdraví vyšetrenie zostane", "Objednanie zostane v kalendári"];
  // The national line is expected for examinations in state 1 or 2, the calendar line for a time
  // in the future. An examination in state 2 with obj(30) therefore expects both, while obj(-1)
  // adds nothing.
  const cases: [type: string, state: number, sections: ReturnType<typeof section>[], kept: string[]][] = [
    ["examination", 1, [text, obj(-1)], [nation]],
    ["examination", 2, [text, obj(30)], [nation, calendar]],
    ["examination", 0, [text], []],
    ["examination", 0, [text, obj(30)], [calendar]],
    ["appointment", 1, [obj(30)], [calendar]],
    ["lab-results", 1, [text], []],
  ];
  const records: { id: string }[] = [];
  // Posted one after another, so that the ids keep the order of the cases they are compared with.
  for (const [type, state, sections] of cases) {
    const record = { ...owner, time: new Date().toISOString(), type, state, data: content(...sections) };
    records.push(await practice.call("POST", `/patients/${id}/hrs`, record));
  }
  await window.open(id, "history");
  await window.settled();
  // Runs inside the page, on the client's own modules and store. The user gets an ispzsInstallId
  // before anything is rendered, and the ids are written into the script as a literal.
  const said: string[] = await window.page.evaluate(`(async () => {
    const { cuUpdated, selCurrentUser } = await import("/reducers/current-user.ts");
    const { renderWhatStays } = await import("/commands/render-for-dialogs.ts");
    const user = { ...selCurrentUser(ui.Store.instance.getState()), ispzsInstallId: "90001" };
    ui.Store.instance.dispatch(cuUpdated({ user }));
    return ${JSON.stringify(records.map((record) => record.id))}.map((id) => renderWhatStays([id]));
  })()`);
  // Filtering the two known lines, rather than searching the markup for its own, fixes their order
  // and ignores all other text.
  expect(said.map((html) => [nation, calendar].filter((line) => html.includes(line!)))).toEqual(
    cases.map(([, , , kept]) => kept),
  );
});

it("never cancels a prescription in the record of somebody whom another program has opened meanwhile", async () => {
  const next = practice.patients.find(({ lastName }) => lastName === "Dubový")!.id;
  await window.open(patient, "history");
  // Playwright refuses a click when several elements match, so this patient's history may show
  // just one such label at this point.
  await window.page.locator(".history-entry").getByText("Recept:").click({ button: "right" });
  await window.page.getByText("stornovať recept").waitFor();
  await window.open(next, "history");
  // The same keys confirmed the cancellation in the first test; here the menu was opened for the
  // patient who has just been left.
  await window.press("ArrowUp", "Enter").pause(500);
  await window.settled();
  await window.saved();
  // Records in every state are searched, since a wrong cancellation could also have opened a new
  // one.
  const cancelled = (await practice.records(next)).filter(({ data }) => data?.["xr"]);
  expect(cancelled).toEqual([]);
});

it("adds nothing of a patient's history to the next one's record", async () => {
  const next = practice.patients.find(({ lastName }) => lastName === "Dubový")!.id;
  await practice.call("POST", `/patients/${patient}/hrs`, {
    ...owner,
    time: new Date().toISOString(),
    type: "examination",
    state: 1,
    data: content(r("Cudzilin", "1-0-1")),
  });
  // Leaves the bar open with the foreign prescription highlighted, the state from which it could
  // slip into the next record.
  const search = async () => {
    await window.open(patient);
    await window.press("Alt+h").type("@zz t=s s=r ").found();
    await window.page.locator(".result.qz-focused", { hasText: "Cudzilin" }).waitFor();
  };
  // Hides the outer function of that name. It first presses the key that could add the row, then
  // returns all of the next patient's records as one string.
  const written = async () => {
    await window.press("Alt+Insert").pause(500).press("Escape");
    await window.saved();
    return JSON.stringify(await practice.records(next));
  };
  await search();
  await window.press("Escape");
  await window.open(next);
  await window.press("Alt+h").pause(300).found();
  expect(await written()).not.toContain("Cudzilin");
  // Another program opens him while the results are shown.
  await search();
  // The second way: the patient changes through the store while the bar is still open, with no
  // Escape before it.
  await window.dispatch("sagaSwitchCurrentPatient", { patientId: next, changeMode: "session" });
  await window.settled();
  expect(await written()).not.toContain("Cudzilin");
});
