/*
 * Builds the settings section of the calendar from the user's stored preferences. Each field gets
 * its stored value, or a default where there is none: working hours from 07:00 to 18:00, steps of
 * 5 minutes, no weekends. A user without calendar_prefs gets an empty object, so all defaults
 * apply.
 */
import { FieldTime } from "../../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import type { UserPrefs } from "../../reducers/current-user.ts";
import { choice, yesNo } from "./fields.ts";

/**
 * choice() compares ids as text, so a stored "15" finds the number 15.
 */
const minutes = [5, 10, 15, 20, 30].map((id) => ({ id, label: String(id) }));

const views = [
  { id: "calendar", label: "zostať v kalendári" },
  { id: "patient", label: "karta pacienta" },
];

/** The calendar, and the part of it that stands in the waiting room. */
export function calendarPrefs({ calendar_prefs: stored = {} }: UserPrefs): Section {
  return new Section("a_calendar_prefs", "Nastavenia kalendára", "", [
    yesNo("weekends", "ukázať víkendy", stored["weekends"], 0),
    new FieldTime("minTime", "Začiatok prac. doby").setDefault(String(stored["minTime"] || "07:00")),
    new FieldTime("maxTime", "Koniec prac. doby").setDefault(String(stored["maxTime"] || "18:00")),
    choice("slotDuration", "interval (v minútach)", minutes, stored["slotDuration"], 5),
    yesNo("showCalendarOnStack", "ukázať v čakárni", stored["showCalendarOnStack"], 1),
    choice(
      "gotoOnPatientOpen",
      "predvolenený pohľad\u200b pri otvorení pacienta",
      views,
      stored["gotoOnPatientOpen"],
      "calendar",
    ),
  ]);
}
