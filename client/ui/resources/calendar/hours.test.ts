/*
 * Checks how a user's settings become a visible day of whole slots, and how a height in that day
 * becomes a moment.
 */
import { expect, it } from "vitest";
import { momentOfPart, workingHours } from "./hours.ts";

const usual = { minTime: "07:00:00", maxTime: "18:00:00", slot: 5 };

// From 07:30 to 18:00 are 630 minutes, 31.5 slots of 20: 32 of them end at 18:10. From 07:10 only
// 50 fit before midnight, and end at 23:50.
it.each([
  [undefined, usual],
  [
    { minTime: "06:30", maxTime: "15:00", slotDuration: 15 },
    { minTime: "06:30:00", maxTime: "15:00:00", slot: 15 },
  ],
  [
    { minTime: "8", maxTime: "24:00", slotDuration: "10" },
    { minTime: "08:00:00", maxTime: "24:00:00", slot: 10 },
  ],
  [
    { minTime: "08:00", maxTime: "" },
    { ...usual, minTime: "08:00:00" },
  ],
  [
    { minTime: "07:30", slotDuration: 20 },
    { minTime: "07:30:00", maxTime: "18:10:00", slot: 20 },
  ],
  [
    { minTime: "07:10", maxTime: "24:00", slotDuration: 20 },
    { minTime: "07:10:00", maxTime: "23:50:00", slot: 20 },
  ],
  [{ minTime: "15:00", maxTime: "08:00" }, usual],
  [{ minTime: "19:00", slotDuration: 0 }, usual],
])("reads the working day of %o", (prefs, expected) => {
  expect(workingHours(prefs)).toEqual(expected);
});

it("finds the slot at a height of the column, also on the days when the clocks change", () => {
  const hours = { minTime: "00:00:00", maxTime: "24:00:00", slot: 15 };
  for (const day of [new Date(2026, 2, 29), new Date(2026, 9, 25), new Date(2026, 9, 26)]) {
    // Minute 509 lies in slot 33, counted from 0, which begins at minute 495, or 8:15.
    const moment = momentOfPart(day, (8 * 60 + 29) / (24 * 60), hours);
    expect([moment.getDate(), moment.getHours(), moment.getMinutes()]).toEqual([day.getDate(), 8, 15]);
  }
});
