/** What a post sends: the slice behind a reference key with the form's edits, where it goes, and what forbids it. */
import { select } from "typed-redux-saga";
import type { Hr } from "../../../../shared/types/record.ts";
import { createError, type UiError } from "../../features/errors.ts";
import { analyzeTrace, getStackTrace, logStory, qzSafeNet } from "../../features/journal.ts";
import { noteServerId, type RefKey, reduxChangeKeyToRef } from "../../libs/ref-key.ts";
import {
  adoptServerId,
  type Created,
  type PatientData,
  patientDataModel,
  type SessionData,
  type SessionReportingData,
  StoreModel,
  sessionDataModel,
  sessionReportingDataModel,
} from "../../models/index.ts";
import type { RootState } from "../../reducers/index.ts";
import {
  isBlankPatient,
  isOnlyPrepared,
  reservedPrefix,
  type StorePatient,
  selPatient,
  selSession,
  selSessionReportingItem,
} from "../../reducers/patient.ts";
import { selReduxStoreChanges } from "../../reducers/redux-store-changes.ts";
import { selStack } from "../../reducers/stack.ts";
import { hxFieldErrors, valuesToApi } from "../apis/api-helpers.ts";
import type { Path } from "../apis/endpoint.ts";

/**
 * A StoreModel carries a ready slice that is posted as it stands. The other three are forms, whose
 * edits are first merged with the slice in the store.
 */
export type PostModel = PatientData | SessionData | SessionReportingData | StoreModel;
type Slice = StorePatient & Hr;

/**
 * The instance is there even when nothing is to be posted, so callers test `data` and not the
 * handler alone.
 */
interface ModelHandler {
  instance: PostModel;
  /** Nothing: nothing is to be posted. */
  data?: Slice;
  /** The queue found the slice in no form, so it posts what the store holds. */
  isUnbound?: boolean;
}

/**
 * `checkForError` gives its error back instead of throwing it, and has to be asked before `url` is
 * used. `afterCreated` belongs to a create only, once the server has given an id.
 */
interface ApiHandler {
  url: Path;
  checkForError(): UiError | undefined;
  afterCreated(created: Created): void;
  theModelIsStore: boolean;
}

/**
 * Entries without any section don't count, nor does "_": `{ _: [x], a: [], b: [y] }` gives
 * `["b"]`.
 */
export const sectionCodes = (data: Hr["data"]): string[] =>
  Object.entries(data ?? {})
    .filter(([code, sections]) => code !== "_" && Array.isArray(sections) && sections.length > 0)
    .map(([code]) => code);

/**
 * A summary alone makes a record worth saving, even when no section is filled.
 */
export const isEmptyRecord = ({ data, summary }: Hr): boolean => sectionCodes(data).length === 0 && !summary;

/** A slice as the server takes it. */
export const bodyOf = (data: Slice): { [name: string]: unknown } =>
  Object.fromEntries(
    Object.entries(valuesToApi(data)).filter(([name]) => name !== "id" && !name.startsWith(reservedPrefix)),
  );

/** The form that holds the slice, or the slice alone. */
function handlerFor<M extends PatientData | SessionData | SessionReportingData>(
  slice: Slice | undefined,
  model: PostModel | undefined,
  formModel: M,
  isBound: (form: M) => boolean,
): ModelHandler {
  // The store is not asked here, so the caller's slice goes out even where the store holds
  // something else. The copy is shallow: nested values are still shared with the model.
  if (model instanceof StoreModel) return { instance: model, data: { ...model.slice } as Slice };
  const form = (model as M | undefined) ?? formModel;
  if (!slice) return { instance: form };
  // The form may hold another patient or record by now. Merging it without this test would mix its
  // edits into the wrong slice.
  if (isBound(form)) {
    return { instance: form, data: (form.mergeWithStore as (slice: Slice) => Slice)(slice) };
  }
  // The instance is a StoreModel here too, so only `isUnbound` tells this case from a StoreModel
  // that the caller passed in.
  return { instance: new StoreModel(slice), data: { ...slice }, isUnbound: true };
}

/**
 * False means that the type has no slice to post, as with the waiting room; a handler without
 * `data` means that the type is known but there is nothing to save. `postOnce` counts both as
 * saved.
 */
export function getHxModelHandler(state: RootState, ref: RefKey, model?: PostModel): ModelHandler | false {
  const { type, primId, secId = null } = ref;
  if (type === "patient") {
    const slice = selPatient(state, primId) as Slice | undefined;
    return handlerFor(slice, model, patientDataModel, (form) => form._storePatientId === primId);
  }
  if (type === "reporting") {
    const slice = selSessionReportingItem(state, primId, secId) as Slice | undefined;
    const handler = handlerFor(
      slice,
      model,
      sessionReportingDataModel,
      (form) => form._storePatientId === primId && form._storeSessionReportingId === secId,
    );
    const { instance, data } = handler;
    // Dropping `data` is what keeps a copy that was only prepared from being posted.
    return data && isOnlyPrepared(data) ? { instance } : handler;
  }
  if (type !== "session") return false;

  const slice = selSession(state, primId, secId) as Slice | undefined;
  const handler = handlerFor(
    slice,
    model,
    sessionDataModel,
    (form) => form._storePatientId === primId && form._storeSessionId === secId,
  );
  const { instance, data } = handler;
  if (data && !(instance instanceof StoreModel)) {
    // The flag travels in the posted data. `postOnce` takes it off the form after a successful
    // save, so it holds until one succeeds.
    if ((instance as SessionData)._grantSave) data["grantSave"] = 1;
  }
  return handler;
}

/** Leaves a trace of who saved what: records without content have been saved by mistake before. */
export function journalRecord({ instance, data }: ModelHandler): void {
  if (!data) {
    logStory({ method: "getHxModelHandler", err: "slice of state is null." });
    return;
  }
  // Only saves with a form or without a slice are journalled; a slice posted from the store leaves
  // no entry here.
  if (instance instanceof StoreModel) return;
  const keysOk = sectionCodes(data.data).length > 0;
  const entry = {
    method: "getHxModelHandler",
    keysOk,
    trace: analyzeTrace(getStackTrace(journalRecord, 10)),
    ...(keysOk ? {} : { modelData: (instance as SessionData).slice, afterMerge: data.data }),
  };
  // A record without sections is noted twice, here and in the story, with the form's slice beside
  // the merged data, so that one can see where the content went missing.
  if (!keysOk) qzSafeNet("err-getHxModelHandler", entry, data.id ?? null);
  logStory(entry);
}

export function getHxApiHandler(
  ref: RefKey,
  { instance, data, isUnbound }: ModelHandler,
  _mode: "create" | "update" | "delete",
  force = false,
): ApiHandler {
  const { type, primId, secId } = ref;
  const theModelIsStore = instance instanceof StoreModel;
  // The local key is `secId` for a record or copy and `primId` for a patient. With the id set on
  // the instance, the next save of this form is an update; without it a second document would be
  // created.
  const afterCreated = (created: Created): void => {
    noteServerId(secId ?? primId, created.id);
    instance.id = created.id;
    adoptServerId(type as "patient" | "session" | "reporting", primId, secId ?? primId, created);
  };
  const handler = { afterCreated, theModelIsStore };

  if (type === "patient") {
    const codes = { code: [hxFieldErrors.presence] };
    // Mute keeps a blank patient out of `unsavedKeys`; one with some content but no code is still
    // listed there.
    const details = { context: "patient", codes, mute: !data || isBlankPatient(data) };
    return {
      ...handler,
      url: "patients",
      checkForError: () => (data?.code ? undefined : createError("no code!", details)),
    };
  }
  if (type === "reporting") return { ...handler, url: "hrReportings", checkForError: () => undefined };
  if (type !== "session") {
    const codes = { content: [hxFieldErrors.presence] };
    throw createError(`unknown type '${type}'`, { context: type, codes });
  }
  return {
    ...handler,
    url: ["patients", data?.patientId ?? "", "hrs"],
    checkForError: () => {
      // This error is not mute, so the record still counts as unsaved. It also keeps the url with
      // an empty patient id from being used.
      if (!data?.patientId) {
        const codes = { patientId: [hxFieldErrors.presence] };
        return createError("no patientId!", { context: "session", codes });
      }
      // Only a new record that comes from a form or the queue is checked for content. One that has
      // an id may be emptied, `force` lets an empty one through, and so does a StoreModel from the
      // caller.
      const isChecked = !instance.id && !force && (!theModelIsStore || isUnbound);
      if (!isChecked || !isEmptyRecord(data)) return undefined;
      const codes = { content: [hxFieldErrors.emptyHr] };
      // For an unbound record `postOnce` turns this mute error into success; for one in a form it
      // remains an error.
      return createError("no content!", { context: "session", codes, mute: true });
    },
  };
}

/** What a post of the key would send now, to tell whether a running one still sends the latest. */
export function* contentOf(key: string, model: PostModel | undefined) {
  const state = (yield* select()) as RootState;
  // The waiting room has no slice, so its pending changes stand for its content.
  if (key.startsWith("stack_")) return JSON.stringify(selStack(state).get("_changes"));
  const handler = getHxModelHandler(state, reduxChangeKeyToRef(key), model);
  if (handler === false || !handler.data) return undefined;
  // These fields may differ before and after a save though nobody wrote anything: a create brings
  // the id, and `grantSave` is gone once the save succeeded. Compared, they would make `postToHx`
  // save again.
  const {
    id: _id,
    ts: _ts,
    patientId: _patientId,
    silent: _silent,
    grantSave: _grantSave,
    ...content
  } = handler.data;
  // A string, because `postToHx` compares with `===`, and merged slices are new objects each time.
  return JSON.stringify(content);
}

/** Queued keys behind which something waits that the server does not have; an empty new record is nothing. */
export function unsavedKeys(state: RootState): string[] {
  return [...selReduxStoreChanges(state).keys()].filter((key) => {
    const ref = reduxChangeKeyToRef(key);
    if (ref.type === "stack") return selStack(state).get("_changes").length > 0;
    const handler = getHxModelHandler(state, ref);
    if (handler === false || !handler.data) return false;
    // Only a mute error takes a key off the list. With any other error the content is still
    // unsaved, even if it can't be posted as it is.
    return !getHxApiHandler(ref, handler, "update").checkForError()?.details.mute;
  });
}
