/** The form of an appointment: a section like those of records, with the person who is to come. */
import { parseValue, type SectionData, sectionsToJSON } from "../../../../lib/qzeditors/data/index.ts";
import { elementsIn } from "../../../../lib/qzeditors/dom.ts";
import type { FieldInput } from "../../../../lib/qzeditors/fields/index.ts";
import { SectionObjednanie } from "../../../../lib/qzeditors/olva-setup/index.ts";
import { htmlToText, textToValue } from "../../../../shared/html-text.ts";
import { toDate } from "../../../../shared/time-helper.ts";
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import { type SectionsAction, SectionsEditor } from "../../commands/sections-editor.ts";
import { qzDispatchUiMessage } from "../../commands/ui-helpers.ts";
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { Store } from "../../features/store-adaptor.ts";
import { prompt } from "../../libs/prompt.ts";
import {
  type Appointment,
  redKeepUnsavedAppointment,
  selAppointmentCals,
  selAppointmentTypes,
  type UnsavedAppointment,
} from "../../reducers/appointments.ts";
import { selCurrentUser } from "../../reducers/current-user.ts";
import { selCurrentPatientId } from "../../reducers/patient.ts";
import { FieldContact } from "./contact-field.ts";
import {
  type FormValues,
  missingIn,
  patientIdIn,
  readForm,
  sameEntries,
  toAppointment,
  typeIn,
} from "./form-values.ts";

/** How an appointment is booked: alone, or through a visit record of the patient. */
export const DONT_CREATE_HR = 0;
export const CREATE_HR_IN_CURRENT_SESSION = 1;
export const CREATE_HR_IN_SEPARATE_SESSION = 2;

const state = () => Store.instance.getState();

class SectionAppointment extends SectionObjednanie {
  readonly contact = new FieldContact();

  constructor() {
    super();
    this.fields.push(this.contact);
    this._fieldsIdx = undefined;
    this.setupFields();
  }

  /** As the form stands now. */
  current(): SectionData {
    const [section] = this.editor ? elementsIn(this.editor.elEdit, "section") : [];
    return parseValue(section?.innerHTML ?? "");
  }
}

/** What the form begins with. */
export interface Draft extends Appointment {
  /** Its length, when that isn't the time until its end. */
  minutes?: number;
  /** The person is only the one who was open last. */
  isForLast?: boolean;
}

const lengthOf = ({ start, end }: Draft): number | undefined =>
  end ? Math.round((toDate(end).getTime() - toDate(start).getTime()) / 60_000) : undefined;

/** A colleague's calendar, which can't be chosen here. */
const isForeign = (cal: Appointment["cal"]): boolean =>
  Boolean(cal) && !(String(cal) in selAppointmentCals(state()));

function fill(section: SectionAppointment, draft: Draft): void {
  const cal = isForeign(draft.cal) ? undefined : draft.cal;
  const { type, typeText, start, description, display, style, patient, ref } = draft;
  const isKnown = selAppointmentTypes(state()).some(({ id }) => id === type);
  const contact = ref?.patientId ? { forPatient: { id: ref.patientId, patient } } : textToValue(patient);
  const values: { [field: string]: FieldInput | Date } = {
    type: isKnown ? type : { value: typeText || textToValue(type), props: { value: type } },
    cal,
    time: start && toDate(start),
    duration: draft.minutes ?? lengthOf(draft),
    text: textToValue(htmlToText(description)),
    display,
    style,
    contact: contact as FieldInput,
  };
  for (const [name, value] of Object.entries(values)) {
    if (value !== undefined && value !== null && value !== "")
      section.byName(name).setValue(value as FieldInput);
  }
  // The first calendar is the default of new ones only, not of those that were in the form before.
  if ((draft.id || ref?.objId) && !cal) section.byName("cal").setValue(null);
  if (ref?.objId) section.setProp("objId", ref.objId);
  if (draft.isForLast) section.contact.suggest();
}

/** The appointment, and how it is to be booked; for a stored one, whether it is to be deleted. */
interface Booking {
  appointment: Appointment;
  createHr: number;
}
type Answer = { booking?: Booking; isDeleted?: boolean; wasNavigatedAway: boolean };

/** A colleague's calendar, which the form can't show, stays unless another one is chosen. */
function appointmentOf(values: FormValues, stored: Appointment | undefined): Appointment {
  const appointment = toAppointment(values, stored);
  return !appointment.cal && isForeign(stored?.cal) ? { ...appointment, cal: stored?.cal } : appointment;
}

/**
 * Somebody has called, or stands at the door: what was written for an appointment comes back with the calendar. A form
 * that was only opened doesn't, unless it has come back itself.
 */
const keepLeft =
  (
    value: DekurzJSON,
    stored: Appointment | undefined,
    back: UnsavedAppointment | undefined,
    wasForLast = false,
  ) =>
  (output: DekurzJSON): (() => void) | undefined => {
    const [before, written] = [readForm(value), readForm(output)];
    if (missingIn(written).length || (!back && sameEntries(written, before))) return undefined;
    const isForLast = wasForLast && sameEntries(written, before, ["contact"]);
    const data: Draft = { ...appointmentOf(written, stored), ...(isForLast && { isForLast }) };
    // One that has come back is still the change of what was stored then, and as unsaved as it was.
    const unsaved = { ...(back ?? { ...(stored && { before: stored }), isLeft: true }), data };
    return () => Store.instance.dispatch(redKeepUnsavedAppointment(unsaved));
  };

function headingOf({ isUnanswered, isLeft }: UnsavedAppointment): string {
  if (isLeft) return "Rozpísaný termín";
  const what = isUnanswered ? "Server nepotvrdil uloženie termínu" : "Termín sa neuložil";
  return `${what}, skúste to znova.`;
}

async function open(
  draft: Draft,
  stored: Appointment | undefined,
  back: UnsavedAppointment | undefined,
  actionsOf: (section: SectionAppointment) => SectionsAction[],
): Promise<Answer> {
  const section = new SectionAppointment();
  const appData = {
    currentUser: () => selCurrentUser(state()),
    appointmentTypes: () => selAppointmentTypes(state()),
    appointmentCals: () => selAppointmentCals(state()),
  };
  section.setContext({ appData });
  fill(section, draft);
  const value = sectionsToJSON([section]);
  const result = await SectionsEditor.open({
    ...(back && { title: headingOf(back) }),
    sections: [section],
    value,
    keep: keepLeft(value, stored, back, draft.isForLast),
    injected: { appData },
    cssClass: "appointment-edit",
    disableInsertSection: true,
    disableRemoveSection: true,
    disableMoveSection: true,
    hasOk: false,
    actions: actionsOf(section),
  });
  return { ...result, wasNavigatedAway: result.wasNavigatedAway === true } as Answer;
}

/** Closes the form with the appointment in it; one that lacks something stays open. */
const book =
  (createHr: () => number, stored?: Appointment): SectionsAction["action"] =>
  (resolve, _reject, output) => {
    const values = readForm(output);
    const missing = missingIn(values);
    if (missing.length === 0) {
      resolve({ booking: { appointment: appointmentOf(values, stored), createHr: createHr() } });
      return;
    }
    qzDispatchUiMessage({
      id: "appointment-form",
      text: `Termín sa nedá uložiť, chýba: ${missing.join(", ")}.`,
      severity: 5,
      autoremove: 8000,
    });
  };

/** With `back`, the form comes back by itself. */
export function openNewAppointment(draft: Draft, back?: UnsavedAppointment): Promise<Answer> {
  return open(draft, undefined, back, (section) => {
    // The contact that stands there when the key is pressed counts.
    const isForCurrent = (): boolean => {
      const patientId = patientIdIn(section.current());
      return patientId !== null && patientId === selCurrentPatientId(state());
    };
    const howOfType = (): number | undefined => {
      const type = typeIn(section.current());
      return selAppointmentTypes(state()).find(({ id }) => id === type)?.how;
    };
    return [
      {
        label: "Objednať podľa definície",
        icon: "done",
        keyShortcut: hotkeyMap.dialogSubmit,
        isAvailable: () => isForCurrent() && howOfType() !== undefined,
        action: book(() => howOfType() ?? DONT_CREATE_HR),
      },
      {
        label: "Objednať",
        icon: "playlist_add_check",
        keyShortcut: hotkeyMap.calendarObj,
        action: book(() => DONT_CREATE_HR),
      },
      {
        label: "Objednať cez dekurz",
        icon: "playlist_add",
        keyShortcut: hotkeyMap.calendarObjThroughDekurz,
        isAvailable: isForCurrent,
        action: book(() => CREATE_HR_IN_CURRENT_SESSION),
      },
      {
        label: " Objednať v samostatnom dekurze",
        icon: "playlist_play",
        keyShortcut: hotkeyMap.calendarObjInOwnDekurz,
        isAvailable: isForCurrent,
        action: book(() => CREATE_HR_IN_SEPARATE_SESSION),
      },
    ];
  });
}

export async function confirmDeletion(): Promise<boolean> {
  const { wasCancelled } = await prompt({ body: "Ste si istý, že chcete zmazať termín?" });
  return !wasCancelled;
}

export const openStoredAppointment = (stored: Appointment, back?: UnsavedAppointment): Promise<Answer> =>
  open(stored, stored, back, () => [
    {
      label: "Potvrdiť",
      icon: "done",
      keyShortcut: hotkeyMap.dialogSubmit,
      action: book(() => DONT_CREATE_HR, stored),
    },
    {
      label: "Zmazať",
      icon: "delete",
      class: "red",
      keyShortcut: hotkeyMap.delete,
      action: async (resolve) => {
        if (await confirmDeletion()) resolve({ isDeleted: true });
      },
    },
  ]);
