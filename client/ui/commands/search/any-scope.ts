/** What can be made of any typed text, whatever is searched. */
import { Store } from "../../features/store-adaptor.ts";
import { openDialog } from "../../libs/dialogs.ts";
import { EDITOR_FIELD_ACTION, publish } from "../../libs/events.ts";
import { selRouteName } from "../../reducers/app.ts";
import { redSearchSaveUi, selSearchContext } from "../../reducers/search.ts";
import { sagaStackStartNew, selPastPatientsCount, selPatientsCount } from "../../reducers/stack.ts";
import { createCbNavigateTo } from "../callbacks.ts";
import type { AddableAction } from "./kind.ts";

/**
 * Offers two actions whose availability is read from the current store state. One closes the
 * search and passes the typed query on as an event, the other starts a new stack and navigates
 * there. Both work by side effects on the shared store, so the caller gets no result back.
 */
const dispatch = (action: { type: string }): void => {
  Store.instance.dispatch(action);
};

async function startNewStack(): Promise<void> {
  const state = Store.instance.getState();
  // With 3 patients the dialog decides how the saga is started; with 0 patients but some past ones
  // it starts without asking; with neither, nothing is dispatched and only the navigation happens.
  if (selPatientsCount(state) > 0) {
    const { default: NewStackPrompt } = await import("../../resources/stack/new-stack-prompt.vue");
    const { wasCancelled } = await openDialog(NewStackPrompt, {
      onYes: () => dispatch(sagaStackStartNew(true)),
      onNo: () => dispatch(sagaStackStartNew()),
    });
    // Cancelling must return here, or the user would still be taken to the stack.
    if (wasCancelled) return;
  } else if (selPastPatientsCount(state) > 0) dispatch(sagaStackStartNew());
  createCbNavigateTo("stack")();
}

export const anyScope: readonly AddableAction[] = [
  {
    label: "Zapamätať v objednávke",
    icon: "contacts",
    isAvailable: (store) => selSearchContext(store.getState()) === "appointment-contact",
    fnCreate: (query) => {
      // The query is captured at the call, so closing the search 50 ms later can't alter the
      // contact sent.
      setTimeout(() => {
        dispatch(redSearchSaveUi({ isOpen: false }));
        publish(EDITOR_FIELD_ACTION, {
          executeOnOpenerField: true,
          data: { action: "set_contact", contact: query },
        });
      }, 50);
    },
  },
  {
    label: "Vyprázdniť čakáreň",
    icon: "schedule",
    isAvailable: (store) => selRouteName(store.getState()) === "stack",
    fnCreate: () => void startNewStack(),
  },
];
