/*
 * Checks the lines and errors that BulkBuilder799a makes from the logs of patients. logOf turns
 * short entries into log events, and report hands over the events of March together with the whole
 * log. The tests then compare files, rows and findings, all under a fixed date.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { claimsRun, filesOf, findingsOf, javor, person } from "../../../test/claims.ts";
import type { LogEvent } from "../types.ts";
import { BulkBuilder799a } from "./799a.ts";

// Months count from 0, so 3 is April and the header says 20260402. With Date alone faked, timers
// still run and awaited work isn't held up.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 3, 2), toFake: ["Date"] }));
afterEach(() => vi.useRealTimers());

const care = { dispenzarizacia: 1, ok: "M", frekvencia: "3", dlzka: "0" };

/** The log of one patient: what was written on which day. */
function logOf(
  code: string,
  ...entries: [day: string, s: "td" | "xtd", id: string, section: object, ownerId?: string][]
) {
  // The index is counted over all entries before report filters them, so baseIdx still gives the
  // event's place in the whole log.
  return entries.map(([day, s, id, section, ownerId = javor], baseIdx): LogEvent => {
    const time = `${day}T09:00:00Z`;
    const hr = { _id: `hr${baseIdx}`, code, billTo: "25" };
    return {
      s,
      d: time,
      dHr: time,
      zp: "25",
      ownerId,
      section: { id, ...section },
      hr,
      baseIdx,
    };
  });
}

async function report(batch: BulkBuilder799a, data: ReturnType<typeof person>, log: LogEvent[]) {
  // January stays out of the events but in the log: the inclusion of 5 January gives no line, yet
  // makes that of 2 March a change, "O".
  const events = log.filter(({ d }) => d.startsWith("2026-03"));
  await batch.addEvents({ id: data._id, data }, "state", events, log);
}

test("inclusions into dispensary care and exclusions from it", async () => {
  const batch = new BulkBuilder799a(claimsRun());
  const novak = person("Novák", "Ján");
  await report(
    batch,
    novak,
    logOf(
      novak.code ?? "",
      ["2026-01-05", "td", "I20.0", care],
      [
        "2026-03-02",
        "td",
        "I20.0",
        { ...care, text: "po&nbsp;infarkte, stabilný", from: "2026-03-01T23:00:00Z" },
      ],
      ["2026-03-03", "td", "I20.0", care, "A90001020@P90001020101"],
      ["2026-03-04", "td", "I10", {}],
      ["2026-03-05", "xtd", "I20.0", { vyradenie: "E" }],
      ["2026-03-06", "xtd", "I20.0", { vyradenie: "E" }],
      ["2026-03-07", "td", "I20.0", care],
      ["2026-03-08", "xtd", "I20.0", { vyradenie: "Z" }],
    ),
  );
  const huber = person("Huber", "Anna", { rc: "", code: "123-AT", gender: "female" });
  await report(batch, huber, logOf("123-AT", ["2026-03-02", "td", "A31.80", care]));
  // I10 without the dispensary flag and the second exclusion, on 6 March, give no line. Huber was
  // added last but comes first by surname.
  expect(await filesOf(batch)).toEqual({
    "davka-101-799a-N-25-pocet.001": [
      "N|799a|90001020|20260402|1|5|0|0|2500|",
      "P90001|P90001020101|A90002001|1.00|202603|845||",
      "1||AT|123|F|Huber|Anna|N|20260302||A318|M|3|0||||",
      "2|7602161237|SK||M|Novak|Jan|O|20260302||I200|M|3|0||po infarkte stabilny|74|",
      // Excluded since the last inclusion, and only while there was one.
      "3|7602161237|SK||M|Novak|Jan|O|20260302|20260305|I200||||E||74|",
      "4|7602161237|SK||M|Novak|Jan|N|20260307||I200|M|3|0|||74|",
      "5|7602161237|SK||M|Novak|Jan|Z|20260307|20260308|I200||||||74|",
    ].join("\r\n"),
    // The other doctor had not followed the diagnosis before.
    "davka-101-799a-N-25-pocet.002": [
      "N|799a|90001020|20260402|2|1|0|0|2500|",
      "P90001|P90001020101|A90001020|1.00|202603|841||",
      "1|7602161237|SK||M|Novak|Jan|N|20260303||I200|M|3|0|||74|",
    ].join("\r\n"),
  });
  // The pattern cuts out the date, the name and the year of birth, which leaves the message and
  // the row. Rows 3 and 5 are the exclusions, whose entries carry neither frequency nor length.
  expect(findingsOf(batch).map((finding) => finding.replace(/ \| 02\.04\.2026 .* nar\. 76 /, ""))).toEqual([
    'pole "nasledujúca kontrola - frekvencia" musí byť vyplnené | 3',
    'pole "dĺžka dispenzarizácie(v mesiacoch)" musí byť vyplnené | 3',
    'pole "nasledujúca kontrola - frekvencia" musí byť vyplnené | 5',
    'pole "dĺžka dispenzarizácie(v mesiacoch)" musí byť vyplnené | 5',
    'nepodarilo sa určiť "Číslo vybranej choroby" podľa diagnózy "A3180" | 1',
  ]);
  // The two head lines come first in content, so 2 is the first row.
  expect(batch.toDataFile().reports[0]?.content[2]).toMatch(`hr0/${javor}/0|1||AT`);
});

test("who has neither a birth number nor a foreign one is told", async () => {
  const batch = new BulkBuilder799a(claimsRun());
  const nobody = person("Novák", "Ján", { rc: "" });
  // Unlike "123-AT", the code "1" yields no foreign number, and the birth number is empty as well.
  await report(batch, nobody, logOf("1", ["2026-03-02", "td", "I20.0", { ...care, frekvencia: "3|6" }]));
  await batch.finito();
  // What was typed in the wrong place moves no field.
  expect(batch.toDataFile().reports[0]?.content[2]).toContain("|I200|M|3 6|0|");
  expect(findingsOf(batch)).toEqual([
    "pacient nemá vyplnené RČ, alebo ak je cudzinec: skontrolujte jeho kód na dekurze | 02.04.2026 Novak Jan , nar. 76  | 1",
  ]);
});
