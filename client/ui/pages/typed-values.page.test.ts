/** What a hand types or chooses in a field, and what is stored, claimed and sent of it. */
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { BulkBuilder753a } from "../../../lib/closing/batches/753a.ts";
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import { hrStates } from "../../../shared/cs.ts";
import { addMonths } from "../../../shared/date-math.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { hr, r } from "../../../test/builders.ts";
import { claimsRun, filesOf, findingsOf, javor, person, visit } from "../../../test/claims.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

/**
 * All tests share one practice and one window, so what a test leaves in the browser, localStorage
 * included, is still there for the next. Each test therefore opens a patient whom no earlier one
 * has had.
 */
let practice: Practice;
let doctor: PracticeWindow;
let lastPatient = 0;
/**
 * Counts up and hands nobody out twice. More calls than there are demo patients end in a
 * TypeError, as undefined has no id.
 */
const nextPatient = () => practice.patients[lastPatient++]!.id;

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow("internista");
});
afterAll(async () => {
  await practice?.close();
  expect(doctor.faults).toEqual([]);
});

/**
 * Waits until the window has saved, then takes the latest record of this user. Times are compared
 * as text, which puts ISO times in the right order, and b before a gives the latest first. Without
 * any record it returns undefined in spite of its type, and stored then throws.
 */
async function newest(patientId: string): Promise<Hr & { id: string }> {
  await doctor.saved();
  // The demo practice may expect him today.
  const records = (await practice.records(patientId)).filter(({ u }) => u === "internista");
  return records.sort((a, b) => String(b.time).localeCompare(String(a.time)))[0]!;
}
const stored = async (patientId: string) => (await newest(patientId)).data!;

const vrbova = "[A91001001/P91000001101] Vrbová Alena";

/** Its last line in the batch of a specialist, and what is wrong. */
async function claimed(data: Hr["data"]): Promise<[string[] | undefined, string[]]> {
  const batch = new BulkBuilder753a(claimsRun());
  // A referral may be a year old by then.
  vi.setSystemTime(new Date(2026, 3, 1));
  await batch.addHr(visit("9. 8:00", person("Novák", "Ján"), [], { ownerId: javor, data }));
  // Without fake timers, setSystemTime replaces Date alone. The real day has to come back, because
  // later tests count from today.
  vi.useRealTimers();
  const [text] = Object.values(await filesOf(batch));
  return [text?.split("\r\n").at(-1)?.split("|"), findingsOf(batch)];
}

it("claims the referring doctor, searched, remembered or stored without the reason", async () => {
  const claim = ["O", "P91000001101", "A91001001", "", "", "M", "20260302"];
  // Cuts the columns with index 16 to 22 out of the claimed line, seven as in claim. Findings are
  // compared first, so that a refusal shows its reason and not just missing columns.
  const sender = async (patient: string) => {
    const [line, findings] = await claimed(await stored(patient));
    expect(findings).toEqual([]);
    return line?.slice(16, 23);
  };
  // Both ways of choosing the doctor must end with the caret in the date, or what is typed next
  // would land elsewhere. The typed 2.3.26 is the 20260302 at the end of claim.
  const write = async (chooseDoctor: () => PromiseLike<unknown>) => {
    const patient = nextPatient();
    await doctor.open(patient);
    await doctor.type("od.").listed();
    await chooseDoctor();
    expect(await doctor.caret()).toBe("datum:");
    await doctor.type("2.3.26").press("Control+End").add("vd", "i10").press("Control+End").add("vv", "5702");
    return patient;
  };

  const patient = await write(() =>
    doctor.press("ArrowDown", "ArrowDown", "Enter").found().type("vrbova").found().press("Enter").inEditor(),
  );
  expect(await sender(patient)).toEqual(claim);

  // Prescriptions share the memory: "O" is no doctor who recommends. They remember him without any properties.
  const remembered = await doctor.page.evaluate(() => {
    // This function runs in the page, where localStorage is, and can use nothing from the test
    // around it. The parsed memory is a copy, so the changed values have to be written back.
    const memory = JSON.parse(localStorage.getItem("expandHistory")!);
    const values = Object.values<{ value: { props: unknown } }>(memory.od).map(({ value }) => value);
    const before = values.map(({ props }) => props);
    for (const value of values) value.props = null;
    localStorage.setItem("expandHistory", JSON.stringify(memory));
    return before;
  });
  // One doctor is remembered, with empty props even before the loop made them null. The next
  // choice has to cope with the null.
  expect(remembered).toEqual([{}]);
  const next = await write(() => doctor.press("ArrowUp", "Enter").inEditor());
  expect(await sender(next)).toEqual(claim);

  // Leaves out what identifies the stored record, so that each copy posted below becomes a record
  // of its own.
  const { id: _id, _id: _key, _rev, ...copy } = (await newest(patient)) as Hr & { [key: string]: unknown };
  const data = copy.data!;
  // Drops propValue but keeps the other properties, and the plain text of vrbova becomes the
  // value. The two codes in its brackets are the ones that claim expects, there in the opposite
  // order.
  const { propValue: _reason, ...ids } = data["od"]![0]!.value["reason"]!.props!;
  const od = [{ ...data["od"]![0]!, value: { reason: { value: vrbova, props: ids } } }];
  // The open copy is written on directly. The closed one is opened in the history and has to be
  // brought into the editor by Alt+Enter.
  for (const state of [hrStates.open, hrStates.closed]) {
    const old = nextPatient();
    const record = { ...copy, state, patientId: old, data: { ...data, od } };
    await practice.call("POST", `/patients/${old}/hrs`, record);
    await doctor.open(old, state === hrStates.open ? "session" : "history");
    if (state === hrStates.closed) await doctor.press("Alt+Enter").inEditor();
    // Typing the date makes the window store the record again, so the claim is made from what the
    // editor keeps of such data and not from the posted copy.
    await doctor.press("Control+Home", "Tab").type("2.3.26").press("Tab");
    expect(await sender(old)).toEqual(claim);
  }
}, 120_000);

it("reads units where they were typed, and claims them", async () => {
  const patient = nextPatient();
  await doctor.open(patient);
  await doctor.type("od.").listed().press("ArrowDown", "Enter").press("Control+End").add("vd", "i10");
  await doctor.press("Control+End").add("vv", "5702").press("Control+End").add("pl", "inj");
  await doctor.press("End", "Shift+Home").type("2 amp").press("Tab").type("3,5 eur").press("Control+End");
  await doctor
    .press("Control+End")
    .add("td", "i10")
    .press("Tab")
    .type("2010")
    .press("Tab", "Tab", "Space", "Tab");
  await doctor
    .press()
    .listed()
    .press("ArrowDown", "Enter")
    .type("12 mes.")
    .press("Tab")
    .type("2 roky")
    .press("Tab");

  const data = await stored(patient);
  const [line, findings] = await claimed(data);
  // The unit amp is gone, the decimal comma has become a point, and the last column is the
  // product: 2 x 3.5 = 7.00.
  expect([line?.slice(12, 15), findings]).toEqual([["C33156", "2.00", "7.00"], []]);
  // A year alone means its first moment: midnight of 1 January 2010, which is 23:00 of the day
  // before in UTC when the local clock is one hour ahead. Lengths are kept in months, so "12 mes."
  // stays 12 and "2 roky" becomes 24.
  expect(data["td"]![0]!.value).toMatchObject({
    from: { value: "2010", props: { propValue: "2009-12-31T23:00:00.000Z" } },
    frekvencia: { value: "12" },
    dlzka: { value: "24" },
  });
}, 120_000);

it("stores what was written over behind a search, and leaves pasted values to themselves", async () => {
  const patient = nextPatient();
  await doctor.open(patient);
  await doctor.press().add("r", "perind").type("1-0-1").press("Tab", "Shift+Tab");
  // The schedule is selected when the search opens and must still be so after Escape. Otherwise
  // 3-0-2 would be added to 1-0-1 instead of replacing it.
  await doctor.press("Alt+KeyH").pause(50).press("Escape").inEditor().type("3-0-2").press("Tab");
  // A part of it, too.
  await doctor
    .press("Shift+Tab", "Home", "Shift+ArrowRight", "Alt+KeyH")
    .pause(50)
    .press("Escape")
    .inEditor();
  // Just the first character was selected this time, so the 2 turns 3-0-2 into 2-0-2.
  await doctor.type("2").press("Tab");
  const { value } = (await stored(patient))["r"]![0]!;
  expect(value["schedule"]).toMatchObject({ value: "2-0-2, tableta(y) denne perorálne" });

  await doctor.press("Control+Home", "Alt+KeyO", "Control+KeyC");
  const next = nextPatient();
  await doctor.open(next);
  await doctor.press("Control+KeyV");
  await expect.poll(() => doctor.lines()).toEqual([expect.stringContaining("2-0-2")]);
  await doctor.type(" 3 dni bez zmien").press("Tab");
  // Words typed behind the pasted drug go into a text section of their own. They must not be read
  // as part of its schedule, so the drug has to equal the copied one in every property.
  const pasted = await stored(next);
  expect(pasted["r"]![0]!.value).toEqual(value);
  expect(pasted["t"]![0]!.value["t"]).toMatchObject({ value: expect.stringContaining("3 dni bez zmien") });
}, 120_000);

it("takes over all sections that were ticked in the history, also in place of the present one", async () => {
  const patient = nextPatient();
  const { id: _id, ...before } = hr(r("Warfarin", "1-0-0"), r("Ibalgin", "1-0-1"), r("Penicilín", "1-1-1"));
  const record = { ...before, state: hrStates.closed, patientId: patient };
  await practice.call("POST", `/patients/${patient}/hrs`, record);
  await doctor.open(patient);
  await doctor.press("F2").listed().type("recept").press("Enter").found().press("F3").found();
  // The first and the second drug are ticked, and Enter takes both. Penicilín stays unticked and
  // must not come along.
  await doctor.press("Alt+Space", "ArrowDown", "Alt+Space", "Enter").inEditor();
  const drugs = async () => (await stored(patient))["r"]?.map(({ value }) => value["id"]?.value);
  await expect.poll(drugs).toEqual(["[12345] Warfarin", "[12345] Ibalgin"]);
}, 120_000);

it("closes a visit on the day that was typed, and not before that can be read", async () => {
  const patient = nextPatient();
  await doctor.open(patient);
  await doctor.press().add("vd", "i10").press("F1").add("vv", "60").press("Space", "F1");
  const time = doctor.page.getByLabel("Čas vyšetrenia");
  await time.click();
  await doctor.press("Control+KeyA").type("32.1.").press("F6");
  await doctor.page.getByText('Čas vyšetrenia "32.1." sa nedá prečítať, opravte ho.').waitFor();
  await doctor.inEditor();
  // The id is kept because the visit is about to move to yesterday, after which the newest record
  // by time could be another one.
  const { id, state } = await newest(patient);
  expect(state).toBe(hrStates.open);

  const yesterday = new Date();
  yesterday.setDate(yesterday.getDate() - 1);
  yesterday.setHours(17, 30, 0, 0);
  await time.click();
  // No year is typed. On 1 January the day before must still be read as 31 December of the year
  // that has just ended.
  await doctor
    .press("Control+KeyA")
    .type(`${yesterday.getDate()}.${yesterday.getMonth() + 1}. 17:30`)
    .press("F6");
  await doctor.page.getByText("Kontrola dekurzu").waitFor();
  await doctor.press().read().press("Enter");
  const now = async () => (await practice.records(patient)).find((record) => record.id === id);
  await expect.poll(async () => (await now())?.state, { timeout: 20_000 }).toBe(hrStates.closed);
  const closed = await now();
  expect(closed).toMatchObject({ time: yesterday.toISOString() });
  expect(closed?.data?.["vv"]?.[0]?.value["count"]).toMatchObject({ value: "1" });
}, 120_000);

/** Counted from today. */
const day = (days: number, months = 0) => {
  // The Date constructor carries days over the end of a month: three days before 2 March 2026 is
  // 27 February. Months are added afterwards, so day(-3, 12) is twelve months after the day three
  // days ago.
  const now = new Date();
  const date = new Date(now.getFullYear(), now.getMonth(), now.getDate() + days);
  return formatDateTime(addMonths(date, months), "DD.MM.YYYY");
};

it("a visit that is dated back afterwards takes the last day of its repeated prescriptions along", async () => {
  const patient = nextPatient();
  const { id: _id, ...before } = hr(r("Warfarin", "1-0-0"), r("Ibalgin", "1-0-1"));
  // Makes both prescriptions repeated ones. No last day is set here; the new visit has to work it
  // out as twelve months from its own date.
  for (const { value } of before.data!["r"]!) value["repeatCount"] = { value: "3", props: {} };
  await practice.call("POST", `/patients/${patient}/hrs`, {
    ...{ ...before, state: hrStates.closed, patientId: patient },
  });
  const lastDays = async () => (await stored(patient))["r"]?.map(({ value }) => value["repeatLast"]?.value);
  await doctor.open(patient);
  await doctor.press("F2").listed().type("recept").press("Enter").found().press("F3").found();
  await doctor.press("Alt+Space", "ArrowDown", "Alt+Space", "Enter").inEditor();
  await expect.poll(lastDays).toEqual([day(0, 12), day(0, 12)]);
  const { page } = doctor;
  await page.locator(".session [data-name=repeatLast]").last().dblclick();
  // This day is typed by hand and must stay at day(200), while the untouched one moves along with
  // the visit.
  await doctor.type(day(200)).press("Tab");
  await page.getByLabel("Čas vyšetrenia").click();
  await doctor
    .press("Control+KeyA")
    .type(`${day(-3)} 9:10`)
    .press("F6");
  await page.getByText("Kontrola dekurzu").waitFor();
  // Had the untouched day stayed at day(0, 12), it would now lie twelve months and three days
  // after the visit. The check must have nothing to say about a day that late.
  expect(await page.getByRole("dialog").innerText()).not.toContain("tak neskoro");
  await doctor.press("Escape").inEditor();
  expect(await lastDays()).toEqual([day(-3, 12), day(200)]);
}, 120_000);

it("an invoice that is dated back afterwards is due as many days after its date", async () => {
  const { page } = doctor;
  await doctor.open(nextPatient());
  await page.getByRole("button", { name: "Typ záznamu" }).click();
  await page.locator(".actions-dropdown").getByText("účtovný doklad").click();
  await doctor.press("Escape").inEditor().type("doklad.").press().pause(100);
  await page.locator(".session [data-name=dni]").click();
  await doctor.type("10").press("Tab");
  const due = page.locator(".session [data-name=splatnost]");
  await expect.poll(() => due.textContent()).toBe(day(10));
  await page.getByLabel("Čas vyšetrenia").click();
  await doctor
    .press("Control+KeyA")
    .type(`${day(-3)} 9:10`)
    .press("Tab");
  // The ten days count from the date of the record, so -3 + 10 = 7. Tab is enough to take the new
  // date over; the invoice need not be closed.
  await expect.poll(() => due.textContent()).toBe(day(7));
}, 120_000);

it("tells of a quantity that is rounded, and at the closing of a given drug of which nothing is claimed", async () => {
  const { page } = doctor;
  const patient = nextPatient();
  await doctor.open(patient);
  await doctor.press().add("vd", "i10").press("Control+End").add("vv", "5702").press("Control+End");
  const quantity = async (typed: string) => {
    await page.locator(".session [data-name=qty]").dblclick();
    await doctor.type(typed).press("Tab");
    return (await stored(patient))["pl"]![0]!.value["qty"]!.value;
  };
  await doctor.press().add("pl", "chripkovak");
  expect(await quantity("2")).toBe("2");
  expect(await page.getByText("sa zaokrúhlilo").count()).toBe(0);
  // A half goes up, 2,5 to 3. Less than a half goes down, which makes 0 of the 0,4 below, and the
  // doctor is told both times.
  expect(await quantity("2,5")).toBe("3");
  await page.getByText('Číslo "2,5" sa zaokrúhlilo na 3.').waitFor();
  expect(await quantity("0,4")).toBe("0");
  await page.getByText('Číslo "0,4" sa zaokrúhlilo na 0.').waitFor();
  await doctor.press("F6");
  await page.getByText(/Podaný liek .*CHRÍPKOVAK.* má množstvo 0\. Opravte ho\./).waitFor();
  await doctor.press().read().press("Escape");
  await doctor.inEditor();
}, 120_000);

it("charges what was typed over a double-clicked quantity, and closes no invoice for nobody unasked", async () => {
  const { page } = doctor;
  const patient = nextPatient();
  await doctor.open(patient);
  await page.getByRole("button", { name: "Typ záznamu" }).click();
  await page.locator(".actions-dropdown").getByText("účtovný doklad").click();
  await doctor.press("Escape").inEditor().type("riadok.").press().pause(100);
  await doctor.type("Posudok").press("Tab").type("1,5").press("Tab").type("hod").press("Tab");
  await doctor.type("20").press("Tab");
  await page.getByText('Číslo "1,5" sa zaokrúhlilo na 2.').waitFor();
  const line = async () => {
    await doctor.saved();
    const id = await page.evaluate(() => window.ui["sessionDataModel"].id);
    const { value } = (await practice.call("GET", `/patients/${patient}/hrs/${id}`)).data.riadok[0];
    return ["ks", "mj", "spolu"].map((name) => value[name]?.value);
  };
  expect(await line()).toEqual(["2", "hod", "40"]);
  await page.locator(".session [data-name=ks]").first().dblclick();
  await doctor.type("3").press("Tab");
  // The total follows the new quantity, 3 x 20 = 60, and the unit stays. If the double click did
  // not select the old 2, the typed 3 would make 23 or 32 of it.
  expect(await line()).toEqual(["3", "hod", "60"]);
  await doctor.press("F6");
  await page.getByText("Doklad nemá odberateľa.").waitFor();
  await doctor.press().read().press("Escape");
  await doctor.inEditor();
}, 120_000);
