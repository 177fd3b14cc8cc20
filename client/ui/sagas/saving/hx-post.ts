/**
 * The one place that writes a patient, a visit record, a reporting copy or the waiting room to the data server.
 */
import { call, put, select } from "typed-redux-saga";
import { isTempPatientId, isTempSessionId } from "../../../../shared/clever-data.ts";
import type { Hr } from "../../../../shared/types/record.ts";
import { createError, normalizeError, type UiError } from "../../features/errors.ts";
import {
  analyzeTrace,
  commitStory,
  getStackTrace,
  logStory,
  qzSafeNet,
  restartStory,
} from "../../features/journal.ts";
import { isRecordLocked } from "../../libs/record-locks.ts";
import { buildRefKey, type RefKey, reduxChangeKeyToRef } from "../../libs/ref-key.ts";
import {
  adoptServerId,
  type PatientData,
  patientDataModel,
  type SessionData,
  type SessionReportingData,
  StoreModel,
  sessionDataModel,
  sessionReportingDataModel,
} from "../../models/index.ts";
import {
  hasArrived,
  lastSavedContent,
  notePatient,
  notePosted,
  noteSent,
  patientChanges,
} from "../../models/last-saved.ts";
import type { RootState } from "../../reducers/index.ts";
import { redAddUiMessage } from "../../reducers/messages.ts";
import {
  isBlankPatient,
  reservedPrefix,
  type StorePatient,
  selPatient,
  selSession,
  selSessionReportingItem,
} from "../../reducers/patient.ts";
import { selReduxStoreChanges } from "../../reducers/redux-store-changes.ts";
import {
  redStackClearChanges,
  redStackRestoreChanges,
  sagaStackLoad,
  selStack,
} from "../../reducers/stack.ts";
import { takeOverAltered } from "../altered-record.ts";
import { hasErr, hxFieldErrors, valuesToApi } from "../apis/api-helpers.ts";
import { apiS, type Path } from "../apis/endpoint.ts";
import { hxPostStack } from "../apis/hx-stack.ts";
import { logSaga } from "../saga-helpers.ts";

export type PostModel = PatientData | SessionData | SessionReportingData | StoreModel;
type Slice = StorePatient & Hr;
export type PostResult = true | { err: unknown } | object | null | undefined;

interface ModelHandler {
  instance: PostModel;
  /** Nothing: nothing is to be posted. */
  data?: Slice;
  /** The queue found the slice in no form, so it posts what the store holds. */
  isUnbound?: boolean;
}

interface ApiHandler {
  url: Path;
  checkForError(): UiError | undefined;
  afterCreated(id: string): void;
  theModelIsStore: boolean;
}

const sectionCodes = (data: Hr["data"]): string[] =>
  Object.entries(data ?? {})
    .filter(([code, sections]) => code !== "_" && Array.isArray(sections) && sections.length > 0)
    .map(([code]) => code);

const isEmptyRecord = ({ data, summary }: Hr): boolean => sectionCodes(data).length === 0 && !summary;

/** The form that holds the slice, or the slice alone. */
function handlerFor<M extends PatientData | SessionData | SessionReportingData>(
  slice: Slice | undefined,
  model: PostModel | undefined,
  formModel: M,
  isBound: (form: M) => boolean,
): ModelHandler {
  if (model instanceof StoreModel) return { instance: model, data: { ...model.slice } as Slice };
  const form = (model as M | undefined) ?? formModel;
  if (!slice) return { instance: form };
  if (isBound(form)) {
    return { instance: form, data: (form.mergeWithStore as (slice: Slice) => Slice)(slice) };
  }
  return { instance: new StoreModel(slice), data: { ...slice }, isUnbound: true };
}

export function getHxModelHandler(state: RootState, ref: RefKey, model?: PostModel): ModelHandler | false {
  const { type, primId, secId = null } = ref;
  if (type === "patient") {
    const slice = selPatient(state, primId) as Slice | undefined;
    return handlerFor(slice, model, patientDataModel, (form) => form._storePatientId === primId);
  }
  if (type === "reporting") {
    const slice = selSessionReportingItem(state, primId, secId) as Slice | undefined;
    return handlerFor(
      slice,
      model,
      sessionReportingDataModel,
      (form) => form._storePatientId === primId && form._storeSessionReportingId === secId,
    );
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
    if ((instance as SessionData)._grantSave) data["grantSave"] = 1;
  }
  return handler;
}

/** Leaves a trace of who saved what: records without content have been saved by mistake before. */
function journalRecord({ instance, data }: ModelHandler): void {
  if (!data) {
    logStory({ method: "getHxModelHandler", err: "slice of state is null." });
    return;
  }
  if (instance instanceof StoreModel) return;
  const keysOk = sectionCodes(data.data).length > 0;
  const entry = {
    method: "getHxModelHandler",
    keysOk,
    trace: analyzeTrace(getStackTrace(journalRecord, 10)),
    ...(keysOk ? {} : { modelData: (instance as SessionData).slice, afterMerge: data.data }),
  };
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
  const afterCreated = (id: string): void => {
    renamed.set(secId ?? primId, id);
    instance.id = id;
    adoptServerId(type as "patient" | "session" | "reporting", primId, secId ?? primId, id);
  };
  const handler = { afterCreated, theModelIsStore };

  if (type === "patient") {
    const codes = { code: [hxFieldErrors.presence] };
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
      if (!data?.patientId) {
        const codes = { patientId: [hxFieldErrors.presence] };
        return createError("no patientId!", { context: "session", codes });
      }
      const isChecked = !instance.id && !force && (!theModelIsStore || isUnbound);
      if (!isChecked || !isEmptyRecord(data)) return undefined;
      const codes = { content: [hxFieldErrors.emptyHr] };
      return createError("no content!", { context: "session", codes, mute: true });
    },
  };
}

type Body = { readonly [name: string]: unknown };

/**
 * Creates that got no answer, with what was sent: the server may have stored them all the same. By the next try, time
 * or code may have been corrected.
 */
const unanswered = new Map<string, readonly Body[]>();

export const isUnanswered = ({ details: { statusCode } }: UiError): boolean =>
  statusCode === undefined || statusCode === 408 || statusCode >= 500;

const isSame = (stored: Body, sent: Body, names: readonly string[]): boolean =>
  names.every((name) => JSON.stringify(stored[name] ?? null) === JSON.stringify(sent[name] ?? null));
/** Members that the server adds to a patient. */
const serversOwn = ["id", "_id", "_rev", "ts", "loopbackModel", "rcClean"];

/** How the document that a create left on the server is found, and told from all others. */
const created: {
  readonly [type: string]: { where?: string; isOurs: (stored: Body, sent: Body) => boolean };
} = {
  // The doctor may have typed a patient who has been here for years: nothing of him may be replaced.
  patient: {
    where: "code",
    isOurs: (stored, sent) =>
      isSame(
        stored,
        sent,
        Object.keys(stored).filter((name) => !serversOwn.includes(name)),
      ),
  },
  session: { isOurs: (stored, sent) => isSame(stored, sent, ["time", "u"]) },
  reporting: { where: "originHrId", isOurs: (stored, sent) => isSame(stored, sent, ["originHrId", "mode"]) },
};

async function findCreated(type: string, url: Path, sent: readonly Body[]): Promise<string | undefined> {
  const { where, isOurs } = created[type] as (typeof created)[string];
  for (const body of sent) {
    const filter = where && { where: { [where]: body[where] } };
    const found = await apiS.get<(Body & { id: string })[]>(url, filter ? { filter } : undefined);
    const ours = found.find((stored) => isOurs(stored, body));
    if (ours) return ours.id;
  }
  return undefined;
}

/** A network that swallows a request must not hold the queue for ever. Closing a record may take 40 s. */
const postTimeout = 90_000;
const readTimeout = 10_000;

async function send(method: string, path: Path, body?: unknown): Promise<{ id?: string } | null> {
  const signal = AbortSignal.timeout(method === "GET" ? readTimeout : postTimeout);
  return apiS.call(method, path, { body, signal });
}

const below = (url: Path, id: string): string[] => [...(typeof url === "string" ? [url] : url), id];

async function create(key: string, type: string, url: Path, body: Body): Promise<string> {
  const sent = unanswered.get(key) ?? [];
  const existing = await findCreated(type, url, sent);
  if (existing) {
    await send("PUT", below(url, existing), body);
    unanswered.delete(key);
    return existing;
  }
  try {
    const answer = await send("POST", url, body);
    if (!answer?.id) throw createError("Server neuložil záznam.");
    unanswered.delete(key);
    return String(answer.id);
  } catch (error) {
    const normalized = await normalizeError(error);
    const isKnown = sent.some((earlier) => created[type]?.isOurs(earlier, body));
    if (isUnanswered(normalized) && !isKnown) unanswered.set(key, [...sent, body]);
    throw normalized;
  }
}

/**
 * Another window may have changed the patient since he was loaded here: his new insurer must not give way to the old
 * one because somebody corrected an e-mail address. So of a patient, only what was changed here is sent.
 */
async function update(type: string, path: string[], id: string, body: Body): Promise<object | null> {
  const changes = type === "patient" ? patientChanges(id, body) : undefined;
  if (!changes) return send("PUT", path, body);
  return Object.keys(changes).length > 0 ? send("PATCH", path, changes) : null;
}

/** The server keeps a record as it was closed or cancelled, whatever a window sends that hasn't heard of it. */
const isRefused = (stored: Hr | null, sent: Hr): stored is Hr =>
  stored?.state !== undefined && stored.state > (sent.state ?? stored.state);

const savedContent = (state: RootState, { primId, secId }: RefKey): Hr["data"] => {
  const record = secId ? selSession(state, primId, secId) : undefined;
  return record?.id ? (lastSavedContent(record.id) ?? record.data) : undefined;
};

/** Another window may have written into the record since: its sections go into this one's text first. */
export function* takeOverOthers(ref: RefKey) {
  const known = savedContent((yield* select()) as RootState, ref);
  if (!known) return;
  const path = ["patients", ref.primId, "hrs", ref.secId as string];
  // A failure shows again when the record is posted.
  const stored = yield* call(() => send("GET", path).catch(() => null));
  if (!stored?.id || hasArrived(stored.id, (stored as Hr).data)) return;
  const isNews = JSON.stringify((stored as Hr).data) !== JSON.stringify(known);
  // What came by another way meanwhile is newer.
  if (isNews && savedContent((yield* select()) as RootState, ref) === known) {
    yield* call(takeOverAltered, ref.primId, stored as Hr & { id: string }, true);
  }
}

export function* postStoreModel(ref: RefKey, model?: PostModel, force = false) {
  try {
    if (ref.type === "session" && !(model instanceof StoreModel)) yield* call(takeOverOthers, ref);
    const state = (yield* select()) as RootState;
    const handler = getHxModelHandler(state, ref, model);
    if (handler && ref.type === "session") journalRecord(handler);
    if (handler === false || !handler.data) return true;
    const { instance, data, isUnbound } = handler;
    const id = data.id ?? instance.id;
    const api = getHxApiHandler(ref, handler, id ? "update" : "create", force);
    const error = api.checkForError();
    // Nobody can write into it any more, so there is nothing to wait for.
    if (error && isUnbound && error.details.mute) return true;
    if (error) throw error;

    const body = Object.fromEntries(
      Object.entries(valuesToApi(data)).filter(([name]) => name !== "id" && !name.startsWith(reservedPrefix)),
    );
    const isRecord = ref.type === "session";
    const form = instance instanceof StoreModel ? undefined : instance;
    const saved = form?.beginSave();
    let savedId = id;
    let kept: Hr | undefined;
    if (id) {
      if (isRecord) {
        qzSafeNet("u", { modelData: body, trace: analyzeTrace(getStackTrace(postStoreModel, 20)) }, id);
        if (sectionCodes(data.data).length === 0) {
          commitStory();
          restartStory();
        }
      }
      if (isRecord) noteSent(id, data.data);
      const stored = (yield* call(update, ref.type, below(api.url, id), id, body)) as Hr | null;
      if (isRecord && isRefused(stored, data)) kept = stored;
    } else {
      const key = buildRefKey(ref.type, ref.primId, ref.secId);
      const newId = yield* call(create, key, ref.type, api.url, body);
      if (isRecord) qzSafeNet("i", body, newId);
      if (ref.type === "patient") qzSafeNet("pi", body, newId);
      api.afterCreated(newId);
      savedId = newId;
    }
    if (isRecord && savedId) notePosted(savedId, (kept ?? data).data);
    if (ref.type === "patient" && savedId) notePatient(savedId, body);
    if (form && "_grantSave" in form) form._grantSave = false;
    saved?.();
    posts.set(ref.primId, postsOfPatient(ref.primId) + 1);
    if (kept) {
      const payload = { dataForAfterSave: { session: kept }, hasRefusedSave: true };
      yield* put({ type: "REMOTE_SAGA_SESSION_CLOSED", payload });
    }
    return true;
  } catch (err) {
    return { err };
  }
}

function* postStack() {
  const changes = selStack((yield* select()) as RootState).get("_changes");
  if (changes.length === 0) return undefined;
  yield* put(redStackClearChanges());
  const answer = yield* call(hxPostStack, changes);
  if (!hasErr(answer)) return answer as object | null;
  const error = yield* call(normalizeError, answer.err);
  if (error.details.statusCode !== 422) {
    yield* put(redStackRestoreChanges(changes));
    return { err: error };
  }
  // Posting them again would be refused again: what the server holds is what counts.
  yield* put(
    redAddUiMessage({
      id: "stack-refused",
      text: "Zmenu čakárne server odmietol, čakáreň sa načíta znova.",
      severity: 5,
    }),
  );
  yield* put(sagaStackLoad());
  return undefined;
}

function* post(key: string, model: PostModel | undefined, force: boolean) {
  const ref = reduxChangeKeyToRef(key);
  if (ref.type === "stack") return yield* call(postStack);
  if (!["patient", "session", "reporting"].includes(ref.type)) {
    return { err: createError(`unknown change type '${ref.type}'`) };
  }
  if (!ref.primId || (ref.type !== "patient" && !ref.secId)) {
    yield* logSaga("no valid postToHx", ref);
    return true;
  }
  return yield* call(postStoreModel, ref, model, force && ref.type === "session");
}

/** Posts that run, by reference key. */
const running = new Map<string, { done: Promise<PostResult>; posted: unknown }>();
export const isPosting = (key: string): boolean => running.has(currentKey(key));
export const isSaving = (): boolean => running.size > 0;

/** Successful posts by patient: an answer to a question asked before one of them may not know its content yet. */
const posts = new Map<string, number>();
export const postsOfPatient = (patientId: string): number => posts.get(patientId) ?? 0;

/** Keys of documents that were stored meanwhile: who holds the old key still finds them. */
const renamed = new Map<string, string>();

/** The reference key under which a slice stands now; a temporary id in it may have given way to the server's. */
export function currentKey(key: string): string {
  const { type, primId, secId } = reduxChangeKeyToRef(key);
  const patientId = isTempPatientId(primId) ? (renamed.get(primId) ?? primId) : primId;
  const recordId = secId && isTempSessionId(secId) ? (renamed.get(secId) ?? secId) : secId;
  return buildRefKey(type, patientId, recordId);
}

/** What a post of the key would send now, to tell whether a running one still sends the latest. */
function* contentOf(key: string, model: PostModel | undefined) {
  const state = (yield* select()) as RootState;
  if (key.startsWith("stack_")) return JSON.stringify(selStack(state).get("_changes"));
  const handler = getHxModelHandler(state, reduxChangeKeyToRef(key), model);
  if (handler === false || !handler.data) return undefined;
  const { id: _, patientId: __, silent: ___, grantSave: ____, ...content } = handler.data;
  return JSON.stringify(content);
}

/** Queued keys behind which something waits that the server does not have; an empty new record is nothing. */
export function unsavedKeys(state: RootState): string[] {
  return [...selReduxStoreChanges(state).keys()].filter((key) => {
    const ref = reduxChangeKeyToRef(key);
    if (ref.type === "stack") return selStack(state).get("_changes").length > 0;
    const handler = getHxModelHandler(state, ref);
    if (handler === false || !handler.data) return false;
    return !getHxApiHandler(ref, handler, "update").checkForError()?.details.mute;
  });
}

/**
 * Saves what stands behind a reference key. True when it is saved or when there is nothing to save; {`err`} when
 * it failed; for the waiting room the server's answer. Never throws. A save of the same key that runs already is
 * waited for, and followed by another when it failed or when the content changed since it began.
 */
export function* postToHx(givenKey: string, model?: PostModel, force = false) {
  let key = currentKey(givenKey);
  if (isRecordLocked(key)) return { err: createError("record is locked", { mute: true }) };
  for (let other = running.get(key); other; other = running.get(key)) {
    yield* logSaga("concurrent postToHx waits", { key });
    const result = (yield* call(() => other?.done)) as PostResult;
    key = currentKey(key);
    const isLatest = (yield* call(contentOf, key, model)) === other.posted;
    if (!hasErr(result) && isLatest && !running.has(key)) return result;
  }

  let finish: (result: PostResult) => void = () => {};
  const done = new Promise<PostResult>((resolve) => {
    finish = resolve;
  });
  const posted = yield* call(contentOf, key, model);
  running.set(key, { done, posted });
  let result: PostResult = { err: createError("Ukladanie bolo prerušené.") };
  try {
    result = (yield* call(post, key, model, force)) as PostResult;
  } catch (err) {
    result = { err };
  } finally {
    running.delete(key);
    finish(result);
  }
  return result;
}
