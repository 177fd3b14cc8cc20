/*
 * Checks two separate calculations against tables: the state of a diagnosis just before a log
 * entry, and the season and urgency of flu vaccination. In the first table each log ends with the
 * entry that is asked about, which itself must not count.
 */
import { describe, expect, it } from "vitest";
import { aktualneObdobie, dolezitostOckovaniaChr } from "./olva-lib-ockovanie-chr.ts";
import { getTdDispState, type TdLogEntry } from "./td-disp-state.ts";

describe("dispensarisation before a log entry", () => {
  const entry = (s: string, section: TdLogEntry["section"] = {}, ownerId = "A"): TdLogEntry => ({
    ownerId,
    s,
    section: { id: "I10.", ...section },
    dHr: "2024-01-01T08:00:00Z",
  });
  const set = entry("td", { dispenzarizacia: "1", from: "2023-12-24" });
  const now = entry("xtd");

  // A "td" without the flag changes nothing: after a set it leaves true since 2023-12-24, after a
  // removal it leaves false.
  it.each([
    ["set", [set, now], { d: "2023-12-24", state: true }],
    ["set without a date", [entry("td", { dispenzarizacia: 1, from: "" }), now], { d: now.dHr, state: true }],
    ["switched off", [entry("td", { dispenzarizacia: "0" }), now], { d: null, state: null }],
    ["removed, then set without it", [set, entry("xtd"), entry("td"), now], { d: null, state: false }],
    ["set again without it", [set, entry("td"), now], { d: "2023-12-24", state: true }],
    ["removed by another doctor", [set, entry("xtd", {}, "B"), now], { d: "2023-12-24", state: true }],
    ["another diagnosis", [entry("td", { id: "E11.", dispenzarizacia: "1" }), now], { d: null, state: null }],
  ])("%s", (_name, log, state) => {
    expect(getTdDispState("I10.", log.length - 1, log)).toEqual(state);
  });

  // Both entries would give true if they were read, but an index of -1 leaves none to go through.
  it("is unknown for a record that is not in the log", () => {
    expect(getTdDispState("I10.", -1, [set, set])).toEqual({ d: null, state: null });
  });
});

describe("flu season", () => {
  it.each([
    ["2024-10-15", 2024],
    ["2024-09-01", 2024],
    ["2025-02-15", 2024],
    ["2025-05-15", false],
  ])("of %s began in %s", (date, year) => {
    // Months count from 0, so 2025-02-15 belongs to the season from 1 September 2024 to 31 March
    // 2025.
    const season = year && {
      from: new Date(year as number, 8, 1),
      to: new Date((year as number) + 1, 2, 31),
    };
    expect(aktualneObdobie(date)).toEqual(season);
  });

  // The season's `to` is the midnight that begins 31 March: the row for 10:00 on that day lies
  // after it and expects 1, where January expects 3.
  it.each([
    // age, last vaccination, today, urgency
    [58, null, "2024-11-10T12:00", false],
    [59, null, "2024-11-10T12:00", 3],
    [59, null, "2024-07-10T12:00", 2],
    [30, "2024-10-01", "2025-01-10T12:00", 1],
    [30, "2023-10-01", "2025-01-10T12:00", 3],
    [30, "2024-10-01", "2025-04-01T12:00", 2],
    [30, "2023-10-01", "2025-03-31T10:00", 1],
    [30, "2025-03-31T10:00", "2025-03-30T12:00", 3],
  ] as const)("age %i, last %s, on %s: %s", (age, last, today, urgency) => {
    expect(dolezitostOckovaniaChr(age, last, today)).toBe(urgency);
  });
});
