/** What goes onto a patient's paper card, one patient after the other. */
import { beforeEach, expect, it, vi } from "vitest";
import { hrStates, hrTypes } from "../../../shared/cs.ts";
import type { CardOptions, PrintRecord } from "../../../shared/types/print.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { content, hr, section } from "../../../test/builders.ts";
import { Store } from "../features/store-adaptor.ts";
import { mergeValues } from "./print-configurator.ts";
import { zaznamVysetrenia } from "./zaznam-vysetrenia.ts";

/**
 * The mock factories below are hoisted above the imports, so what they read must be hoisted too.
 * They read these fields only when called, which lets a test change the patient, the doctor or the
 * server's answer between two prints.
 */
const server = vi.hoisted(() => ({
  open: "",
  doctor: "A@P",
  /** By patient, as this doctor's cards are; an error while it is away. */
  infos: {} as { [code: string]: object },
  asked: [] as string[],
}));
// The original exports are kept and just the selectors the card asks are replaced. The print info
// given here is deliberately wrong for every test: a card that took it would start at 20 mm.
vi.mock("../reducers/patient.ts", async (original) => ({
  ...(await original<object>()),
  selCurrentPatientId: () => server.open,
  selCurrentPatient: () => ({ code: server.open }),
  // What the store holds is older than the last print.
  selCurrentPatientInfo: () => ({ print: { "zaznam-vysetrenia": { posTop: 20 } } }),
}));
vi.mock("../reducers/current-user.ts", async (original) => ({
  ...(await original<object>()),
  selCurrentIdentity: () => server.doctor,
}));
vi.mock("../sagas/apis/hx-patient.ts", async (original) => ({
  ...(await original<object>()),
  // A code with no entry answers undefined, which the card refuses just as it refuses an error. A
  // patient without a card therefore needs an empty object in `infos`.
  hxFetchPatientInfo: async (code: string) => server.infos[code],
}));
// Keeps the wording instead of opening a dialog, so that a test can tell the two refusals apart.
vi.mock("../libs/prompt.ts", () => ({
  uiPrompt: async (text: string) => server.asked.push(text),
}));
Store.configure({ store: { dispatch: vi.fn(), getState: () => ({}) } as never });

const title = "Skrátené vyšetrenie do karty";
/** On the workstation, whoever the patient is. */
let saved: DekurzJSON | null = null;
// `infos` is not reset here: each test sets its own before it prints. The real clock comes back
// because two tests pin the date.
beforeEach(() => {
  vi.useRealTimers();
  saved = null;
  server.asked = [];
});

/**
 * The time serves as id and as text, too, so the visit has content and counts as written whatever
 * its state. `more` is laid on last and can replace any of it.
 */
const visit = (time: string, more: Partial<PrintRecord> = {}): PrintRecord => ({
  ...hr(section("s", { s: time })),
  id: time,
  time,
  ...more,
});

/** Opens the form and confirms it as it stands, or with other values. */
async function printCard(code: string, sessions: PrintRecord[], ci = server.doctor, typed: object = {}) {
  // Must come before the form is opened: `modifyValue` asks for the current patient to find out
  // where the card ends.
  server.open = code;
  const form = zaznamVysetrenia.setup?.editorDef(title);
  // Like on the workstation, the last confirmed values are laid over the defaults first.
  // `modifyValue` must then replace the place and the times, or the card of one patient would go
  // on where another's ended.
  saved = (await form?.modifyValue?.(mergeValues(form.value ?? {}, saved))) ?? null;
  // What the doctor types comes after the offered values and wins over them.
  Object.assign(saved?.["print"]?.[0]?.value ?? {}, typed);
  const item = { _getConfigurator: () => ({ getConfigJson: async () => ({ value: saved }) }) };
  const data = { u: { ci }, p: { id: code, code }, sessions };
  // The hook puts the shortened list into `data.sessions` and doesn't return it, so times and
  // section codes are read from `data` afterwards. When nothing is to be printed it answers false,
  // which is passed on.
  const options = await zaznamVysetrenia.payloadSlim?.mergeDataOnExecFn?.(item as never, data as never);
  const codes = data.sessions.flatMap((record) => Object.keys(record.data ?? {}));
  return options && { ...(options as CardOptions), times: data.sessions.map(({ time }) => time), codes };
}

it("begins each card with the patient's oldest visit, and goes on behind the last one that is on it", async () => {
  const print = (posTop: number, lastFromTime: string) => ({
    print: { "zaznam-vysetrenia": { posTop, lastFromTime } },
  });
  server.infos = { begun: print(61.5, "2026-03-10T08:00:00.000Z"), new: {}, other: {} };
  const times = ["2019-05-02T07:00:00.000Z", "2026-03-10T08:00:00.000Z", "2026-03-12T08:00:00.000Z"];
  const visits = () => times.map((time) => visit(time));
  // The form offers one second after the last time, 08:00:01 on 10 March. The visit of 08:00:00 is
  // therefore left out and just the one of 12 March remains.
  expect(await printCard("begun", visits())).toMatchObject({ posTop: 61.5, times: times.slice(2) });
  // Printed straight after a card with a start time and 61.5 mm: neither may leak into this one
  // through the saved values.
  expect(await printCard("new", visits())).toMatchObject({ posTop: 0, times, lastTime: times[2] });
  expect(await printCard("other", visits())).toMatchObject({ posTop: 0, times });

  // Both visits lie before the offered time. As this card has a last time, the longer message
  // comes; the new patient's card without visits gets the short one.
  expect(await printCard("begun", visits().slice(0, 2))).toBe(false);
  expect(await printCard("new", [])).toBe(false);
  expect(server.asked).toEqual([
    "Na kartu nie je čo vytlačiť: od posledného záznamu na nej nepribudol žiadny ďalší. Opravený záznam sa vytlačí znova, keď zadáte skorší čas.",
    "Na kartu nie je čo vytlačiť.",
  ]);
});

it("prints no card while nobody knows how far this doctor's is written", async () => {
  const visits = [visit("2026-03-12T08:00:00.000Z")];
  server.infos = { begun: { err: new TypeError("Failed to fetch") }, new: {} };
  // Fails while the form opens, before there is anything to confirm.
  await expect(printCard("begun", visits)).rejects.toThrow("Server neodpovedal");
  // The form was opened for A@P, and the data to print names B@P. The place offered belongs to the
  // first doctor's card, so the print must stop.
  await expect(printCard("new", visits, "B@P")).rejects.toThrow("prepol lekár");
});

it("leaves out receipts", async () => {
  server.infos = { new: {} };
  const good = visit("2026-03-11T08:00:00.000Z", { state: hrStates.closed });
  const card = await printCard("new", [
    good,
    visit("2026-03-12T09:00:00.000Z", { type: hrTypes.accountingDocument }),
  ]);
  // The receipt is the later record, yet it doesn't move `lastTime` either. Otherwise the next
  // print would begin behind 09:00 and skip visits made before it.
  expect(card).toMatchObject({ times: [good.time], lastTime: good.time });
});

it("brings every visit and every result onto the card once, in whatever order they come", async () => {
  // Just the date is faked, so timers run as usual. It pins the 60 days within which a record
  // counts as recent: those of 12 March do, the one of November 2025 doesn't.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 2, 13) });
  const day = (hour: string) => `2026-03-12T${hour}:00.000Z`;
  // The time is that of the sampling and `ts` that of the arrival. The two orders differ on
  // purpose: `late` was sampled before `early` but arrived after it.
  const result = (sampled: string, arrived: string) =>
    visit(day(sampled), { id: arrived, type: hrTypes.labResults, ts: day(arrived), state: hrStates.closed });
  const written = visit(day("10:00"), { state: hrStates.open });
  // Has no text, just a picture, which must be enough for a written visit.
  const picture = content(section("s", { s: '<img src="data:image/png;base64,AA==">' }));
  const forgotten = visit(day("07:00"), { state: hrStates.open, data: picture });
  /** With a section that was entered and left, and one that an older program has left without any field. */
  const begin = (record: PrintRecord) => {
    const [bare] = content(section("o"))["o"]!;
    const data = { ...content(section("s", { s: "<br>" })), o: [{ ...bare, value: undefined }] };
    return { ...record, data: data as unknown as DekurzJSON };
  };
  const begun = begin(written);
  const morning = visit(day("08:00"), { state: hrStates.closed });
  const [early, late, last] = [result("09:50", "09:55"), result("08:30", "11:00"), result("10:05", "09:58")];
  server.infos = { new: {} };
  let codes: string[] = [];
  /** The window is confirmed: the card is written that far. */
  const printed = async (...records: PrintRecord[]) => {
    // A refused print leaves the remembered place and `codes` as they were, as if the window had
    // never been confirmed.
    const card = await printCard("new", records);
    if (!card) return [];
    const { lastTime: lastFromTime, lastResultTs, recent } = card;
    const place = { posTop: 20, lastFromTime, lastResultTs, recent };
    server.infos["new"] = { print: { "zaznam-vysetrenia": place } };
    codes = card.codes;
    return card.times;
  };
  // The begun visit stays off the card, but is remembered with -1 as its last section. That is
  // what lets it through once it is written.
  expect(await printed(morning, begun)).toEqual([morning.time]);
  expect(await printed(morning, begun)).toEqual([]);
  // The first results ever, one of them taken after the visit was begun.
  expect(await printed(morning, begun, early, last)).toEqual([early.time, last.time]);
  // The card already reaches 10:05, and this visit is of 10:00. It comes all the same, because
  // each of its sections is numbered above the remembered -1.
  expect(await printed(morning, written, early, last)).toEqual([written.time]);
  // Sampled at 08:30, long before the end of the card, but its arrival at 11:00 is newer than the
  // newest known one, 09:58.
  expect(await printed(morning, written, early, last, late)).toEqual([late.time]);
  expect(await printed(morning, written, early, last, late)).toEqual([]);
  // What the laboratory sends later stands in the record of the same day.
  const [added] = content(section("lv", { id: "HIV" }))["lv"]!;
  const joined = { ...late, data: { ...late.data, lv: [{ ...added!, id: 2 }] } };
  const others = [morning, written, early, last, joined];
  // The result is on the card already, so just its added section is printed. `codes` must stand
  // behind the awaited print in the array, or it would be read before that print has set it.
  expect([await printed(begin(forgotten), ...others), codes]).toEqual([[late.time], ["lv"]]);
  // Written when newer ones are on the card.
  expect(await printed(forgotten, ...others)).toEqual([forgotten.time]);
  expect(await printed(forgotten, ...others)).toEqual([]);
  // A visit at home is entered afterwards. Another time makes no other visit of it.
  const home = visit(day("06:00"), { state: hrStates.closed });
  // Never seen before and earlier than the end of the card: it comes because it is recent.
  expect(await printed(home, forgotten, ...others)).toEqual([home.time]);
  // The new time lies behind the end of the card, so time alone would print it again. Its id is
  // known as fully printed, and that is looked up first.
  expect(await printed({ ...home, time: day("13:00") }, forgotten, ...others)).toEqual([]);
  // Begun in the autumn, and written only now.
  const old = visit("2025-11-12T08:00:00.000Z", { state: hrStates.open });
  server.infos = { new: {} };
  // A begun visit is remembered however old it is, while other records drop out after 60 days.
  expect(await printed(begin(old), last)).toEqual([last.time]);
  expect(await printed(old, last)).toEqual([old.time]);
  // Now written, it is neither begun nor recent and is no longer remembered. Its time before the
  // end of the card is what keeps it off.
  expect(await printed(old, last)).toEqual([]);
  // A new patient's first visit, which isn't stored before something is written.
  server.infos = { new: {} };
  expect(await printed({ ...begun, id: "" }, last)).toEqual([last.time]);
  // Without an id it was remembered by its time, and is found by that.
  expect(await printed({ ...written, id: "" }, last)).toEqual([written.time]);
  // Stored meanwhile, it has an id the card doesn't know. The lookup falls back to the time and
  // finds it as printed.
  expect(await printed(written, last)).toEqual([]);
});

it("prints once more from an earlier time on, and all the same what is new and older", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 2, 13) });
  const result = (sampled: string, ts: string) =>
    visit(sampled, { type: hrTypes.labResults, ts, state: hrStates.closed });
  const visits = ["2026-03-10T08:00:00.000Z", "2026-03-12T08:00:00.000Z"].map((time) => visit(time));
  const known = result("2026-03-11T07:00:00.000Z", "2026-03-11T12:00:00.000Z");
  server.infos = { new: {} };
  // The first print takes all three records and ends at 08:00 on 12 March, so the form will offer
  // 08:00:01.
  const card = await printCard("new", [...visits, known]);
  const { lastTime: lastFromTime, lastResultTs, recent } = card as CardOptions;
  server.infos = {
    new: { print: { "zaznam-vysetrenia": { posTop: 40, lastFromTime, lastResultTs, recent } } },
  };
  const late = result("2026-03-11T08:00:00.000Z", "2026-03-12T12:00:00.000Z");
  const from = { value: "12.03.2026 08:30", props: { propValue: "2026-03-12T07:30:00.000Z" } };
  const again = await printCard("new", [...visits, known, late], server.doctor, { from });
  // From 07:30 on everything is repeated, hence the second visit. The first visit and the known
  // result are older and on the card; the late result is older too, but arrived after the newest
  // known one.
  expect(again).toMatchObject({ times: [late.time, visits[1]?.time], lastResultTs: late.ts });
});

it("goes by time alone on a card of an older program, and behind a time that the doctor has typed", async () => {
  const [before, after] = ["2026-03-10T08:00:00.000Z", "2026-03-12T08:00:00.000Z"];
  const result = visit(before, { type: hrTypes.labResults, ts: "2026-03-13T08:00:00.000Z" });
  const place = { posTop: 20, lastFromTime: "2026-03-11T08:00:00.000Z" };
  server.infos = { old: { print: { "zaznam-vysetrenia": place } } };
  const card = await printCard("old", [result, visit(after)]);
  // Without a remembered arrival the result is judged by its sampling on 10 March and left out.
  // Its `ts` is handed on nevertheless, so that the next print can go by arrivals.
  expect(card).toMatchObject({ times: [after], lastResultTs: result.ts });

  // An empty `lastResultTs` is not a missing one: it says that there were no results yet, so any
  // arrival is newer.
  server.infos = { old: { print: { "zaznam-vysetrenia": { ...place, lastResultTs: "" } } } };
  expect(await printCard("old", [result, visit(after)])).toMatchObject({ times: [before, after] });
  const from = { value: "11.03.2026 10:00", props: { propValue: "2026-03-11T09:00:00.000Z" } };
  // 09:00 is later than the offered 08:00:01. What the card remembers is then disregarded, and the
  // result of the day before stays out in spite of its arrival.
  expect(await printCard("old", [result, visit(after)], server.doctor, { from })).toMatchObject({
    times: [after],
  });
});
