/** Patients, records and templates that go to another installation, and those that come from one. */
import { call, put, select } from "typed-redux-saga";
import { Busy } from "../commands/busy.ts";
import { blurActiveElement } from "../commands/ui-helpers.ts";
import { createError } from "../features/errors.ts";
import { openDialog } from "../libs/dialogs.ts";
import { buildRefKey, currentKey, currentPatientKey, reduxChangeKeyToRef } from "../libs/ref-key.ts";
import type { RootState } from "../reducers/index.ts";
import {
  patientModes,
  type sagaExportHr,
  type sagaExportPatient,
  type sagaExportVzor,
  type sagaImportPatient,
  type sagaImportVzor,
  selCurrentPatientId,
} from "../reducers/patient.ts";
import { endCharacter, sagaSearchEmit } from "../reducers/search.ts";
import { hasErr } from "./apis/api-helpers.ts";
import type { ExportModel } from "./apis/exchange-bundle.ts";
import { hxExportPatient, hxImportPatient } from "./apis/hx-patient.ts";
import templates, { type TemplateRecord } from "./apis/templates.ts";
import { workPushModelsToHx, workSagaSwitchCurrentPatient } from "./patient-switching.ts";
import { handleErrorFromSaga, logSaga, type Worker, workPushEditorsToModel } from "./saga-helpers.ts";

/**
 * The constraint takes `never` as its payload because parameter types are compared in reverse: a
 * creator of whatever payload type fits it, and `Parameters<Creator>[0]` then reads the real type
 * back.
 */
type PayloadOf<Creator extends (payload: never) => unknown> = Parameters<Creator>[0];

/** Failures are told under the one key; the busy sign is there for as long as the work. */
function* withSign(work: Worker) {
  // Switched on before the `try`, so the `off` in `finally` has exactly one `on` to match, also
  // when the work throws.
  Busy.instance.on();
  try {
    yield* call(work);
  } catch (error) {
    yield* call(handleErrorFromSaga, "patient", error);
  } finally {
    Busy.instance.off();
  }
}

/** Nobody waits for its end: meanwhile, other patients may be opened. */
function* showExport(model: ExportModel) {
  // The dialog component is imported only when there is something to show. A failed import throws
  // here and is told by `withSign` like other failures.
  const { default: dialog } = yield* call(() => import("../resources/exchange/export-data.vue"));
  yield* call(blurActiveElement);
  // The promise is dropped on purpose. Were it yielded, `withSign` would reach its `finally`, and
  // so take the busy sign away, only after the dialog had ended.
  void openDialog(dialog, model);
}

/**
 * Moves what the editors hold into the models first and only then pushes the models, so the order
 * of the two calls matters. An error comes back as a value and is thrown here, which brings it to
 * the `catch` of `withSign`. The answer is handed on, because the import also refuses to go on
 * when it is falsy.
 */
function* saveModels(name: string) {
  yield* call(workPushEditorsToModel);
  yield* logSaga(`${name} calls: workPushModelsToHx`);
  const saved = yield* call(workPushModelsToHx);
  if (hasErr(saved)) throw saved.err;
  return saved;
}

/**
 * Without `hrIds` the list is passed on as undefined, as the export of a whole patient does;
 * `workSagaExportHr` names the records.
 */
function* exportPatient(patientId: string, hrIds?: readonly string[]) {
  const exportedJSON = yield* call(hxExportPatient, patientId, hrIds);
  if (hasErr(exportedJSON)) throw exportedJSON.err;
  const model: ExportModel = { title: "Export pacienta", contentType: "pacient", exportedJSON };
  yield* call(showExport, model);
}

export function* workSagaExportPatient({ patientId }: PayloadOf<typeof sagaExportPatient>) {
  yield* call(withSign, function* work() {
    // Saving comes before the export, and the id is looked up after it, since the key the action
    // was sent with may no longer be the patient's current one.
    yield* call(saveModels, "workSagaExportPatient");
    // He may have got his id only now.
    yield* call(exportPatient, reduxChangeKeyToRef(currentKey(buildRefKey("patient", patientId))).primId);
  });
}

export function* workSagaExportHr({ hrIds }: PayloadOf<typeof sagaExportHr>) {
  const patientId = selCurrentPatientId((yield* select()) as RootState);
  // Leaves before `withSign`, so without an open patient neither the busy sign nor a dialog
  // appears.
  if (!patientId) return;
  // The arrow function returns the iterator of `exportPatient`, which `call` runs just as if a
  // generator function had been passed.
  yield* call(withSign, () => exportPatient(patientId, hrIds));
}

export function* workSagaExportVzor({ data }: PayloadOf<typeof sagaExportVzor>) {
  yield* call(withSign, function* work() {
    yield* call(workPushEditorsToModel);
    // The payload may be one template or a list of them, and the dialog gets a list either way:
    // `x` gives `[x]`, and `[x, y]` stays `[x, y]` because `flat` removes the extra level.
    const exportedJSON = [data].flat();
    const model: ExportModel = { title: "Export vzoru", contentType: "vzor", exportedJSON };
    yield* call(showExport, model);
  });
}

export function* workSagaImportPatient(payload: PayloadOf<typeof sagaImportPatient>) {
  const { patientJSON, handlePatient, handleHr, createDummyPatient } = payload;
  yield* call(withSign, function* work() {
    yield* call(handleErrorFromSaga, "import");
    // The open patient is saved before the import, as the switch at the end replaces him. If
    // nothing was saved, the error stops the work before anything is imported.
    const isSaved = yield* call(saveModels, "workSagaImportPatient");
    if (!isSaved) throw createError("Import nebol úspešný.", { autoremove: 5000 });
    const { _id, ...data } = patientJSON as { _id?: string; [name: string]: unknown };
    // An `_id` is turned into the current patient key before it is sent. Where there is none, the
    // field is left out altogether instead of being built from undefined.
    const json = _id ? { ...data, _id: currentPatientKey(_id) } : data;
    const patientId = yield* call(hxImportPatient, json, handlePatient, handleHr, createDummyPatient);
    if (hasErr(patientId)) throw patientId.err;
    // The patient is opened under the id that the import answered with, not the one in the file,
    // and `reload` is asked for because his data has just changed on the server.
    const request = { patientId, changeMode: patientModes.MODE_SPLIT, reload: true };
    yield* call(workSagaSwitchCurrentPatient, request);
  });
}

/** Names that begin so are the database's own: a foreign one could replace what belongs to it. */
const withoutOwnFields = (template: object): TemplateRecord =>
  Object.fromEntries(Object.entries(template).filter(([name]) => !name.startsWith("_"))) as never;

export function* workSagaImportVzor({ dataJSON }: PayloadOf<typeof sagaImportVzor>) {
  yield* call(withSign, function* work() {
    // The array form of `call` keeps `templates` as `this` inside `importVzory`. Names beginning
    // with an underscore are removed from each template beforehand, so `{ _id: 1, name: "a" }` is
    // sent as `{ name: "a" }`.
    const answers = yield* call([templates, templates.importVzory], dataJSON.map(withoutOwnFields));
    // One undefined answer among several is enough for the error, and the search for templates is
    // then not opened.
    if (answers.includes(undefined)) throw createError("Niektoré vzory sa nepodarilo uložiť.");
    yield* put(sagaSearchEmit({ query: `@vzor${endCharacter}`, isOpen: true }));
  });
}
