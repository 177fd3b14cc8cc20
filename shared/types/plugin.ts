import type { Hr, Patient, SectionEntry } from "./record.ts";

/** How a plugin's job ended. */
export interface PluginResult<Data = unknown> {
  /** The insurer, the national system or the plugin itself refused. */
  error: boolean;
  /** False when the plugin handed nothing over. */
  data: Data | false;
}

/** What a caller who waits for the plugins gets from each: how the job ended, or why it gave nothing in time. */
export type PluginAnswer<Data = unknown> = PluginResult<Data> | { error: unknown; data?: undefined };

/** What the prescription plugins tell about each section of a closed record. */
export interface PredpisResult {
  sectionId: string;
  sectionCode: string;
  result: { status: number; barcode?: string | null; note_zp?: string | null };
}

/** A save as plugins hear of it: the new document, and what its changed members were before. */
interface Changed {
  oldValues: { [member: string]: unknown };
  changed: string[];
}

interface DocumentChange {
  /** 1: inserted or changed; -1: removed. */
  action: 1 | -1;
  /** A new one may lack his code. */
  patient: (Omit<Patient, "code"> & { code?: string | null }) | undefined;
  session: Hr | undefined;
}
type SectionRef = Pick<SectionEntry, "id"> & { type: string };

type Condition = string | null;

/** Which examinations are wanted of the national system. What is empty or missing is no condition. */
export interface ExaminationFilter {
  /** A number of a record or of an exchange ticket stands alone: the other conditions don't count beside it. */
  IDZaznamuVysetrenia?: Condition;
  IDVymennehoListku?: Condition;
  /** When it was written, "YYYY-MM-DD". */
  DatumOd?: Condition;
  DatumDo?: Condition;
  /** When the patient was examined, ISO 8601. */
  DatumVysetreniaOd?: Condition;
  DatumVysetreniaDo?: Condition;
  /** All kinds when it is missing. */
  TypVysetrenia?: string[] | null;
  OdborneZameranie?: Condition;
  ZdravotnickaOdbornost?: Condition;
  /** A department's code, or its national id. */
  OdbornyUtvarPZS?: Condition;
  /** A provider's company number. */
  PoskytovatelZS?: Condition;
  page?: Condition | number;
  pageSize?: Condition | number;
  sortField?: Condition;
  sortType?: Condition;
}

/** What windows tell the plugins, by the message's name. */
export interface WindowMessages {
  /** Who works in the window: at every opening of its connection, and once when the window opens. */
  LOGIN_INFO_OPEN: unknown;
  LOGIN_INFO: unknown;
  /** The identity in which the user works from now on. */
  UI_IDENTITY_CHANGE: string;
  UI_PATIENT_ACTIVATED: { patient: Patient };
  UI_DOC_CHANGE: DocumentChange & { section: SectionRef };
  UI_DOC_CHANGE_BULK: DocumentChange & { sections: readonly SectionRef[] };
  /** Asks the national system for examinations; with the id of one, for that alone. */
  UI_CALL_EVYSETRENIE: { patient: Patient; filter: ExaminationFilter };
  UI_VYSETRENIE_XML: { session: Hr };
  /** `Obdobie`: "YYYYMM". */
  UI_GET_MED_CARD_INTERACTION: { patient: Patient; session: Hr; filter: { Obdobie?: string } };
  UI_LIEKY_LIST: { patient: Patient };
  /** Opens a page of the insurer's portal. */
  UI_ZP_LOGIN_TOKEN: {
    patient: Patient;
    session: Hr;
    page: { code: string; title: string; navrh?: { typ: string; dg: string } };
  };
  /** Calls the next person of a queue, or the last one again; or shows the open requests. */
  UI_CASENKA_CALL: { posun: 1 | -1; idradu: string | number } | { action: "requests" };
}

/** What the data server tells them. */
export interface ServerMessages {
  APP_STARTED: undefined;
  /** A record is to be closed or cancelled: the plugins that are waited for may refuse. */
  DATA_SESSION_CLOSE: Changed & { session: Hr };
  DATA_SESSION_CANCEL: Changed & { session: Hr };
  DATA_SESSION_CLOSE_SUCCESS: { session: Hr };
  /** A record with prescriptions or cancellations is gone. */
  DATA_SESSION_DELETED: { session: Hr };
  /** Prescriptions of a record whose insurer may know them already; `previous`: as they were before the save. */
  DATA_PRESCRIPTIONS_CHANGED: { session: Hr; previous: Pick<Hr, "state" | "data"> };
  DATA_PATIENT_NEW: { patient: Patient };
  DATA_PATIENT_CHANGE: Changed & { patient: Patient };
}

/** A message from a window, as the page sends it. */
export type WindowMessage = {
  [Name in keyof WindowMessages]: { msg: Name; data: WindowMessages[Name] };
}[keyof WindowMessages];

/** A message of the data server; `identity` is that of the user who caused it. */
export type ServerMessage = {
  [Name in keyof ServerMessages]: { msg: Name; identity?: string | undefined; payload: ServerMessages[Name] };
}[keyof ServerMessages];
