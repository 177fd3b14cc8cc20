/** Who comes on one day: a list for the reception, or a sheet that the patients sign. */
import { FieldDate, FieldSwitchX } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { getAppoType } from "../../../shared/clever-data.ts";
import { startOfDay } from "../../../shared/date-math.ts";
import { isOn } from "../../../shared/scalar.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { DayList, ListedAppointment } from "../../../shared/types/print-lists.ts";
import { Busy } from "../commands/busy.ts";
import { Store } from "../features/store-adaptor.ts";
import { type Appointment, selAppointmentCals, selAppointmentTypes } from "../reducers/appointments.ts";
import { hasErr } from "../sagas/apis/api-helpers.ts";
import { hxFetchAppointments } from "../sagas/apis/hx-appointment.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { optionsForm } from "./options-form.ts";
import { savedSettings } from "./saved-settings.ts";
import { getVzorHtml } from "./vzor-html.ts";

/**
 * Collects the appointments of one day for printing, with the titles of their types and calendars
 * filled in from the store. The chosen date is first brought to the start of its day, which
 * fetching then takes as the beginning of the range. The text for signing is loaded only if the
 * signing sheet was asked for.
 */
const hint = "do poľa vpíšte `=dnes` a bude sa vždy ponúkať aktuálny dátum";

async function fetchDay(date: Date): Promise<Appointment[]> {
  // A copy, because setHours changes the date in place and the caller still prints the one it
  // passed.
  const end = new Date(date);
  end.setHours(23, 59, 59, 999);
  const answer = await Busy.instance.whileReading(() => hxFetchAppointments({ start: date, end }, true));
  // A failed call comes back as a value. Thrown here, it can't be taken for a list of
  // appointments.
  if (hasErr(answer)) throw answer.err;
  return answer.sort((a, b) => toDate(a.start).getTime() - toDate(b.start).getTime());
}

async function appointments(item: PrintSearchItem): Promise<DayList> {
  const settings = await savedSettings(item);
  const date = startOfDay(settings.date("date", "print") ?? new Date());
  const podpisat = settings.chosen("podpisat", 0);
  // Null both when no signatures are wanted and when the template isn't found.
  const vzor = isOn(podpisat) ? ((await getVzorHtml("Informovaný súhlas pacienta")) ?? null) : null;
  const state = Store.instance.getState();
  const types = selAppointmentTypes(state);
  const cals = selAppointmentCals(state);
  const all = await fetchDay(date);
  // An appointment whose calendar isn't in the store gets an empty title. The date is written in
  // UTC, so local midnight in a zone one hour ahead reads as 23:00 of the previous day until it is
  // turned back into local time.
  return {
    appointments: all.map((one) => ({
      ...one,
      typeTitle: getAppoType(types, one),
      calTitle: cals[one.cal ?? ""]?.label ?? "",
    })) as ListedAppointment[],
    date: date.toISOString(),
    vzor,
    podpisat,
  };
}

export const calendarDayTodo: PrintDefinition = {
  title: "Kalendár - Objednávky na deň",
  forceSetup: true,
  enableProfile: true,
  enableExport: true,
  setup: {
    editorDef: () =>
      optionsForm("Kalendár - Objednavky na deň", [
        new Section("print", "", "", [
          new FieldDate("date", "Dátum", hint).setDefault(() => true),
          new FieldSwitchX("podpisat", "Tlačiť na podpis pacientov ?").onNextLine(),
        ]),
      ]),
    storageKey: true,
  },
  payloadSlim: { src: "calendar-day-todo", mergeDataOnExecFn: appointments },
};
