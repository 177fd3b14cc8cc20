import type { Component } from "vue";
import type { AlterTask } from "../../../shared/types/alter-task.ts";
import type { Hr, HrReporting } from "../../../shared/types/record.ts";
import type { NavigateToPayload } from "./app.ts";
import { createAction } from "./create-action.ts";

/** A patient as the store keeps him: like the server's, with dates as dates. */
export interface StorePatient {
  id?: string;
  code?: string | null;
  rc?: string | null;
  firstName?: string;
  lastName?: string;
  title?: string;
  gender?: string;
  birthDate?: Date | string | null;
  billTo?: string | number;
  email?: string;
  telephone?: string;
  postcode?: string;
  city?: string;
  country?: string;
  address?: string;
  comment?: string;
  [key: string]: unknown;
}

export interface PatientSummary {
  /** The patient's information for the current identity. */
  "@my"?: { kapitovany?: boolean; [key: string]: unknown };
  /** The identity with which he is capitated. */
  _kapitovanyFor?: string | null;
  [key: string]: unknown;
}

export const summaryStatusStates = { processing: "processing", done: "done", failed: "failed" } as const;
export interface SummaryStatus {
  state: (typeof summaryStatusStates)[keyof typeof summaryStatusStates];
  errors: readonly string[];
}

export interface KeyedRecord<T = Hr> {
  storeKey: string;
  data: T;
}
export interface SessionChange {
  old: KeyedRecord;
  new: KeyedRecord;
}

/** What to open, and how. */
export interface SwitchPatient {
  /** Nothing: no patient. */
  patientId: string | null;
  sessionId?: string | null;
  changeMode?: string | false | null;
  allowEditClosed?: boolean;
  defaultSessionTitle?: string;
  /** True forces, false forbids a new record; without it the rules decide. */
  forcePrepareNewSession?: boolean | null;
  safeFlushModels?: boolean;
  dispose?: boolean;
  reload?: boolean;
  navigateToPayload?: { route: string; params?: { [name: string]: string | undefined } };
  applyDekurz?: unknown;
  cbDone?: (error: unknown, result?: object) => void;
  /** By the user: what he types while it opens is meant for it, and for nobody whom he has not called. */
  isAsked?: boolean;
  /** The history's cursor stays where it was, whatever record is the current one. */
  keepsCursor?: boolean;
}

export interface SwitchPatientDone {
  checkKapitovany?: boolean;
  allowEditClosed?: boolean;
  navigateTo?: NavigateToPayload | null;
  patientChanged?: boolean;
  cbDone?: (error: unknown, result?: object) => void;
}

export const redSwitchCurrentPatient = createAction<SwitchPatient>("RED_SWITCH_CURRENT_PATIENT");
export const redSwitchCurrentSession = createAction<{ sessionId: string | false | null }>(
  "RED_SWITCH_CURRENT_SESSION",
);
export const redSwitchCurrentReporting = createAction<{ sessionReportingId: string | null }>(
  "RED_SWITCH_CURRENT_REPORTING",
);
export const redUpsertPatient = createAction<{
  id: string;
  data: StorePatient;
  /** False leaves the loaded records and copies as they are. */
  sessions?: readonly Hr[] | false;
  reportings?: readonly HrReporting[] | false;
  changeMode?: string | false | null;
}>("RED_UPSERT_PATIENT");
export const redPatientPartialUpdate = createAction<{
  patientId: string;
  data: StorePatient;
  /** The form shows the new values too. */
  refreshCurrent?: boolean;
}>("RED_PATIENT_PARTIAL_UPDATE");
export const redPatientOrganize = createAction<{
  patientId: string;
  prepareNewSession?: boolean;
  forcePrepareNewSession?: boolean | null;
  defaultSessionTitle?: string;
}>("RED_PATIENT_ORGANIZE");
export const redPrepareNewHr = createAction<{ defaultSessionTitle?: string; switch?: boolean } | undefined>(
  "RED_PREPARE_NEW_HR",
);

/** The form models' content as plain data; `pushModelsToStore` of the form models takes it. */
export interface ModelSnapshots {
  patient?: { storeKey: string; data: StorePatient };
  session?: { patientKey: string; storeKey: string; data: Hr };
  reporting?: { patientKey: string; storeKey: string; data: HrReporting };
}
export const redPushModelsToStore = createAction<ModelSnapshots>("RED_PUSH_MODELS_TO_STORE");

/**
 * A patient, record or copy created on the server moves from its temporary key to its id, in the store and in
 * the queue of changes at once.
 */
export const redRefreshStoreKey = createAction<{
  type: "patient" | "session" | "reporting";
  patientId: string;
  /** Store key of the record or copy. */
  key?: string;
  id: string;
  /** When a record was first stored. */
  ts?: string;
}>("RED_REFRESH_STORE_KEY");

export interface RecordPartialUpdate<T> {
  patientId: string;
  sessionId: string;
  data: Partial<T>;
  /** The record moves to the `id` that the data bring. */
  refreshStoreKey?: boolean;
  /** It becomes the current record. */
  refreshCurrent?: boolean;
}
export const redSessionPartialUpdate = createAction<RecordPartialUpdate<Hr>>("RED_SESSION_PARTIAL_UPDATE");
/** A stored record becomes a new one, under a temporary key: the server no longer has it. */
export const redSessionAsNew = createAction<{ patientId: string; sessionId: string; key: string }>(
  "RED_SESSION_AS_NEW",
);
export const sessionReportingPartialUpdate = createAction<RecordPartialUpdate<HrReporting>>(
  "SESSION_REPORTING_PARTIAL_UPDATE",
);
export const sessionReportingKill = createAction<{ patientId: string; sessionId: string }>(
  "SESSION_REPORTING_KILL",
);
export const clearSessionChanges = createAction("CLEAR_SESSION_CHANGES");
export const redToggleSessionExpanded = createAction<{
  patientId: string;
  /** True expands all, nothing folds all, a key toggles one. */
  sessionId?: string | true | null;
  autoChoice?: string;
}>("RED_TOGGLE_SESSION_EXPANDED");
export const redChangeCurrentPatientMode = createAction<string | null>("RED_CHANGE_CURRENT_PATIENT_MODE");
export const redSetOncePerPatient = createAction<{ [key: string]: unknown }>("RED_SET_ONCE_PER_PATIENT");
export const redSetPatientInfo = createAction<{ patientCode: string; data: PatientSummary["@my"] }>(
  "RED_SET_PATIENT_INFO",
);
export const redSetPatientSummary = createAction<{ id: string; data: PatientSummary }>(
  "RED_SET_PATIENT_SUMMARY",
);
export const redSetPatientSummaryStatus = createAction<Partial<SummaryStatus>>(
  "RED_SET_PATIENT_SUMMARY_STATUS",
);
export const redSetPatientBilance = createAction<{ id: string; data: { [key: string]: unknown } }>(
  "RED_SET_PATIENT_BILANCE",
);
export const redCleanPatientData = createAction<string>("RED_CLEAN_PATIENT_DATA");

export const sagaSwitchCurrentPatient = createAction<SwitchPatient>("SAGA_SWITCH_CURRENT_PATIENT");
export const sagaSwitchCurrentPatientDone = createAction<SwitchPatientDone | undefined>(
  "SAGA_SWITCH_CURRENT_PATIENT_DONE",
);
export const sagaSwitchCurrentSession = createAction<{
  sessionId: string | null;
  navigateTo?: NavigateToPayload;
}>("SAGA_SWITCH_CURRENT_SESSION");
export const sagaSwitchCurrentSessionDone = createAction<{ navigateTo?: NavigateToPayload } | undefined>(
  "SAGA_SWITCH_CURRENT_SESSION_DONE",
);
export const sagaPrepareNewHr = createAction<{ defaultSessionTitle?: string; switch?: boolean } | undefined>(
  "SAGA_PREPARE_NEW_HR",
);
export const sagaReloadPatientIfExists = createAction<{ patientId: string; onlyDemog?: boolean }>(
  "SAGA_RELOAD_PATIENT_IF_EXISTS",
);
/** Contacts for the card of a patient whom nobody needs to have open; empty ones leave the card as it is. */
export const sagaPatientContact = createAction<{
  patientId: string;
  data: Pick<StorePatient, "telephone" | "email">;
}>("SAGA_PATIENT_CONTACT");
export const sagaNavigateToHr = createAction<{
  sessionId: string;
  sectionId?: string | number;
  forceMode?: string;
}>("SAGA_NAVIGATE_TO_HR");
export const sagaChangeCurrentPatientMode = createAction<{ mode: string }>(
  "SAGA_CHANGE_CURRENT_PATIENT_MODE",
);

/** Puts the open patient into the waiting room. */
export const sagaAddPatientToStack = createAction("SAGA_ADD_PATIENT_TO_STACK");
export const sagaCreatePatient = createAction<{ query: string }>("SAGA_CREATE_PATIENT");
export const sagaCreatePatientDone = createAction<{ patientId?: string } | undefined>(
  "SAGA_CREATE_PATIENT_DONE",
);
export const sagaCreatePatientHx = createAction<{ query: string }>("SAGA_CREATE_PATIENT_HX");

export const sagaSessionClose = createAction<{ [key: string]: unknown } | undefined>("SAGA_SESSION_CLOSE");
export const sagaSessionCloseAlreadyClosed = createAction<{ [key: string]: unknown } | undefined>(
  "SAGA_SESSION_CLOSE_ALREADY_CLOSED",
);
/** What was written into a record that was deleted elsewhere meanwhile goes on as a new one. */
export const sagaKeepDeletedSession = createAction<{ patientId: string; sessionId: string }>(
  "SAGA_KEEP_DELETED_SESSION",
);
/** The open visit goes to the doctor whom the window shows. */
export const sagaTakeOverVisit = createAction("SAGA_TAKE_OVER_VISIT");
export const sagaSessionCancel = createAction<{ [key: string]: unknown } | undefined>("SAGA_SESSION_CANCEL");

export const sagaReportingLoadOrPrecreate = createAction<{
  patientId: string;
  sessionId: string;
  targetMode: string;
}>("SAGA_REPORTING_LOAD_OR_PRECREATE");
export const sagaReportingLoadOrPrecreateDone = createAction<{ [key: string]: unknown } | undefined>(
  "SAGA_REPORTING_LOAD_OR_PRECREATE_DONE",
);
export const sagaReportingReset = createAction("SAGA_REPORTING_RESET");
export const sagaReportingKill = createAction("SAGA_REPORTING_KILL");

/** What has changed since the last calculation. */
export interface CalculationRequest {
  patient?: boolean;
  sessions?: boolean;
  patientChanged?: boolean;
}
export const sagaCalculatePatientSummary = createAction<CalculationRequest>("SAGA_CALCULATE_PATIENT_SUMMARY");
export const sagaCalculatePatientBilance = createAction<CalculationRequest>("SAGA_CALCULATE_PATIENT_BILANCE");
export const sagaHrIndex = createAction("SAGA_HR_INDEX");
/** Only the check on opening a patient may change the user's identity. */
export const sagaPatientCheckKapitovany = createAction<{ isOpening?: boolean } | undefined>(
  "SAGA_PATIENT_CHECK_KAPITOVANY",
);
export const sagaPatientInfoUpdate = createAction<{ data: object; patientCode?: string; identity?: string }>(
  "SAGA_PATIENT_INFO_UPDATE",
);
export const sagaPatientInfoRefresh = createAction<{ force?: boolean } | undefined>(
  "SAGA_PATIENT_INFO_REFRESH",
);
export const sagaShowPatientInfo = createAction<{ patientId?: string; patientCode?: string }>(
  "SAGA_SHOW_PATIENT_INFO",
);
export const sagaShowChipDetailDialog = createAction<{
  /** Loads the dialog; without one, the chip's items are listed. */
  viewModel?: (() => Promise<{ default: Component }>) | undefined;
  model: object;
  /** It comes by itself, where the hand has just rested. */
  isUnasked?: boolean;
}>("SAGA_SHOW_CHIP_DETAIL_DIALOG");

export const sagaHrAppendXpn = createAction<{ pnIds: readonly string[] }>("SAGA_HR_APPEND_XPN");
export const sagaHrAppendObj = createAction<{
  appoData: object;
  source: string;
  createHr?: number;
}>("SAGA_HR_APPEND_OBJ");
export const sagaHrAppendSection = createAction<{ title: string; data: object }>("SAGA_HR_APPEND_SECTION");
export const sagaHrAppendSectionPreukazTrvaniaDpn = createAction<{ pnIds: readonly string[] }>(
  "SAGA_HR_APPEND_SECTION_PREUKAZ_TRVANIA_DPN",
);
export const sagaHrAppendXr = createAction<{
  barcodes: readonly (string | { barcode: string; opakovany?: boolean })[];
}>("SAGA_HR_APPEND_XR");
export const sagaHrUpdateRecommendation = createAction<{ newData: object; originalData: object }>(
  "SAGA_HR_UPDATE_RECOMMENDATION",
);

/** Sent to the server strictly one after another. */
export const serHrAlterOnHx = createAction<{ bulkPayload: readonly AlterTask[]; speakToUi: boolean }>(
  "SER_HR_ALTER_ON_HX",
);

export const sagaExportPatient = createAction<{ patientId: string }>("SAGA_EXPORT_PATIENT");
export const sagaExportHr = createAction<{ hrIds: readonly string[] }>("SAGA_EXPORT_HR");
export const sagaImportPatient = createAction<{
  patientJSON: object;
  handlePatient?: number;
  handleHr?: number;
  /** Name of a temporary patient to take the records, or true for the usual one. */
  createDummyPatient?: string | true;
}>("SAGA_IMPORT_PATIENT");
export const sagaImportVzor = createAction<{ dataJSON: readonly object[] }>("SAGA_IMPORT_VZOR");
export const sagaCreateVzor = createAction<{ data: object }>("SAGA_CREATE_VZOR");
export const sagaExportVzor = createAction<{ data: object }>("SAGA_EXPORT_VZOR");
export const sagaImportData = createAction<{ file: File; type: string; params?: object }>("SAGA_IMPORT_DATA");
export const sagaExportData = createAction<{ type: string }>("SAGA_EXPORT_DATA");
export const sagaImportPrintSettings = createAction<{ file: File }>("SAGA_IMPORT_PRINT_SETTINGS");

export const sagaDevDeleteHrs = createAction<{
  hrIds: readonly string[];
  redirectToHistory?: boolean;
  silent?: boolean;
}>("SAGA_DEV_DELETE_HRS");
export const sagaDevDeletePatient = createAction<{ patientId: string }>("SAGA_DEV_DELETE_PATIENT");
export const sagaDevKillDoklady = createAction("SAGA_DEV_KILL_DOKLADY");
export const sagaDevBuildPatientInfo = createAction("SAGA_DEV_BUILD_PATIENT_INFO");
export const sagaDevFixHrs = createAction("SAGA_DEV_FIX_HRS");
