/*
 * Lets section masks be found, edited, loaded, deleted and created from the search line. Editing
 * and creating both lead to the "mask" route, whereas loading and deleting announce their outcome
 * through published events. The search context decides whether a result is loaded into the open
 * panel or opened for editing. The modules for deleting and loading are imported only when such an
 * action runs.
 */
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { EVENT_SECTION_EDITOR_SET_VALUE, MASK_DELETED, publish } from "../../libs/events.ts";
import { redSearchSaveUi, selSearchContext } from "../../reducers/search.ts";
import { createCbNavigateTo } from "../callbacks.ts";
import { idOf, textOf } from "./common.ts";
import type { SearchKind } from "./kind.ts";

async function deleteMask(id: string): Promise<void> {
  const { default: masks } = await import("../../sagas/apis/masks.ts");
  await masks.remove(id);
  // Published only after the removal has succeeded, so listeners don't drop a mask that still
  // exists.
  publish(MASK_DELETED, id);
}

async function loadIntoWizard(content: string | undefined): Promise<void> {
  const { wizardHtml } = await import("../../resources/templates/mask-wizard.ts");
  // The content goes out as the wizard's HTML, not as the raw mask.
  publish(EVENT_SECTION_EDITOR_SET_VALUE, wizardHtml(content));
}

export const maska: SearchKind = {
  tag: "maska",
  scope: { engine: "maska", label: "masky sekcií", hintsHelp: {} },
  results: {
    maska: {
      icon: "filter_list",
      actions: [
        {
          id: "edit-mask",
          label: "upraviť",
          icon: "mode_edit",
          callback: (_store, _index, item) => createCbNavigateTo("mask", { id: idOf(item) })(),
        },
        {
          id: "mask-panel-load",
          label: "načítať",
          icon: "file_download",
          callback: (store, _index, item) => {
            store.dispatch(redSearchSaveUi({ isOpen: false }));
            void loadIntoWizard(item.payloadSlim?.props?.["content"] as string | undefined);
          },
          // Loading makes sense only if the search was opened for it. `defaultAction` below makes
          // the same test, and the two must agree, or Enter would name an action that isn't
          // available.
          available: (store) => selSearchContext(store.getState()) === "mask-panel-load",
        },
        {
          id: "delete-mask",
          label: "zmazať",
          icon: "delete",
          keyShortcut: hotkeyMap.delete,
          callback: (_store, _index, item) => void deleteMask(idOf(item)),
        },
      ],
      defaultAction: (store) =>
        selSearchContext(store.getState()) === "mask-panel-load" ? "mask-panel-load" : "edit-mask",
    },
  },
  create: [
    {
      label: "Nová maska histórie",
      icon: "filter_list",
      // The id "new" takes the place of a stored one, and the typed text becomes the title.
      fnCreate: (query) => createCbNavigateTo("mask", { id: "new", title: textOf(query) })(),
    },
  ],
};
