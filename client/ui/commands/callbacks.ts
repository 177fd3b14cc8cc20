/** Callback factories: each gives a function that does the work when it is called, for menus, keys and events. */

import type { SectionMask } from "../../../lib/qzeditors/data/masks.ts";
import { buildPersonFromStore, getQueryIdForPerson } from "../../../shared/clever-data.ts";
import { hrAlterOperations } from "../../../shared/cs.ts";
import type { AlterTask } from "../../../shared/types/alter-task.ts";
import { handleErrorFromApi } from "../features/errors.ts";
import { Store } from "../features/store-adaptor.ts";
import { EDITOR_FIELD_ACTION, publish } from "../libs/events.ts";
import { currentPatientKey } from "../libs/ref-key.ts";
import { getVmRef, vmRegister } from "../libs/ui-state.ts";
import {
  type NavigateToPayload,
  sagaNavigateTo,
  sagaSafeFlushModels,
  selPageHistory,
  selPageSplit,
} from "../reducers/app.ts";
import {
  type Appointment,
  prepareAppoItem,
  sagaDeleteAppointment,
  sagaSaveAppointment,
} from "../reducers/appointments.ts";
import { selPreferredPatientMode } from "../reducers/current-user.ts";
import {
  patientModes,
  redToggleSessionExpanded,
  type StorePatient,
  type SwitchPatient,
  sagaHrAppendObj,
  sagaHrAppendSection,
  sagaHrAppendSectionPreukazTrvaniaDpn,
  sagaHrAppendXpn,
  sagaHrAppendXr,
  sagaHrUpdateRecommendation,
  sagaNavigateToHr,
  sagaSwitchCurrentPatient,
  sagaSwitchCurrentSession,
  selCurrentPatientId,
  selCurrentPatientMode,
  selCurrentPatientSessionId,
  selCurrentPatientSummary,
  selSeesHistory,
  selSeesReportingEditor,
  selSeesSessionEditor,
  serHrAlterOnHx,
} from "../reducers/patient.ts";
import { redSearchSaveUi } from "../reducers/search.ts";
import { redStackAddPatient, type StackPatient } from "../reducers/stack.ts";
import { hasErr, valuesToApi } from "../sagas/apis/api-helpers.ts";
import { hxFetchDoc } from "../sagas/apis/hx-patient.ts";
import templates from "../sagas/apis/templates.ts";
import { type CalendarView, getCalendarView } from "./calendar-view.ts";
import { askHistory } from "./mask-lists.ts";
import { askForPatient, flushEditors } from "./ui-helpers.ts";

const dispatch = (action: { type: string }): void => {
  Store.instance.dispatch(action);
};
const state = () => Store.instance.getState();

type GotoOptions = Partial<
  Pick<
    SwitchPatient,
    | "allowEditClosed"
    | "safeFlushModels"
    | "reload"
    | "defaultSessionTitle"
    | "forcePrepareNewSession"
    | "applyDekurz"
    | "cbDone"
    | "keepsCursor"
  >
>;

/** Opens a patient, without an id the current one, in the given or the preferred mode. */
export const createCbGotoPatient =
  (patientId?: string | null, mode?: string | null, recordId?: string | null, opts: GotoOptions = {}) =>
  (): void => {
    flushEditors();
    askForPatient({
      allowEditClosed: false,
      ...opts,
      patientId: patientId ?? selCurrentPatientId(state()),
      changeMode: mode || selPreferredPatientMode(state()) || patientModes.MODE_DEMOGRAPHICS,
      ...(recordId ? { sessionId: recordId } : {}),
    });
  };

/** Whoever only looked at something else prints or cancels the record on which he left it. */
function isCursorInHistory(): boolean {
  const mode = selCurrentPatientMode(state());
  const { MODE_HISTORY, MODE_DEMOGRAPHICS } = patientModes;
  const isElsewhere = isSplit()
    ? selPageSplit(state()).focusedView !== "history"
    : mode !== MODE_HISTORY && mode !== MODE_DEMOGRAPHICS;
  if (isElsewhere) return false;
  // Behind another page the list has not taken its cursor back until it is shown.
  const history = getVmRef(vmRegister.history) || undefined;
  return Boolean(history?.["focusedSession"] || selPageHistory(state()).focusSessionId);
}

/** The same patient and record in another mode. */
export const createCbSwitchPatient = (mode: string, done?: (error?: unknown) => void) => (): void =>
  createCbGotoPatient(null, mode, selCurrentPatientSessionId(state()), {
    keepsCursor: isCursorInHistory(),
    ...(done ? { cbDone: done } : {}),
  })();

const isSplit = (): boolean => selCurrentPatientMode(state()) === patientModes.MODE_SPLIT;

export const createCbNavigateToEditDekurz = (storeKey: string, _sectionId?: string | number) => (): void =>
  createCbGotoPatient(null, isSplit() ? patientModes.MODE_SPLIT : patientModes.MODE_SESSION, storeKey)();

export const createCbNavigateToEditClosedDekurz = (storeKey: string) => (): void =>
  createCbGotoPatient(
    null,
    isSplit() ? selPreferredPatientMode(state()) : patientModes.MODE_SESSION,
    storeKey,
    { allowEditClosed: true },
  )();

export const createCbNavigateToReporting = (recordId: string, mode: string) =>
  createCbGotoPatient(null, mode, recordId, { allowEditClosed: true });

export const createCbNavigateToSectionInHistory =
  (recordId: string, sectionId?: string | number) => (): void => {
    dispatch(sagaNavigateToHr({ sessionId: recordId, ...(sectionId ? { sectionId } : {}) }));
    dispatch(redSearchSaveUi({ isOpen: false }));
  };

/** Shows the history through a mask, with all records open unless told otherwise. */
export const createCbNavigateToHistoryAndApplyMask =
  (mask: SectionMask, mode: string = patientModes.MODE_SPLIT, expand = true) =>
  (): void => {
    askHistory(mask);
    const patientId = selCurrentPatientId(state());
    if (expand && patientId) dispatch(redToggleSessionExpanded({ patientId, sessionId: true }));
    if (!selSeesHistory(state())) createCbGotoPatient(null, mode)();
  };

export const createCbNavigateTo =
  (route: string, params?: NavigateToPayload["params"], cbDone?: (error?: unknown) => void) => (): void => {
    flushEditors();
    dispatch(sagaNavigateTo({ route, ...(params ? { params } : {}), ...(cbDone ? { cbDone } : {}) }));
  };

export const createCbFlushModels = (cbDone?: () => void) => (): void => dispatch(sagaSafeFlushModels(cbDone));

/** Saves and leaves a record that is being written, before the callback changes it from outside. */
export const createCbLeaveEditors = (callback: () => void) => (): void => {
  if (!selSeesSessionEditor(state()) && !selSeesReportingEditor(state())) {
    callback();
    return;
  }
  const navigateTo = { route: "stack", cbDone: () => callback() };
  dispatch(sagaSwitchCurrentSession({ sessionId: null, navigateTo }));
};

/** A patient's entry in the waiting room, and the query by which it is kept. */
export const stackEntryOf = (patient: StorePatient): { query: string; person: StackPatient } => {
  const person = { code: patient.code ?? "", firstName: patient.firstName, lastName: patient.lastName };
  return {
    query: getQueryIdForPerson(person as never),
    // As the server keeps it: a date against its text would make a patch that cuts the text up.
    person: valuesToApi(buildPersonFromStore(patient as never)) as StackPatient,
  };
};

/** Whoever is opened comes onto the day's list as the latest of the handled ones, unless he waits. */
export const noteOnStack = (patient: StorePatient) =>
  redStackAddPatient({
    ...stackEntryOf(patient),
    unshift: true,
    lazy: true,
    targetList: "pastPatientsList",
  });

/** To the waiting list, or to the handled ones; `lazy` leaves one who waits where he is. */
export const createCbAddPatientFromStoreToStack =
  (patient: StorePatient, past = false, resetCurrent = false, unshift = false, lazy = false) =>
  (): void => {
    flushEditors();
    const targetList = past ? "pastPatientsList" : "patientsList";
    dispatch(redStackAddPatient({ ...stackEntryOf(patient), unshift, lazy, targetList }));
    if (resetCurrent) dispatch(sagaSwitchCurrentPatient({ patientId: null }));
  };

export const createCbAddPatientToStackById =
  (patientId: string, past = false, resetCurrent = false, unshift = false, lazy = false) =>
  async (): Promise<void> => {
    flushEditors();
    const patient = await hxFetchDoc(patientId);
    if (hasErr(patient)) await handleErrorFromApi("addPatientToStack", patient.err);
    else createCbAddPatientFromStoreToStack(patient, past, resetCurrent, unshift, lazy)();
  };

/**
 * A stored appointment is saved, with what differs from `before`; a new one may bring a record along. One that
 * `isTyped` comes back to its form when it can't be saved.
 */
export const createCbUpsertAppo =
  (
    appointment: Appointment,
    source?: string,
    { createHr, before, isTyped }: { createHr?: number; before?: Appointment; isTyped?: boolean } = {},
  ) =>
  (): void => {
    const withRecord = !appointment.id && (createHr === 1 || createHr === 2) && source !== "session";
    if (withRecord) dispatch(sagaHrAppendObj({ appoData: appointment, source: "session", createHr }));
    else
      dispatch(
        sagaSaveAppointment({
          data: appointment,
          ...(source ? { source } : {}),
          ...(before ? { before } : {}),
          ...(isTyped ? { isTyped } : {}),
        }),
      );
  };
export const createCbDeleteAppo = (appointment: Appointment, source?: string) => (): void =>
  dispatch(sagaDeleteAppointment({ data: appointment, ...(source ? { source } : {}) }));

const onCalendar = (item: object, work: (page: CalendarView, item: Appointment) => void) =>
  createCbNavigateTo("calendar", undefined, (error) => {
    const page = getCalendarView();
    if (!error && page) work(page, prepareAppoItem(state(), item as never));
  });
export const createCbAppoCreate = (item: object) =>
  onCalendar(item, (page, prepared) => page._createAppointemnt(null, prepared));
export const createCbAppoEdit = (item: object) =>
  onCalendar(item, (page, prepared) => page._editAppointment(prepared, prepared));
export const createCbAppoDelete = (item: object) =>
  onCalendar(item, (page, prepared) => page.doDeleteAppointment(prepared));

const alter =
  (action: string) =>
  (payload: AlterTask["payload"], hrId: string, sectionId?: string | number) =>
  (): void =>
    dispatch(
      serHrAlterOnHx({
        bulkPayload: [{ action, hrId, payload, ...(sectionId === undefined ? {} : { sectionId }) }],
        speakToUi: true,
      }),
    );
export const createCbAlterSectionPToggleDone = alter(hrAlterOperations.sectionPToggleDone);
export const createCbAlterSectionPSet = alter(hrAlterOperations.sectionPSet);
export const createCbAlterSectionComment = alter(hrAlterOperations.sectionComment);
export const createCbAlterSectionPriority = alter(hrAlterOperations.sectionPriority);
export const createCbAlterSectionPriorityBulk = alter(hrAlterOperations.sectionPriorityBulk);

/** Sick leave, as a plugin's list names it. */
interface SickLeave {
  data: { pnCislo: string };
}
export const createCbInsertXPN = (items: readonly SickLeave[]) => (): void =>
  dispatch(sagaHrAppendXpn({ pnIds: items.map(({ data }) => data.pnCislo) }));
export const createCbInsertTPreukazTrvaniaDPN = (items: SickLeave | readonly SickLeave[]) => (): void =>
  dispatch(sagaHrAppendSectionPreukazTrvaniaDpn({ pnIds: [items].flat().map(({ data }) => data.pnCislo) }));
export const createCbInsertXR =
  (barcodes: readonly (string | { barcode: string; opakovany?: boolean })[]) => (): void =>
    dispatch(sagaHrAppendXr({ barcodes }));
export const createCbAppendSectionToDekurz = (payload: { title: string; data: object }) => (): void =>
  dispatch(sagaHrAppendSection(payload));
export const createCbUpdateRecommendation = (newData: object, originalData: object) => (): void =>
  dispatch(sagaHrUpdateRecommendation({ newData, originalData }));

/** A template into the open record, with the patient's permanent diagnoses and risk score at hand. */
export const createCbAppendVzorToDekurz = (id: string, _title?: string, vars: object = {}) => {
  const patientId = selCurrentPatientId(state());
  return async (): Promise<void> => {
    const template = await templates.getById(id);
    // It is not meant for whoever was opened meanwhile.
    if (selCurrentPatientId(state()) !== currentPatientKey(patientId)) return;
    const summary = selCurrentPatientSummary(state());
    const td = ((summary?.["td"] ?? []) as { id?: string }[]).map((diagnosis) => diagnosis.id);
    const skore = (summary?.["score"] as { score?: number } | undefined)?.score ?? null;
    publish(EDITOR_FIELD_ACTION, {
      data: {
        action: "template_to_editor",
        template: { ...template, vars: { ...template.vars, ...vars, td, skore } },
      },
    });
  };
};
