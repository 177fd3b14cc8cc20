/** What begins after login: store, background workflows, realtime channel, routes, and the page around them. */
import { applyMiddleware, legacy_createStore } from "redux";
import createSagaMiddleware from "redux-saga";
import type { Component } from "vue";
import { getHolidaysForRange } from "../../shared/calendar-helper.ts";
import { globalHotkeyHelp } from "./commands/hotkey-config.ts";
import { resetLayout } from "./commands/layout-reset.ts";
import { loadAhead } from "./commands/load-ahead.ts";
import { NavigationRefused, resolveRoute, router } from "./commands/router.ts";
import { admitForm } from "./commands/sections-editor.ts";
import { greetUser, hasLoggedOut, type Login } from "./commands/session.ts";
import { flushEditors, pushEditorsToModel } from "./commands/ui-helpers.ts";
import { installWindowFunctions } from "./commands/window-functions.ts";
import { Store } from "./features/store-adaptor.ts";
import { openDialog } from "./libs/dialogs.ts";
import { desktop } from "./libs/environment.ts";
import { keepWriting } from "./libs/keep-writing.ts";
import { typingPause } from "./libs/key-line.ts";
import { createError } from "./libs/ui-error.ts";
import { guardUnsaved, hasUnsaved } from "./libs/unsaved.ts";
import { signalPushModelsToHX } from "./models/index.ts";
import { redSetHolidays, selUnsavedAppointments } from "./reducers/appointments.ts";
import { cuLoaded } from "./reducers/current-user.ts";
import { rootReducer } from "./reducers/index.ts";
import { sagaStoreForceProcessing } from "./reducers/redux-store-changes.ts";
import { hotkeys } from "./resources/hotkeys/hotkeys.ts";
import LoginAgain from "./resources/navigation/login-again.vue";
import Shell from "./resources/navigation/shell.vue";
import { activatePatientPage } from "./resources/patient/activation.ts";
import { loadSettings } from "./resources/settings/load-settings.ts";
import { configureEndpoint, endpointUrl, whenUnauthorized } from "./sagas/apis/endpoint.ts";
import rootSaga from "./sagas/index.ts";
import { reconnectRealtime, whenTokenRefused } from "./sagas/realtime-sagas.ts";
import { isSaving, postWhenLeaving } from "./sagas/saving/hx-post.ts";
import { unsavedKeys } from "./sagas/saving/posted-content.ts";

function configureStore(): void {
  const sagaMiddleware = createSagaMiddleware({
    onError: (error, { sagaStack }) => console.error(error, sagaStack),
  });
  const store = legacy_createStore(rootReducer as never, applyMiddleware(sagaMiddleware));
  Store.configure({ store: store as never, sagaMiddleware, sagas: rootSaga, router });
}

/**
 * A tablet that is put to sleep may throw the page away without a word. The focus stays where it is: on a computer the
 * doctor only looks at another window.
 */
function saveWhenHidden(): void {
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState !== "hidden" || hasLoggedOut()) return;
    pushEditorsToModel();
    signalPushModelsToHX();
    if (unsavedKeys(Store.instance.getState()).length > 0)
      Store.instance.dispatch(sagaStoreForceProcessing());
  });
}

/** Closing the tab is quitting: what is not saved yet is sent at once, and the browser asks the user. */
function guardClosing(): void {
  // They wait for the calendar to be opened again.
  guardUnsaved(() => selUnsavedAppointments(Store.instance.getState()).length > 0);
  window.addEventListener("beforeunload", (event) => {
    if (hasLoggedOut()) return;
    flushEditors();
    signalPushModelsToHX(true);
    const isWaiting = unsavedKeys(Store.instance.getState()).length > 0;
    if (isWaiting) Store.instance.dispatch(sagaStoreForceProcessing());
    // Leaving now would also cut off what is on its way.
    if (isWaiting || isSaving() || hasUnsaved()) event.preventDefault();
  });
  // Whoever leaves all the same seldom means that his last words may be lost.
  window.addEventListener("pagehide", () => {
    if (hasLoggedOut()) return;
    flushEditors();
    signalPushModelsToHX(true);
    postWhenLeaving(Store.instance.getState());
  });
}

/** Messages and records hold links of others: followed here, one would take the program and its open record away. */
function keepPage(): void {
  document.addEventListener("click", (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>("a[href]");
    if (!link || event.defaultPrevented || link.isContentEditable || link.target === "_blank") return;
    const isOwn = link.href.split("#")[0] === location.href.split("#")[0];
    if (isOwn || !/^https?:$/.test(link.protocol)) return;
    event.preventDefault();
    window.open(link.href, "_blank", "noopener");
  });
  // A file that misses its place would be opened instead of the program.
  for (const name of ["dragover", "drop"] as const) {
    window.addEventListener(name, (event) => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes("Files")) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = "none";
    });
  }
}

/** The login has run out while somebody works: he logs in again, and what waits for saving is saved. */
function askForLogin(): void {
  let isAsking = false;
  const ask = async (): Promise<void> => {
    if (isAsking) return;
    isAsking = true;
    // The words of somebody who is writing would be tried as his password.
    await typingPause();
    while ((await openDialog(LoginAgain)).wasCancelled);
    isAsking = false;
    reconnectRealtime();
    Store.instance.dispatch(sagaStoreForceProcessing());
  };
  whenTokenRefused(() => void ask());
  whenUnauthorized(() => void ask());
}

/** A reloaded page stays where it was, if it can be shown again; a fresh login begins where the user likes to. */
async function showFirstPage(): Promise<void> {
  if (location.hash.length > 2) {
    const { config, params } = resolveRoute(location.hash);
    try {
      await router.navigate(config.name, params);
      return;
    } catch (error) {
      if (!(error instanceof NavigationRefused)) throw error;
      history.replaceState(null, "", location.pathname + location.search);
    }
  }
  await router.navigate(localStorage.getItem("startPage") || "help");
}

export async function startShell(login: Login): Promise<Component> {
  const answer = await greetUser(login.userName);
  if (!answer.user) throw createError("Prihlásenie už neplatí, prihláste sa znova.", { statusCode: 401 });

  configureEndpoint({ identity: answer.user.ci });
  configureStore();
  // The workflows have to listen before they hear of the user, or the waiting room is never loaded.
  Store.instance.run();
  Store.instance.dispatch(redSetHolidays(Object.keys(getHolidaysForRange())));
  Store.instance.dispatch(
    cuLoaded({ user: answer.user, ...(answer.classOptions ? { classOptions: answer.classOptions } : {}) }),
  );

  const { updates, classOptions: _, news: __, dbPort: ___, ...userInfo } = answer;
  desktop()?.send("ui-user-info", userInfo);
  desktop()?.sendSync("ui-update-ready", { updates, baseUrl: `${endpointUrl()}updates` });

  hotkeys.init(globalHotkeyHelp);
  keepWriting();
  installWindowFunctions();
  guardClosing();
  saveWhenHidden();
  keepPage();
  askForLogin();
  // Also a link in the menu or the browser's back key leaves a page.
  router.addStep(() => {
    flushEditors();
    return true;
  });
  router.addStep(admitForm);
  router.addStep(loadSettings);
  router.addStep(activatePatientPage);
  router.addStep(resetLayout);
  router.onNavigated(({ title }) => {
    document.title = `${title} – Olva`;
  });
  router.start();
  await showFirstPage();
  // The page is to draw itself first.
  setTimeout(() => void loadAhead(), 1000);
  return Shell;
}
