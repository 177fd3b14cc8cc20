/*
 * A table of calls for the time helpers: each row starts with a function, followed by pairs of its
 * arguments and the result they must give, where "fails: " stands before the message of an error.
 * The expected texts hold only in a time zone one hour ahead of UTC in winter and two in summer,
 * which moves its clock on 2026-03-29 at 01:00 UTC.
 */
import * as t from "./time-helper.ts";
import type { CaseTable } from "./vocabulary.cases.ts";

/**
 * Local time on 5 March, as months count from 0. Its one-digit parts show where zeros are added:
 * "5.3.2019 7:05" but "05032019".
 */
const MORNING = new Date(2019, 2, 5, 7, 5, 9);
/**
 * The 59 seconds show that ranges go by whole minutes: 6:59:59 is still before 7:00.
 */
const at = (hours: number, minutes: number) => new Date(2019, 2, 5, hours, minutes, 59);

/**
 * Many pairs sit on both sides of a border. Someone born on 29 February 2016 is 0 on 28 February
 * 2017 and 1 the day after, and equal bounds make an empty range, not an error.
 */
export const timeCases: CaseTable = [
  [
    t.dateTimeSlovak,
    [[MORNING], "5.3.2019 7:05"],
    [[MORNING.getTime()], "5.3.2019 7:05"],
    [["2019-03-05T23:30:00Z"], "6.3.2019 0:30"],
    [["2019-07-05T23:30:00.000Z"], "6.7.2019 1:30"],
    [["2019-03-05T07:05:09"], "5.3.2019 7:05"],
    [["2019-03-05T07:05:09+03:00"], "5.3.2019 5:05"],
    [["2019-12-31T23:59:59"], "31.12.2019 23:59"],
    [["2020-01-01T00:05:00"], "1.1.2020 0:05"],
  ],
  [
    t.localIso,
    [[new Date("2026-03-29T00:59:59.900Z")], "2026-03-29T01:59:59+01:00"],
    [[new Date("2026-03-29T01:00:00Z")], "2026-03-29T03:00:00+02:00"],
    [[new Date(Number.NaN)], ""],
  ],
  [
    t.dateSlovak,
    [["2019-03-05"], "5.3.2019"],
    [["1980-05-04"], "4.5.1980"],
    // An engine left to itself reads the first as the 3rd of May, and no value as 1970.
    [["5.3.2019"], "NaN.NaN.NaN"],
    [[null], "NaN.NaN.NaN"],
    [[""], "NaN.NaN.NaN"],
  ],
  [
    t.twoDigitYear,
    [["2000-05-01"], "00"],
    [["1999-05-01"], "99"],
    [["2019-05-01"], "19"],
    [["1905-05-01"], "5"],
  ],
  [t.twoDigitMonth, [["2019-12-31"], "12"], [["2019-01-01"], "01"]],
  [t.dateJustDigits, [["2019-01-01"], "01012019"], [[MORNING], "05032019"]],
  [t.dateJustTwoDigits, [[MORNING], "050319"], [[MORNING, " "], "05 03 19"]],
  [
    t.timeInRange,
    [[at(0, 0), "00:00", "7:00"], true],
    [[at(6, 59), "00:00", "7:00"], true],
    [[at(7, 0), "00:00", "7:00"], false],
    [[at(18, 59), "19:00", "24:00"], false],
    [[at(19, 0), "19:00", "24:00"], true],
    [[at(23, 59), "19:00", "24:00"], true],
    [[at(7, 5), "7:10", "7:30"], false],
    [[at(7, 10), "7:10", "7:30"], true],
    [[at(8, 5), "7:10", "8:30"], true],
    [[at(7, 0), "7:00", "07:00"], false],
    [[at(7, 0), "8:00", "7:00"], "fails: not a valid time input"],
    [[at(7, 0), "7:30", "7:10"], "fails: not a valid time input"],
  ],
  [
    t.secondsToHMS,
    [[3725], "01:02:05"],
    [[0], "00:00:00"],
    [[-61], "-00:01:01"],
    [[59.5], "00:00:59.5"],
    [[360000], "100:00:00"],
  ],
  [t.secondsToHM, [[3725], "01:02"], [[119], "00:01"], [[-61], "-00:01"]],
  [
    t.getAge,
    [["1980-03-06", MORNING], 38],
    [["1980-03-05", MORNING], 39],
    [["1980-12-01", MORNING], 38],
    [["2016-02-29", new Date(2017, 1, 28)], 0],
    [["2016-02-29", new Date(2017, 2, 1)], 1],
  ],
];
