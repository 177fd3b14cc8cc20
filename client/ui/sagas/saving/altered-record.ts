/** Records that were changed elsewhere: by a plugin of the server, or in another window. */
import { call, put, select } from "typed-redux-saga";
import type { Hr } from "../../../../shared/types/record.ts";
import { pushEditorsToModel } from "../../commands/ui-helpers.ts";
import { normalizeError } from "../../features/errors.ts";
import { publish, SECTIONS_RENUMBERED } from "../../libs/events.ts";
import {
  isSameRecord,
  mergeBesideText,
  mergeSections,
  renumbered,
  takenIds,
} from "../../libs/merge-content.ts";
import { buildRefKey, type RefKey } from "../../libs/ref-key.ts";
import { pushModelsToStore, sessionDataModel } from "../../models/index.ts";
import { agreedContent, hasArrived, lastSaved, noteSaved } from "../../models/last-saved.ts";
import type { RootState } from "../../reducers/index.ts";
import { redSessionPartialUpdate, selSession } from "../../reducers/patient.ts";
import { selReduxStoreChanges } from "../../reducers/redux-store-changes.ts";
import { apiToValues } from "../apis/api-helpers.ts";
import { isUnanswered, send } from "./write-document.ts";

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
  // What was saved from the form is not in the store yet: it would count as deleted or changed back here.
  const isAhead = isOpen && sessionDataModel.differsFromStore();
  if (isTyped || isAhead) pushModelsToStore();
  const now = yield* state();
  const own = selSession(now, patientId, sessionId) ?? {};
  const stored = own.data ?? {};
  const isQueued = selReduxStoreChanges(now).has(buildRefKey("session", patientId, sessionId));
  const server = record.data ?? {};
  const saved = agreedContent(sessionId, server) ?? stored;
  const ids = takenIds(stored, saved, server);
  const written = ids.size > 0 ? renumbered(stored, ids) : stored;
  // The caret stays in its section, whose words are on their way.
  if (isOpen && ids.size > 0) publish(SECTIONS_RENUMBERED, ids);
  let data: Partial<Hr> = record;
  if (isSaving || isTyped || isQueued) {
    const merged = isSaving ? mergeSections(server, saved, written) : mergeSections(written, saved, server);
    data = { ...mergeBesideText(own, lastSaved(sessionId) ?? own, record), data: merged };
  }
  noteSaved(record);
  yield* put(redSessionPartialUpdate({ patientId, sessionId, data, refreshCurrent: false }));
  // While a workflow holds the model, nobody else binds it to the new content.
  const merged = selSession(yield* state(), patientId, sessionId);
  if (isOpen && merged) sessionDataModel.pullFromStore(merged, patientId, sessionId);
}

const savedRecord = (state: RootState, { primId, secId }: RefKey): Hr | undefined => {
  const record = secId ? selSession(state, primId, secId) : undefined;
  return record?.id ? (lastSaved(record.id) ?? record) : undefined;
};

/** Nothing for a record that the server no longer has; whoever gets no answer at all must not write over it. */
async function fetchStored(path: string[]): Promise<Partial<Hr> | null> {
  try {
    return await send("GET", path);
  } catch (error) {
    const normalized = await normalizeError(error);
    if (isUnanswered(normalized)) throw normalized;
    return null;
  }
}

/**
 * Another window may have written into the record since: its sections go into this one's text first. Gives the revision
 * of the record that was read.
 */
export function* takeOverOthers(ref: RefKey) {
  const known = savedRecord((yield* select()) as RootState, ref);
  if (!known) return undefined;
  const path = ["patients", ref.primId, "hrs", ref.secId as string];
  const stored = (yield* call(fetchStored, path)) as (Hr & { id: string }) | null;
  const revision = stored?.["_rev"] as string | undefined;
  if (!stored?.id || hasArrived(stored)) return revision;
  const isStillKnown = savedRecord((yield* select()) as RootState, ref)?.data === known.data;
  // What came by another way meanwhile is newer.
  if (isStillKnown && !isSameRecord(known, stored)) {
    yield* call(takeOverAltered, ref.primId, stored, true);
  }
  return revision;
}
