import type { PrintDefinition } from "./definition.ts";

/** Who comes on one day: a list for the reception, or a sheet that the patients sign. */
export const calendarDayTodo: PrintDefinition = {
  title: "Kalendár - Objednávky na deň",
  payloadSlim: { src: "calendar-day-todo" },
};
