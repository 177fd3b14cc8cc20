/**
 * The one place that writes a patient, a visit record, a reporting copy or the waiting room to the data server.
 */
import type { Operation } from "fast-json-patch";
import { call, put, select } from "typed-redux-saga";
import { sameText } from "../../../../shared/scalar.ts";
import type { Hr } from "../../../../shared/types/record.ts";
import { noteOnStack, stackEntryOf } from "../../commands/callbacks.ts";
import { createError, normalizeError, type UiError } from "../../features/errors.ts";
import { analyzeTrace, commitStory, getStackTrace, qzSafeNet, restartStory } from "../../features/journal.ts";
import { Store } from "../../features/store-adaptor.ts";
import { isRecordLocked } from "../../libs/record-locks.ts";
import { buildRefKey, currentKey, type RefKey, reduxChangeKeyToRef } from "../../libs/ref-key.ts";
import { StoreModel } from "../../models/index.ts";
import { notePatient, notePosted, noteSent } from "../../models/last-saved.ts";
import type { RootState } from "../../reducers/index.ts";
import { redAddUiMessage } from "../../reducers/messages.ts";
import type { StorePatient } from "../../reducers/patient.ts";
import {
  redStackClearChanges,
  redStackDismissChanges,
  redUpdateStackPatients,
  selStack,
} from "../../reducers/stack.ts";
import { hasErr } from "../apis/api-helpers.ts";
import { hxPostStack, sendLastOfStack } from "../apis/hx-stack.ts";
import { isContentRefused, logSaga } from "../saga-helpers.ts";
import { workSagaStackLoad } from "../stack-sagas.ts";
import { takeOverOthers } from "./altered-record.ts";
import {
  bodyOf,
  contentOf,
  getHxApiHandler,
  getHxModelHandler,
  journalRecord,
  type PostModel,
  sectionCodes,
  unsavedKeys,
} from "./posted-content.ts";
import { below, create, sendLast, update } from "./write-document.ts";

export type PostResult = true | { err: unknown } | object | null | undefined;

/** The server keeps a record as it was closed or cancelled, whatever a window sends that hasn't heard of it. */
const isRefused = (stored: Hr | null, sent: Hr): stored is Hr =>
  stored?.state !== undefined && stored.state > (sent.state ?? stored.state);

/** Two windows that save at the same moment, as after an outage, take turns: neither writes over the other. */
export const tries = 5;
export const isOvertaken = (result: unknown): boolean =>
  hasErr(result) && (result.err as Partial<UiError>).details?.statusCode === 409;

export function* postStoreModel(ref: RefKey, model?: PostModel, force = false) {
  let result = yield* call(postOnce, ref, model, force);
  // Whoever made the slice has to make it anew.
  if (model instanceof StoreModel) return result;
  for (let turn = 1; turn < tries && isOvertaken(result); turn++) {
    result = yield* call(postOnce, ref, model, force);
  }
  return result;
}

function* postOnce(ref: RefKey, model?: PostModel, force = false) {
  try {
    const given = model instanceof StoreModel ? model : undefined;
    const isShared = ref.type === "session" && !given;
    const revision = isShared ? yield* call(takeOverOthers, ref) : given?.revision;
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

    const body = bodyOf(data);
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
      if (isRecord) noteSent(id, data);
      const stored = (yield* call(update, ref.type, below(api.url, id), id, body, revision)) as Hr | null;
      if (isRecord && isRefused(stored, data)) kept = stored;
    } else {
      const key = buildRefKey(ref.type, ref.primId, ref.secId);
      const created = yield* call(create, key, ref.type, api.url, body);
      const newId = created.id;
      if (isRecord) qzSafeNet("i", body, newId);
      if (ref.type === "patient") qzSafeNet("pi", body, newId);
      api.afterCreated(created);
      savedId = newId;
    }
    if (isRecord && savedId) notePosted(savedId, kept ?? data);
    if (ref.type === "patient" && savedId) notePatient(savedId, body);
    if (ref.type === "patient") yield* call(noteCard, data as StorePatient, !id);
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

/** Nobody loads a new patient: he is open already. On the day's list, his name and age are those of his card. */
function* noteCard(patient: StorePatient, isNew: boolean) {
  const { query, person } = stackEntryOf(patient);
  const { reason: _, ...card } = person;
  const line = selStack((yield* select()) as RootState).get("patients")[query];
  const names = Object.keys(card) as (keyof typeof card)[];
  if (isNew) yield* put(noteOnStack(patient));
  else if (line && names.some((name) => !sameText(line[name], card[name]))) {
    yield* put(redUpdateStackPatients({ patients: { [query]: card } }));
  }
}

/** Changes of the waiting room that are on their way. */
let stackUnderway: readonly Operation[] = [];

/**
 * The server takes all of the changes or none. Where another room has taken away the line that one of them speaks of,
 * the rest is posted once more.
 */
function* postStack() {
  for (const isLast of [false, true]) {
    const changes = selStack((yield* select()) as RootState).get("_changes");
    if (changes.length === 0) return undefined;
    stackUnderway = changes;
    const answer = yield* call(hxPostStack, changes);
    stackUnderway = [];
    if (!hasErr(answer)) {
      yield* put(redStackDismissChanges(changes));
      return answer as object | null;
    }
    const error = yield* call(normalizeError, answer.err);
    if (error.details.statusCode !== 422) return { err: error };
    if (isLast) {
      // Posting them again would be refused again: what the server holds is what counts.
      yield* put(redStackDismissChanges(changes));
      yield* put(
        redAddUiMessage({
          id: "stack-refused",
          text: "Zmenu čakárne server odmietol, čakáreň sa načíta znova.",
          severity: 5,
        }),
      );
    }
    // Without the list nobody knows which of them still fit.
    const isLoaded = yield* call(workSagaStackLoad);
    if (!isLoaded && !isLast) return { err: createError("Čakáreň sa nepodarilo načítať.") };
  }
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

/** The page is left with what is not saved yet. A document that is just being created is on its way already. */
export function postWhenLeaving(state: RootState): void {
  // A removal that came twice would be refused, and the newer changes with it.
  const changes = selStack(state)
    .get("_changes")
    .filter((change) => !stackUnderway.includes(change));
  if (changes.length > 0) {
    // The page may come back from the browser's memory.
    Store.instance.dispatch(redStackClearChanges());
    sendLastOfStack(changes);
  }
  for (const key of unsavedKeys(state)) {
    const ref = reduxChangeKeyToRef(key);
    const handler = (ref.type !== "stack" && getHxModelHandler(state, ref)) || undefined;
    if (!handler?.data || isRecordLocked(key)) continue;
    const { instance, data } = handler;
    const id = data.id ?? instance.id;
    const api = getHxApiHandler(ref, handler, id ? "update" : "create");
    if (api.checkForError() || (!id && isPosting(key))) continue;
    sendLast(key, ref.type, api.url, id, bodyOf(data));
  }
}

/** What was refused for its content, by reference key. Posted again as it is, it would be refused again. */
const refused = new Map<string, unknown>();
export function* isRefusedAsItIs(key: string) {
  return refused.has(key) && refused.get(key) === (yield* call(contentOf, key, undefined));
}

/** Successful posts by patient: an answer to a question asked before one of them may not know its content yet. */
const posts = new Map<string, number>();
export const postsOfPatient = (patientId: string): number => posts.get(patientId) ?? 0;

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
    if (hasErr(result) && isContentRefused(result.err)) refused.set(key, posted);
    else refused.delete(key);
    finish(result);
  }
  return result;
}
