/** What a message does when it arrives, one message at a time. */
import { buffers, type Channel } from "redux-saga";
import { actionChannel, call, delay, fork, put, spawn, take } from "typed-redux-saga";
import { cleanHtml } from "../../../shared/clean-html.ts";
import { openDialog } from "../libs/dialogs.ts";
import { EVENT_EXECUTE_MESSAGE_ACTION, EVENT_OPEN_MESSAGE, publish } from "../libs/events.ts";
import { uiPrompt } from "../libs/prompt.ts";
import { handleDownload } from "../libs/save-files.ts";
import { sagaHandleDownload } from "../reducers/app.ts";
import { type Download, type MessageAction, redAddUiMessage, type UiMessage } from "../reducers/messages.ts";
import { guarded, takeEvery } from "./saga-helpers.ts";

function* removeLater(id: string | number, ms: number) {
  yield* delay(ms);
  yield* put(redAddUiMessage({ id, text: true }));
}

function* workMessage({ payload: message }: { payload: UiMessage }) {
  if (message.text === true) return;
  if (message.autoremove && message.id) yield* spawn(removeLater, message.id, message.autoremove);
  if (message.autoOpen) publish(EVENT_OPEN_MESSAGE, message);
  if (message.dialog) {
    const dialog = typeof message.dialog === "object" ? message.dialog : {};
    const { default: component } = yield* call(
      () => import("../resources/navigation/components/message-dialog.vue"),
    );
    const { output } = yield* call(openDialog<MessageAction>, component, {
      body: cleanHtml(dialog.body || message.text || ""),
      actions: message.actions ?? [],
      hasCancel: dialog.hasCancel !== false,
      download: message.download ?? null,
      grid: message.grid,
    });
    if (output) publish(EVENT_EXECUTE_MESSAGE_ACTION, output);
  }
  if (message.modal) yield* call(uiPrompt, cleanHtml(message.text ?? ""));
}

export default function* messagesSagas() {
  const types = [redAddUiMessage.type, "REMOTE_MESSAGE", "REMOTE_STATUS"];
  const arriving = (yield* actionChannel(types, buffers.expanding(16) as never)) as unknown as Channel<{
    payload: UiMessage;
    type: string;
  }>;
  yield* fork(function* () {
    while (true) {
      const action = yield* take(arriving);
      yield* call(guarded, workMessage, action);
    }
  });
  yield* takeEvery(sagaHandleDownload, function* ({ payload }: { payload: { download?: Download } }) {
    if (payload.download) yield* call(handleDownload, payload.download);
  });
}
