/*
 * Builds the sheets twice, from no patients at all and from the cast of the demo practice. For the
 * cast, the expected contents are worked out a second time from the raw records, without the
 * queries: one table says who stands in a sheet and why the others don't, another which counts a
 * sheet has to add up to. A change in the demo cast may therefore need new names here.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { buildCast, type DemoPatient } from "../../../demo/cast.ts";
import type { content } from "../../../demo/records.ts";
import { buildOverviews } from "../../../test/overviews.ts";

// The looked-back periods and the expected ends below are tied to this day.
vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-05-13T10:00:00") });
const root = mkdtempSync(join(tmpdir(), "olva-overviews-"));
afterAll(() => rmSync(root, { recursive: true }));

it("has every sheet before the first patient", async () => {
  const folder = join(root, "empty");
  const sheets = await buildOverviews(folder, [], (...names) => join(folder, ...names.map(String)));
  // The sheet of months is set apart because it has rows even without patients, at least the one
  // for the whole year with a zero.
  const { "Body po mesiacoch": months, ...others } = sheets;
  expect(months!.at(-1)).toMatchObject({ Mesiac: "Rok", Spolu: 0 });
  expect(Object.values(others)).toEqual(Array(16).fill([]));
});

describe("the demo practice", () => {
  const cast = buildCast();
  // Sections of one kind from all records of a patient except the cancelled ones, which have state
  // 2.
  const sectionsOf = (patient: DemoPatient, code: string) =>
    patient.__.hrs.data
      .filter(({ state }) => state !== 2)
      .flatMap(({ data }) => (data as ReturnType<typeof content>)[code] ?? []);
  const has = (patient: DemoPatient, codes: string[], ids: RegExp) =>
    codes.some((code) =>
      sectionsOf(patient, code).some(({ value }) => ids.test(String(value["id"]?.props?.["id"]))),
    );

  type Reason = (patient: DemoPatient) => boolean;
  // One end of capitation is enough to count as not ours, so a patient in the cast who left and
  // came back would be judged wrongly.
  const isNotOurs: Reason = (patient) =>
    sectionsOf(patient, "kp").length === 0 || sectionsOf(patient, "xkp").length > 0;
  const neverHad =
    (codes: string[], ids: RegExp): Reason =>
    (patient) =>
      !has(patient, codes, ids);
  // Looks at the form alone, six digits, a slash and four digits, and not at the check sum.
  const hasRightNumber: Reason = ({ rc }) => /^\d{6}\/\d{4}$/.test(String(rc));
  const wasBornBefore1954: Reason = ({ birthDate }) => /^19[345]/.test(String(birthDate));

  /** Who stands in the sheet, and why nobody else does. */
  const table: [sheet: string, names: string, ...reasons: Reason[]][] = [
    ["Problémové RC", "Kovaľčuk Lieskovcová Neznámy Nováková", hasRightNumber, wasBornBefore1954],
    ["Lab.výsledky", "Topoľ", (patient) => sectionsOf(patient, "b-lv").length === 0],
    ["Preventívky", "Breza Bršlen Dubový Ibišová Lipnická Púpavová Skorocel Višňová", isNotOurs],
    ["FOB", "Ibišová", neverHad(["vv"], /^(159|90130X)/)],
    ["Hypertonici", "Bršlen Dubový Ibišová", isNotOurs, neverHad(["td", "vd"], /^I1[01]/)],
    ["POCT-INR", "Ibišová", isNotOurs, neverHad(["td"], /^I(26|47|48)/)],
    ["Lipidémia", "Ibišová", neverHad(["td"], /^E78/)],
    ["Tetanus", "Breza Bršlen Dubový Ibišová Lipnická Púpavová Skorocel Višňová", isNotOurs],
    ["Pomôcky - príprava", "Bršlen", neverHad(["vd"], /^U99/)],
  ];
  let sheets: Awaited<ReturnType<typeof buildOverviews>>;
  beforeAll(async () => {
    sheets = await buildOverviews(join(root, "cast"), cast);
  });

  // The reasons are the remaining items of a table row; the title uses the first two.
  it.each(table)("has in %s: %s", (sheet, names, ...reasons) => {
    const codes = new Set(sheets[sheet]!.map((row) => row["Kód"] ?? row["Teraz Kód"]));
    const listed = cast.filter(({ code }) => codes.has(code));
    // Surnames are sorted by character codes, not by the Slovak alphabet, and the names in the
    // table must follow that. Patients with the same surname appear once.
    expect([...new Set(listed.map(({ lastName }) => lastName))].sort().join(" ")).toBe(names);
    for (const patient of cast) {
      const isMissing = reasons.some((reason) => reason(patient));
      // Works in both directions: a patient with a reason must be missing, one without must be
      // listed. The surname is compared along with it so that a failure shows whose row is wrong.
      expect([patient.lastName, codes.has(patient.code)]).toEqual([patient.lastName, !isMissing]);
    }
  });

  /** What sheets of sums add up, from the days since which they look back. */
  const sums: [sheet: string, column: string, code: string, since: string, until?: string, ids?: RegExp][] = [
    ["Výkony po dňoch", "Počet", "vv", "2026-01-01"],
    ["Predp.lieky", "Kusov", "r", "2025-01-01"],
    ["Výkon užívateľa", "Počet pacientov", "vv", "2026-04-01", "2026-05-01"],
    ["Respiračné hlásenie", "Celkom", "vd", "2024-05-01", undefined, /^J0/],
    ["Vykonané očkovanie obyvateľstva", "Celkom", "oc", "2024-05-01"],
  ];
  // The bounds are compared as texts. A time such as 2026-01-01T08:00 is longer than 2026-01-01
  // and so greater, which lets the first day in; the end is the day after the last one counted.
  it.each(sums)("adds up everybody in %s", (sheet, column, code, since, until = "2026-05-14", ids = /./) => {
    const done = cast.flatMap((patient) =>
      patient.__.hrs.data
        .filter(({ state, time }) => state !== 2 && String(time) > since && String(time) < until)
        .flatMap(({ data }) => (data as ReturnType<typeof content>)[code] ?? [])
        .filter(({ value }) => ids.test(String(value["id"]?.props?.["id"])))
        .map(({ value }) => Number(value["count"]?.value ?? value["qty"]?.value ?? 1)),
    );
    const total = (numbers: number[]) => numbers.reduce((sum, number) => sum + number, 0);
    // Keeps the comparison from passing as zero against zero.
    expect(done.length).toBeGreaterThan(0);
    expect(total(sheets[sheet]!.map((row) => Number(row[column])))).toBe(total(done));
  });
});
