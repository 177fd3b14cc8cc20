/** Navigation, hotkey actions, and what the window functions and the speed dial ask for. */
import { call, put } from "typed-redux-saga";
import { Busy } from "../commands/busy.ts";
import { shownPage } from "../commands/goals.ts";
import { forHotkeyHelp } from "../commands/hotkey-config.ts";
import { openPage } from "../commands/open-page.ts";
import { saveFiles } from "../commands/save-files.ts";
import { shownForm } from "../commands/sections-editor.ts";
import { blurActiveElement, exclusiveTimeout, qzDispatchUiMessage } from "../commands/ui-helpers.ts";
import { createError, UiError } from "../features/errors.ts";
import { dialogActive, openDialog } from "../libs/dialogs.ts";
import { publish, SELECT_IDENTITY, TOGGLE_SESSION_JSON } from "../libs/events.ts";
import { forDialog, holdKeys } from "../libs/key-line.ts";
import {
  type FileToSave,
  type NavigateToPayload,
  redSetSpeedDialItems,
  sagaHandleError,
  sagaHotkeyAction,
  sagaMetaAction,
  sagaNavigateTo,
  sagaOpenDocById,
  sagaSafeFlushModels,
  sagaSaveFiles,
  sagaSetSpeedDialItems,
} from "../reducers/app.ts";
import { sagaSwitchCurrentPatient } from "../reducers/patient.ts";
import { endCharacter, sagaSearchEmit } from "../reducers/search.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxFetchDoc } from "./apis/hx-patient.ts";
import { handleErrorFromSaga, holding, takeEvery } from "./saga-helpers.ts";
import { workSagaSafeFlushModels } from "./saving/push-models.ts";

/** The callback waits until the new page has drawn itself; a newer navigation's callback replaces it. */
const callbackDelay = 200;

/** Who was just put on the list gets his reason next. */
const focusedReason = (): HTMLElement | null => document.querySelector<HTMLElement>(".reason:focus");

/**
 * An error from `openPage` is handed to `cbDone` and not thrown again. A caller learns of it only
 * there, or from the undefined result.
 */
export function* workSagaNavigateTo({ payload }: { payload: NavigateToPayload }) {
  const { route, params, cbDone } = payload;
  const end = (error?: unknown): void => {
    if (cbDone) exclusiveTimeout("navigation.done", () => cbDone(error), callbackDelay);
  };
  try {
    yield* call(openPage, route, params);
    end();
    // The place is a function, not an element: the focused reason is looked up when it is called,
    // not now.
    return { ...shownPage(), ...(params?.["focusReasonOn"] && { place: focusedReason }) };
  } catch (error) {
    end(error);
    return undefined;
  }
}

/** A code read by the scanner: the second part of a card's code is the patient's code. */
const scannedQuery = (code: string): string => {
  // `A|77|B` becomes `kod=77`, while a plain `77` stays `77`; both get `endCharacter` appended.
  const parts = code.split("|");
  return `${parts.length > 1 ? `kod=${parts[1]}` : code}${endCharacter}`;
};

/**
 * The order of the checks matters. Actions 3, 5 and 6 work also over an open dialog, while 1 and 4
 * come after the `dialogActive` check and do nothing then. False matches no action.
 */
export function* workSagaHotkeyAction({ payload: { action } }: { payload: { action: number | false } }) {
  if (action === 3) publish(TOGGLE_SESSION_JSON);
  if (action === 5) {
    const wizard = import("../resources/templates/mask-wizard.ts").then((all) => all.openMaskWizard());
    // The race settles when a form is shown or when the wizard has ended, whichever comes first,
    // so a wizard that ends without a form doesn't leave this promise pending.
    void holdKeys(() => Promise.race([shownForm(), wizard.then(() => undefined)]));
    // It waits for the same promise that was started above, so the wizard opens once and an error
    // in loading it is thrown here, into the saga.
    yield* call(() => wizard);
  }
  if (action === 6) publish(SELECT_IDENTITY);
  if (dialogActive()) return;
  if (action === 1) {
    blurActiveElement();
    const load = () => import("../resources/hotkeys/hotkey-help-dialog.vue");
    const help = async () => openDialog((await load()).default, forHotkeyHelp(), { isLocked: false });
    yield* call(() => forDialog(help));
  }
  if (action === 4) {
    blurActiveElement();
    const load = () => import("../resources/scanner/barcode-scanner-dialog.vue");
    const scanner = async () => openDialog<{ code: string }>((await load()).default);
    const { output } = yield* call(() => forDialog(scanner));
    // A dialog that gives no code, or an empty one, starts no search.
    if (!output?.code) return;
    yield* put(sagaSearchEmit({ query: scannedQuery(output.code), isOpen: true, focusEditor: true }));
  }
}

/** In a list one row may be chosen right after another. The last one is meant, however late an answer comes. */
let chosen = 0;

/**
 * Unsaved changes are flushed before the document is fetched, and the fields of the answer decide
 * whether it is opened as a patient's record or as a patient.
 */
export function* workSagaOpenDocById({
  payload: { docId, targetMode },
}: {
  payload: { docId: string; targetMode?: string | null };
}) {
  // The number is taken before the first wait. When A is chosen and then B, A holds 1 and B holds
  // 2, so A's answer finds `chosen` at 2 and is dropped.
  const mine = ++chosen;
  yield* call(workSagaSafeFlushModels);
  // Switched on only after the flush: if that throws, no `off` is owed. From here on, `finally`
  // pairs it with one `off`, also on the early returns.
  Busy.instance.on();
  try {
    const doc = yield* call(hxFetchDoc, docId);
    // This stands before the check for an error, so a failed fetch of a row that is no longer
    // wanted isn't reported either.
    if (mine !== chosen) return;
    if (hasErr(doc)) {
      yield* call(handleErrorFromSaga, "open-doc", createError("neznámy objekt"));
      return;
    }
    const changeMode = targetMode ?? null;
    // A record names its patient and a time, and the document's own id becomes the session. One
    // with `originHrId` is not opened this way.
    if (doc["patientId"] && doc["time"] && !doc["originHrId"]) {
      const patientId = String(doc["patientId"]);
      // Compared with undefined, so a patient whose names are empty strings still counts as one.
      yield* put(sagaSwitchCurrentPatient({ patientId, sessionId: docId, changeMode }));
    } else if (doc["firstName"] !== undefined && doc["lastName"] !== undefined) {
      yield* put(sagaSwitchCurrentPatient({ patientId: docId, changeMode }));
    } else {
      qzDispatchUiMessage("neznamy objekt");
    }
  } finally {
    Busy.instance.off();
  }
}

export default function* appSagas() {
  yield* takeEvery(sagaHandleError, function* ({ payload: { key, error } }) {
    // A falsy error is passed on as it is. Any other is rebuilt as a `UiError`, with empty text
    // and empty details where it has none.
    yield* call(handleErrorFromSaga, key, error && new UiError(error.message ?? "", error.details ?? {}));
  });
  yield* takeEvery(sagaNavigateTo, holding(workSagaNavigateTo));
  yield* takeEvery(sagaSafeFlushModels, function* ({ payload: cbDone }) {
    try {
      yield* call(workSagaSafeFlushModels);
    } finally {
      // Whoever waits for the flush is called back also when it has failed, and the callback gets
      // no word of that.
      cbDone?.();
    }
  });
  yield* takeEvery(sagaHotkeyAction, workSagaHotkeyAction);
  yield* takeEvery(sagaSetSpeedDialItems, function* ({ payload }) {
    yield* put(redSetSpeedDialItems(payload));
  });
  yield* takeEvery(sagaOpenDocById, workSagaOpenDocById);
  yield* takeEvery(sagaSearchEmit, ({ payload }) => {
    // A search with `follow` makes the number of a document still being fetched outdated, so its
    // late answer doesn't switch the patient.
    if (payload?.follow) chosen++;
  });
  yield* takeEvery(sagaMetaAction, function* ({ payload: { action, payload } }) {
    yield* put({ type: action, payload });
  });
  yield* takeEvery(
    sagaSaveFiles,
    function* ({ payload }: { payload: { files: readonly FileToSave[]; finalMessage?: string } }) {
      yield* call(saveFiles, payload.files, payload.finalMessage);
    },
  );
}
