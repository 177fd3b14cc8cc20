/**
 * A week of the calendar with 400 appointments, or as many as "?events=80" asks for. Not part of the built interface;
 * the benchmark `calendar` measures it.
 */
import { type App, createApp, h, shallowRef } from "vue";
import { localIso } from "../../../shared/time-helper.ts";
import "../styles/theme.css";
import Calendar, { type CalendarMode } from "../resources/calendar/calendar.vue";
import { workingHours } from "../resources/calendar/hours.ts";
import type { ShownEvent } from "../resources/calendar/shown-events.ts";

const DAYS = 5;
const monday = new Date(2026, 9, 5);

function event(index: number): ShownEvent {
  const [slot, day] = [Math.floor(index / DAYS), index % DAYS];
  const at = (minutes: number) => localIso(new Date(2026, 9, 5 + day, 7, minutes));
  return {
    id: String(index),
    start: at(slot * 5),
    end: at(slot * 5 + 5),
    title: `Pacientka${index} Žofia - Kontrola`,
    cal: "",
    note: "",
    className: index % 7 ? "code-K" : "code-K style-1",
  };
}

const events = shallowRef<readonly ShownEvent[]>([]);
let app: App | undefined;

function show(count: number, mode: CalendarMode = "agendaWeek"): void {
  app?.unmount();
  events.value = Array.from({ length: count }, (_, index) => event(index));
  const hours = workingHours(undefined);
  app = createApp(() =>
    h("div", { style: "height: 100%; padding: 12px" }, [
      h(Calendar, { mode, events: events.value, day: monday, hours, weekends: false, isEditable: true }),
    ]),
  );
  app.mount("#app");
}

/** Another window has moved one of them to the end of its day. */
function changeOne(): void {
  events.value = events.value.map((one, index) =>
    index === 7 ? { ...event(DAYS * 100 + 2), id: "7" } : one,
  );
}

Object.assign(window, { show, changeOne });
const query = new URLSearchParams(location.search);
show(Number(query.get("events") ?? 400), (query.get("mode") ?? "agendaWeek") as CalendarMode);
