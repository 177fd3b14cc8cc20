/** What a message of the server or of this window leads to when the user acts on it. */
import { escapeHtml } from "../../../shared/html-text.ts";
import type { WindowMessage } from "../../../shared/types/plugin.ts";
import { Store } from "../features/store-adaptor.ts";
import { desktop } from "../libs/environment.ts";
import { EDITOR_FIELD_ACTION, publish } from "../libs/events.ts";
import { goalOf, holdKeys } from "../libs/key-line.ts";
import { prompt, uiHtmlPopup, uiPrompt } from "../libs/prompt.ts";
import { sagaRealtimeMessageSend, selIsPrimusConnected } from "../reducers/app.ts";
import {
  isAboutOpenPatient,
  type MessageAction,
  redAddUiMessage,
  type UiMessage,
} from "../reducers/messages.ts";
import { patientModes } from "../reducers/patient.ts";
import { sagaSearchEmit } from "../reducers/search.ts";
import { createCbGotoPatient, createCbNavigateTo } from "./callbacks.ts";
import { openGrid } from "./open-grid.ts";
import { handleDownload } from "./save-files.ts";

/** In the desktop, in the system's own browser. */
function openAddress(url: string): void {
  const host = desktop();
  if (host) host.send("ui-open-address", { url });
  else window.open(url, "_blank", "noopener");
}

const isForPrints = (query: string): boolean => /^\s*@tlac\s/.test(query);

/** What the search finds is printed of whoever is open: for a late answer, its own visit has to be. */
async function openVisitOf({ patient, session }: UiMessage): Promise<boolean> {
  const open = createCbGotoPatient(patient as string, patientModes.MODE_HISTORY, session);
  return (await goalOf(open))?.isOpen() ?? false;
}

/** The first of its contents decides how a message opens. A choice is offered where the user has asked for it. */
export async function openMessage(
  message: UiMessage,
  offer?: (entries: { label: string; callback: () => void }[]) => void,
): Promise<void> {
  if (message.html) await uiHtmlPopup(message.html);
  else if (message.view) await uiHtmlPopup(message.view, false);
  else if (message.browser) openAddress(message.browser);
  else if (message.download) await handleDownload(message.download);
  else if (message.grid) openGrid(message.grid);
  else if (message.field && isAboutOpenPatient(message, Store.instance.getState())) {
    const { field, section, search } = message;
    createCbNavigateTo("patient", { mode: patientModes.MODE_SESSION }, (error) => {
      if (!error) publish(EDITOR_FIELD_ACTION, { section, field, data: { action: "search", query: search } });
    })();
  } else if (message.search) {
    const query = message.search;
    const request = { query, isOpen: true, rerun: true, focusEditor: true, follow: false } as const;
    const search = (): void => void Store.instance.dispatch(sagaSearchEmit(request));
    if (!isForPrints(query) || isAboutOpenPatient(message, Store.instance.getState())) search();
    else await holdKeys(async () => ((await openVisitOf(message)) ? goalOf(search) : undefined));
  } else if (message.dropdown) {
    const entries = message.dropdown.map(({ label, action, callback }) => ({
      label: escapeHtml(label),
      callback: () => (callback ?? action)?.(),
    }));
    offer?.(entries);
  } else message.action?.();
}

/** Sends an answer to the plugin that waits for it; false when it can't be sent now, which the user is told. */
export type SendAnswer = (answer: { code: string; payload?: object }) => boolean;

const notSent =
  "Odpoveď sa neodoslala: spojenie so serverom je prerušené. Správa ostáva v zozname, odpovedzte na ňu znova.";

/** Name and payload are those that the plugin wants back. What can't be sent is answered from the list later. */
const sender =
  (message: UiMessage): SendAnswer =>
  ({ code, payload }) => {
    const { instance: store } = Store;
    if (selIsPrimusConnected(store.getState())) {
      store.dispatch(sagaRealtimeMessageSend({ msg: code, data: payload } as WindowMessage));
      return true;
    }
    // Listed without what it does on arrival: it would ask once more.
    const { dialog, autoOpen: _opens, modal: _isModal, autoremove: _goes, ...listed } = message;
    const body = typeof dialog === "object" ? dialog.body : undefined;
    store.dispatch(redAddUiMessage({ ...listed, text: message.text || body || "" }));
    void uiPrompt(notSent);
    return false;
  };

/** Some messages come back until the server knows that they have been read. */
export function tellOfDeletion({ onDelete }: UiMessage): void {
  if (!onDelete) return;
  const { code, payload } = onDelete;
  Store.instance.dispatch(sagaRealtimeMessageSend({ msg: code, data: payload } as WindowMessage));
}

/** Sends a choice back to the plugin that offered it, after what it wants to be asked first. */
export async function executeMessageAction(action: MessageAction, message: UiMessage): Promise<void> {
  const { _input: input, _confirm: question } = action.payload ?? {};
  const send = sender(message);
  if (input) {
    const { messageForms } = await import("../resources/navigation/components/message-forms.ts");
    const ask = Object.hasOwn(messageForms, input) ? messageForms[input] : undefined;
    if (ask) await ask(action, send);
    else console.warn(`${input} dialog is not supported`);
    return;
  }
  if (question) {
    const body = question === true ? "Ste si istý ?" : escapeHtml(question);
    if ((await prompt({ body, focusCancel: true })).wasCancelled) return;
  }
  send(action);
}
