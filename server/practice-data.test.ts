/*
 * Imports small patient files into a started clinical application and compares what is stored
 * afterwards. Before each test the database is emptied, the note of an unfinished import is
 * removed, and the folder gets the files 1, 2 and 3. Tests then change files, note or stored
 * patients to imitate an interruption, a second card of one person or a full disk, and import
 * again. The configured value of when decides between an import that happens once and one that is
 * repeated at every start.
 */
import fs, { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { hr, vd } from "../test/builders.ts";
import { type ClinicalApp, doctor, startClinicalApp } from "../test/clinical-app.ts";
import { importPatients } from "./practice-data.ts";

let rest: ClinicalApp;
let folder: string;
let note: string;

beforeAll(async () => {
  rest = await startClinicalApp();
  folder = rest.app.olvaPath("patients");
  note = rest.app.olvaPath("patient-import.txt");
});
afterAll(() => rest.close());
beforeEach(async () => {
  // All three models are emptied, because a first import without a note begins only when no
  // patient is stored.
  await clear();
  for (const path of [folder, note]) rmSync(path, { recursive: true, force: true });
  mkdirSync(folder);
  write("1", ["a"]);
  write("2", ["b", "c"], ["x", "y"]);
  write("3", ["d"]);
  importWhen(1);
});

const clear = async () => {
  const { patient, hr, appointment } = rest.models;
  await Promise.all([patient, hr, appointment].map((model) => model.destroyAll()));
};
/**
 * 1 imports once and keeps a note of the files done; another number, such as 2, imports at each
 * call and writes no note.
 */
const importWhen = (when: number) =>
  rest.app.set("qz", { ...rest.app.get("qz"), patientImport: { when, source: folder } });

const time = "2026-01-01T10:00:00.000Z";
/**
 * The builder's id and patientId are dropped: in a file, a record belongs to the patient around
 * it.
 */
const record = (summary: string) => {
  const { id: _id, patientId: _patientId, ...draft } = hr(vd("I10"));
  return { ...draft, ownerId: doctor, time, state: 1, summary };
};
const booking = (title: string) => ({ title, type: "K", start: time, end: time });
/**
 * The code is also the file's name, so two files with the same code need a rename between the
 * calls.
 */
const write = (code: string, summaries: string[], titles: string[] = [], fields: object = {}) => {
  const related = { hrs: { data: summaries.map(record) }, appointments: { data: titles.map(booking) } };
  writeFileSync(
    join(folder, `${code}.json`),
    JSON.stringify({ code, lastName: `File ${code}`, ...fields, __: related }),
  );
};

it("an import that was cut off goes on: everything is there once, with what doctors wrote meanwhile", async () => {
  const { patient, hr, appointment } = rest.models;
  // One line for each record and appointment, led by its patient's code and name. A duplicate, a
  // loss or a wrong owner shows up as a different list.
  const stored = async () => {
    const people = new Map(
      (await patient.find()).map(({ id, code, lastName }) => [id, `${code} ${lastName}`]),
    );
    const of = (id: string | null | undefined) => people.get(id ?? "");
    const records = (await hr.find()).map(({ patientId, summary }) => `${of(patientId)}: ${summary}`);
    const booked = (await appointment.find()).map(({ ref, title }) => `${of(ref?.patientId)}: ${title}`);
    return [...records, ...booked].sort();
  };
  // As a kill in the middle of the second file leaves it. Then the folder was away for a day.
  writeFileSync(note, "1.json\n");
  // The name differs from the "File 2" of the file, which shows that going on leaves a stored
  // patient's fields alone.
  const { id: patientId } = await patient.create({ code: "2", lastName: "Mended" });
  await hr.create({ ...record("b"), patientId });
  await appointment.create({ ...booking("x"), ref: { source: "calendar", patientId } });
  const typed = await patient.create({ code: "3", lastName: "Typed" });
  for (const [id, summary] of [
    [patientId, "new"],
    [typed.id, "own"],
  ] as const)
    await hr.create({ ...record(summary), time: "2026-02-01T10:00:00.000Z", patientId: id });

  expect(await importPatients(rest.app)).toBe(true);
  // Nothing of file 1 is here: the note names it as done, so it is skipped although its patient
  // was never stored.
  const all = [
    "2 Mended: b",
    "2 Mended: c",
    "2 Mended: new",
    "2 Mended: x",
    "2 Mended: y",
    "3 Typed: d",
    "3 Typed: own",
  ];
  expect(await stored()).toEqual(all);
  expect(existsSync(note)).toBe(false);
  // The note is gone and there are patients, so nothing is left to import.
  expect(await importPatients(rest.app)).toBe(false);
  expect(await stored()).toEqual(all);
});

it("brings the records of both cards that another program keeps of one person, also at every start", async () => {
  const { patient, hr } = rest.models;
  const summaries = async () => (await hr.find()).map(({ summary }) => summary).sort();
  const card = (name: string, rc: string, ...records: string[]) => {
    write("4", records, [], { rc });
    renameSync(join(folder, "4.json"), join(folder, `${name}.json`));
  };
  // Both files carry code 4 and share the record "both", which has to be stored once. The empty rc
  // of the second must not wipe out that of the first.
  card("4a", "760216/1237", "first", "both");
  card("4b", "", "second", "both");
  const all = ["a", "b", "both", "c", "d", "first", "second"];
  for (const when of [1, 2, 2]) {
    importWhen(when);
    await importPatients(rest.app);
    expect(await summaries()).toEqual(all);
    // One of the cards is often half empty.
    expect(await patient.find({ where: { code: "4" } })).toMatchObject([{ rc: "760216/1237" }]);
  }

  // Cut off behind the first card, and in the middle of the second.
  importWhen(1);
  // In the first round the record "second" is deleted, as if 4b had not been started; in the other
  // it is already stored. Either way 4b is read again and must add only what is missing.
  for (const cutBehind of ["first", "second"]) {
    await clear();
    await importPatients(rest.app);
    const [{ id } = { id: "" }] = await patient.find({ where: { code: "4" } });
    // The id behind the tab tells the resumed import that this patient was already brought, so the
    // second card joins him. Files 1 to 3 need no id, as no other card shares their patients.
    writeFileSync(note, `1.json\t\n2.json\t\n3.json\t\n4a.json\t${id}\n`);
    if (cutBehind === "first") await hr.destroyAll({ summary: "second" });
    await importPatients(rest.app);
    expect(await summaries()).toEqual(all);
  }
});

it("keeps a mother and the child under her number apart, also at the next starts", async () => {
  const { patient, hr } = rest.models;
  write("4", ["anafylaxia"], [], { firstName: "Jana" });
  renameSync(join(folder, "4.json"), join(folder, "4-a.json"));
  // "4-a.json" sorts before "4.json", so the mother comes first and keeps number 4, while the
  // child gets TMP4JAN.
  write("4", ["neguje alergie"], [], { firstName: "Ján", birthDate: "2020-01-05" });
  for (const when of [1, 2, 2]) {
    importWhen(when);
    await importPatients(rest.app);
    const cards = await patient.find({ where: { code: ["4", "TMP4JAN"] } });
    const stored = await Promise.all(
      cards.map(async ({ id, code }) => {
        const records = await hr.find({ where: { patientId: id } });
        return [code, ...records.map(({ summary }) => summary)].join(" ");
      }),
    );
    expect(stored.sort()).toEqual(["4 anafylaxia", "TMP4JAN neguje alergie"]);
    // Files 1 to 3, the mother and the child make 5; a sixth would be a card created twice.
    expect(await patient.find()).toHaveLength(5);
  }
  // His card gets the number that he has meanwhile.
  const [child] = await patient.find({ where: { code: "TMP4JAN" } });
  // The new birth date is midnight of 5 January 2020 in a zone one hour ahead of UTC, the same day
  // that the file gives.
  await patient.updateAttributes(child!.id, { code: "2001050007", birthDate: "2020-01-04T23:00:00.000Z" });
  await importPatients(rest.app);
  expect(await patient.find()).toHaveLength(5);
  expect(await patient.findById(child!.id)).toMatchObject({ code: "2001050007" });
});

it("leaves a mother her number, also when the child that has it comes first", async () => {
  // The digits 76 52 16 mean 16 February 1976, with 50 added to the month for a woman. That is
  // Jana's birthday and not Ján's, and hasLentNumber moves a file with such a mismatch to the end
  // of the list.
  const code = "7652161234";
  for (const [file, firstName, birthDate] of [
    ["4-a", "Ján", "2020-01-05"],
    ["4-b", "Jana", "1976-02-16"],
  ] as const) {
    write(code, [firstName], [], { firstName, birthDate, rc: "765216/1234" });
    renameSync(join(folder, `${code}.json`), join(folder, `${file}.json`));
  }
  for (const when of [1, 2]) {
    importWhen(when);
    await importPatients(rest.app);
    // Only the two files of this test have a first name, so the filter leaves out patients 1 to 3.
    const cards = (await rest.models.patient.find()).filter(({ firstName }) => firstName);
    expect(cards.map(({ firstName, rc }) => [firstName, rc]).sort()).toEqual([
      ["Jana", "765216/1234"],
      ["Ján", undefined],
    ]);
  }
});

it("passes over a file that can't be read, and begins only where there is nobody", async () => {
  // The name sorts first, so the failure comes before the sound files. It is noted as done like
  // them, and the import still ends with true.
  writeFileSync(join(folder, "0.json"), "{");
  expect(await importPatients(rest.app)).toBe(true);
  expect((await rest.models.patient.find()).map(({ code }) => code).sort()).toEqual(["1", "2", "3"]);
  expect(existsSync(note)).toBe(false);
});

it("stops when the disk is full, and goes on at the next start", async () => {
  const codes = async () => (await rest.models.patient.find()).map(({ code }) => code).sort();
  // Taken before the spy is set, so that the mock can hand out real figures.
  const stats = fs.statfsSync(folder);
  let writes = 0;
  vi.spyOn(fs, "statfsSync").mockImplementation(() => {
    // Counts the questions about free space: the first three get the real figures, and from the
    // fourth on no block is available.
    writes += 1;
    return (writes < 4 ? stats : { ...stats, bavail: 0 }) as never;
  });
  // Modules that import statfsSync by name see the replacement only after this call, and the real
  // function only after the second one.
  syncBuiltinESMExports();
  await importPatients(rest.app);
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  expect(await codes()).not.toContain("3");
  // The note was kept when the import stopped, so this call goes on although patients are stored
  // already.
  await importPatients(rest.app);
  expect(await codes()).toEqual(["1", "2", "3"]);
  expect(existsSync(note)).toBe(false);
});
