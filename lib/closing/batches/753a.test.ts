/*
 * Checks that BulkBuilder753a puts the reason and the sender from the od section on the rows of a
 * visit, and that it tells what is missing there. The visits belong to javor, and od() builds the
 * section from a reason, the sender's codes and a day.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type SectionDraft, section, vd, vv } from "../../../test/builders.ts";
import { claimsRun, filesOf, findingsOf, javor, person, visit } from "../../../test/claims.ts";
import { BulkBuilder753a } from "./753a.ts";

beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 3, 2), toFake: ["Date"] }));
afterEach(() => vi.useRealTimers());

const novak = person("Novák", "Ján");
const ekg = [vd("I10"), vv("5702", {}, 1)];
/** Why the patient came; from a doctor with his codes and the day. */
const od = (reason: string, ids = {}, datum?: string): SectionDraft =>
  section("od", {
    reason: [reason, { propValue: reason, ...ids }],
    ...(datum !== undefined && { datum: ["", { propValue: datum }] }),
  });
/**
 * These codes become props of the reason field. In the row the practice, idPzs, stands before the
 * doctor, id.
 */
const vrbova = { id: "A91001001", idPzs: "P91000001101" };

test("specialists name the sender in each line", async () => {
  const batch = new BulkBuilder753a(claimsRun());
  const huber = person("Huber", "Anna", { code: "1234567890-AT", gender: "female", billTo: "27" });
  const central = section("pl", {
    id: ["[1] Vakcína", { id: "1", propSpUhr: "A" }],
    qty: "1",
    typ: ["Centrálny nákup ZP", { propValue: "P" }],
  });
  // The first visit names a sender and a day: 23:00 UTC on 1 March is written as the local
  // 20260302. The second has only a reason, which both of its rows repeat while the sender's
  // fields stay empty.
  for (const item of [
    visit("9. 8:00", novak, [od("O", vrbova, "2026-03-01T23:00:00Z"), ...ekg, central], { ownerId: javor }),
    visit("10. 8:00", novak, [od("K"), ...ekg, vv("1", {}, 1)], { ownerId: javor }),
    visit("10. 8:00", huber, [od("A"), ...ekg], { ownerId: javor }),
  ])
    await batch.addHr(item);
  expect(await filesOf(batch)).toEqual({
    "davka-101-753a-N-25.001": [
      "N|753a|90001020|20260402|1|3|0|0|2500|",
      "P90001|P90001020101|A90002001|1.00|202603|845||EUR|",
      "1|09|7602161237|Novak Jan|I10|5702|1|||P|180||C1|1.00|0.00||O|P91000001101|A91001001|||M|20260302||||||",
      "2|10|7602161237|Novak Jan|I10|5702|1||||180||||||K|||||M|||||||",
      "3|10|7602161237|Novak Jan|I10|1|1||||80||||||K|||||M|||||||",
    ].join("\r\n"),
    "davka-101-753a-E-27.001": [
      "E|753a|90001020|20260402|1|1|0|0|2700|",
      "P90001|P90001020101|A90002001|1.00|202603|845||EUR|",
      "1|10||Huber Anna|I10|5702|1||||160||||||A|||AT|1234567890|F|||||||",
    ].join("\r\n"),
  });
  // A reason such as K or A needs neither a doctor nor a day, so nothing is told.
  expect(findingsOf(batch)).toEqual([]);
  expect(batch.toDataFile().columnLabels?.data).toHaveLength(28);
});

// The last member lists the findings in their order, repeated ones included: reason V is told
// twice.
test.each([
  ["no reason", [], ["chýba typ odosielateľa! (sekcia OD) | 1", "chýba sekcia OD | 1"]],
  [
    "a slip of the general practitioner",
    [od("V")],
    Array(2).fill('špecialista nemôže mať v sekcii OD dôvod V ("na základe výmenného lístku") | 1'),
  ],
  [
    "a sender without a practice and a day",
    [od("O", { id: "A1" }, "")],
    [
      "chýba dátum odoslania lekárom alebo je v nesprávnom formáte | dátum odoslania lekárom chýba alebo je v nesprávnom formáte",
      "v sekcii OD musí byť vyplnený lekár zaradený do PZS | 1",
      "v sekcii OD musí byť vyplnený dátum | 1",
      "v sekcii OD musí byť vyplnený lekár zaradený do PZS | 1",
    ],
  ],
])("%s is told", async (_what, sections, expected) => {
  const batch = new BulkBuilder753a(claimsRun());
  // The od section comes before the diagnosis and performance, which are the same in each case, so
  // the findings depend on it alone.
  await batch.addHr(visit("9. 8:00", novak, [...sections, ...ekg], { ownerId: javor }));
  await batch.finito();
  // Cuts out the day and the patient, and keeps the row number behind them.
  expect(findingsOf(batch).map((finding) => finding.replace(/ \| 09.* nar\. 76 /, ""))).toEqual(expected);
});
