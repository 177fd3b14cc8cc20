/**
 * Sections that come into a visit without being typed: an appointment, the end of a sick leave, the cancellation of a
 * prescription. Each alteration finds its record or creates one, changes it in the store, saves and shows it.
 */
import { call, put, select } from "typed-redux-saga";
import { getAppoType } from "../../../shared/clever-data.ts";
import { hrTypes } from "../../../shared/cs.ts";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import {
  appendAnew,
  appendObj,
  appendPreukazTrvaniaPn,
  appendXPN,
  appendXR,
  updateRecommendation,
} from "../commands/append-sections.ts";
import { Busy } from "../commands/busy.ts";
import { createCbUpsertAppo } from "../commands/callbacks.ts";
import { createError } from "../features/errors.ts";
import { isRecordLocked } from "../libs/record-locks.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { sessionDataModel } from "../models/index.ts";
import { noteFirstChange } from "../models/last-saved.ts";
import {
  type Appointment,
  redKeepUnsavedAppointment,
  selAppointmentTypes,
} from "../reducers/appointments.ts";
import type { RootState } from "../reducers/index.ts";
import {
  cTargetHrTactics,
  patientModes,
  redSessionPartialUpdate,
  selCurrentPatientId,
  selCurrentPatientMode,
  selCurrentPatientSessionsCollection,
  selSession,
  selTargetSession,
  timeOfFirstWord,
} from "../reducers/patient.ts";
import { redStoreChangeSave, redStoreDismissChange } from "../reducers/redux-store-changes.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxFetchCodeSystemItems } from "./apis/hx-codesystem.ts";
import { workSagaSessionClose } from "./patient-sagas-close.ts";
import {
  workPushSessionFromStoreToHx,
  workSagaPrepareNewHr,
  workSagaSafeFlushModels,
  workSagaSwitchCurrentPatient,
  workSagaSwitchCurrentSession,
} from "./patient-switching.ts";
import { handlePostToHxErrorResponse, logSaga } from "./saga-helpers.ts";
import { isEmptyRecord, sectionCodes } from "./saving/posted-content.ts";
import { mayBeStored } from "./saving/write-document.ts";

/**
 * Reads the store at the moment of the call. A snapshot taken before another saga ran may be out
 * of date after it, so the steps below ask again.
 */
const state = function* () {
  return (yield* select()) as RootState;
};

/** Gets the record's key, and whether it was created for the alteration. */
type Step = (patientId: string, recordKey: string, created: boolean) => Generator;

/** Changes a record in the store. An editor that shows it follows. */
function* alterContent(
  patientId: string,
  sessionId: string,
  alter: (content: DekurzJSON) => DekurzJSON,
  type?: string,
) {
  // The step gets the key of a record that was found or created before. If it is gone, the throw
  // ends in the catch of `workAlterHrInStore`, which then gives false.
  const record = selSession(yield* state(), patientId, sessionId);
  if (!record) throw createError("workAlterHrInStore: no targetHr!");
  const id = buildRefKey("session", patientId, sessionId);
  // What another window writes meanwhile is laid beside it, not over it.
  noteFirstChange(record);
  // Puts the record in the queue of changes, from where it can still be saved when the push after
  // the step doesn't reach the server.
  yield* put(redStoreChangeSave({ id }));
  // A record with content keeps its time, an empty one takes that of `timeOfFirstWord`. A missing
  // time or type adds no key to the update, so the stored value stays.
  const time = isEmptyRecord(record) ? timeOfFirstWord(record) : record.time;
  const data = { data: alter(record.data ?? {}), ...(time && { time }), ...(type && { type }) };
  yield* put(redSessionPartialUpdate({ patientId, sessionId, data }));
  // `record` is from before the update, so it is read again. Without the pull, an editor bound to
  // this record would keep the earlier content and could write it back with its next flush.
  const altered = selSession(yield* state(), patientId, sessionId);
  if (altered && sessionDataModel.refKey === id)
    sessionDataModel.pullFromStore(altered, patientId, sessionId);
}

type Tactics = (typeof cTargetHrTactics)[keyof typeof cTargetHrTactics];

/** The new record of an earlier try, which the server may have stored without an answer. */
function findBegun(now: RootState, patientId: string, title: string): string | undefined {
  const { items, storeKeys } = selCurrentPatientSessionsCollection(now);
  return storeKeys.find((key) => {
    const record = items[key];
    // A try that got no answer leaves its title as summary and no sections. Once "Kalendár -
    // Kontrola" holds its appointment it matches no more, and the next booking with that title
    // gets another record.
    const isUntouched = record?.summary === title && sectionCodes(record.data).length === 0;
    return isUntouched && mayBeStored(buildRefKey("session", patientId, key));
  });
}

/**
 * `taskCb` changes the record in the store, `afterCb` runs when it is saved, or waits for the server in the queue.
 * With `mustExist` nothing happens unless the server takes the record as it is. Gives whether it was changed.
 */
export function* workAlterHrInStore(
  title: string,
  taskCb: Step,
  afterCb?: Step,
  tactics: Tactics = cTargetHrTactics.currentSessionOrNew,
  mustExist = false,
) {
  if (!selCurrentPatientId(yield* state())) return false;
  let isChanged = false;
  Busy.instance.on();
  try {
    // What is typed must be in the store before a target is chosen and altered, else the
    // alteration would start from older content.
    yield* call(workSagaSafeFlushModels);
    const now = yield* state();
    // He may have got his id only now.
    const patientId = selCurrentPatientId(now);
    if (!patientId) return false;
    // Only `mustExist` can give up between creating a record and filling it, so only then is an
    // empty one looked for.
    const begun = mustExist ? findBegun(now, patientId, title) : undefined;
    const found = selTargetSession(now, tactics)?.storeKey ?? begun;
    // A locked record is passed over like a missing one, and the section goes into a new record
    // instead.
    const isUsable = found && !isRecordLocked(buildRefKey("session", patientId, found));
    const target = isUsable ? found : yield* call(workSagaPrepareNewHr, { defaultSessionTitle: title });
    if (!target) throw createError("workAlterHrInStore: missing targetHr");
    // A record left from an earlier try counts as created: the booking still has to give it the
    // appointment type, and another refusal has to take it out of the queue.
    const created = !isUsable || found === begun;
    let key = target;
    // The push may give the record another key, and all that follows has to use that one. Only
    // `false` means failure; another empty result keeps the key and counts as saved.
    const save = function* () {
      const saved = yield* call(workPushSessionFromStoreToHx, patientId, key);
      key = saved || key;
      return saved !== false;
    };
    // The record is saved before anything is changed in it. If that fails, one made for this
    // purpose leaves the queue, so that no empty visit is sent later. One that existed before
    // stays queued with what was typed.
    if (mustExist && !(yield* call(save))) {
      if (created) yield* put(redStoreDismissChange({ id: buildRefKey("session", patientId, key) }));
      return false;
    }
    yield* logSaga("workAlterHrInStore: call taskCb", { title, patientId, key, created });
    yield* call(taskCb, patientId, key, created);
    // Set as soon as the step has come through. When the step throws, the caller gets false; when
    // the save or `afterCb` throws later, it still gets true, because the section is in the store.
    isChanged = true;
    // The result isn't looked at: `afterCb` runs also when the record still waits in the queue.
    yield* call(save);
    yield* logSaga("workAlterHrInStore: after alter+save", { key });
    if (afterCb) yield* call(afterCb, patientId, key, created);
  } catch (error) {
    yield* call(handlePostToHxErrorResponse, "workAlterHrInStore", error);
  } finally {
    // Runs for the early returns inside the `try` too, so each `on` gets its `off`.
    Busy.instance.off();
  }
  return isChanged;
}

function* openInEditor(patientId: string, sessionId: string) {
  const { MODE_SPLIT, MODE_SESSION } = patientModes;
  // Split mode is kept, while another one, such as the history, gives way to the session.
  const changeMode = selCurrentPatientMode(yield* state()) === MODE_SPLIT ? MODE_SPLIT : MODE_SESSION;
  yield* call(workSagaSwitchCurrentPatient, { patientId, sessionId, changeMode });
}

// Any prepared section

export const workSagaHrAppendSectionFromData = (data: SectionEntry): Step =>
  function* append(patientId, recordKey) {
    yield* call(alterContent, patientId, recordKey, (content: DekurzJSON) => appendAnew(content, data));
  };

export function* workSagaHrAppendSection({ title, data }: { title: string; data: SectionEntry }) {
  yield* call(workAlterHrInStore, title, workSagaHrAppendSectionFromData(data), openInEditor);
}

// Sick leave

interface SickLeaves {
  pnIds: readonly string[];
}

export const workSagaHrAppendXPNTask = ({ pnIds }: SickLeaves): Step =>
  function* append(patientId, recordKey) {
    if (!Array.isArray(pnIds)) return;
    yield* call(alterContent, patientId, recordKey, (content: DekurzJSON) => appendXPN(content, pnIds));
  };

/**
 * Takes a new record even when a visit is open. The ids A1 and A2 give one record with two "xpn"
 * sections.
 */
export function* workSagaHrAppendXPN(payload: SickLeaves) {
  const { alwaysCreateANewHr } = cTargetHrTactics;
  yield* call(
    workAlterHrInStore,
    "Zrušenie PN",
    workSagaHrAppendXPNTask(payload),
    openInEditor,
    alwaysCreateANewHr,
  );
}

const CERTIFICATE_PROCEDURE = "71.TDPN";

export const workSagaHrAppendSectionPreukazTrvaniaDpnTask = ({ pnIds }: SickLeaves): Step =>
  function* append(patientId, recordKey) {
    // Without it, the doctor chooses the procedure himself.
    const found = yield* call(hxFetchCodeSystemItems, [`vykon/${CERTIFICATE_PROCEDURE}`]);
    // An error and an answer without this code end alike: an empty string takes the place of the
    // item.
    const procedure = hasErr(found) ? undefined : found["vykon"]?.[CERTIFICATE_PROCEDURE];
    const item = (procedure ?? "") as Parameters<typeof appendPreukazTrvaniaPn>[2];
    // The record is read only in here, after the request above, so what came into the store while
    // it ran is kept.
    yield* call(alterContent, patientId, recordKey, (content: DekurzJSON) =>
      appendPreukazTrvaniaPn(content, pnIds, item),
    );
  };

export function* workSagaHrAppendSectionPreukazTrvaniaDpn(payload: SickLeaves) {
  const task = workSagaHrAppendSectionPreukazTrvaniaDpnTask(payload);
  yield* call(workAlterHrInStore, "Preukaz trvania Dpn", task, openInEditor);
}

// Prescriptions

interface Cancelled {
  barcodes: Parameters<typeof appendXR>[1];
}

export const workSagaHrAppendXRTask = ({ barcodes }: Cancelled): Step =>
  function* append(patientId, recordKey) {
    yield* call(alterContent, patientId, recordKey, (content: DekurzJSON) => appendXR(content, barcodes));
  };

export function* workSagaHrAppendXR(payload: Cancelled) {
  yield* call(workAlterHrInStore, "Storno receptu", workSagaHrAppendXRTask(payload), openInEditor);
}

type Recommendations = Parameters<typeof updateRecommendation>[1];

export const workSagaHrUpdateRecommendationTask = (change: Recommendations): Step =>
  function* update(patientId, recordKey) {
    yield* call(alterContent, patientId, recordKey, (content: DekurzJSON) =>
      updateRecommendation(content, change),
    );
  };

/**
 * With the default tactics the change goes into the current visit, or into a new one with this
 * title when none can be used.
 */
export function* workSagaHrUpdateRecommendation(payload: Recommendations) {
  const task = workSagaHrUpdateRecommendationTask(payload);
  yield* call(workAlterHrInStore, "Zmena odporúčania", task, openInEditor);
}

// Appointments

interface Booking {
  appoData: Appointment;
  /** 1: into the visit that is being written. */
  createHr?: number;
}

export const workSagaHrAppendSectionObjTask = (appointment: Appointment): Step =>
  function* append(patientId, recordKey, created) {
    const alter = (content: DekurzJSON) => appendObj(content, appointment);
    // Only a record made for the booking becomes an appointment. An examination that takes one in
    // remains an examination.
    yield* call(alterContent, patientId, recordKey, alter, created ? hrTypes.appointment : undefined);
  };

export function* workSagaHrAppendObj({ appoData, createHr }: Booking) {
  // Another patient may have come while the form closed: his records have no part in it.
  const bookedId = appoData.ref?.patientId;
  if (bookedId && bookedId !== selCurrentPatientId(yield* state())) {
    // `createCbUpsertAppo` gives a function, which is called at once. No record is involved on
    // this way, so the source is the calendar.
    createCbUpsertAppo(appoData, "calendar", { isTyped: true })();
    return;
  }
  const { currentSessionOrNew, alwaysCreateANewHr } = cTargetHrTactics;
  // A missing `createHr` counts like 2: the appointment gets a record of its own, which is closed
  // right after.
  const isWithVisit = createHr === 1;
  const title = `Kalendár - ${getAppoType(selAppointmentTypes(yield* state()), appoData)}`;
  // Runs after the save, so `hrId` is the key that the save gave. The last "obj" entry is taken
  // for the one just added, and its `objId` ties the appointment to it.
  const book: Step = function* (patientId, hrId) {
    const obj = selSession(yield* state(), patientId, hrId)?.data?.["obj"] ?? [];
    const objId = obj.at(-1)?.props.objId;
    createCbUpsertAppo({ patientId, hrId, objId, section: { obj } }, "session")();
    if (isWithVisit) {
      yield* call(openInEditor, patientId, hrId);
      return;
    }
    // The closing is given no record, so this one has to be the current one first.
    yield* call(workSagaSwitchCurrentSession, { sessionId: hrId });
    yield* call(workSagaSessionClose, { silent: true, force: true });
  };
  const tactics = isWithVisit ? currentSessionOrNew : alwaysCreateANewHr;
  const append = workSagaHrAppendSectionObjTask(appoData);
  // The appointment refers to its record by `hrId`, so the last argument demands that the server
  // has taken the record before anything is booked.
  const isBooked = yield* call(workAlterHrInStore, title, append, book, tactics, true);
  if (!isBooked) yield* put(redKeepUnsavedAppointment({ data: appoData }));
}
