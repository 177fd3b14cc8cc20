/**
 * A week of the calendar, with as many appointments as "?events=400" asks for. Not part of the built interface; the
 * benchmark `calendar` measures it.
 */
import { createApp, h, shallowRef } from "vue";
import { localIso } from "../../../shared/time-helper.ts";
import "../styles/theme.css";
import Calendar, { type CalendarMode } from "../resources/calendar/calendar.vue";
import { workingHours } from "../resources/calendar/hours.ts";
import type { ShownEvent } from "../resources/calendar/shown-events.ts";

const DAYS = 5;
const query = new URLSearchParams(location.search);
const count = Number(query.get("events") ?? 400);
const mode = (query.get("mode") ?? "agendaWeek") as CalendarMode;
const monday = new Date(2026, 9, 5);

const week = Array.from({ length: count }, (_, index): ShownEvent => {
  const [slot, day] = [Math.floor(index / DAYS), index % DAYS];
  const at = (minutes: number) =>
    localIso(new Date(monday.getFullYear(), monday.getMonth(), monday.getDate() + day, 7, minutes));
  return {
    id: String(index),
    start: at(slot * 5),
    end: at(slot * 5 + 5),
    title: `Pacientka${index} Žofia - Kontrola`,
    cal: "",
    note: "",
    className: ["code-K", index % 7 ? "" : "style-1"].join(" "),
  };
});

const events = shallowRef<readonly ShownEvent[]>(week);
createApp(() =>
  h("div", { style: "height: 100%; padding: 12px" }, [
    h(Calendar, {
      mode,
      events: events.value,
      day: monday,
      hours: workingHours(undefined),
      weekends: false,
      isEditable: true,
    }),
  ]),
).mount("#app");
Object.assign(window, { events });
