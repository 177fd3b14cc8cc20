import { buffers, type Channel, type Task } from "redux-saga";
import {
  actionChannel,
  call,
  cancel,
  delay as delayEffect,
  fork,
  join,
  put,
  race,
  take,
} from "typed-redux-saga";
import { escapeHtml } from "../../../shared/html-text.ts";
import { blurEditors, pushEditorsToModel, uiOpenPatient, uiOpenSession } from "../commands/ui-helpers.ts";
import { normalizeError, readableMessage, UiError } from "../features/errors.ts";
import { Store } from "../features/store-adaptor.ts";
import { environment } from "../libs/environment.ts";
import { type Goal, holdUntilEnd } from "../libs/key-line.ts";
import { buildRefKey, type RefKey, reduxChangeKeyToRef } from "../libs/ref-key.ts";
import type { AnyActionCreator, PayloadAction } from "../reducers/create-action.ts";
import { redAddUiMessage } from "../reducers/messages.ts";
import { sagaKeepDeletedSession } from "../reducers/patient-actions.ts";
import { redStoreDismissChange } from "../reducers/redux-store-changes.ts";

// biome-ignore lint/suspicious/noExplicitAny: workers take the payload of their own action
export type UiAction = PayloadAction<any>;
// biome-ignore lint/suspicious/noExplicitAny: what a workflow yields and takes is its own affair
export type Worker = (...args: any[]) => any;
type Matcher = string | AnyActionCreator | ((action: UiAction) => boolean);
/** An action's type or creator, a list of them, or a predicate on the action. */
export type Pattern = Matcher | readonly Matcher[];
/** Milliseconds; 0, false and nothing mean no wait at all. */
type Delay = number | false | null | undefined;
type DelayOf = Delay | ((action: UiAction) => Delay);

const delayOf = (delay: DelayOf, action: UiAction): number =>
  (typeof delay === "function" ? delay(action) : delay) || 0;

const takeAction = function* (pattern: Pattern) {
  return (yield* take(pattern as string)) as UiAction;
};

/** A worker that fails tells the user and ends alone: its listener and the workflows beside it go on. */
export function* guarded(worker: Worker, ...args: unknown[]): Generator {
  try {
    return yield* call(worker, ...args);
  } catch (error) {
    yield* call(handleErrorFromSaga, worker.name, error);
    return undefined;
  }
}

/** Runs the worker for every matching action, also while earlier ones run. */
export function* takeEvery(pattern: Pattern, worker: Worker, ...args: unknown[]) {
  return yield* fork(function* () {
    while (true) {
      const action = yield* takeAction(pattern);
      yield* fork(guarded, worker, ...args, action);
    }
  });
}

/** Runs the worker to its end; what arrives meanwhile is dropped. */
export function* takeLeading(pattern: Pattern, worker: Worker, ...args: unknown[]) {
  return yield* fork(function* () {
    while (true) {
      const action = yield* takeAction(pattern);
      yield* call(guarded, worker, ...args, action);
    }
  });
}

/**
 * Waits until no further action came for the delay, then runs the worker with the last one. An action that comes
 * while the worker runs cancels it and starts over.
 */
export function* debounceWorkerLeading(
  pattern: Pattern,
  worker: Worker,
  onCancel?: Worker | null,
  delay: DelayOf = 500,
  ...args: unknown[]
) {
  return yield* fork(function* () {
    let task: Task | undefined;
    while (true) {
      const action = yield* takeAction(pattern);
      if (task) {
        if (onCancel) yield* call(guarded, onCancel, ...args);
        yield* cancel(task);
      }
      task = yield* fork(function* () {
        const ms = delayOf(delay, action);
        if (ms) yield* delayEffect(ms);
        yield* call(guarded, worker, action, ...args);
      });
    }
  });
}

/** A throttle: after an action, worker and delay both have to end before the next one is taken. */
export function* debounceWorkerTrailing(pattern: Pattern, worker: Worker, delay: DelayOf) {
  return yield* fork(function* () {
    while (true) {
      const action = yield* takeAction(pattern);
      const running = yield* fork(guarded, worker, action);
      const ms = delayOf(delay, action);
      if (ms) yield* delayEffect(ms);
      yield* join(running);
    }
  });
}

/** Calls `onEach` for every action of a row, and `onEnd` once no further one came for the delay. */
export function* takeStreak(
  pattern: Pattern,
  onEach: Worker,
  onEnd: Worker,
  delay: DelayOf,
  ...args: unknown[]
) {
  return yield* fork(function* () {
    while (true) {
      let action: UiAction | undefined = yield* takeAction(pattern);
      while (action) {
        yield* call(guarded, onEach, action, ...args);
        const ms: number = delayOf(delay, action);
        const next: { action?: UiAction } = yield* race({
          action: takeAction(pattern),
          timer: delayEffect(ms),
        });
        action = next.action;
      }
      yield* call(guarded, onEnd, ...args);
    }
  });
}

/** Handles all "SER_" actions, and those that the predicate names, strictly one after another. */
export function* takeSerialSagas(
  predicate: ((action: UiAction) => boolean) | null | undefined,
  worker: Worker,
) {
  const isSerial = (action: UiAction): boolean =>
    action.type.startsWith("SER_") || predicate?.(action) === true;
  const channel = (yield* actionChannel(
    isSerial as never,
    buffers.expanding<UiAction>(16) as never,
  )) as Channel<UiAction>;
  return yield* fork(function* () {
    while (true) {
      const action = yield* take(channel);
      yield* call(guarded, worker, action);
    }
  });
}

/** Gives what makes a worker begin only when all earlier ones made so have ended. */
export function turns(): (worker: Worker) => Worker {
  let lastTurn: Promise<void> = Promise.resolve();
  return (worker) =>
    function* takeTurn(...args: unknown[]) {
      const earlier = lastTurn;
      let end = (): void => {};
      lastTurn = new Promise((resolve) => {
        end = resolve;
      });
      try {
        yield* call(() => earlier);
        return yield* call(worker, ...args);
      } finally {
        end();
      }
    };
}

/**
 * The keys after the one that has started the worker wait until it has ended. They go to the goal that it gives; without
 * one, or when it fails, they are dropped.
 */
export const holding = (worker: Worker): Worker =>
  function* hold(...args: unknown[]) {
    const end = holdUntilEnd();
    let goal: Goal | undefined;
    try {
      goal = (yield* call(worker, ...args)) as Goal | undefined;
      return goal;
    } finally {
      end(goal);
    }
  };

export function* wait(ms: number) {
  yield* delayEffect(ms);
}

/** A marker in the store's log of actions, in debug builds. */
export function* logSaga(name: string, payload: object = {}) {
  if (environment.debug) yield* put({ type: `~~~ log saga: ${name}`, payload });
}

/** Moves what is typed in the open editors into the form models. */
export function* workPushEditorsToModel() {
  yield* call(blurEditors);
  yield* call(pushEditorsToModel);
}

const fieldLabels: { [field: string]: string } = {
  code: "Identifikátor pacienta/IČP",
  lastName: "Priezvisko",
  type: "Typ",
  time: "Dátum",
  content: "Obsah",
};
const codeTexts: { [code: string]: string } = {
  presence: "je povinný údaj.",
  emptyHr: "prazdny dekurz sa nebude ukladat",
};

const patientIsGone =
  "Tohto pacienta niekto zmazal, váš text sa už neukladá. Skopírujte ho a pacienta založte znova.";

function messageParts(error: UiError): string[] {
  const { context, codes = {} } = error.details;
  const fields = Object.entries(codes).map(([field, list]) => {
    const texts = [list].flat().map((code) => escapeHtml(codeTexts[code] ?? code));
    return `<span class="reference">${escapeHtml(fieldLabels[field] ?? field)}</span> ${texts.join(", ")}`;
  });
  const parts = [...(context === "patient" ? ["Chyba pri ukladaní pacienta."] : []), ...fields];
  return parts.length ? parts : [escapeHtml(readableMessage(error))];
}

const isUnknown = (model: string, { message, details }: UiError): boolean =>
  details.statusCode === 404 && message.startsWith(`Unknown "${model}"`);

/** Somebody else has deleted the record that was to be saved. */
export const isDeletedRecord = (error: UiError): boolean => isUnknown("hr", error);
/** Or its patient, or the server has come back with an older backup. */
const isDeletedPatient = (error: UiError): boolean => isUnknown("patient", error);

/**
 * A code that somebody else has, a field that is missing, a record that was deleted. An expired login or a full disk are
 * no such refusals.
 */
export function isContentRefused(error: unknown): boolean {
  if (!(error instanceof UiError)) return false;
  const { statusCode, codes } = error.details;
  const isDeleted = isDeletedRecord(error) || isDeletedPatient(error);
  return statusCode === 422 || isDeleted || (statusCode === undefined && codes !== undefined);
}

/**
 * It waits in this window alone, and isn't sent again until it is changed: the next patient must not hide that. In an
 * empty record nothing waits.
 */
const isWaitingHere = ({ type }: RefKey, error: UiError): boolean =>
  ["patient", "session", "reporting"].includes(type) &&
  isContentRefused(error) &&
  !error.details.codes?.["content"];

function openAction({ type, primId, secId }: RefKey): (() => void) | undefined {
  if (type === "patient") return () => uiOpenPatient(primId);
  if (type === "session" && secId) return () => uiOpenSession(primId, secId);
  return undefined;
}

/** Shows the error as the one message of its key; without an error it takes that message back. */
export function* dispatchErrorMessage2Ui(key: string, error?: UiError | null) {
  const ref = reduxChangeKeyToRef(key);
  const id = buildRefKey(ref.type, ref.primId, ref.secId);
  const when = new Date();
  if (!error) {
    yield* put(redAddUiMessage({ id, text: true, when }));
    return;
  }
  const { type, primId: patientId, secId: sessionId } = ref;
  const isDeleted = type === "session" && sessionId && isDeletedRecord(error);
  const isOrphan = type !== "patient" && isWaitingHere(ref, error) && isDeletedPatient(error);
  const parts = isDeleted
    ? ["Tento dekurz niekto zmazal, váš text sa už neukladá."]
    : isOrphan
      ? [patientIsGone]
      : messageParts(error);
  const { context, codes, mute, severity = 10, autoremove } = error.details;
  const action = isDeleted
    ? () => Store.instance.dispatch(sagaKeepDeletedSession({ patientId, sessionId }))
    : openAction(ref);
  if (!mute) {
    yield* put(
      redAddUiMessage({
        id,
        processId: id,
        patient: ref.primId,
        ...(ref.secId ? { session: ref.secId } : {}),
        text: parts.join(" "),
        when,
        modal: false,
        severity,
        ...(autoremove ? { autoremove } : {}),
        ...(action ? { action } : {}),
        ...(isDeleted ? { actionLabel: "Uložiť ako nový dekurz" } : {}),
        ...(isWaitingHere(ref, error) ? { stays: true } : {}),
      }),
    );
  }
  yield* logSaga("ERR dispatchErrorMessage2Ui", {
    key,
    error: { context, codes, message: parts },
    trace: error.stack,
  });
}

/**
 * The one way of a workflow's failure to the user. True when there was an error; without one, the key's message
 * goes.
 */
export function* handleErrorFromSaga(key: string | null | undefined, error?: unknown) {
  const hasError = Boolean(error);
  const normalized = hasError ? yield* call(normalizeError, error) : undefined;
  if (normalized && environment.debug && !normalized.details.mute) console.error(normalized);
  yield* call(dispatchErrorMessage2Ui, key || new Date().toISOString(), normalized);
  const directive = normalized?.details.name?.split("=>")[1];
  if (directive === "dismiss-store-change") yield* put(redStoreDismissChange({ id: key ?? null }));
  return hasError;
}

export const handlePostToHxErrorResponse = handleErrorFromSaga;
