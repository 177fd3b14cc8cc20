import type { Hr, HrReporting } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import type { RootState } from "../reducers/index.ts";
import {
  type KeyedRecord,
  type ModelSnapshots,
  redPushModelsToStore,
  redRefreshStoreKey,
  type StorePatient,
  selCurrentPatientValidSessions,
  selSession,
} from "../reducers/patient.ts";
import { redStoreChangeSave } from "../reducers/redux-store-changes.ts";
import { noteFirstChange } from "./last-saved.ts";
import { newPatientData, type PatientData } from "./patient-data.ts";
import {
  newSessionData,
  newSessionReportingData,
  type SessionData,
  type SessionReportingData,
} from "./session-data.ts";

export type { PatientData } from "./patient-data.ts";
export { type SessionData, type SessionReportingData, useContentConverter } from "./session-data.ts";

/** The open patient, record and reporting copy: one of each in a window. */
export const patientDataModel: PatientData = newPatientData();
export const sessionDataModel: SessionData = newSessionData();
export const sessionReportingDataModel: SessionReportingData = newSessionReportingData();
patientDataModel.session = sessionDataModel;

/** A slice of the store that is posted as it stands, without a form. */
export class StoreModel<S extends object = StorePatient | Hr | HrReporting> {
  readonly slice: S;
  /** On the server, when the slice was made of it. Should another window have written since, the post is refused. */
  readonly revision: string | undefined;
  /** Set when its post created the document. */
  id: string | null;
  constructor(slice: S, revision?: string) {
    this.slice = slice;
    this.revision = revision;
    this.id = (slice as { id?: string }).id ?? null;
  }
}

/** A record model of its own for a stored record; false when the store has none. */
export function getSessionModel(patientId: string, sessionId: string): SessionData | false {
  const slice = selSession(Store.instance.getState(), patientId, sessionId);
  if (!slice) return false;
  const model = newSessionData();
  model.pullFromStore(slice, patientId, sessionId);
  return model;
}

export const destroyModel = (model: PatientData | SessionData | SessionReportingData): void =>
  model.destroy();

const boundModels = (): (SessionData | SessionReportingData | PatientData)[] => [
  patientDataModel,
  sessionDataModel,
  sessionReportingDataModel,
];

/** What the server gives a new document. `ts` of a record is when it was first stored: its national numbers follow from it. */
export interface Created {
  id: string;
  ts?: string;
}

/** A document created on the server: models, store and queue take its id over in one step. */
export function adoptServerId(
  type: "patient" | "session" | "reporting",
  patientId: string,
  key: string,
  { id, ts }: Created,
  ...others: (SessionData | PatientData | SessionReportingData)[]
): void {
  for (const model of new Set([...boundModels(), ...others])) {
    if (model._storePatientId !== patientId) continue;
    if (type === "patient") {
      model._storePatientId = id;
      if (model === patientDataModel) model.id = id;
    } else if (type === "session" && "_storeSessionId" in model && model._storeSessionId === key) {
      model._storeSessionId = id;
      model.id = id;
    } else if (
      type === "reporting" &&
      "_storeSessionReportingId" in model &&
      model._storeSessionReportingId === key
    ) {
      model._storeSessionReportingId = id;
      model.id = id;
    }
  }
  Store.instance.dispatch(
    redRefreshStoreKey({ type, patientId, key, id, ...(type === "session" && ts && { ts }) }),
  );
}

/** What the models hold, ready for their slices. */
export function modelSnapshots(session: SessionData = sessionDataModel): ModelSnapshots {
  const snapshots: ModelSnapshots = {};
  const patient = patientDataModel.dataToState();
  if (patient && patientDataModel._storePatientId) {
    snapshots.patient = { storeKey: patientDataModel._storePatientId, data: patient };
  }
  const record = session.dataToState();
  if (record && session._storePatientId && session._storeSessionId) {
    snapshots.session = {
      patientKey: session._storePatientId,
      storeKey: session._storeSessionId,
      data: record,
    };
  }
  const reporting = sessionReportingDataModel.dataToState();
  const { _storePatientId, _storeSessionReportingId } = sessionReportingDataModel;
  if (reporting && _storePatientId && _storeSessionReportingId) {
    snapshots.reporting = {
      patientKey: _storePatientId,
      storeKey: _storeSessionReportingId,
      data: reporting,
    };
  }
  return snapshots;
}

/** Copies the form models into their slices of the store. */
export function pushModelsToStore(session?: SessionData): void {
  const snapshots = modelSnapshots(session);
  const record = (session ?? sessionDataModel).slice;
  const written = Object.entries(snapshots.session?.data ?? {});
  if (record && written.some(([name, value]) => value !== record[name])) noteFirstChange(record);
  // From here on only the queue tells it from what the server sent.
  for (const { hasUnsavedEdits, refKey } of boundModels()) {
    if (hasUnsavedEdits && refKey) Store.instance.dispatch(redStoreChangeSave({ id: refKey }));
  }
  Store.instance.dispatch(redPushModelsToStore(snapshots));
  for (const model of boundModels()) model.rebase();
}

/** Queues what was typed into the models for saving; with `force` it is saved at once. */
export function signalPushModelsToHX(force = false): void {
  for (const model of boundModels()) if (model.hasUnsavedEdits) model.signalPushModelToHX(force);
}

/** The records with the open one as it is written at this moment. */
export function addLiveCurrentSession<T extends { [storeKey: string]: Hr } | readonly KeyedRecord[]>(
  records: T,
): T {
  const { _storeSessionId: key } = sessionDataModel;
  const live = key ? sessionDataModel.dataToState() : undefined;
  if (!key || !live) return records;
  if (Array.isArray(records)) {
    return records.map((item: KeyedRecord) =>
      item.storeKey === key ? { ...item, data: live } : item,
    ) as never;
  }
  return key in records ? { ...records, [key]: live } : records;
}

/** The current patient's valid records, oldest first, with the open one as it is written at this moment. */
export const liveRecords = (state: RootState): { [storeKey: string]: Hr } =>
  Object.fromEntries(Object.entries(addLiveCurrentSession(selCurrentPatientValidSessions(state))).reverse());
