/*
 * Passes patients with their capitation events to Bulk748nBuilder and compares the files, findings
 * and folders that come out. A test builds its batch on a new claimsRun(), awaits one report after
 * the other and only then looks at the result. The kp events end up as additions, the xkp events
 * as removals.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { claimsRun, filesOf, findingsOf, lipova, person } from "../../../test/claims.ts";
import type { LogEvent, ReportedPatient } from "../types.ts";
import { Bulk748nBuilder } from "./748n.ts";

// Only Date is replaced, so promises and timers run as usual. Months count from zero: 3 is April,
// written as 20260402 in the first line of a file.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 3, 2), toFake: ["Date"] }));
afterEach(() => vi.useRealTimers());

const event = (s: "kp" | "xkp", d: string, fields: Partial<LogEvent> = {}): LogEvent => ({
  s,
  d,
  dHr: d,
  zp: "25",
  ownerId: lipova,
  ...fields,
});
/**
 * The same events fill both lists that addEvents() takes, so nothing here tells the two apart.
 */
const report = (
  batch: Bulk748nBuilder,
  mode: "state" | "diff",
  data: ReportedPatient,
  ...events: LogEvent[]
) => batch.addEvents({ id: data._id, data }, mode, events, events);

const header = "P90001|P90001020101|A90001020|1.00|202603|";

test("the state of the month stands in files of its own, in the order of names without accents", async () => {
  const batch = new Bulk748nBuilder(claimsRun());
  // Given out of order on purpose: equal surnames are decided by the first name. 23:30 UTC on 31
  // December comes out as 20260101, because the day is a local one, ahead of UTC.
  for (const [lastName, firstName] of [
    ["Dlhá", "Eva"],
    ["Čierna", "Žofia"],
    ["Čierna", "Adela"],
  ] as const)
    await report(
      batch,
      "state",
      person(lastName, firstName, { rc: "765216/1232" }),
      event("kp", "2025-12-31T23:30:00Z"),
    );
  await report(batch, "state", person("Biela", "Iva"), event("kp", "2020-05-04", { zp: "24" }));
  expect(await filesOf(batch)).toEqual({
    "davka-101-748n-N-25-pocet.001": [
      "N|748n|90001020|20260402|202603|3|1|1|2500|",
      `${header}#|`,
      "1|7652161232|20260101|Cierna|Adela|",
      "2|7652161232|20260101|Cierna|Zofia|",
      "3|7652161232|20260101|Dlha|Eva|",
    ].join("\r\n"),
    "davka-101-748n-N-24-pocet.001": [
      "N|748n|90001020|20260402|202603|1|1|1|2400|",
      `${header}#|`,
      "1|7602161237|20200504|Biela|Iva|",
    ].join("\r\n"),
  });
});

test("who changed his insurer is an addition to one and a removal from the other", async () => {
  const batch = new Bulk748nBuilder(claimsRun());
  const novak = person("Novák", "Ján");
  await report(batch, "diff", novak, event("kp", "2026-03-05"), event("xkp", "2026-03-05", { zp: "24" }));
  await report(batch, "diff", person("Biela", "Iva"), event("xkp", "2026-03-09"));
  const files = await filesOf(batch);
  // Compared as a list, since toEqual ignores the order of keys in an object. The numbers count
  // per insurer: 25 has 001 and 002, 24 starts at 001 again.
  expect(Object.entries(files).map(([fn, text]) => [fn, ...text.split("\r\n").slice(1)])).toEqual([
    ["davka-101-748n-N-25-prirastok.001", `${header}+|`, "1|7602161237|20260305|Novak|Jan|"],
    ["davka-101-748n-N-24-ubytok.001", `${header}-|`, "1|7602161237|20260305|Novak|Jan|"],
    ["davka-101-748n-N-25-ubytok.002", `${header}-|`, "1|7602161237|20260309|Biela|Iva|"],
  ]);
  expect(batch.toDataFile().columnLabels?.data.slice(0, 2)).toEqual([
    "[1]riadok",
    ["[2]r.č.", "rodné číslo poistenca, bič"],
  ]);
});

test("a doctor whom nobody knows is told, and ends the patient's events", async () => {
  const batch = new Bulk748nBuilder(claimsRun());
  await report(
    batch,
    "diff",
    person("Novák", "Ján"),
    event("kp", "2026-03-05", { ownerId: "X1@Y2" }),
    event("xkp", "2026-03-05"),
  );
  // The xkp event has a known doctor, yet it gives no file either: the first failure stops the
  // rest.
  expect(await filesOf(batch)).toEqual({});
  expect(findingsOf(batch)).toEqual([
    'neznámy vyšetrujúci lekár (kód "X1/Y2") | 02.04.2026 Novak Jan , nar. 76 ',
  ]);
});

test("a file without an insurer goes into no folder", async () => {
  const batch = new Bulk748nBuilder(claimsRun());
  await report(batch, "state", person("Novák", "Ján"), event("kp", "2026-03-05", { zp: "" }));
  await batch.finito();
  expect(batch.toFiles().postproc).toEqual([]);
});
