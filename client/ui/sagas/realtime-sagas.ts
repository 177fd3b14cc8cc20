/** Frames of the data server become actions, and actions for its plugins become frames. */

import { buffers, eventChannel } from "redux-saga";
import { call, fork, put, select, take } from "typed-redux-saga";
import type { RemotePayloads } from "../../../shared/types/frames.ts";
import type { WindowMessage, WindowMessages } from "../../../shared/types/plugin.ts";
import { processBundle } from "../commands/closing-bundle.ts";
import type { WindowFunctions } from "../commands/window-functions.ts";
import { desktop } from "../libs/environment.ts";
import {
  docChanged,
  docChangedBulk,
  primusClose,
  primusOpen,
  sagaRealtimeMessageSend,
} from "../reducers/app.ts";
import { selCurrentIdentity, selCurrentUser } from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import {
  type SwitchPatientDone,
  sagaSwitchCurrentPatientDone,
  selCurrentPatient,
} from "../reducers/patient.ts";
import { sagaStoreForceProcessing } from "../reducers/redux-store-changes.ts";
import { valuesToApi } from "./apis/api-helpers.ts";
import { configureEndpoint } from "./apis/endpoint.ts";
import { type ChannelEvent, RealtimeChannel } from "./apis/realtime.ts";
import { guarded, takeEvery, type UiAction } from "./saga-helpers.ts";

/**
 * Stays undefined until follow has opened a channel, so send, reconnectRealtime and endRealtime do
 * nothing before that.
 */
let channel: RealtimeChannel | undefined;

/** What the page offers the desktop host. */
const hostFunctions = () => globalThis as unknown as Partial<WindowFunctions>;

/** The id of this window's connection; the server names it in its answers. */
export const qzSparkId = (): string | undefined => (globalThis as { qzSparkId?: string }).qzSparkId;

/** Called when the server knows this login no more; the shell asks the user to log in again. */
let onTokenRefused = (): void => {};
/**
 * Holds one listener: a later call replaces the earlier one, and until the first call a refused
 * login has no effect here.
 */
export const whenTokenRefused = (listener: () => void): void => {
  onTokenRefused = listener;
};

export const reconnectRealtime = (): void => channel?.connect();
export const endRealtime = (): void => channel?.end();

/**
 * A plain function cannot yield a select, so the caller reads the state and passes it in. The
 * identity key is left out altogether when the state has none.
 */
function send<Name extends keyof WindowMessages>(
  state: RootState,
  msg: Name,
  payload: WindowMessages[Name],
): void {
  const identity = selCurrentIdentity(state);
  channel?.send({ msg, payload, ...(identity ? { identity } : {}) });
}

/** Tells the server who works here; frames for this window alone reach it only after that. */
export function* announceWindow(msg: "LOGIN_INFO_OPEN" | "LOGIN_INFO") {
  const state = (yield* select()) as RootState;
  send(state, msg, selCurrentUser(state));
}

export function* workRealtimeMessageSend({ payload }: { payload: WindowMessage }) {
  send((yield* select()) as RootState, payload.msg, payload.data);
}

/**
 * Handles one event at a time for follow, so a frame that comes right after an open event becomes
 * an action only once the login messages are sent and primusOpen is put.
 */
function* handleEvent(event: ChannelEvent) {
  if (event.kind === "frame") {
    // A frame of type PROCESS_BUNDLE becomes the action REMOTE_PROCESS_BUNDLE, which a listener in
    // realtimeSagas takes.
    yield* put({ type: `REMOTE_${event.frame.type}`, payload: event.frame.payload });
  } else if (event.kind === "close") {
    yield* put(primusClose());
  } else if (event.kind === "refused") {
    onTokenRefused();
  } else {
    // Before anybody hears of the new connection, requests have to bear its id.
    configureEndpoint({ spark: event.spark });
    (globalThis as { qzSparkId?: string }).qzSparkId = event.spark;
    yield* call(announceWindow, "LOGIN_INFO_OPEN" as const);
    // The first connection sends both login messages. A later one sends LOGIN_INFO_OPEN alone and,
    // after primusOpen, has the store changes processed.
    if (event.firstConnect) yield* call(announceWindow, "LOGIN_INFO" as const);
    yield* put(primusOpen({ firstConnect: event.firstConnect }));
    if (!event.firstConnect) yield* put(sagaStoreForceProcessing());
  }
}

function* follow() {
  // Events that come while handleEvent is busy wait in the buffer; 16 is its starting size, not a
  // limit. Without a buffer the event channel would drop them.
  const events = eventChannel<ChannelEvent>((emit) => {
    const opened = new RealtimeChannel(emit);
    // Set before connecting, so that the handling of the very first event already has a channel to
    // send through.
    channel = opened;
    opened.connect();
    const retry = (): void => opened.retryNow();
    globalThis.addEventListener?.("online", retry);
    // Runs when the event channel is closed. It has to remove the same function that was added,
    // hence the constant retry.
    return () => {
      globalThis.removeEventListener?.("online", retry);
      opened.end();
    };
  }, buffers.expanding(16));
  try {
    while (true) {
      const event = yield* take(events);
      // A failure in one event becomes a message to the user, and the loop goes on with the next
      // event.
      yield* call(guarded, handleEvent, event);
    }
  } finally {
    events.close();
  }
}

export default function* realtimeSagas() {
  yield* takeEvery(sagaRealtimeMessageSend, workRealtimeMessageSend);
  yield* takeEvery(docChanged, function* tellOfSection({ payload }: UiAction) {
    send((yield* select()) as RootState, "UI_DOC_CHANGE", payload);
  });
  yield* takeEvery(docChangedBulk, function* tellOfSections({ payload }: UiAction) {
    send((yield* select()) as RootState, "UI_DOC_CHANGE_BULK", payload);
  });
  yield* takeEvery(
    sagaSwitchCurrentPatientDone,
    function* tellOfPatient({ payload }: { payload?: SwitchPatientDone }) {
      const state = (yield* select()) as RootState;
      const patient = selCurrentPatient(state);
      // Stands before the return below, so the host is told even when the patient stayed the same.
      // No patient, or an empty code, gives false.
      hostFunctions().qzElectronDocumentsRefresh?.(patient?.code || false);
      // Only an explicit false stops here; a missing payload counts as a change.
      if (!patient || payload?.patientChanged === false) return;
      send(state, "UI_PATIENT_ACTIVATED", { patient: valuesToApi(patient) });
    },
  );
  yield* takeEvery(
    "REMOTE_PATIENT_CODE_CHANGED",
    ({ payload: { old, code } }: { payload: RemotePayloads["PATIENT_CODE_CHANGED"] }) => {
      if (old) desktop()?.send("documents-follow", { old, code });
    },
  );
  yield* takeEvery("REMOTE_PROCESS_BUNDLE", ({ payload }: { payload: { url: string } }) =>
    processBundle(payload.url),
  );
  // Comes last, so that the listeners above are already waiting when the first frame arrives; an
  // action put earlier would pass them by.
  yield* fork(follow);
}
