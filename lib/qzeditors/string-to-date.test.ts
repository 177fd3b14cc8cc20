/*
 * Pins down how typed shorthand becomes a shown text and an instant, with tables of input and
 * expected display for each format. Everything runs in two time zones under a frozen clock,
 * because open years, missing parts and durations are filled in from the present moment. The later
 * tables move that clock to reach the turn of the year, and pass a direction when the date is
 * known to lie ahead or behind.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { stringToDate } from "./string-to-date.ts";

const DATE_TIME = "DD.MM.YYYY HH:mm";
const DATE = "DD.MM.YYYY";
const TIME = "HH:mm";

describe.each(["Europe/Bratislava", "UTC"])("typed dates in %s", (zone) => {
  const machineZone = process.env.TZ;
  beforeEach(() => {
    process.env.TZ = zone;
    // The zone must be set before this line, since `new Date` with separate parts reads them as
    // local time. "Now" is thus 10:30 on 15 May 2024 in either zone, which is where "+3" gets its
    // 18.05.2024 10:30.
    vi.useFakeTimers({ now: new Date(2024, 4, 15, 10, 30) });
  });
  afterEach(() => {
    vi.useRealTimers();
    process.env.TZ = machineZone;
  });

  function read(text: string, format: string): string {
    const { display, date } = stringToDate(text, format, undefined, format === TIME);
    // The instant belongs to the shown text, whatever the zone.
    expect(date === null).toBe(display === "");
    // Reading the shown text again must give the same text, so a field can be left and re-entered
    // without its value drifting.
    if (date) expect(stringToDate(display, format, undefined, format === TIME).display).toBe(display);
    return display;
  }

  // Ten digits are cut with a two-digit year, twelve with a four-digit one. "15.3. 1420" ends in a
  // time because its hour is at most 18, while "1920" is taken as a year. "8:30" alone names no
  // day and gives nothing here.
  it.each([
    ["15.3.2024 8:30", "15.03.2024 08:30"],
    ["15.3.2024", "15.03.2024 00:00"],
    ["1.2.24 830", "01.02.2024 08:30"],
    ["15 3 2024 8 30", "15.03.2024 08:30"],
    ["150324 0830", "15.03.2024 08:30"],
    ["1503240830", "15.03.2024 08:30"],
    ["150320240830", "15.03.2024 08:30"],
    ["15.3. 10:15", "15.03.2024 10:15"],
    ["15.3. 14.20", "15.03.2024 14:20"],
    ["15.3. 10:5", "15.03.2024 10:05"],
    ["15.3. 1420", "15.03.2024 14:20"],
    ["15.3. 0830", "15.03.2024 08:30"],
    ["15.3. 1920", "15.03.1920 00:00"],
    ["15.3 8.30", "15.03.2024 08:30"],
    ["15.3. - 8:30", "15.03.2024 08:30"],
    ["15.3.24 8.30", "15.03.2024 08:30"],
    ["+3", "18.05.2024 10:30"],
    ["-1 t", "08.05.2024 10:30"],
    ["2 dni", "17.05.2024 10:30"],
    ["o 3 mesiace", "15.08.2024 10:30"],
    ["o 14 hod.", ""],
    ["o 3 mes.", "15.08.2024 10:30"],
    ["o týždeň", "22.05.2024 10:30"],
    ["30 min", "15.05.2024 11:00"],
    ["15.3.2024 24:30", ""],
    ["8:30", ""],
  ])("reads %j as a date and time", (text, display) => {
    expect(read(text, DATE_TIME)).toBe(display);
  });

  // An odd run gets a leading zero: "50324" becomes 05, 03, 24. "29.2.23" would roll over to 1
  // March, and is refused because day and month no longer match. "5-6-12" is a date, but
  // "5.-6.12." is a range of days and stays empty.
  it.each([
    ["150324", "15.03.2024"],
    ["15032024", "15.03.2024"],
    ["5032024", "05.03.2024"],
    ["50324", "05.03.2024"],
    ["1.2.24", "01.02.2024"],
    ["29.2.24", "29.02.2024"],
    ["29.2.23", ""],
    ["1503", "15.03.2024"],
    ["1503 2024", "15.03.2024"],
    ["15.3", "15.03.2024"],
    ["3", "03.05.2024"],
    ["1.1.34", "01.01.2034"],
    ["1.1.85", "01.01.1985"],
    ["31.4.2024", ""],
    ["15.3.202", ""],
    ["5.-6.12.", ""],
    ["15.3.-18.3.", ""],
    ["15.3.-2023", "15.03.2023"],
    ["5-6-12", "05.06.2012"],
    ["99999999999999999999", ""],
    ["zajtra", ""],
    ["=xyz", ""],
    ["=1+", ""],
    ["...", ""],
  ])("reads %j as a date", (text, display) => {
    expect(read(text, DATE)).toBe(display);
  });

  // Up to four digits are a time here, so "830" is 08:30 and not a day. In "10:10:10" the seconds
  // are dropped, and "2530" fails on its hour.
  it.each([
    ["8:30", "08:30"],
    ["8.30", "08:30"],
    ["830", "08:30"],
    ["0830", "08:30"],
    ["1530", "15:30"],
    ["8", "08:00"],
    ["10:10:10", "10:10"],
    ["15.3.2024 8:30", "08:30"],
    ["2530", ""],
  ])("reads %j as a time", (text, display) => {
    expect(read(text, TIME)).toBe(display);
  });

  // In November and December, a typed January or February belongs to next year; in January and
  // February, a typed November or December belongs to the last. October is outside that window,
  // and a typed year overrides it. The table is built before `beforeEach` sets the zone, so noon
  // leaves room for a shift of some hours without changing the day.
  it.each([
    [new Date(2024, 11, 31, 12), "2.1.", "02.01.2025"],
    [new Date(2024, 10, 1, 12), "2802", "28.02.2025"],
    [new Date(2024, 10, 1, 12), "1.3.", "01.03.2024"],
    [new Date(2025, 0, 2, 12), "31.12.", "31.12.2024"],
    [new Date(2025, 1, 28, 12), "1.11", "01.11.2024"],
    [new Date(2025, 0, 2, 12), "1.8.", "01.08.2025"],
    [new Date(2024, 9, 31, 12), "2.1.", "02.01.2024"],
    [new Date(2024, 11, 31, 12), "2.1.24", "02.01.2024"],
  ])("on %s reads %s in the nearest winter, and else this year", (now, text, display) => {
    vi.setSystemTime(now);
    expect(read(text, DATE)).toBe(display);
  });

  // Today still counts as to come, yesterday moves on a year. From 31 January, "30" skips January,
  // where it has passed, and February, which has no such day, and lands on 30 March. "31.4."
  // exists in no year.
  it.each([
    [new Date(2026, 11, 20, 12), "5.3. 10:00", "05.03.2027 10:00"],
    [new Date(2027, 0, 4, 12), "15.11.", "15.11.2027 00:00"],
    [new Date(2027, 0, 4, 12), "4.1. 8:00", "04.01.2027 08:00"],
    [new Date(2027, 0, 4, 12), "3.1.", "03.01.2028 00:00"],
    [new Date(2027, 0, 4, 12), "3.1.27", "03.01.2027 00:00"],
    [new Date(2027, 0, 31, 12), "30", "30.03.2027 00:00"],
    [new Date(2027, 0, 4, 12), "29.2.", "29.02.2028 00:00"],
    [new Date(2027, 0, 4, 12), "31.4.", ""],
  ])("on %s reads %s as a day to come", (now, text, display) => {
    vi.setSystemTime(now);
    expect(stringToDate(text, DATE_TIME, undefined, false, "ahead").display).toBe(display);
  });

  // Today counts as past, too, but 16 March is last year's. A worded duration is counted
  // backwards: "1 rok 2 mes." becomes "-1 rok -2 mes". "o rok" and signed numbers keep their own
  // direction.
  it.each([
    ["5.10.", "05.10.2026"],
    ["15.3.", "15.03.2027"],
    ["16.3.", "16.03.2026"],
    ["1603", "16.03.2026"],
    ["28", "28.02.2027"],
    ["29.2.", "29.02.2024"],
    ["5.10.27", "05.10.2027"],
    ["10 rokov", "15.03.2017"],
    ["1 rok 2 mes.", "15.01.2026"],
    ["rok", "15.03.2026"],
    ["o rok", "15.03.2028"],
    ["+3", "18.03.2027"],
    ["-3", "12.03.2027"],
    ["45", ""],
    ["3102", ""],
  ])("in March reads %s as a day that was", (text, display) => {
    vi.setSystemTime(new Date(2027, 2, 15, 12));
    expect(stringToDate(text, DATE, undefined, false, "behind").display).toBe(display);
  });

  it("stores a typed date as local midnight", () => {
    // Bratislava is an hour ahead of UTC in mid-March, so its midnight is 23:00 of the day before.
    const midnight = { "Europe/Bratislava": "2024-03-14T23:00:00.000Z", UTC: "2024-03-15T00:00:00.000Z" };
    expect(stringToDate("150324", DATE).date).toBe(midnight[zone as keyof typeof midnight]);
  });

  it("keeps today's date beside a typed time", () => {
    // Only hour and minute are typed; day, month and year come from the frozen clock.
    expect(stringToDate("8:30", TIME, undefined, true).date).toBe(new Date(2024, 4, 15, 8, 30).toISOString());
  });

  it("counts a duration from the reference date", () => {
    const reference = () => new Date(2024, 0, 31);
    // A month after 31 January ends on the last day of February, the 29th in 2024, and doesn't
    // spill into March. A fully typed date, as in the next check, ignores the reference.
    expect(stringToDate("1 m", DATE, reference).display).toBe("29.02.2024");
    expect(stringToDate("1.2.24", DATE, reference).display).toBe("01.02.2024");
  });
});
