/*
 * Checks how typed Slovak-style dates are read, day before month, and what they become afterwards.
 * One parser yields plain calendar parts, which are then turned into a stored day or a moment; the
 * other fills in a left-out year from the clock or from an earliest day. Text that can't be read
 * gives a falsy result, not an exception.
 */
import { expect, it, vi } from "vitest";
import { formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import { parseTypedDate, parseTypedMoment, toMoment, toStoredDay } from "./typed-date.ts";

const text = (typed: string) => {
  const date = parseTypedDate(typed);
  return date && `${date.year}-${date.month}-${date.day} ${date.hour}:${date.minute}`;
};

// Two-digit years turn over between 68 and 69: 2068, but 1969. Without separators, six or eight
// digits are read, four are not.
it.each([
  ["1.2.23", "2023-2-1 0:0"],
  ["1/2/23", "2023-2-1 0:0"],
  ["010223", "2023-2-1 0:0"],
  ["1.2.2023", "2023-2-1 0:0"],
  ["01022023", "2023-2-1 0:0"],
  ["1.2.23 8:05", "2023-2-1 8:5"],
  ["1.2.2023 15:30", "2023-2-1 15:30"],
  ["1.2.23 1530", "2023-2-1 15:30"],
  ["1.2.68", "2068-2-1 0:0"],
  ["1.2.69", "1969-2-1 0:0"],
  ["29.2.2024", "2024-2-29 0:0"],
  // Not the 29th of 2020, with "23" left over.
  ["29.2.2023", undefined],
  ["31.2.23", undefined],
  ["1223", undefined],
  ["122", undefined],
  ["1.2.23 25:00", undefined],
  ["1.2.2023/5", undefined],
  ["zajtra", undefined],
  ["", undefined],
])("reads %j day first", (typed, expected) => {
  expect(text(typed)).toBe(expected);
});

it("takes the nearest such day where a visit's year was left out", () => {
  // The clock stands still because the nearest year depends on it: 31.12. was two days ago in
  // 2026, and 29.2. has to wait for the leap year 2028.
  vi.setSystemTime(new Date(2027, 0, 2, 12));
  const read = (typed: string, earliest?: Date) => {
    const date = parseTypedMoment(typed, earliest);
    return date && formatDateTime(date, "DD.MM.YYYY HH:mm");
  };
  // Four digits after the day and month can be either: 1420 is read as 14:20, 2023 as a year.
  for (const [typed, expected] of [
    ["1.1. 17:30", "01.01.2027 17:30"],
    ["31.12. 9.05", "31.12.2026 09:05"],
    ["5. 1. 1420", "05.01.2027 14:20"],
    ["5/1 0830", "05.01.2027 08:30"],
    ["2.1", "02.01.2027 00:00"],
    ["29.2.", "29.02.2028 00:00"],
    ["1.2.23 8:05", "01.02.2023 08:05"],
    ["1.2. 2023", "01.02.2023 00:00"],
  ] as const)
    expect([typed, read(typed)]).toEqual([typed, expected]);
  const unread = [
    "32.1.",
    "31.2.",
    "31.2.23",
    "5.1. 25.00",
    "1223",
    "3112 0815",
    "5",
    "5.",
    "17:30",
    "+3",
    "2 dni",
    "",
  ];
  // Comparing the filtered list makes a failure name the texts that were wrongly read.
  expect(unread.filter((typed) => read(typed))).toEqual([]);
  // The end of a range: 225 days from its beginning, and not 140 before it.
  expect(["2.1.", "15.8.", "1.1."].map((typed) => read(typed, new Date(2027, 0, 2)))).toEqual([
    "02.01.2027 00:00",
    "15.08.2027 00:00",
    "01.01.2028 00:00",
  ]);
  expect(read("31.12.", new Date(2026, 11, 15))).toBe("31.12.2026 00:00");
  vi.useRealTimers();
});

it("reads no birth date that lies in the future", () => {
  const today = new Date(2027, 0, 1);
  // Only two-digit years go back a century: 2.1.27 is tomorrow, so 1927, while today stays 2027
  // and a written-out 2045 is kept.
  const years = ["1.2.45", "1.1.27", "2.1.27", "010245", "1.2.2045"].map(
    (typed) => parseTypedDate(typed, today)?.year,
  );
  expect(years).toEqual([1945, 2027, 1927, 1945, 2045]);
});

it("keeps a birth date as its own day, and an appointment as a moment here", () => {
  const typed = parseTypedDate("1.7.1976 8:05")!;
  expect(toStoredDay(typed).toISOString()).toBe("1976-07-01T00:00:00.000Z");
  // The expected hour holds in a time zone one hour ahead of UTC on that day.
  expect(toMoment(typed).toISOString()).toBe("1976-07-01T07:05:00.000Z");
});
