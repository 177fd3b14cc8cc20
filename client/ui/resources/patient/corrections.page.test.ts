/** A closed visit is opened again: what its doctor corrects changes, and nothing else does. */
import { afterAll, expect, it } from "vitest";
import { filledRecord, getOlvaSections } from "../../../../lib/qzeditors/olva-setup/filled-record.cases.ts";
import { addDays } from "../../../../shared/calendar-helper.ts";
import type { DekurzJSON, SectionEntry } from "../../../../shared/types/record.ts";
import { content, r, section } from "../../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";
import { shareForTries } from "../../../../test/tries.ts";

/**
 * One practice and one window serve all the tests below, so each test works with a patient of its
 * own.
 */
let practice: Practice;
let doctor: PracticeWindow;

/**
 * The time is taken at each call, so a visit is of today unless the caller spreads this object
 * first and sets `time` after it, as the last test does.
 */
const visit = (data: DekurzJSON) => ({
  ownerId: "A90001020@P90001020101",
  u: "doktor",
  time: new Date().toISOString(),
  type: "examination",
  state: 1,
  data,
});

shareForTries(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
  return () => practice.close();
});
// Faults that the window gathers in any of the tests come out here, once, not in the test that
// caused them.
afterAll(() => expect(doctor.faults).toEqual([]));

/**
 * The name must be among the practice's patients: an unknown one throws here, before anything is
 * stored.
 */
const patientCalled = (name: string) => practice.patients.find(({ lastName }) => lastName === name)!.id;

/** A closed visit with this content, opened for correction; gives how it is stored now. */
const reopen = async (patient: string, data: DekurzJSON) => {
  // The visit is stored before the history is opened, and the id that comes back finds its line
  // there.
  const { id } = await practice.call("POST", `/patients/${patient}/hrs`, visit(data));
  // Reads the record anew at each call, so it must be called after `saved()` to see the
  // correction.
  const stored = async () => (await practice.records(patient)).find((record) => record.id === id)!.data!;
  await doctor.open(patient, "history");
  await doctor.page.locator(`.history-entry[data-key="${id}"] .history-header`).click();
  await doctor.press("Alt+Enter").inEditor();
  return stored;
};

/** Each section of the catalogue: filled in, empty, and as imports and older programs left it. */
function allSections(): DekurzJSON {
  // `_` holds no list of sections, so it is set aside while the others are mapped and put back at
  // the end.
  const { _: meta, ...filled } = filledRecord(getOlvaSections());
  const content = Object.entries(filled as DekurzJSON).map(([code, entries]) => {
    // The number of fields keeps the added entries apart: for a section `t` with two fields the
    // ids are `t-0` for the empty one and `t-3` for the one with `dropped`.
    const entry = (value: SectionEntry["value"]) =>
      ({ id: `${code}-${Object.keys(value).length}`, props: { type: code }, value }) as SectionEntry;
    // Only the text of each field is kept, without its props. The extra field `dropped` must
    // outlive the correction too, as the whole record is compared.
    const texts = Object.entries(entries[0]!.value).map(([name, { value }]) => [name, { value }]);
    const dropped = { value: "pole staršej verzie", props: { id: "7" } };
    return [code, [...entries, entry({}), entry({ ...Object.fromEntries(texts), dropped })]] as const;
  });
  // The order runs on through all sections in steps of two: a code with three entries takes 0, 2
  // and 4, and the next code begins at 6.
  for (const [order, entry] of content.flatMap(([, entries]) => entries).entries()) entry.order = order * 2;
  return { _: meta, ...Object.fromEntries(content) } as DekurzJSON;
}
/**
 * Gives the stored field itself, not a copy, so that assigning to its `value` changes the expected
 * record.
 */
const textIn = (content: DekurzJSON) => content["t"]![0]!.value["t"]!;

it("changes by the letter that is typed, and keeps every other section as it was stored", async () => {
  const data = allSections();
  // Guards the comparison below, which would prove little if the catalogue came out nearly empty.
  // The count includes `_`.
  expect(Object.keys(data).length).toBeGreaterThan(84);
  const stored = await reopen(patientCalled("Dubový"), data);
  const { value } = textIn(data);
  await doctor.page.locator(".session .dekurz [data-name=t]").first().click();
  // The cursor goes to the end and comes back before anything is typed, so moving about is also
  // held to change nothing.
  await doctor.press("Control+End").pause(300);
  await doctor.page.locator(".session .dekurz [data-name=t]").first().click();
  await doctor.press("End").type("x");
  await doctor.saved();
  // The same object that was sent becomes the expectation: one letter and the closing `<br>` are
  // added, the rest stays.
  textIn(data).value = `${value}x<br>`;
  expect(await stored()).toEqual(data);
}, 120_000);

it("shows what was not stored as empty, and what a correction makes appear with its default", async () => {
  const patient = patientCalled("Borievková");
  // An earlier visit of the same patient has sys and diast, the corrected one only a pulse. The
  // earlier values must not slip into it.
  const measured = content(section("zfp", { sys: "185", diast: "110" }));
  await practice.call("POST", `/patients/${patient}/hrs`, visit(measured));
  const sections = [
    section("zfp", { pulse: "70" }),
    section("ko", { meno: "Ján", extended: "x", adresa: "Dlhá 1" }),
    section("pl", { id: ["[12345] Vakcína", { id: "12345" }] }),
    r("Paralen", "1-0-1", { repeatCount: "1" }),
  ];
  const stored = await reopen(patient, content(...sections));
  const field = (code: string, name: string) =>
    doctor.page.locator(`.session .dekurz [data-type=${code}] [data-name=${name}]`);
  await field("zfp", "pulse").click();
  // Typed behind what is there: 70 becomes 702, and below Ján becomes Jána.
  await doctor.press("End").type("2");
  await field("ko", "meno").click();
  await doctor.press("End").type("a");
  await field("r", "repeatCount").click();
  await doctor.press("End", "Backspace").type("3").press("Tab");
  await doctor.saved();
  const now = await stored();
  // Takes the first section of a code with its fields in stored order, so an added field fails the
  // exact comparisons as well as a changed one.
  const valuesOf = (code: string) =>
    Object.entries(now[code]![0]!.value).map(([name, { value }]) => `${name}: ${value}`);
  expect(valuesOf("zfp")).toEqual(["pulse: 702"]);
  expect(valuesOf("ko")).toEqual(["meno: Jána", "extended: x", "adresa: Dlhá 1"]);
  expect(valuesOf("pl")).toEqual(["id: [12345] Vakcína"]);
  // A prescription may hold further fields, so only these three are asked for; of `repeatLast`
  // just the leading digit is checked.
  expect(valuesOf("r")).toEqual(
    expect.arrayContaining(["repeatCount: 3", "repeatAfter: 30", expect.stringMatching(/^repeatLast: \d/)]),
  );
});

it("leaves laboratory results as they came when somebody only walks through them", async () => {
  // Both results name the header's id, 0, as their parent.
  const results = [1, 2].map((id) => ({
    ...{ id, order: id, props: { type: "lv", parent: 0 } },
    value: { id: { value: `Vyšetrenie ${id}`, props: {} }, value: { value: "1", props: {} } },
  }));
  const header = { id: 0, order: 0, props: { type: "b-lv", group: true }, value: {} };
  const data = { _: {}, "b-lv": [header], lv: results } as unknown as DekurzJSON;
  const patient = patientCalled("Javorina");
  const stored = await reopen(patient, data);
  // Listening starts once the editor is open, so only what the walk itself sends is gathered.
  const saves: string[] = [];
  doctor.page.on("request", (request) => {
    if (request.method() === "PUT" && request.url().includes("/hrs/")) saves.push(request.url());
  });
  await doctor.page.locator(".session .dekurz [data-type=lv] [data-name=value]").last().click();
  await doctor.press("ArrowUp", "ArrowDown");
  await doctor.saved();
  expect(await stored()).toEqual(data);
  // Equal content is not enough: a save that wrote the same data again would pass the comparison
  // above, but not this one.
  expect(saves).toEqual([]);
});

it("leads back to the visit that was corrected: it is the one that is corrected again, and cancelled", async () => {
  const patient = patientCalled("Gaštan");
  const write = (text: string, time: Date) =>
    practice.call("POST", `/patients/${patient}/hrs`, { ...visit(content(section("t", { t: text }))), time });
  // Two days older than the other visit, so the history has a newer line that could wrongly get
  // the cursor.
  const { id } = await write("Vtedy", addDays(new Date(), -2));
  await write("Dnes", new Date());
  const stored = async () => (await practice.records(patient)).find((record) => record.id === id)!;
  const header = doctor.page.locator(`.history-header[data-key="${id}"]`);
  const isUnderCursor = () => header.evaluate((element) => element === document.activeElement);

  await doctor.open(patient, "history");
  await doctor.press("ArrowDown");
  // Goes down until the line is reached, however many stand above it.
  while (!(await isUnderCursor())) await doctor.press("ArrowDown");
  await doctor.press("Alt+Enter").inEditor();
  await doctor.press("Control+End").type(" raz").press("F6");
  await expect.poll(isUnderCursor).toBe(true);

  // Into a year that the history doesn't show yet.
  await doctor.press("Alt+Enter").inEditor();
  await doctor.press("Control+End").type(" dva");
  await doctor.page.locator(".session input.time").click();
  // Day comes before month: 1 February, 09:15 in a zone one hour ahead of UTC, which is stored as
  // 08:15Z.
  await doctor.press("Control+a").type("1.2.2015 09:15").press("F6");
  await expect.poll(isUnderCursor).toBe(true);
  expect((await stored()).time).toBe("2015-02-01T08:15:00.000Z");
  const texts = (await stored()).data!["t"]!.map(({ value }) => value["t"]?.value.replace("<br>", ""));
  expect(texts.join("")).toBe("Vtedy raz dva");

  await doctor.press("Alt+Shift+a", "F2");
  await doctor.page.getByText("Stornovať dekurz").click();
  // Enter is pressed only once the button is there; earlier it would go to whatever had the focus.
  await doctor.page.getByRole("button", { name: "Potvrdiť", exact: true }).waitFor();
  await doctor.press("Enter");
  await expect.poll(async () => (await stored()).state).toBe(2);
});
