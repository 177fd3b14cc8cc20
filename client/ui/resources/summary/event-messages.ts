/** What of a patient's events becomes a message, in the words of their chips. */
import { formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import type { PatientEvent } from "../../../../shared/patient-events.ts";
import { toDate } from "../../../../shared/time-helper.ts";
import type { UiMessage } from "../../reducers/messages.ts";
import { cChipTransforms } from "./builder.ts";
import type { Chip } from "./types.ts";

/** As messages count: 10 is the highest. */
const messageSeverity = (severity: number | undefined): number | undefined =>
  severity === 3 ? 10 : severity === 2 ? 5 : severity;

/** Laboratory results come in one message, everything else in one of its own. */
function messagesOf({ tag, items, actions }: Chip): UiMessage[] {
  if (tag !== "event:b-lv") {
    return items.map(({ label = "", severity, actions: ofItem }) => ({
      text: label,
      severity: messageSeverity(severity) ?? 0,
      ...(ofItem?.length && { dropdown: ofItem }),
    }));
  }
  const days = items.map(({ d }) => toDate(d).getTime()).filter((time) => !Number.isNaN(time));
  const newest = days.length ? ` (${formatDateTime(new Date(Math.max(...days)), "DD.MM.YYYY")})` : "";
  const open = actions.find((action) => action.default)?.callback;
  const highest = Math.max(...items.map(({ severity = 0 }) => severity));
  return [
    {
      text: `Laboratórne výsledky${newest} (${items.length})`,
      severity: highest > 1 ? (messageSeverity(highest) ?? 0) : 0,
      patient: true,
      ...(open && { action: open }),
    },
  ];
}

export const messagesOfEvents = (events: PatientEvent[]): UiMessage[] =>
  (cChipTransforms["events"]?.(events, "events") ?? []).flatMap(messagesOf);
