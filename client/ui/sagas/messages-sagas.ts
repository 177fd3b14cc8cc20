/** What a message does when it arrives, one message at a time. */
import { buffers, type Channel, type Task } from "redux-saga";
import { actionChannel, call, cancel, delay, fork, put, select, spawn, take } from "typed-redux-saga";
import { cleanHtml } from "../../../shared/clean-html.ts";
import { openBesideText } from "../commands/goals.ts";
import { executeMessageAction, openMessage } from "../commands/message-actions.ts";
import { handleDownload } from "../commands/save-files.ts";
import { handsRest } from "../commands/ui-helpers.ts";
import { openDialog } from "../libs/dialogs.ts";
import { uiPrompt } from "../libs/prompt.ts";
import { sagaHandleDownload } from "../reducers/app.ts";
import type { RootState } from "../reducers/index.ts";
import {
  type Download,
  isAboutOpenPatient,
  type MessageAction,
  redAddUiMessage,
  type UiMessage,
} from "../reducers/messages.ts";
import { guarded, takeEvery } from "./saga-helpers.ts";

/** Messages that go by themselves, by id. */
const removals = new Map<string, Task>();

/**
 * Text true is the sign for removal: the reducer takes the message with this id away.
 */
function* removeLater(id: string, ms: number) {
  yield* delay(ms);
  // Forgotten before the put, because that action comes back to workAutoremove under the same id,
  // which would otherwise cancel this very task.
  removals.delete(id);
  yield* put(redAddUiMessage({ id, text: true }));
}

/** One that takes the place of another stays for its own time, or until somebody has read it. */
function* workAutoremove({ payload: { id, text, autoremove } }: { payload: UiMessage }) {
  // Without an id there is nothing to remove the message by, so it gets no timer.
  if (!id) return;
  // A numeric id and the same id as text share one timer.
  const key = String(id);
  const earlier = removals.get(key);
  removals.delete(key);
  if (earlier) yield* cancel(earlier);
  // A removal itself starts no timer. Spawned, the timer runs on by itself while this worker ends
  // at once.
  if (autoremove && text !== true) removals.set(key, yield* spawn(removeLater, key, autoremove));
}

/**
 * Handles the messages that open something; the plain ones end at the second check. It returns
 * only when dialog and prompt are answered, which holds back the next message.
 */
function* workMessage({ payload: message }: { payload: UiMessage }) {
  if (message.text === true) return;
  if (!message.autoOpen && !message.dialog && !message.modal) return;
  const { default: component } = yield* call(
    () => import("../resources/navigation/components/message-dialog.vue"),
  );
  // Whoever is typing would answer with the next letters of his sentence.
  yield* call(handsRest);
  // What was asked about a patient must not stand over the next one's record.
  if (!isAboutOpenPatient(message, (yield* select()) as RootState)) return;
  // Not waited for, unlike the dialog and the prompt below.
  if (message.autoOpen) void openBesideText(() => openMessage(message));
  // Either plain true or an object with details. With true, the message's own text becomes the
  // body and the cancel button stays.
  if (message.dialog) {
    const dialog = typeof message.dialog === "object" ? message.dialog : {};
    const model = {
      body: cleanHtml(dialog.body || message.text || ""),
      actions: message.actions ?? [],
      hasCancel: dialog.hasCancel !== false,
      download: message.download ?? null,
      grid: message.grid,
    };
    const ask = () => openBesideText(() => openDialog<MessageAction>(component, model));
    const { output } = yield* call(ask);
    // A dialog closed without a choice gives no output, and no action is run.
    if (output) void executeMessageAction(output, message);
  }
  const text = cleanHtml(message.text ?? "");
  if (message.modal) yield* call(openBesideText, () => uiPrompt(text));
}

export default function* messagesSagas() {
  const types = [redAddUiMessage.type, "REMOTE_MESSAGE", "REMOTE_STATUS"];
  // Collects what arrives while a dialog is waiting for its answer; a plain take would miss it.
  // The buffer starts with 16 places and grows, so no message is dropped.
  const arriving = (yield* actionChannel(types, buffers.expanding(16) as never)) as unknown as Channel<{
    payload: UiMessage;
    type: string;
  }>;
  yield* fork(function* () {
    while (true) {
      const action = yield* take(arriving);
      // The call blocks until the message is done, so messages are shown in the order of arrival.
      yield* call(guarded, workMessage, action);
    }
  });
  // Timers stay outside the queue: a message's time runs from its arrival, even while an earlier
  // dialog is open.
  yield* takeEvery(types, workAutoremove);
  yield* takeEvery(sagaHandleDownload, function* ({ payload }: { payload: { download?: Download } }) {
    if (payload.download) yield* call(handleDownload, payload.download);
  });
}
