/** The user's identity, settings, and leaving. */
import { call, put, select } from "typed-redux-saga";
import { escapeHtml } from "../../../shared/html-text.ts";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { Busy } from "../commands/busy.ts";
import { NavigationRefused, router } from "../commands/router.ts";
import { type Hello, hello, keepLogin, logout, rememberIdentity } from "../commands/session.ts";
import { qzDispatchUiMessage } from "../commands/ui-helpers.ts";
import { normalizeError, orReport } from "../features/errors.ts";
import { type PromptModel, prompt } from "../libs/prompt.ts";
import { currentKey } from "../libs/ref-key.ts";
import { sagaRealtimeMessageSend } from "../reducers/app.ts";
import { selUnsavedAppointments } from "../reducers/appointments.ts";
import {
  cuChangeIdentity,
  cuChooseIdentity,
  cuIdentityChanged,
  cuUpdated,
  redCuSetIdentity,
  type SettingsUpdate,
  sagaCuLogout,
  sagaCuUpdate,
  sagaQuit,
  selCurrentUser,
} from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import { redStoreDismissChange } from "../reducers/redux-store-changes.ts";
import { toolboxCleanEditorFiles } from "../reducers/toolbox.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { apiS, configureEndpoint } from "./apis/endpoint.ts";
import { announceWindow, endRealtime, workRealtimeMessageSend } from "./realtime-sagas.ts";
import { takeEvery, takeLeading } from "./saga-helpers.ts";
import { postToHx } from "./saving/hx-post.ts";
import { unsavedKeys } from "./saving/posted-content.ts";
import { workSagaSafeFlushModels } from "./saving/push-models.ts";
import { workStackPushToHx } from "./stack-sagas.ts";

export function* workCuChangeIdentity({ type, payload: code }: ReturnType<typeof cuChangeIdentity>) {
  const user = selCurrentUser((yield* select()) as RootState);
  if (!user || !(code in user.identities)) return;
  if (type === cuChooseIdentity.type) rememberIdentity(user.userName, code);
  if (code === user.ci) return;
  configureEndpoint({ identity: code });
  yield* put(redCuSetIdentity(code));
  // Without this, the server would drop the frames that answer this window's calls from now on.
  yield* call(announceWindow, "LOGIN_INFO_OPEN" as const);
  yield* call(workRealtimeMessageSend, sagaRealtimeMessageSend({ msg: "UI_IDENTITY_CHANGE", data: code }));
  yield* put(cuIdentityChanged(code));
}

/** A field of the settings form, whichever section holds it. */
function settingOf(data: DekurzJSON, name: string): string | undefined {
  for (const [code, sections] of Object.entries(data)) {
    if (code === "_") continue;
    for (const { value } of sections as SectionEntry[]) {
      // A switch that is off has the property 0, beside a text for the reader.
      const field = value[name];
      const setting = field?.props?.["propValue"] ?? field?.value;
      if (setting !== undefined && setting !== null && setting !== "") return String(setting);
    }
  }
  return undefined;
}

/** What belongs to this workstation, not to the account. */
function keepOnWorkstation(data: DekurzJSON): void {
  const logoutOnClose = settingOf(data, "logout_on_close");
  if (logoutOnClose !== undefined) keepLogin(logoutOnClose === "0");
  const startPage = settingOf(data, "startPage");
  if (startPage) localStorage.setItem("startPage", startPage);
}

/** True when it is saved. A form that could not be saved stays open, with all that was typed and with its files. */
export function* workSagaCuUpdate({ payload }: { payload: SettingsUpdate }) {
  const { data, editorHtml, navigateBack, isInPassing, onSaved } = payload;
  const user = selCurrentUser((yield* select()) as RootState);
  const page = router.current.value;
  if (!isInPassing) Busy.instance.on();
  try {
    yield* call([apiS, apiS.post], ["accounts", user?.id ?? "", "settings"], data);
    onSaved?.();
    keepOnWorkstation(data);
    qzDispatchUiMessage({ id: "cu_update", text: true });
    if (editorHtml) yield* put(toolboxCleanEditorFiles(editorHtml));
    const answer = yield* call(orReport<Hello>, "config", () => hello(user?.ci));
    if (answer?.user) yield* put(cuUpdated({ user: answer.user }));
    // With the key held down, it is saved twice: the first time has led back.
    if (navigateBack && router.current.value === page) router.back();
    return true;
  } catch (error) {
    console.error(error);
    const { message, details } = yield* call(normalizeError, error);
    // What was refused for its content can be mended there and then.
    const reason = details.statusCode === 422 ? `: ${escapeHtml(message)}` : "";
    qzDispatchUiMessage({ id: "cu_update", text: `Chyba pri ukladaní konfigurácie${reason}`, severity: 10 });
    return false;
  } finally {
    if (!isInPassing) Busy.instance.off();
  }
}

export const unsavedQuestion: PromptModel = {
  header: "Neuložené zmeny",
  body: "Niektoré zmeny sa nepodarilo uložiť na server. Ak budete pokračovať, <b>stratia sa</b>.",
  okText: "Pokračovať bez uloženia",
  focusCancel: true,
};

/** Nobody may have tried to save it yet. */
const unsavedAppointmentQuestion: PromptModel = {
  ...unsavedQuestion,
  body: "V kalendári je neuložený termín. Ak budete pokračovať, <b>stratí sa</b>.",
};

/** Saves everything, also what waits for its turn. What can't be saved goes on waiting. */
export function* workSaveAll() {
  Busy.instance.on();
  try {
    yield* call(workSagaSafeFlushModels);
    yield* call(workStackPushToHx);
    for (const key of unsavedKeys((yield* select()) as RootState)) {
      const result = yield* call(postToHx, key);
      if (!hasErr(result)) yield* put(redStoreDismissChange({ id: currentKey(key) }));
    }
  } finally {
    Busy.instance.off();
  }
}

/** True when all is saved, or when the user leaves the rest behind. */
export function* workCommitAll() {
  yield* call(workSaveAll);
  const state = (yield* select()) as RootState;
  const isWaiting = unsavedKeys(state).length > 0;
  if (!isWaiting && selUnsavedAppointments(state).length === 0) return true;
  const { wasCancelled } = yield* call(prompt, isWaiting ? unsavedQuestion : unsavedAppointmentQuestion);
  return !wasCancelled;
}

export function* workSagaCuLogout() {
  try {
    yield* call([router, router.navigate], "help");
  } catch (error) {
    // He stays with what he has not finished.
    if (error instanceof NavigationRefused) return false;
    throw error;
  }
  if (!(yield* call(workCommitAll))) return false;
  endRealtime();
  yield* call(logout);
  return true;
}

export function* workSagaQuit() {
  const isKept = localStorage.getItem("keep_login") === "1";
  const isSaved = isKept ? yield* call(workCommitAll) : yield* call(workSagaCuLogout);
  if (isSaved) window.close();
}

export default function* currentUserSagas() {
  yield* takeEvery([cuChangeIdentity, cuChooseIdentity], workCuChangeIdentity);
  yield* takeEvery(sagaCuUpdate, workSagaCuUpdate);
  yield* takeLeading(sagaCuLogout, workSagaCuLogout);
  yield* takeLeading(sagaQuit, workSagaQuit);
}
