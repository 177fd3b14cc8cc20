/*
 * Runs imports of patients against one started clinical app and checks what they leave behind:
 * cards, visits, appointments and messages. The first group posts a patient as a JSON document and
 * reads the stored models or the export. The second writes files into the app's tmp folder, asks
 * for their import by name, and looks at the cards, the error file and the message at the end. The
 * last table needs no server and passes header and row straight to the column reader. The tests
 * share the app, the tmp folder and the stubbed maintenance, and start with empty patient, visit,
 * reporting and appointment tables.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { utils, write } from "@e965/xlsx";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { buildCast } from "../../demo/cast.ts";
import type { Hr, Patient } from "../../shared/types/record.ts";
import { content, hr, r, section, vd } from "../../test/builders.ts";
import { type ClinicalApp, colleague, doctor, startClinicalApp } from "../../test/clinical-app.ts";
import { type Cell, readHeader, readRow } from "./columns.ts";
import { readSheet } from "./sheet.ts";

/**
 * Many tests read whole tables without a filter. Since they share this one app, two running at the
 * same time would count each other's cards and visits, so they have to run one after another.
 */
let rest: ClinicalApp;
let tmp: string;
/**
 * Stands in for the index rebuild. It does nothing and returns undefined, but its recorded calls
 * show which cards an import wanted to have indexed again.
 */
const runMaintenance = vi.fn();

beforeAll(async () => {
  rest = await startClinicalApp();
  // This puts an object with a single method in the place of `custom`, so anything else the app
  // calls on it would be missing. It has to follow the start, which creates `rest.models`.
  Object.assign(rest.models, { custom: { runMaintenance } });
  rest.headers["identity"] = doctor;
  tmp = rest.app.olvaPath("tmp");
  // With `recursive` an existing folder is no error. The `file` helper writes straight into this
  // folder and would fail without it.
  mkdirSync(tmp, { recursive: true });
});
afterAll(() => rest.close());
// The stored patient infos and the files in tmp aren't wiped here. A test that reads infos
// therefore needs a code of its own or must overwrite what it reads, and a file name used twice is
// simply written over.
beforeEach(async () => {
  const { patient, hr, hrReporting, appointment } = rest.models;
  await Promise.all([patient, hr, hrReporting, appointment].map((model) => model.destroyAll()));
  runMaintenance.mockClear();
  // Setting the length empties the same array that `rest` holds. Assigning a new one would part
  // the tests from whoever keeps a reference to the old.
  rest.told.length = 0;
});

/**
 * Drops the ids that the builder made, so that a record comes in as a new one and gets its patient
 * from the document. `extra` is spread last and may override everything, even put a foreign
 * `patientId` back.
 */
const record = (time: string, extra: Partial<Hr> = {}): Hr => {
  const { id: _id, patientId: _patientId, ...draft } = hr(vd("I10"), r("Paralen"));
  return { ...draft, ownerId: doctor, time, state: 1, ...extra };
};
/**
 * A visit is recognised by its time, among other things, so these two stand for two different
 * visits, and using `first` twice means a clash on purpose.
 */
const first = "2026-01-01T10:00:00.000Z";
const second = "2026-02-01T10:00:00.000Z";
/**
 * The birth number says 16 February 1976 and its check holds: 7602161237 = 11 × 691105567. The
 * code is the same digits without the slash. Tests change single fields of this person to make a
 * relative, a namesake or a typing mistake, so a change here shifts the meaning of many of them.
 */
const person = { code: "7602161237", rc: "760216/1237", firstName: "Ján", lastName: "Novák", billTo: "25" };
const withRecords = (...data: Hr[]) => ({ ...person, __: { hrs: { data } } });

/**
 * The modes stand beside `data` in the body. One that is left out isn't sent at all, so the app's
 * default applies: the card stays as it is and just the missing records are added.
 */
const send = (data: object, modes: object = {}) => rest.post("/patients/import", { data, ...modes });
/**
 * `query` is glued behind the first parameter, so it has to begin with "&".
 */
const exported = async (patientId: string, query = "") =>
  (await rest.get(`/patients/export?patientId=${patientId}${query}`)).body;
/**
 * The rows are asked for without an order, so they are sorted before a comparison. Duplicates stay
 * visible, which is how a visit stored twice would show.
 */
const summaries = async () => (await rest.models.hr.find()).map(({ summary }) => summary).sort();

describe("one patient as a document", () => {
  it("is the same after it was exported, wiped and imported", async () => {
    // Takes the first person of the cast with more than three records, so that the round trip has
    // several visits to lose or mix up.
    const [anybody] = buildCast(new Date()).filter(({ __ }) => __.hrs.data.length > 3);
    const { body: id } = await send(anybody!);
    const copy = await exported(id);
    expect(copy.__.hrs.data).toHaveLength(anybody!.__.hrs.data.length);
    expect(copy.__.hrs.data[0]).toMatchObject({ _reportings: [], patientId: id });

    await rest.delete(`/patients/${id}/hrs`);
    await rest.delete(`/patients/${id}`);
    expect(await summaries()).toEqual([]);
    const { status, body: newId } = await send(copy);
    expect(status).toBe(200);

    const again = await exported(newId);
    // Makes two exports comparable. `ts` is dropped, and the patient id of a record becomes a yes
    // or no: true for the card before the wipe and for the one after it, false for a third one.
    // Records are sorted by time because their order isn't part of what is promised.
    const plain = ({ __, ts, ...patient }: typeof copy) => ({
      ...patient,
      hrs: __.hrs.data
        .map(({ patientId, ...hr }: Hr) => ({ ...hr, isOwn: [id, newId].includes(patientId) }))
        .sort((a: Hr, b: Hr) => String(a.time).localeCompare(String(b.time))),
    });
    expect(plain(again)).toEqual(plain(copy));
  });

  it("is exported with chosen records, or without the patient", async () => {
    const { body: id } = await send(
      withRecords(record(first, { summary: "a" }), record(second, { summary: "b" })),
    );
    const [chosen] = await rest.models.hr.find({ where: { time: second } });
    // `hrIds` travels as a JSON list inside the query. Without the patient, nothing but `__` may
    // be left in the document.
    const part = await exported(id, `&excludePatient=true&hrIds=${JSON.stringify([chosen!.id])}`);
    expect(Object.keys(part)).toEqual(["__"]);
    expect(part.__.hrs.data.map(({ summary }: Hr) => summary)).toEqual(["b"]);
  });

  // Stored are "old 1" at the first time and "old 3" at the third; the document brings "new 1" at
  // the first and "new 2" at the second. By default only "new 2" is missing, which gives three.
  // `handleHr: 2` also writes "new 1" over "old 1". `handleHr: 0` removes the stored ones first,
  // so two remain, but with `handlePatient: 0` beside it nothing changes.
  it.each<[string, object, string[], string]>([
    ["nothing", { handlePatient: 0, handleHr: 0 }, ["old 1", "old 3"], "Ján"],
    ["missing records", {}, ["new 2", "old 1", "old 3"], "Ján"],
    ["all records, over the stored ones", { handleHr: 2 }, ["new 1", "new 2", "old 3"], "Ján"],
    ["all records, in place of the stored ones", { handleHr: 0 }, ["new 1", "new 2"], "Ján"],
    ["the patient too", { handlePatient: 2 }, ["new 2", "old 1", "old 3"], "Jozef"],
  ])("brings a known patient %s", async (_what, modes, expected, firstName) => {
    const third = record("2026-03-01T10:00:00.000Z", { summary: "old 3" });
    // Closing it by hand would send its prescriptions.
    await send({ ...withRecords(record(first, { summary: "old 1", state: 0 }), third), comment: "x" });
    rest.told.length = 0;
    const records = [record(first, { summary: "new 1" }), record(second, { summary: "new 2" })];
    // The document carries the id of the stored card, so it means this patient although it calls
    // him Jozef. It has no `comment`, and the "x" must survive in each row: even an overwritten
    // patient keeps the fields that the document doesn't mention.
    const [{ id: _id }] = await rest.models.patient.find();
    const document = { ...withRecords(...records), _id, firstName: "Jozef" };
    expect((await send(document, modes)).status).toBeLessThan(300);
    expect(await summaries()).toEqual(expected);
    expect(await rest.models.patient.find()).toMatchObject([{ firstName, comment: "x" }]);
    expect(rest.told).toEqual([]);
  });

  it("keeps visits of one time apart, of two doctors and of one, with what hangs on them", async () => {
    const visits = [
      record(first, { summary: "a" }),
      record(first, { summary: "b", data: content(vd("J06.9")) }),
      record(first, { summary: "c", ownerId: colleague }),
    ];
    const { body: id } = await send(withRecords(...visits));
    // The id is part of the line, so a visit that was deleted and created again would differ from
    // one that was updated in place. Whatever hangs on a visit by its id would be lost otherwise.
    const stored = async () =>
      (await rest.models.hr.find()).map((one) => `${one.id} ${one.summary} ${one.ownerId}`).sort();
    const before = await stored();
    expect(before).toHaveLength(3);
    // The reversed order shows that visits of one time aren't paired by their place in the list.
    // If they were, "a" and "b" would swap their contents with mode 2, or come in once more with
    // mode 1.
    for (const handleHr of [1, 2]) {
      await send(withRecords(...visits.toReversed()), { handleHr });
      expect(await stored()).toEqual(before);
    }
    // "b" has its exact match among the stored visits and must claim it first. That leaves the
    // stored "a" for "a2". Pairing "a2" with the first candidate could overwrite "b" instead. The
    // colleague's "c" isn't in the document and stays.
    await send(withRecords(record(first, { summary: "a2" }), visits[1]!), { handleHr: 2 });
    expect((await stored()).map((line) => line.split(" ")[1]).sort()).toEqual(["a2", "b", "c"]);
    expect(await rest.models.patient.find()).toMatchObject([{ id }]);
  });

  it("gives a moved visit to the insurer of the patient who gets it, and of none but that", async () => {
    // Code, insurer and patient id all point to somebody else, as in a visit that was written to
    // the wrong card.
    const visit = record(first, { code: "8051010002", billTo: "24", patientId: "wrong" });
    const moved = { hrs: { data: [visit] } };
    const insurerOf = async (time: string) => {
      // The default `{}` turns a visit that wasn't stored into two undefined values, so the
      // comparison fails with a readable difference instead of a thrown error.
      const [{ code, billTo } = {}] = await rest.models.hr.find({ where: { time } });
      return [code, billTo];
    };
    await send(person);
    await send({ __: moved, code: person.code });
    expect(await insurerOf(first)).toEqual([person.code, "25"]);

    // Of the time when he had another insurer.
    const own = record(second, { code: person.code, billTo: "27" });
    // Here the code of the visit is already that of the patient, so the visit isn't a moved one.
    // Its insurer 27 stays, although the card says 25.
    await send({ __: { hrs: { data: [own] } }, code: person.code });
    expect(await insurerOf(second)).toEqual([person.code, "27"]);

    await rest.models.hr.destroyAll();
    // The visits were deleted just before, so this one is created anew. The patient has a
    // temporary code, and the visit takes over both that code and his insurer 0.
    await send({ __: moved, code: "TMP1700000000000", lastName: "dočasný", billTo: "0" });
    expect(await insurerOf(first)).toEqual(["TMP1700000000000", "0"]);
    await rest.models.hr.destroyAll();
    // Unlike with the temporary code above, the visit keeps the code and insurer it came with,
    // although the document names NEW1.
    await send({ ...person, code: "NEW1", __: moved });
    expect(await insurerOf(first)).toEqual(["8051010002", "24"]);
  });

  const birthDate = "1976-02-16";
  // The last column is the barcode after the move. A prescription loses it when the former card is
  // of another person. 760216/1327 is 760216/1237 with two digits swapped and leaves a remainder
  // of 2 when divided by 11; with the same name that counts as a typing mistake, so the number
  // stays. Without a former card there is nothing to compare, and it stays too.
  it.each<[string, Partial<Patient> | undefined, string]>([
    ["somebody of his first name", { rc: "800101/0007", lastName: "Malý" }, ""],
    ["his father of the same name", { birthDate: "1949-03-04" }, ""],
    ["his child under his number", { rc: person.rc, firstName: "Eva" }, ""],
    ["his own card without a number", {}, "700"],
    ["his own card with a mistyped number", { rc: "760216/1327", birthDate }, "700"],
    ["a card that isn't here", undefined, "700"],
  ])("of a visit from %s has this number of its prescription: %s", async (_whose, other, barcode) => {
    // The number is taken out of the shared fields, so a former card has one only where its row
    // states it. The row with `{}` is thus a card of the same name without any number.
    const { rc: _rc, ...names } = person;
    await send({ ...person, birthDate });
    const former = other && (await rest.models.patient.create({ ...names, code: "OTHER", ...other }));
    const data = content(r("Paralen", "", { barcode: "700", status: "1", note_zp: "ok" }));
    const own = { code: "OTHER", billTo: "0", hasOwnCode: true, hasOwnPayer: true };
    const visit = record(first, { ...own, patientId: former?.id ?? "gone", data, bak_data: data });
    // The second round meets the visit that the first one stored. It must update that one, and end
    // with the same prescription rather than strip or restore anything.
    for (const _ of ["once", "twice"])
      await send({ __: { hrs: { data: [visit] } }, code: person.code }, { handleHr: 2 });
    const stored = await rest.models.hr.find();
    expect(stored).toHaveLength(1);
    // Or it would not follow the new card, and the closing would not ask who pays.
    expect(stored[0]).toMatchObject({ code: person.code, billTo: person.billTo });
    expect([stored[0]!.hasOwnCode, stored[0]!.hasOwnPayer]).toEqual([undefined, undefined]);
    const kept = [stored[0]!.data, stored[0]!["bak_data"] as Hr["data"]].map((one) => one!["r"]![0]!.value);
    for (const value of kept) {
      expect(value["barcode"]?.value ?? "").toBe(barcode);
      // The prescription has five fields with the barcode, status and note. Taking these three
      // answers away leaves two, so the count would also show a status or note that was left
      // behind.
      expect(Object.keys(value)).toHaveLength(barcode ? 5 : 2);
    }
  });

  it("of a child under its mother's number gets a card and records of his own, the same one each time", async () => {
    const mother = {
      code: "8955120017",
      rc: "895512/0017",
      firstName: "Jana",
      lastName: "Nová",
      billTo: "25",
    };
    // The child has his mother's code and birth number. Only his first name and date of birth tell
    // that he is somebody else.
    const child = { ...mother, firstName: "Ján Kristián", birthDate: "2020-01-05" };
    const of = (person: typeof mother, summary: string) => {
      const visit = record(first, { summary, code: mother.code, billTo: "24" });
      return { ...person, __: { hrs: { data: [visit] } } };
    };
    // Every mode must keep the two apart. With `handleHr: 0` the visits of the card that was found
    // are replaced, so a child taken for his mother would wipe her visit, and with `handlePatient:
    // 2` he would rename her card.
    for (const modes of [{}, { handlePatient: 2, handleHr: 0 }, { handleHr: 2 }]) {
      await send(of(mother, "anafylaxia"), modes);
      await send(of(child, "neguje alergie"), modes);
    }
    const cards = await rest.models.patient.find();
    const stored = (await rest.models.hr.find()).map(({ patientId, code, billTo, summary }) => {
      const { firstName, rc } = cards.find(({ id }) => id === patientId)!;
      return [firstName, rc, code, billTo, summary].join(" ");
    });
    expect(cards).toHaveLength(2);
    // The child's code is TMP, the mother's digits and his first given name without accents. He
    // has no birth number, hence the two spaces. Both visits keep insurer 24 while the cards say
    // 25: the code they came with is that of the document, so they don't count as moved.
    expect(stored.sort()).toEqual([
      "Jana 895512/0017 8955120017 24 anafylaxia",
      "Ján Kristián  TMP8955120017JAN 24 neguje alergie",
    ]);
  });

  it("is not his father of the same name; a mistake in the day of birth makes nobody else of him", async () => {
    // 1979 differs from 1976 in one digit and is still the same man, whose card keeps its first
    // date. 2010-05-06 differs in day, month and year, so that is another person. The last two
    // repeat both dates and must find the two cards again.
    for (const birthDate of ["1976-02-16", "1979-02-16", "2010-05-06", "1976-02-16", "2010-05-06"])
      await send({ ...person, birthDate });
    const cards = await rest.models.patient.find();
    expect(cards.map(({ code, birthDate }) => `${code} ${birthDate}`).sort()).toEqual([
      "7602161237 1976-02-16",
      "TMP7602161237JAN 2010-05-06",
    ]);
  });

  // All four share the code, the first name and even the day and month of birth, so only surname
  // and year separate them. The second round, which may overwrite cards, must find four cards and
  // not one.
  it("is nobody else who has the number of all without one, also with his first name", async () => {
    const people = ["Malý 1980", "Veľký 1985", "Starý 1975", "Nový 1983"].map((one) => {
      const [lastName, year] = one.split(" ");
      return { code: "9999999999", firstName: "Ján", lastName, birthDate: `${year}-03-04` };
    });
    for (const one of [...people, ...people]) await send(one, { handlePatient: 2 });
    // Who changes his surname keeps his card.
    await send({ ...people[1], lastName: "Iný" }, { handlePatient: 2 });
    expect((await rest.models.patient.find()).map(({ lastName }) => lastName).sort()).toEqual([
      "Iný",
      "Malý",
      "Nový",
      "Starý",
    ]);
  });

  // The code is the number 0 for the first and the text "0" for the others, and neither may join
  // people. Cards are then told apart by name, and the temporary code is built from it without
  // accents. For the two names in Cyrillic just their separate cards are checked, not their codes,
  // which is why the last three lines are enough.
  it("without a number is told apart by all that is known of him", async () => {
    const people = ["Ján Malý", "Ján Veľký", "Eva Malá", "Яна Мала", "Іван Мала"].map((name, place) => {
      const [firstName, lastName] = name.split(" ");
      return {
        code: place === 0 ? 0 : "0",
        rc: "0",
        firstName,
        lastName,
        __: { hrs: { data: [record(first, { summary: name })] } },
      };
    });
    for (const one of [...people, ...people]) await send(one);
    const cards = await rest.models.patient.find();
    const stored = (await rest.models.hr.find()).map(({ patientId, summary }) => {
      const { code, rc } = cards.find(({ id }) => id === patientId)!;
      return [code, rc, summary].join(" ");
    });
    expect(cards).toHaveLength(people.length);
    expect(stored.sort().slice(-3)).toEqual([
      "TMPEVAMALA  Eva Malá",
      "TMPJANMALY  Ján Malý",
      "TMPJANVELKY  Ján Veľký",
    ]);
  });

  it("has states that compare, also from a program that writes them as texts", async () => {
    await send(withRecords(record(first, { state: "2" as unknown as number }), record(second, { state: 1 })));
    // `toEqual` doesn't take "2" for 2, so this fails if the text is stored as it came.
    expect((await rest.models.hr.find()).map(({ state }) => state).sort()).toEqual([1, 2]);
  });

  it("is stored once when two windows import the same at the same moment", async () => {
    // The first round races to create the card and its visit. The second finds both and races for
    // the one visit that is missing. Both requests are answered with 200 each time, and two visits
    // in the end mean that neither race stored one twice.
    for (const document of [withRecords(record(first)), withRecords(record(first), record(second))]) {
      const answers = await Promise.all([send(document), send(document)]);
      expect(answers.map(({ status }) => status)).toEqual([200, 200]);
    }
    expect(await summaries()).toHaveLength(2);
  });

  // Messages count records from 1, so the record without a time in second place is "hr 2". The
  // modes used below would delete the stored visits and overwrite the card, so the surviving "old"
  // shows that the whole document is checked before the first write.
  it.each<[string, object, string]>([
    ["without a code", { lastName: "X" }, "patient data has no `code` field"],
    ["with a record that has no time", withRecords(record(second), record("")), "hr 2: time is missing"],
    ["with a record of no real time", withRecords(record("vlani")), 'hr 1: "vlani" is not a time'],
    [
      "with a record out of the visit book",
      withRecords({ ...record(second), _patient: person }),
      "hr 1: _patient can't be stored",
    ],
    [
      "with records in the wrong place",
      { ...person, __: { hrs: [record(second)] } },
      '"hrs" of the patient data has no list under "data"',
    ],
    [
      "with half an appointment",
      { ...person, __: { appointments: { data: [{ title: "x" }] } } },
      "appointment 1: type, start, end is missing",
    ],
  ])("is refused %s, before anything is deleted", async (_what, document, message) => {
    await send(withRecords(record(first, { summary: "old" })));
    const { status, body } = await send(document, { handleHr: 0, handlePatient: 2 });
    expect([status, body.error.message]).toEqual([422, message]);
    expect(await summaries()).toEqual(["old"]);
  });

  it("brings appointments and what windows kept, for each doctor of its records", async () => {
    const start = new Date(Date.now() + 86_400_000).toISOString();
    const appointments = {
      data: [{ _id: "a", title: "x", type: "K", start, end: start, ref: { objId: "o" } }],
    };
    const hrs = { data: [record(first), record(second, { ownerId: colleague })] };
    // INFO1 is used by no other test, as infos of earlier tests are still stored. The document has
    // visits of two doctors, and what the windows kept must reach both of them.
    const document = { ...person, code: "INFO1", __: { hrs, appointments, info: { line: "x" } } };
    const { body: id } = await send({ ...document, _id: "own-id" });
    expect(id).toBe("own-id");
    // The appointment came in with the first import. Neither mode may leave a second one, or none:
    // the expected list has exactly one entry, whose `ref` now names this patient.
    for (const handleAppo of [0, 1]) await send(document, { handleAppo });
    expect(await rest.models.appointment.find()).toMatchObject([
      { ref: { source: "calendar", patientId: id } },
    ]);
    const infos = (await rest.models.patientInfo.collectInfosForAll()).get("INFO1");
    expect(infos).toMatchObject({ [doctor]: { line: "x" }, [colleague]: { line: "x" } });
  });
});

describe("files", () => {
  // Without an encoding the text is written as UTF-8. With "latin1" each character up to \xff
  // becomes one byte, which lets a test write the bytes of other encodings.
  const file = (name: string, content: string, encoding?: BufferEncoding) =>
    writeFileSync(join(tmp, name), content, encoding);

  it.each(["../config-pzs/_init-accounts.json", "/etc/passwd", "..", "", "/tmp/x.json"])(
    "are never read outside of the folders for them: %j",
    async (fn) => {
      // Each route that takes a file name is tried. The name has to be encoded in the query, or
      // its slashes and dots might reach the route in another form than they do in the bodies.
      const answers = await Promise.all([
        rest.post("/patients/import", { fn }),
        rest.post("/patients/import-fast", { fn: ["ok.json", fn] }),
        rest.get(`/patients/reimport?fn=${encodeURIComponent(fn)}`),
      ]);
      for (const { status } of answers) expect([400, 422]).toContain(status);
      expect(runMaintenance).not.toHaveBeenCalled();
    },
  );

  it("of an initial import are all tried, and the failed ones named", async () => {
    const kp = section("kp", { date: ["1.1.2026", { propValue: first }] });
    const document = withRecords(record(first, { data: content(kp) }), record(second));
    const info = { line: "x" };
    // An empty surname must not stop an initial import; the card gets "???" instead, so that it
    // can be found and completed.
    const good = { ...document, lastName: "", __: { ...document.__, info } };
    // "Ján" as a program for an old Windows writes it.
    file("good.json", JSON.stringify(good), "latin1");
    file("broken.json", "{");
    // The broken file comes first, so the good one is stored only if the import goes on after a
    // failure. The answer is still 422, because one of them failed.
    const { status, body } = await rest.post("/patients/import-fast", { fn: ["broken.json", "good.json"] });
    expect(status).toBe(422);
    const fn = join(tmp, "broken.json");
    expect(body.error.message).toBe(`Failed imports: ${fn}`);
    expect(body.error.details).toEqual({ failedImports: [{ fn, err: "no valid data supplied" }] });
    const [patient] = await rest.models.patient.find();
    expect(patient).toMatchObject({ ...person, lastName: "???" });
    expect(await rest.models.hr.find({ where: { patientId: patient!.id } })).toHaveLength(2);
    expect(rest.told).toEqual([]);
    expect(runMaintenance).toHaveBeenCalledWith("rebuild-index-patient", { docIds: [patient!.id] });
    const infos = await rest.models.patientInfo.collectInfosForAll();
    // `kapitovany` isn't in the info of the document. The import adds it beside the `line` that
    // was brought.
    expect(infos.get(person.code)?.[doctor]).toMatchObject({ line: "x", kapitovany: true });
  });

  // "New1" and "NEW1" differ only in the case of letters and count as one code. Which of the two
  // files wins isn't fixed, so just the number of failures is checked: the stored code and one of
  // this pair make two.
  it("of an initial import never make two cards of one code", async () => {
    await send(person);
    const write = (name: string, code: string) => file(name, JSON.stringify({ ...person, code }));
    write("stored.json", person.code);
    write("one.json", "New1");
    write("two.json", "NEW1");
    const { body } = await rest.post("/patients/import-fast", {
      fn: ["stored.json", "one.json", "two.json"],
    });
    const failed = body.error.details.failedImports.map(({ fn, err }: { fn: string; err: string }) => [
      fn.split("/").at(-1),
      err,
    ]);
    expect(failed).toHaveLength(2);
    expect(failed).toContainEqual(["stored.json", `Duplicitný kód pacienta ${person.code}`]);
    expect((await rest.models.patient.find()).map(({ code }) => code.toUpperCase()).sort()).toEqual([
      person.code,
      "NEW1",
    ]);
  });

  const header = "Priezvisko;Meno;RČ;Kód;Pohlavie;Dát.nar.;Telefón;Teraz Telefón;idOlva;Akcia:nic;Iné";
  // Reads the list of refused rows that a spreadsheet import leaves in tmp. It speaks of the
  // latest import, so it has to be read before the next one.
  const errors = async () => JSON.parse(await readFile(join(tmp, "patient-import-errors.json"), "utf8"));

  it("of spreadsheets update patients row by row and report what they can't", async () => {
    const { body: known } = await send({ ...person, comment: "ostáva" });
    // A "Teraz" column holds the value that the card had when the table was made. The first row
    // changes 0905 1 to 0905 2. The second has the same value in both columns, so it brings
    // nothing new and must not turn the telephone back, although it comes later.
    const rows = [
      header,
      `;;;;;;0905 2;0905 1;${known};;`,
      `;;;;;;0905 1;0905 1;${known};;`,
      "Nová;Eva;805101/0002;;z;;;;;;x",
      "Bez;Mena;;;;;;;;;",
      "Cudzí;Karl;;KARL1-DE;m;5.3.1980;;;;;",
    ];
    file("pacienti.csv", rows.join("\r\n"));
    const { status } = await rest.get("/patients/reimport?fn=pacienti.csv");
    expect(status).toBe(204);
    const patients = new Map((await rest.models.patient.find()).map((one) => [one.lastName, one as Patient]));
    expect([...patients.keys()].sort()).toEqual(["Cudzí", "Nová", "Novák"]);
    expect(patients.get("Novák")).toMatchObject({ ...person, telephone: "0905 2", comment: "ostáva" });
    // Her code comes from the birth number 805101/0002. The month of women is raised by 50, so 51
    // means January and the birthday is 1980-01-01.
    expect(patients.get("Nová")).toMatchObject({
      code: "8051010002",
      gender: "female",
      birthDate: "1980-01-01",
    });
    expect(patients.get("Cudzí")).toMatchObject({
      code: "KARL1-DE",
      gender: "male",
      birthDate: "1980-03-05",
    });
    // Row numbers are those seen in the spreadsheet, with the header as row 1. The patient without
    // a number and code is the fourth row below it, hence 5.
    expect(await errors()).toEqual([
      {
        err: 'chýba "Kód" aj "Rodné číslo". nie je možné vytvoriť pacienta',
        ref: { lastName: "Bez", firstName: "Mena", "@rowIdx": 5 },
      },
    ]);
    const [, { docIds }] = runMaintenance.mock.lastCall!;
    // Three patients out of five rows: the known one has two rows but is indexed once, and the
    // refused one isn't there. All go in one last call.
    expect(docIds).toHaveLength(3);
  });

  it("of spreadsheets tell at the end which rows are to be mended", async () => {
    const said: { text: string; html?: string }[] = [];
    // The channel to the windows is replaced only for the import and put back afterwards, because
    // later tests use the same app.
    const toUi = rest.app.get("hxToUI" as string);
    rest.app.set(
      "hxToUI" as never,
      ((channel: string, payload: never) => {
        if (channel === "MESSAGE") said.push(payload);
      }) as never,
    );
    // The empty first line counts, so the header is row 2 and the first patient row 3. 251012124
    // has nine digits and may be of 12 October 1925, or be 0251012124 of 1 January 2002 without
    // its leading zero. With the slash it is clear, so row 6 is stored while 3 and 7 are refused.
    // Row 5 has an unknown insurer, which must appear escaped in the HTML, and row 8 no surname.
    const rows = [
      "",
      "Priezvisko;RČ;zp",
      "Prvý;251012124;25",
      "",
      "Druhý;760216/1237;<b>?",
      "Tretí;251012/124;25",
      "Štvrtý;251012124;24",
      ";7602161237;25",
    ];
    file("chyby.csv", rows.join("\n"));
    await rest.get("/patients/reimport?fn=chyby.csv");
    rest.app.set("hxToUI" as never, toUi as never);
    const last = said.at(-1)!;
    expect(last.text).toBe("Uložení pacienti: 1, odmietnuté riadky: 4");
    // The whole table once more would write over what was corrected on the cards since.
    expect(last.html).toContain("Opravte tieto riadky a naimportujte súbor, v ktorom sú iba ony:");
    expect(last.html).toContain("napíšte ho s lomkou: riadky 3, 7</li>");
    expect(last.html).toContain("&lt;b&gt;?&quot;: riadok 5</li>");
    expect(last.html).toContain(
      "chýba &quot;Priezvisko&quot;. nie je možné vytvoriť pacienta: riadok 8</li>",
    );
    expect((await rest.models.patient.find()).map(({ code, birthDate }) => [code, birthDate])).toEqual([
      ["251012124", "1925-10-12"],
    ]);
  });

  it("of spreadsheets bring nobody twice, however his number is written", async () => {
    await send({ ...person, gender: "male" });
    await send({ ...person, code: "0101011230", rc: "010101/1230", lastName: "Mladý" });
    // Cells that hold numbers lose their leading zeros: 101011230 has to find the card 0101011230,
    // and 1011230 lacks three and becomes 0001011230. Insurers come as 2500, by name, or as a word
    // for paying oneself. Postcode 1001 becomes 01001 for Novák but stays as it is for the
    // foreigner with the code KARL1-DE.
    const sheet = utils.aoa_to_sheet([
      ["Priezvisko", "rč", "kód", "pohlavie", "zp", "psč", "idOlva"],
      ["Novák", 7602161237, "760216/1237", "muž", 2500, 1001],
      ["Mladý", 101011230, 101011230, "M", "VšZP", 84101],
      ["Nula", 1011230, null, null, "Union", null, "id-of-another-practice"],
      ["Cudzí", null, "karl1-de", "?", "samoplátca", 1001],
    ]);
    file(
      "ludia.xlsx",
      write({ SheetNames: ["A"], Sheets: { A: sheet } }, { type: "buffer", bookType: "xlsx" }),
    );
    // The second round must find the cards that the first one made. Four people in the end mean
    // that no spelling of a number created anybody twice.
    for (let time = 0; time < 2; time++) await rest.get("/patients/reimport?fn=ludia.xlsx");
    const all = await rest.models.patient.find();
    const shown = all.map(({ lastName, code, birthDate, gender, billTo, postcode }) =>
      [lastName, code, birthDate, gender, billTo, postcode].join(" "),
    );
    expect(shown.sort()).toEqual([
      "Cudzí KARL1-DE   0 1001",
      "Mladý 0101011230 2001-01-01 male 25 84101",
      "Novák 7602161237 1976-02-16 male 25 01001",
      "Nula 0001011230 2000-01-01 male 27 ",
    ]);
  });

  it("of spreadsheets make a code the birth number of claims and forms, and take a blank for an empty cell", async () => {
    await send({ ...person, telephone: "0905 1" });
    // The first row has blanks for surname and telephone, which must not overwrite the card. A
    // code that is a birth number also fills `rc`, while KARL1-DE doesn't. The last row has
    // nothing but blanks and is passed over without an error.
    file(
      "medzery.csv",
      "Priezvisko;Kód;zp;telefón\n ;7602161237; ; \nNová;805101/0002; ;\nCudzí;KARL1-DE;0;\n ; ; ; ",
    );
    await rest.get("/patients/reimport?fn=medzery.csv");
    expect(await errors()).toEqual([]);
    const all = await rest.models.patient.find();
    expect(all.map(({ lastName, rc, telephone }) => [lastName, rc, telephone].join(" ")).sort()).toEqual([
      "Cudzí  ",
      "Nová 805101/0002 ",
      "Novák 760216/1237 0905 1",
    ]);
  });

  /** What the import says at its end. */
  async function takeIn(name: string, ...rows: string[]): Promise<string> {
    const said: { text: string; html?: string }[] = [];
    const toUi = rest.app.get("hxToUI" as string);
    const listen = (channel: string, payload: never) => void (channel === "MESSAGE" && said.push(payload));
    rest.app.set("hxToUI" as never, listen as never);
    file(name, rows.join("\n"));
    // The name goes into the query as it is, so the callers have to use plain ASCII names.
    await rest.get(`/patients/reimport?fn=${name}`);
    rest.app.set("hxToUI" as never, toUi as never);
    // The last message is the summary. It has HTML only when there is something to tell besides
    // the counts, so a test that expects the bare text also shows that no row was refused and no
    // column left out.
    return said.at(-1)?.html ?? said.at(-1)?.text ?? "";
  }
  const names = async () =>
    (await rest.models.patient.find())
      .map(({ code, firstName, lastName, telephone }) =>
        [code, firstName, lastName, telephone].join(" ").trim(),
      )
      .sort();

  it("of spreadsheets never give a patient the name of somebody with a mistyped number", async () => {
    await send({ ...person, telephone: "1" });
    await send({ ...person, code: "7652161234", rc: "765216/1234", firstName: "Eva", lastName: "Stará" });
    // Rows 2 and 4 bring a Peter, once in his own cell and once behind the surname, for a number
    // that is Ján's, and both are refused. Row 3 has the right first name, so a new surname is
    // accepted; "EVA" doesn't replace "Eva". In row 5 "J." fits Ján, so the telephone is stored
    // and the name stays whole.
    const said = await takeIn(
      "telefony.csv",
      "Priezvisko;Meno;Rodné číslo;Telefón",
      "Novák;Peter;760216/1237;666",
      "Nová;EVA;765216-1234;777",
      "Novák Peter;;760216/1237;666",
      "Novák;J.;760216/1237;2",
    );
    expect(said).toContain("Uložení pacienti: 2, odmietnuté riadky: 2");
    expect(said).toContain("číslo 760216/1237 už má Ján Novák: riadky 2, 4</li>");
    expect(await names()).toEqual(["7602161237 Ján Novák 2", "7652161234 Eva Nová 777"]);
  });

  it("of spreadsheets give a father neither the birthday of his son nor the number of his wife", async () => {
    const birthDate = "1976-02-16";
    await send({ ...person, birthDate });
    await send({ ...person, code: "EVA1", rc: "765216/1234", firstName: "Eva" });
    await send({ ...person, code: "1005061002", rc: "100506/1002", birthDate: "2010-05-06" });
    // Each of the first three rows mixes two members of the family: the father's number with the
    // son's birthday, then the father's code with the number of his wife and of his son, who has
    // the same name. A matching code or name isn't enough while another field points to another
    // person. Only the last row agrees in everything, so its telephone is the one stored.
    const said = await takeIn(
      "rodina.csv",
      "Kód;Meno;RČ;Dát.nar.;Telefón",
      ";Ján;760216/1237;6.5.2010;666",
      "7602161237;Ján;765216/1234;;666",
      "7602161237;Ján;100506/1002;;666",
      "7602161237;Ján;760216/1237;16.2.1976;1",
    );
    expect(said).toContain("číslo 760216/1237 už má Ján Novák, nar. 16.02.1976: riadok 2</li>");
    expect(said).toContain("číslo 765216/1234 už má Eva Novák: riadok 3</li>");
    expect(said).toContain("číslo 100506/1002 už má Ján Novák: riadok 4</li>");
    const father = { ...person, birthDate, telephone: "1" };
    expect(await rest.models.patient.find({ where: { code: person.code } })).toMatchObject([father]);
  });

  it("of spreadsheets change no name into a poorer one, and no spelling of a number", async () => {
    await send(person);
    // The name comes without accents, in capitals, with titles, with its columns swapped, in one
    // cell and with one accent missing. Five rows of one patient count as one saved. The number
    // without a slash must not change the stored 760216/1237 either.
    const rows = ["NOVAK;JAN", "Novák, PhD.;MUDr. Ján", "Ján;Novák", "Novák Ján;", "Novak;Ján"];
    const list = (...lines: string[]) =>
      takeIn("n.csv", "Priezvisko;Meno;RČ", ...lines.map((line) => `${line};7602161237`));
    expect(await list(...rows)).toContain("Uložení pacienti: 1, odmietnuté riadky: 0");
    expect(await rest.models.patient.find()).toMatchObject([person]);
    await rest.models.patient.destroyAll();
    // The other direction: a card in plain capitals does take the better spelling from the table.
    await send({ ...person, firstName: "JAN", lastName: "NOVAK" });
    await list("Novák;Ján");
    expect(await rest.models.patient.find()).toMatchObject([person]);
  });

  it("of spreadsheets come in by the names that other programs give their columns, and tell which are left out", async () => {
    const said = await takeIn(
      "zoznam.csv",
      "Priezvisko;Meno;Rodné číslo;Dátum narodenia;Ulica;Obec;Poisťovňa;Číslo skrine",
      "Novák;Ján;760216/1237;16.2.1976;Lipová 4;Zvolen;VšZP;12",
      "Cudzí;Karl;;5.3.1980;;;;",
    );
    // The "<" behind the column name shows that the list of left out columns ends there, so the
    // other headings were all understood. The second row is refused because it has neither a
    // number nor a code.
    expect(said).toContain("Uložení pacienti: 1, odmietnuté riadky: 1, vynechané stĺpce: Číslo skrine<");
    const address = { birthDate: "1976-02-16", address: "Lipová 4", city: "Zvolen", billTo: "25" };
    expect(await rest.models.patient.find()).toMatchObject([{ ...person, ...address }]);
    // As our own overview of wrong numbers, which has columns for who reads it.
    const own = ["Teraz Validné;Teraz Kód;Kód;Validné;Adresa;Ulica", "nie;;7602161237;áno;Dubová 1;Iná 2"];
    expect(await takeIn("prehlad.csv", ...own)).toBe(
      "<p>Uložení pacienti: 1, odmietnuté riadky: 0, vynechané stĺpce: Ulica</p>",
    );
    expect(await rest.models.patient.find()).toMatchObject([{ ...address, address: "Dubová 1" }]);
  });

  it("of spreadsheets put titles into their own place, and change none on a card but by their column", async () => {
    const cards = async () =>
      (await rest.models.patient.find())
        .map(({ title, firstName, lastName }) => [title, firstName, lastName].join("|"))
        .sort();
    await send({ ...person, title: "doc." });
    // A title inside a name is split off. For the two new patients it goes to the card, while
    // Novák keeps his "doc." because the table has no column for titles.
    const rows = [
      "Priezvisko;Meno;RČ",
      "Novák;MUDr. Ján;7602161237",
      "Horváth;PhDr. Štefan;650301/3000",
      "MUDr. Hnedý;Peter;800101/0007",
    ];
    await takeIn("tituly.csv", ...rows);
    const all = ["MUDr.|Peter|Hnedý", "PhDr.|Štefan|Horváth", "doc.|Ján|Novák"];
    expect(await cards()).toEqual(all);
    await takeIn("tituly.csv", ...rows);
    expect(await cards()).toEqual(all);
    // Now there is a "Titul" column, so the title may change: "prof." and the "PhD." behind the
    // surname are put together and replace "doc.". The empty cell in the second row removes
    // nothing.
    const said = await takeIn(
      "tituly.csv",
      "Titul;Priezvisko;RČ",
      "prof.;Novák, PhD.;7602161237",
      ";Hnedý;8001010007",
    );
    expect(said).toBe("Uložení pacienti: 2, odmietnuté riadky: 0");
    expect(await cards()).toEqual([...all.slice(0, 2), "prof. PhD.|Ján|Novák"]);
  });

  const addresses = async () =>
    (await rest.models.patient.find())
      .map(({ lastName, address, postcode, city }) =>
        [lastName, address ?? "", `${postcode ?? ""} ${city ?? ""}`.trim()].join(", "),
      )
      .sort();

  it("of spreadsheets keep the number of a house, whatever column it stands in", async () => {
    await send({ ...person, address: "Hlavná 5", city: "Zvolen" });
    // Novák's street and number are what his card already says. In "29. augusta" the leading 29
    // belongs to the name of the street, so the same number in its own column is still added.
    // Without a street the number goes behind the village: "Lúčka 123". The second round must not
    // add any number again.
    const rows = [
      "Priezvisko;RČ;Ulica;Číslo domu;Obec",
      "Novák;7602161237;Hlavná;5;Zvolen",
      "Hnedý;8001010007;29. augusta;29;Nitra",
      "Malá;8051010002;;123;Lúčka",
    ];
    const all = ["Hnedý, 29. augusta 29, Nitra", "Malá, Lúčka 123, Lúčka", "Novák, Hlavná 5, Zvolen"];
    for (const _ of ["once", "twice"]) {
      expect(await takeIn("domy.csv", ...rows)).toBe("Uložení pacienti: 3, odmietnuté riadky: 0");
      expect(await addresses()).toEqual(all);
    }
    // In a column that nobody knows, it is missing, and that says nothing new.
    const said = await takeIn(
      "domy.csv",
      "RČ;Ulica;Dom;Obec",
      "7602161237;HLAVNA;5;Zvolen",
      "8051010002;Lúčka;1;",
    );
    expect(said).toContain("vynechané stĺpce: Dom<");
    expect(await addresses()).toEqual(all);
    // Who has moved lives where the table says.
    await takeIn("domy.csv", "RČ;Ulica;Obec", "7602161237;Hlavná;Nitra", "8051010002;Lúčka 12;");
    expect(await addresses()).toEqual([all[0], "Malá, Lúčka 12, Lúčka", "Novák, Hlavná, Nitra"]);
    await takeIn("domy.csv", "RČ;Ulica;Číslo domu;Obec", "7602161237;Krátka;12 A;Zvolen");
    expect((await addresses()).at(-1)).toBe("Novák, Krátka 12 A, Zvolen");
  });

  it("of spreadsheets change nothing that the card says better", async () => {
    const card = {
      ...{ ...person, code: "15", title: "MUDr. PhD." },
      ...{ address: "Hlavná 123/5", postcode: "97401", city: "Banská Bystrica", telephone: "0905 123 456" },
    };
    await send(card);
    const old = { code: "7109142832", rc: "710914/2832", firstName: "PhDr. Milan", lastName: "Malý" };
    await send(old);
    // Each cell is a poorer form of what the card has: a number with two digits swapped, one title
    // of two, one house number of "123/5", a town in capitals or shortened, a telephone without
    // its leading zero. "nemá" and "-" count as empty. Both patients are reported as saved
    // although nothing on their cards differs.
    const said = await takeIn(
      "horsie.csv",
      "Kód;RČ;Titul;Meno;Ulica;Číslo domu;Obec;PSČ;Telefón",
      "15;760216/1327;MUDr.;Ján;Hlavná;5;BANSKA BYSTRICA;97401;905123456",
      "15;;;MUDr. Ján;ul. Hlavná;;B. Bystrica;;nemá",
      "15;;;;-;;-;-;-",
      "15;;;;HLAVNA;123/5;;",
      "15;;;;;5;Banská Bystrica;",
      "7109142832;;;PhDr. Milan;;;;",
      "7109142832;;PhDr.;Milan;;;;",
    );
    expect(said).toBe("Uložení pacienti: 2, odmietnuté riadky: 0");
    const [first, second] = (await rest.models.patient.find()).sort((a, b) => a.code.localeCompare(b.code));
    expect(first).toMatchObject(card);
    expect(second).toMatchObject(old);
    // His name has it already.
    expect(second!.title).toBeUndefined();
  });

  it("of spreadsheets have the first of two addresses, and fill the gaps of other columns that come twice", async () => {
    // An address is taken as a whole from its first group of columns. The 7 and Nitra of the
    // second group must not be mixed into it, not even where the first lacks a house number. A
    // telephone stands alone, so Novák's empty first cell is filled from the second.
    const said = await takeIn(
      "adresy.csv",
      "Priezvisko;RČ;Ulica;Obec;PSČ;Telefón;Ulica;Číslo;Obec;PSČ;Telefón",
      "Novák;7602161237;Hlavná 1;Zvolen;96001;;;;Nitra;;2",
      "Hnedý;8001010007;Nová;Zvolen;96001;1;Dlhá;7;Nitra;94901;",
    );
    expect(said).toContain("vynechané stĺpce: Ulica, Číslo, Obec, PSČ<");
    expect(await addresses()).toEqual(["Hnedý, Nová, 96001 Zvolen", "Novák, Hlavná 1, 96001 Zvolen"]);
    expect((await rest.models.patient.find()).map(({ telephone }) => telephone).sort()).toEqual(["1", "2"]);
  });

  it("of spreadsheets know a patient by the name that he had, also where only his telephone is new", async () => {
    await send({ ...person, firstName: "Jna" });
    // In the first row "Teraz Meno" agrees with the card, which proves whose row it is, so Jna may
    // become Jana. In the second both names are Peter: that is no change of name, but it doesn't
    // fit the card either, so its telephone is refused.
    const said = await takeIn(
      "opravy.csv",
      "Kód;Meno;Teraz Meno;Telefón",
      "7602161237;Jana;Jna;1",
      "7602161237;Peter;Peter;666",
    );
    expect(said).toContain("už má Jana Novák: riadok 3</li>");
    expect(await names()).toEqual(["7602161237 Jana Novák 1"]);
  });

  it("of spreadsheets lose nobody without a number, and give nobody the number of nobody", async () => {
    // Makes P0 Adam to P6 Gdam in rows 2 to 8. The first four have no usable number and would all
    // fall together if "0" or "nemá" were taken for one. 260105/0000 is accepted for the first who
    // has it, in row 6, and refused to the two after him. With the code MULLER-DE in row 9 that is
    // two saved and eight refused.
    const rows = ["nemá", "0", "-", "000000/0000", "260105/0000", "260105/0000", "260105-0000"].map(
      (rc, place) => `P${place};${"ABCDEFGH"[place]}dam;${rc};`,
    );
    const said = await takeIn(
      "bez.csv",
      "Priezvisko;Meno;RČ;Kód",
      ...rows,
      "Iný;Karl;nemá;MULLER-DE",
      "X;Y;;0",
      "X;Z;;nemá",
    );
    expect(said).toContain("Uložení pacienti: 2, odmietnuté riadky: 8");
    expect(said).toContain("nie je možné vytvoriť pacienta: riadky 2, 3, 4, 5, 10, 11</li>");
    expect(said).toContain("už má Edam P4: riadky 7");
    expect(await names()).toEqual(["2601050000 Edam P4", "MULLER-DE Karl Iný"]);
  });

  it("of spreadsheets find a foreigner and a child under its mother's number by what the list has", async () => {
    await send({ ...person, code: "7602161237-CZ" });
    // Peter comes with Ján's code and gets a temporary one, TMP7602161237CZPETER.
    await send({ ...person, firstName: "Peter", code: "7602161237-CZ" });
    await send({ code: "8855123456-CZ", firstName: "Jiřina", lastName: "Nováková" });
    const said = await takeIn(
      "rc.csv",
      "Priezvisko;Meno;RČ;PSČ;Telefón",
      "Novák;Ján;760216/1237;1001;1",
      "Novák;Peter;760216/1237;;2",
      "Nováková;Jiřina;885512/3456;;3",
    );
    expect(said).toBe("Uložení pacienti: 3, odmietnuté riadky: 0");
    // The list has just birth numbers, yet each row finds its card. Jiřina's number is added to
    // her card, but Peter's isn't, since it is already Ján's. The postcode 1001 stays without a
    // leading zero, as the code ends in -CZ.
    expect(await names()).toEqual([
      "7602161237-CZ Ján Novák 1",
      "8855123456-CZ Jiřina Nováková 3",
      "TMP7602161237CZPETER Peter Novák 2",
    ]);
    const stored = await rest.models.patient.find();
    expect(stored.map(({ firstName, rc, postcode }) => [firstName, rc, postcode]).sort()).toEqual([
      ["Jiřina", "885512/3456", undefined],
      ["Ján", "760216/1237", "1001"],
      ["Peter", undefined, undefined],
    ]);
  });

  it("of spreadsheets know a patient by his birth number where his code of another program is somebody's here", async () => {
    await send(person);
    await send({ code: "12", firstName: "Eva", lastName: "Malá" });
    // Row 2 has Eva's code but Ján's birth number, and the birth number decides. In row 3 the
    // birth number is new, so nothing speaks against the code being Eva's, and the row is refused.
    // Row 6 changes Ján's surname by his birth number and leaves his code, although the table says
    // 15.
    const said = await takeIn(
      "cisla.csv",
      "Kód;Priezvisko;Meno;RČ;Telefón",
      "12;Novák;Ján;760216/1237;1",
      "12;Nový;Peter;800101/0007;2",
      "13;Bez;Anna;999999/9999;3",
      "14;Čísla;Anna;999999/9999;4",
      // Who has married, or taken his own name back, has the birth number that he had.
      "15;Kováč;Ján;760216/1237;5",
    );
    expect(said).toContain("číslo 12 už má Eva Malá: riadok 3</li>");
    expect(said).toContain("číslo 999999/9999 už má Anna Bez: riadok 5</li>");
    expect(await names()).toEqual(["12 Eva Malá", "13 Anna Bez 3", "7602161237 Ján Kováč 5"]);
  });

  it("of spreadsheets make no second card for who has another number by now, and one for a son of his father's name", async () => {
    // The two named Kráľ were born on the same day and month, but in 1955 and 1985, so they are
    // father and son and get a card each. The last row has no number and could be either of them,
    // so it is refused each time.
    const rows = [
      "Priezvisko;Meno;RČ;Dát.nar.;Telefón",
      // Two digits changed places.
      "OPRAVENY;Ing. Milan;710914/2823;;1",
      // Another number, on the same day.
      "Malá;Eva;805101/0002;;1",
      // A mistake in the month.
      "Nová;Jana;765316/1233;;1",
      "Kráľ;Ján;550722/1236;;1",
      "Kráľ;Ján;850722/1239;;1",
      "Kráľ;Ján;;;1",
    ];
    const all = ["5507221236 Ján Kráľ 1", "8507221239 Ján Kráľ 1"];
    expect(await takeIn("pacienti.csv", ...rows)).toContain("Uložení pacienti: 5, odmietnuté riadky: 1");
    // Changes a card as a user would who mends a wrong number, with telephone "2" to mark it. If
    // the old table then writes over it, the telephone is "1" again.
    const correct = async (code: string, rc: string, birthDate: string, extra: object = {}) => {
      const [card] = await rest.models.patient.find({ where: { code } });
      await rest.models.patient.updateAttributes(card!.id, {
        ...{ code: rc.replace("/", ""), rc, birthDate, telephone: "2" },
        ...extra,
      });
    };
    await correct("7109142823", "710914/2832", "1971-09-14", { firstName: "Milan", lastName: "Opravený" });
    await correct("8051010002", "805101/1234", "1980-01-01");
    // A birthday may also be stored as a moment: 23:00 UTC on the 15th is midnight of the 16th an
    // hour further east. The message below has to name the 16th.
    await correct("7653161233", "765216/1233", "1976-02-15T23:00:00.000Z");
    const said = await takeIn("pacienti.csv", ...rows);
    expect(said).toContain("Uložení pacienti: 2, odmietnuté riadky: 4");
    expect(said).toContain("Milan Opravený, nar. 14.09.1971, už má číslo 710914/2832: riadok 2</li>");
    expect(said).toContain("Eva Malá, nar. 01.01.1980, už má číslo 805101/1234: riadok 3</li>");
    expect(said).toContain("Jana Nová, nar. 16.02.1976, už má číslo 765216/1233: riadok 4</li>");
    // The same person with the names in order, with swapped columns and in one cell. Each time the
    // wrong number must lead to the corrected card and not to a second one.
    for (const row of [
      "Opravený;Milan;710914/2823",
      "Milan;Opravený;710914/2823",
      "Opravený Milan;;710914/2823",
    ])
      expect(await takeIn("stlpce.csv", "Priezvisko;Meno;RČ", row)).toContain("už má číslo 710914/2832");
    expect(await names()).toEqual([
      all[0],
      "7109142832 Milan Opravený 2",
      "7652161233 Jana Nová 2",
      "8051011234 Eva Malá 2",
      all[1],
    ]);
  });

  it("of spreadsheets can give a patient a new code", async () => {
    const { body: id } = await send(person);
    // "teraz kod" finds the card and "kod" is what it gets. The id stays the same, so whatever
    // refers to the patient still does.
    file("kody.csv", "kod;teraz kod\nNEW1;7602161237");
    await rest.get("/patients/reimport?fn=kody.csv");
    expect(await rest.models.patient.find()).toMatchObject([{ id, code: "NEW1", lastName: "Novák" }]);
  });

  it.each([
    ["x.txt", "", 'nepodporovaný typ súboru "x.txt"'],
    ["x.csv", "a;b\n1;2", 'nesprávny formát súboru "x.csv"'],
    ["x.xlsx", "PK\u0003\u0004 cut off", 'napodarilo sa naimportovať súbor "x.xlsx"'],
    ["missing.csv", undefined, 'napodarilo sa naimportovať súbor "missing.csv"'],
  ])("that can't be imported are refused: %s", async (name, content, message) => {
    // The row without content leaves the file unwritten, which is the case of a name that doesn't
    // exist.
    if (content !== undefined) file(name, content);
    const { status, body } = await rest.get(`/patients/reimport?fn=${name}`);
    expect([status, body.error.message]).toEqual([422, message]);
  });

  it("may end with a blank a million rows below, and have empty rows", async () => {
    const row = (at: number, ...cells: string[]) =>
      `<Row ss:Index="${at}">${cells.map((text) => `<Cell><Data ss:Type="String">${text}</Data></Cell>`).join("")}</Row>`;
    // 1048576 rows and 16384 columns are the limits of a sheet, so a single blank in the last
    // corner spans more than 17 thousand million cells. A reader that fills the whole range would
    // never finish. Row 3 is absent, and the error must still name row 4.
    const table = [
      row(1, "Priezvisko", "Meno", "Kód", "zp:25"),
      row(2, "Nová", "Eva", "EVA1"),
      row(4, "Bez", "Mena"),
      row(1_048_576, " ").replace("<Cell>", '<Cell ss:Index="16384">'),
    ];
    const schema = "urn:schemas-microsoft-com:office:spreadsheet";
    const sheet = `<Worksheet ss:Name="A"><Table>${table.join("")}</Table></Worksheet>`;
    file(
      "blank.xls",
      `<?xml version="1.0"?><Workbook xmlns="${schema}" xmlns:ss="${schema}">${sheet}</Workbook>`,
    );
    expect((await rest.get("/patients/reimport?fn=blank.xls")).status).toBe(204);
    expect(await rest.models.patient.find()).toMatchObject([{ lastName: "Nová", billTo: "25" }]);
    expect((await errors())[0]).toMatchObject({ ref: { lastName: "Bez", "@rowIdx": 4 } });
  });

  it("are read as workbook or text, in the encodings that are in use", async () => {
    const sheet = utils.aoa_to_sheet(
      [
        ["Priezvisko", "dat.nar.", null, "psc"],
        ["Ľalík", new Date(Date.UTC(1976, 1, 16)), null, 84101],
      ],
      { UTC: true },
    );
    // A formula is read by its stored result. Its column has no heading, so the 2 is in the raw
    // row but not in the document.
    sheet["C2"] = { t: "n", f: "1+1", v: 2 };
    const book = { SheetNames: ["A"], Sheets: { A: sheet } };
    for (const bookType of ["xlsx", "xls"] as const) {
      file(`a.${bookType}`, write(book, { type: "buffer", bookType }));
      const rows = await readSheet(join(tmp, `a.${bookType}`), `a.${bookType}`);
      expect(rows).toEqual([
        ["Priezvisko", "dat.nar.", undefined, "psc"],
        ["Ľalík", new Date(Date.UTC(1976, 1, 16)), 2, 84101],
      ]);
      expect(readRow(rows![1]!, readHeader(rows![0]!).defs)?.document).toEqual({
        lastName: "Ľalík",
        birthDate: "1976-02-16",
        postcode: "84101",
      });
    }
    // "Ľalík" as a Slovak Windows writes it.
    file("cp.csv", "priezvisko\r\n\xbcal\xedk", "latin1");
    expect(await readSheet(join(tmp, "cp.csv"), "cp.csv")).toEqual([["priezvisko"], ["Ľalík"]]);
  });

  it("of spreadsheets lose one letter where one is broken, and none on the card", async () => {
    await send(person);
    const rows = [
      "Priezvisko;Meno;RČ;Mesto",
      "Nová!k;Ján;760216/1237;Žilina",
      "Hruška;Ľubomír;650301/3000;Ná!mestovo",
    ];
    // Only the first byte of "á" is left.
    const broken = Buffer.from(rows.join("\n")).toString("latin1").replaceAll("\xa1!", "");
    file("pol.csv", broken, "latin1");
    await rest.get("/patients/reimport?fn=pol.csv");
    const stored = await rest.models.patient.find();
    // The file is still read as UTF-8, with one replacement character for the broken letter.
    // Novák's card has the whole surname and keeps it; the new card has nothing better for its
    // town.
    expect(
      stored.map(({ firstName, lastName, city }) => [firstName, lastName, city].join(" ")).sort(),
    ).toEqual(["Ján Novák Žilina", "Ľubomír Hruška N\ufffdmestovo"]);
  });
});

// The columns are the header, one row and the document expected from it. With 1.1.2002 beside it,
// 251012124 gets its zero back: 0251012124 has month 51, a woman's January of 2002. With
// 12.10.1925 it stays at nine digits. Impossible dates are dropped without losing the rest of the
// row.
it.each<[string, Cell[], Cell[], object | undefined]>([
  ["a default value", ["zp:25", "meno"], [null, "Ján"], { billTo: "25", firstName: "Ján" }],
  [
    "an action with its parameters",
    ["meno", "akcia"],
    ["Ján", "tlač:a:b"],
    { firstName: "Ján", _action: { action: "tlač", params: ["a", "b"] } },
  ],
  ["no action", ["meno", "akcia"], ["Ján", "nic"], { firstName: "Ján" }],
  ["a day that does not exist", ["meno", "dat.nar."], ["Ján", "31.2.1980"], { firstName: "Ján" }],
  ["the month in the day's place", ["meno", "dat.nar."], ["Ján", "2.16.1980"], { firstName: "Ján" }],
  ["a day as programs write it", ["dat.nar."], ["1976-02-16"], { birthDate: "1976-02-16" }],
  [
    "a number whose slash stands beside",
    ["kod", "rc"],
    [251012124, "251012/124"],
    { code: "251012124", rc: "251012/124" },
  ],
  [
    "a number that may be of two people, one of them born on its day",
    ["rc", "Dátum narodenia"],
    [251012124, "1.1.2002"],
    { rc: "0251012124", birthDate: "2002-01-01" },
  ],
  [
    "the other one",
    ["rc", "dat.nar."],
    [251012124, "12.10.1925"],
    { rc: "251012124", birthDate: "1925-10-12" },
  ],
  ["sexes of any spelling", ["pohlavie"], ["Žena"], { gender: "female" }],
  ["an insurer by name", ["zp"], ["Všeobecná zdravotná poisťovňa, a. s."], { billTo: "25" }],
  ["another one", ["zp"], ["Dôvera ZP"], { billTo: "24" }],
  ["none", ["zp"], ["žiadna"], { billTo: "0" }],
  [
    "both numbers of a house",
    ["Orientačné číslo", "Súpisné číslo", "ulica"],
    [5, 123, "Hlavná"],
    { address: "Hlavná 123/5" },
  ],
  [
    "one of them behind the street",
    ["ulica", "popisné číslo", "č. domu"],
    ["Hlavná 5", 123, "5"],
    { address: "Hlavná 123/5" },
  ],
  [
    "a whole address",
    ["adresa", "č. domu"],
    ["Hlavná 123/5, Zvolen", "5"],
    { address: "Hlavná 123/5, Zvolen" },
  ],
  [
    "a number that is no house's",
    ["ulica", "mesto", "číslo"],
    ["Hlavná", "Nitra", 7],
    { address: "Hlavná", city: "Nitra" },
  ],
  [
    "a new number of a house",
    ["ulica", "Teraz Ulica", "číslo domu", "Teraz Číslo domu"],
    ["Hlavná", "Hlavná", 6, 5],
    { address: "Hlavná 6" },
  ],
  [
    "another number behind the street",
    ["ulica", "súpisné číslo"],
    ["Hlavná 12", 500],
    { address: "Hlavná 500/12" },
  ],
  [
    "the number behind its village",
    ["mesto", "číslo domu"],
    ["Lúčka 12", 12],
    { city: "Lúčka 12", address: "Lúčka 12" },
  ],
  [
    "a column for the titles behind a name",
    ["titul", "meno", "titul"],
    ["MUDr.", "Ján", "PhD."],
    { title: "MUDr. PhD.", firstName: "Ján" },
  ],
  [
    "titles in two columns",
    ["titul", "priezvisko"],
    ["PhD.", "prof. MUDr. Malá, MPH"],
    { title: "prof. MUDr. PhD. MPH", lastName: "Malá" },
  ],
  ["a house number and no place", ["meno", "číslo domu"], ["Ján", 6], { firstName: "Ján" }],
  ["nothing new", ["meno", "Teraz Meno", "id_"], ["Ján", "Ján", "x"], undefined],
])("a row with %s", (_what, header, row, document) => {
  // A row that brings nothing new gives no document, hence the `?.` and the undefined in the last
  // case.
  expect(readRow(row, readHeader(header).defs)?.document).toEqual(document);
});
