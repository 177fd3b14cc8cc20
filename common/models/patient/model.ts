/*
 * Puts the patient model together: its required fields, views, relations, hooks, routes and
 * server-side operations. A save passes `beforeSave` and then `afterSave`, while `onChanged` hears
 * of changes to `billTo`, `code` or `rc`. The remote hooks belong to calls from outside:
 * `noteStrangeSave` runs before a record is updated through its patient, and `addOwnInfo` after
 * `findById`. Most operations only bind the model or its app to functions of the neighbouring
 * modules, so that other code reaches them through `app.models.patient`.
 */
import type { Readable } from "node:stream";
import { batchLoadPatientAppos, batchLoadPatientData, batchLoadPatientHrs } from "../../../lib/info/load.ts";
import type { PatientItem } from "../../../lib/info/types.ts";
import { OneAfterAnother } from "../../../lib/one-after-another.ts";
import { type ImportModes, importPatient } from "../../../lib/patient-imports/import.ts";
import { defineModel, type Model } from "../../../lib/rest/index.ts";
import type { Patient } from "../../../shared/types/record.ts";
import { checkForDuplicity, writesOfPatients } from "./duplicity.ts";
import { addOwnInfo, noteStrangeSave } from "./guards.ts";
import { afterDelete, afterSave, beforeSave, onChanged } from "./hooks.ts";
import * as methods from "./methods.ts";
import { getPatientOwnerByPatientCode, getPatientOwnerByPatientRc, type PatientOwner } from "./owners.ts";
import { getRecords } from "./records.ts";
import { streamAllPatientIds } from "./streams.ts";

/** `rcClean` is the birth number without blanks and slash. */
export interface StoredPatient extends Patient {
  /**
   * Both fields are narrowed to plain strings here because `required` below demands them; the two
   * places have to change together.
   */
  code: string;
  lastName: string;
}

/**
 * What `operations` below has to supply beside the model's general methods. Hooks and routes call
 * these through `app.models.patient`, which also lets a test replace one of them.
 */
export interface PatientOperations {
  /** Fails when another patient than `docId` has the code. */
  checkForDuplicity(code: string | null | undefined, docId?: string): Promise<void>;
  /** Deletes a patient's records and reporting copies; he himself stays. */
  removeAllHrs(patientId: string): Promise<void>;
  /** Imports an exported patient, given as `data` or read from a file; gives his id. */
  importPatient(
    data: object | null | undefined,
    fileName?: string | null,
    handlePatient?: ImportModes["handlePatient"],
    handleHr?: ImportModes["handleHr"],
    handleAppo?: ImportModes["handleAppo"],
  ): Promise<string | undefined>;
  /**
   * Rejects when nobody or more than one patient has the code; the same holds for the birth number
   * below.
   */
  getPatientOwnerByPatientCode(code: string): Promise<PatientOwner>;
  getPatientOwnerByPatientRc(rcClean: string): Promise<PatientOwner>;
  /** Every patient as `{ id }`, one by one or in lists of `limit`. */
  streamAllPatientIds(limit?: number, inBatch?: boolean): Readable;
  batchLoadPatientData(chunk: PatientItem[]): Promise<PatientItem[]>;
  batchLoadPatientHrs(chunk: PatientItem[]): Promise<PatientItem[]>;
  batchLoadPatientAppos(chunk: PatientItem[]): Promise<PatientItem[]>;
}

/**
 * Adds the model to the application's type, so `app.models.patient` is known everywhere with its
 * operations. It has no effect at run time.
 */
declare module "../../../lib/application.ts" {
  interface Models {
    patient: Model<StoredPatient> & PatientOperations;
  }
}

/**
 * The views emit keys in a normal form, and a lookup has to bring its key into the same form.
 * `byCode` lowers the case, so `P1` stands under `p1`, and a patient without a code stands under
 * the empty string. `byRc` drops blanks and slashes, so `760216 / 1237` stands under `7602161237`.
 */
export const patient = defineModel<StoredPatient, PatientOperations>({
  name: "patient",
  plural: "patients",
  database: "ambdata",
  tag: "patient",
  required: ["code", "lastName"],
  timeStampOnChange: true,
  changed: { properties: ["billTo", "code", "rc"], when: "after", onChanged },
  relations: {
    hrs: { type: "hasMany", model: "hr", foreignKey: "patientId" },
    hrReportings: { type: "hasMany", model: "hrReporting", foreignKey: "patientId" },
  },
  designDocs: {
    patient: {
      views: {
        byCode: {
          map: "function (doc) { if (doc.loopbackModel === 'patient') emit(String(doc.code || '').toLowerCase(), null); }",
        },
        countCode: {
          map: "function (doc) { if (doc.loopbackModel === 'patient') emit(String(doc.code || '').toLowerCase(), 1); }",
          reduce: "_sum",
        },
        // From `rc` itself: older patients lack the clean form.
        byRc: {
          map: "function (doc) { if (doc.loopbackModel === 'patient' && (doc.rc || doc.rcClean)) emit(String(doc.rc || doc.rcClean).replace(/[\\s\\/]/g, ''), null); }",
        },
      },
    },
  },
  hooks: { beforeSave, afterSave, afterDelete },
  remoteHooks: {
    before: { __updateById__hrs: noteStrangeSave },
    after: { findById: addOwnInfo },
  },
  methods: { ...methods, getRecords },
  // The single `OneAfterAnother` made here is handed to `writesOfPatients` once, so the writes it
  // returns can share one queue.
  operations: (model) => {
    const { app } = model;
    return {
      ...writesOfPatients(model, new OneAfterAnother()),
      checkForDuplicity: (code, docId) => checkForDuplicity(model, code, docId),
      async removeAllHrs(patientId) {
        // Records go first; if that fails, the reporting copies are left untouched.
        await app.models.hr.destroyAll({ patientId });
        await app.models.hrReporting.destroyAll({ patientId });
      },
      // `fileName` counts only when `data` is null or undefined. The three modes default to 1, as
      // they do in the import route.
      importPatient: (data, fileName, handlePatient = 1, handleHr = 1, handleAppo = 1) =>
        importPatient(app, data ?? fileName, { handlePatient, handleHr, handleAppo }),
      getPatientOwnerByPatientCode: (code) => getPatientOwnerByPatientCode(model, code),
      getPatientOwnerByPatientRc: (rcClean) => getPatientOwnerByPatientRc(model, rcClean),
      streamAllPatientIds: (limit = 1000, inBatch = false) => streamAllPatientIds(model, limit, inBatch),
      batchLoadPatientData: (chunk) => batchLoadPatientData(app, chunk),
      batchLoadPatientHrs: (chunk) => batchLoadPatientHrs(app, chunk),
      batchLoadPatientAppos: (chunk) => batchLoadPatientAppos(app, chunk),
    };
  },
});
