/** Records that were changed elsewhere: by a plugin of the server, or in another window. */
import { put, select } from "typed-redux-saga";
import type { Hr } from "../../../shared/types/record.ts";
import { getVmRef, pushEditorsToModel, vmRegister } from "../commands/ui-helpers.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { pushModelsToStore, sessionDataModel } from "../models/index.ts";
import { agreedContent, mergeSections, noteSaved, renumbered, takenIds } from "../models/last-saved.ts";
import type { RootState } from "../reducers/index.ts";
import { redSessionPartialUpdate, selSession } from "../reducers/patient.ts";
import { selReduxStoreChanges } from "../reducers/redux-store-changes.ts";
import { apiToValues } from "./apis/api-helpers.ts";

const state = function* () {
  return (yield* select()) as RootState;
};

/**
 * Where something typed still waits to be saved, only the sections come over that were changed elsewhere. With
 * `isSaving` this holds in any case, and of a field that was written here and there, the text from here stays.
 */
export function* takeOverAltered(patientId: string, hr: Hr & { id: string }, isSaving = false) {
  const sessionId = hr.id;
  const record = apiToValues(hr);
  const isOpen = sessionDataModel.refKey === buildRefKey("session", patientId, sessionId);
  if (isOpen) pushEditorsToModel();
  const isTyped = isOpen && sessionDataModel.hasUnsavedEdits;
  if (isTyped) pushModelsToStore();
  const now = yield* state();
  const stored = selSession(now, patientId, sessionId)?.data ?? {};
  const isQueued = selReduxStoreChanges(now).has(buildRefKey("session", patientId, sessionId));
  const server = record.data ?? {};
  const saved = agreedContent(sessionId, server) ?? stored;
  const ids = takenIds(stored, saved, server);
  const written = ids.size > 0 ? renumbered(stored, ids) : stored;
  // The caret stays in its section, whose words are on their way.
  const view = isOpen && ids.size > 0 && getVmRef(vmRegister.session);
  if (view) view["renumberSections"]?.(ids);
  let data: Partial<Hr> = record;
  if (isSaving) data = { data: mergeSections(server, saved, written) };
  else if (isTyped || isQueued) data = { data: mergeSections(written, saved, server) };
  noteSaved(sessionId, record.data);
  yield* put(redSessionPartialUpdate({ patientId, sessionId, data, refreshCurrent: false }));
  // While a workflow holds the model, nobody else binds it to the new content.
  const merged = selSession(yield* state(), patientId, sessionId);
  if (isOpen && merged) sessionDataModel.pullFromStore(merged, patientId, sessionId);
}
