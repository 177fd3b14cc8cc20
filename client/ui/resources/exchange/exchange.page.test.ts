/*
 * Drives the export and import dialogs in a real browser page and checks the outcome in the
 * practice's data. All tests share one practice and one window, opened once, and the window is
 * reloaded before each test. A typical test exports with Control+s, reads the downloaded text,
 * pastes it into the import dialog of another patient and answers the questions that follow. Most
 * tests cut their patients out of the shared list, so that what one changes does not disturb the
 * next.
 */
import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { content, r, type SectionDraft, section } from "../../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";

let practice: Practice;
let window: PracticeWindow;
let page: Page;

beforeAll(async () => {
  practice = await openPractice();
  window = await practice.openWindow();
  page = window.page;
});
// Closes the dialogs of a test that failed half way.
beforeEach(() => window.reload());
// Closing comes first, so that a failed check of the faults cannot leave the practice running.
afterAll(async () => {
  await practice.close();
  expect(window.faults).toEqual([]);
});

const dialog = () => page.getByRole("dialog");
/**
 * Keys typed before the dialog has moved the focus would land elsewhere, so each dialog is awaited
 * by the label of its focused field.
 */
const isFocused = (label: string) =>
  page.waitForFunction(
    (name) => (document.activeElement as HTMLInputElement)?.labels?.[0]?.textContent === name,
    label,
  );
/** The text of the file that the next key saves. */
async function saved(...keys: string[]): Promise<{ name: string; text: string }> {
  // The wait for the download starts before the keys are pressed, or a quick file could be missed.
  const [file] = await Promise.all([page.waitForEvent("download"), window.press(...keys)]);
  return { name: file.suggestedFilename(), text: readFileSync(await file.path(), "utf8") };
}
async function openImport(text: string): Promise<void> {
  await window.press("Control+Shift+s");
  await isFocused("Dáta");
  // Puts the whole text in at once, without a key event for each character.
  await page.keyboard.insertText(text);
}
/**
 * Sorted, because lists are compared whole and the order in which records arrive does not matter.
 */
const recordTimes = async (id: string) => (await practice.records(id)).map(({ time }) => time).sort();

it("hands a patient on under a password, and takes him back only with it and after a question", async () => {
  const [open, other] = practice.patients;
  const before = await recordTimes(open!.id);
  await window.open(open!.id, "history");
  await window.press("Control+s");
  await isFocused("Sprievodná správa");
  // Message, password and its repetition, one letter short: the dialog has to complain until the
  // last letter is typed.
  await window.type("Pozdrav").press("Tab").type("tajné").press("Tab").type("tajn");
  await dialog().getByText("Zopakujte rovnaké heslo.").waitFor();
  await window.type("é");
  const { name, text } = await saved("Control+Enter");
  // 27 characters are just the opening line of an encrypted message.
  expect([name, text.slice(0, 27)]).toEqual(["olva-pacient.hxd", "-----BEGIN PGP MESSAGE-----"]);

  // Somebody else is open by then.
  await window.open(other!.id, "history");
  await openImport(text);
  const refused = dialog().getByText("Nezadali ste správne heslo");
  await refused.waitFor();
  // Tried without a password first. The dialog has to stay open, since the next keys still go to
  // it.
  await window.press("Control+Enter");
  await window.press("Alt+h").type("tajné");
  // The accompanying message can be read only once the password has opened the text.
  await dialog().getByText("Pozdrav").waitFor();
  expect(await refused.count()).toBe(0);
  // The card changes after the export, so the last check can tell whether the import wrote the
  // older copy over it.
  await practice.call("PUT", `/patients/${open!.id}`, { ...open, comment: "nové" });
  await window.press("Control+Enter");
  await dialog().getByText("už máte v evidencii").waitFor();
  await window.press("Enter");
  await expect.poll(() => window.page.url()).toContain("#/patient/split");
  await window.settled();
  // The file holds the same records, and none of them may appear a second time.
  expect(await recordTimes(open!.id)).toEqual(before);
  expect((await practice.call("GET", `/patients/${open!.id}`)).comment).toBe("nové");
});

it("gives chosen records to the open patient, or to a temporary one", async () => {
  // Each try has its own.
  const [from, to] = practice.patients.splice(2, 2);
  const owner = { ownerId: "A90001020@P90001020101", type: "examination", state: 1 };
  const data = content(section("o", { o: "Nález" }));
  await practice.call("POST", `/patients/${from!.id}/hrs`, {
    ...owner,
    time: "2026-05-06T08:00:00.000Z",
    data,
  });
  await window.open(from!.id, "history");
  await page.getByText(`${from!.firstName} ${from!.lastName}`, { exact: true }).waitFor();
  // Only the ticked record goes into the file, which is why the import speaks of records alone
  // further on.
  await page.locator(".history-header", { hasText: "06.05.26" }).getByRole("checkbox").check();
  await window.press("Control+s");
  await isFocused("Sprievodná správa");
  const { text } = await saved("Control+Enter");

  await window.open(to!.id, "history");
  await openImport(text);
  await dialog().getByText("počet HR záznamov").waitFor();
  await window.press("Control+Enter");
  await dialog().getByText("samotné HR záznamy").waitFor();
  await window.press("Enter");
  // Polled, because the import goes on after the key that confirms it.
  await expect.poll(() => recordTimes(to!.id)).toContain("2026-05-06T08:00:00.000Z");

  await window.settled();
  await openImport(text);
  await dialog().getByText("počet HR záznamov").waitFor();
  // The same file again, now with the option for a temporary patient in place of the open one.
  await window.press("Alt+v", "Control+Enter");
  await dialog().getByText("Import vytvorí dočasného pacienta.").waitFor();
  await window.press("Enter");
  await page.locator(".top-bar-patient").getByText("dočasný").waitFor();
  await page.getByText("Nález").first().waitFor();
});

it("moves a result beside the right patient's own of that day, and a prescription without its number", async () => {
  // Cuts two patients out from the third place on; the first two stay for the test at the top.
  const [wrong, right] = practice.patients.splice(2, 2);
  const time = "2026-05-06T00:00:00.000Z";
  const answer = { status: ["", {}], barcode: "7000000001", note_zp: "schválené" } as const;
  // All records get the same time, so that those of the target and those that arrive meet on one
  // day.
  const store = (patientId: string, type: string, ...sections: SectionDraft[]) => {
    const record = { time, type, state: 1, data: content(...sections), ownerId: "A90001020@P90001020101" };
    return practice.call("POST", `/patients/${patientId}/hrs`, record);
  };
  const value = (text: string) => section("lv", { id: "CRP", value: text });
  await store(wrong!.id, "lab-results", value("112"));
  await store(wrong!.id, "examination", r("Paralen", "1-0-1", answer));
  await store(right!.id, "lab-results", value("3"));
  const { firstName, lastName, birthDate } = right!;
  // Same name and birth date as the right patient, but another code: the import has to see one
  // person in two cards.
  const secondCard = { firstName, lastName, birthDate, code: "DRUHA1", billTo: "25" };
  const { id: second } = await practice.call("POST", "/patients", secondCard);

  const take = async (patientId: string): Promise<string> => {
    await window.open(patientId, "history");
    const ofDay = page.locator(".history-header", { hasText: "06.05.26" });
    // `all()` below does not wait, so both records of the day must be listed before their boxes
    // are ticked.
    await expect.poll(() => ofDay.count()).toBeGreaterThan(1);
    for (const box of await ofDay.getByRole("checkbox").all()) await box.check();
    await window.press("Control+s");
    await isFocused("Sprievodná správa");
    return (await saved("Control+Enter")).text;
  };
  const give = async (patientId: string, text: string): Promise<string[]> => {
    await window.open(patientId, "history");
    await openImport(text);
    await dialog().getByText("počet HR záznamov").waitFor();
    await window.press("Control+Enter");
    await dialog().getByText("samotné HR záznamy").waitFor();
    await window.press("Enter");
    await expect.poll(() => window.page.url()).toContain("#/patient/split");
    await window.settled();
    // Only records of the shared time count, not what the patient had before.
    const moved = (await practice.records(patientId)).filter((record) => record.time === time);
    // Reduces the records to short texts such as "CRP 112", so the check does not depend on which
    // record holds which section.
    const texts = moved.flatMap(({ data }) => [
      ...(data?.["lv"] ?? []).map(({ value: { value: result } }) => `CRP ${result?.value}`),
      ...(data?.["r"] ?? []).map(({ value: { barcode } }) => `Paralen ${barcode?.value ?? "bez čísla"}`),
    ]);
    return texts.sort();
  };
  const file = await take(wrong!.id);
  // The second import of the same file must add nothing. The prescription arrives without its
  // barcode, because the file comes from another person's card.
  for (const _ of ["once", "twice"])
    expect(await give(right!.id, file)).toEqual(["CRP 112", "CRP 3", "Paralen bez čísla"]);

  // From a second card of his own, the number comes along.
  await store(second, "lab-results", value("5"));
  await store(second, "examination", r("Paralen", "1-0-1", answer));
  // The earlier three stay and two are added, this time with the barcode 7000000001.
  expect(await give(right!.id, await take(second))).toEqual([
    "CRP 112",
    "CRP 3",
    "CRP 5",
    "Paralen 7000000001",
    "Paralen bez čísla",
  ]);
});

it("gives a child under its mother's number a card of his own, unless a hand says that it is hers", async () => {
  const [mother] = practice.patients.splice(2, 1);
  const { code, lastName } = mother!;
  const person = { code, lastName, firstName: "Kristián", birthDate: "2020-01-05", billTo: "25" };
  // A card without any records, so that only the choice of the patient is tested.
  const data = { ...person, __: { hrs: { data: [] } } };
  // A text without a password is plain JSON in base64, so the test can write one itself.
  const text = Buffer.from(JSON.stringify({ type: "pacient", msg: "", data })).toString("base64");
  // Code and first name together show both a new card and a card that was written over.
  const cards = async () =>
    (await practice.call("GET", "/patients"))
      .filter((one: { lastName: string }) => one.lastName === lastName)
      .map((one: { code: string; firstName: string }) => `${one.code} ${one.firstName}`);
  const before = await cards();
  await window.open(mother!.id, "history");
  await openImport(text);
  await dialog().getByText("počet HR záznamov").waitFor();
  await window.press("Control+Enter");
  await page.getByText(`Kristián ${lastName}`, { exact: true }).waitFor();
  // The new code is made of TMP, the mother's code and the first name in capitals without accents.
  // No question comes before it, as nobody is overwritten.
  const both = [...before, `TMP${code}KRISTIAN Kristián`].sort();
  expect((await cards()).sort()).toEqual(both);

  await window.open(mother!.id, "history");
  await openImport(text);
  await dialog().getByText("počet HR záznamov").waitFor();
  await window.press("Control+Enter");
  // The second time his card exists, so the import has to ask and not add a third.
  await dialog().getByText("už máte v evidencii").waitFor();
  await window.press("Escape");
  // Also when his card has got his own number.
  const [child] = await practice.call("GET", `/patients?filter={"where":{"code":"TMP${code}KRISTIAN"}}`);
  // His card no longer has the temporary code, and the import must still recognise him.
  await practice.call("PATCH", `/patients/${child.id}`, { code: "2001050007" });
  // Escape closed only the question; the import dialog is still open and can be sent again.
  await window.press("Control+Enter");
  await dialog().getByText("už máte v evidencii").waitFor();
  // Alt+a sets by hand that the data belong to the open patient, so her card is the one to change.
  await window.press("Escape", "Alt+a", "Control+Enter");
  await dialog().getByText("Import zmení pacienta").waitFor();
  await window.press("Enter");
  await expect.poll(cards).toContain(`${code} Kristián`);
  // Her card was renamed and none was added, so the number stays as it was after the first import.
  expect(await cards()).toHaveLength(both.length);
});

it("takes a telephone list in, but for the row whose number is somebody else's", async () => {
  // Takes all patients from the fifth on and keeps those with an `rc`, which the rows of the list
  // are matched by.
  const [known, mistyped] = practice.patients.splice(4).filter(({ rc }) => rc);
  // The second line has the first name that belongs to its number, so the new surname is accepted.
  // The third has a number whose owner is called otherwise.
  const rows = [
    "Priezvisko,Meno,Rodné číslo,Telefón",
    `Nová,${known!.firstName},${known!.rc},+421900111222`,
    `Cudzí,Ctibor,${mistyped!.rc},+421900333444`,
  ];
  const admin = await practice.openWindow("admin");
  await admin.press("Alt+Shift+e");
  const exchange = admin.page.getByRole("dialog");
  const file = { name: "telefony.csv", mimeType: "text/csv", buffer: Buffer.from(rows.join("\r\n")) };
  await exchange.locator('input[type="file"]').setInputFiles(file);
  await admin.press("Control+Enter");
  const { firstName, lastName, rc } = mistyped!;
  const said = admin.page.frameLocator("iframe").getByRole("listitem");
  await said.waitFor();
  expect(await said.allInnerTexts()).toEqual([`číslo ${rc} už má ${firstName} ${lastName}: riadok 3`]);
  // The refused row must leave the owner of the number exactly as before.
  expect(await practice.call("GET", `/patients/${mistyped!.id}`)).toMatchObject(mistyped!);
  expect(await practice.call("GET", `/patients/${known!.id}`)).toMatchObject({
    lastName: "Nová",
    telephone: "+421900111222",
  });
});

it("exports templates whole, and lists them where they arrive", async () => {
  const template = {
    title: "Môj",
    if: "(vek > 60)",
    vars: { a: "1" },
    data: content(section("t", { t: "text" })),
  };
  // Runs inside the page, where the template is stored through the application's own module; as
  // JSON it becomes part of the expression.
  await page.evaluate(
    `import("/sagas/apis/templates.ts").then(({ default: all }) => all.put(${JSON.stringify(template)}))`,
  );
  await window.press("Alt+h").type("@vzor Môj ").found();
  await window.press("Alt+Space", "Control+s");
  await isFocused("Sprievodná správa");
  const { name, text } = await saved("Control+Enter");
  const bundle = JSON.parse(Buffer.from(text, "base64").toString());
  // Compared whole: the condition and the variables must come along, and no key of the database
  // may be added.
  expect([name, bundle]).toEqual(["olva-vzor.hxd", { type: "vzor", msg: "", data: [template] }]);
  // This one arrives with an `_id` and `_rev` from elsewhere, and must still be listed under its
  // title.
  const foreign = {
    ...bundle,
    data: [{ ...template, title: "Cudzí", _id: "_design/template", _rev: "9-x" }],
  };
  await openImport(Buffer.from(JSON.stringify(foreign)).toString("base64"));
  await dialog().getByText("počet").waitFor();
  await window.press("Control+Enter");
  // Found without a new search: the import itself has to bring the list up.
  await page.locator(".search-results").getByText("Cudzí").first().waitFor();
});
