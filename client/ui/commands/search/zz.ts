/*
 * Searches the open patient's history and either shows a find in its place or copies its sections
 * into the session editor. Sections travel as a published event that the editor field carries out,
 * after the search has been closed. Which actions are offered, and what Enter does, depends on the
 * search context and on whether the session editor is visible. Bulk actions for sections mostly
 * reuse the single ones through `run`.
 */
import { sessionTypeConfig } from "../../configs/session-type-config.ts";
import { EDITOR_FIELD_ACTION, publish } from "../../libs/events.ts";
import type { SpeedDialItem } from "../../reducers/app.ts";
import { selSeesSessionEditor } from "../../reducers/patient.ts";
import { redSearchSaveUi, type SearchItem, selSearchContext } from "../../reducers/search.ts";
import { createCbNavigateToSectionInHistory } from "../callbacks.ts";
import type { ResultAction, ResultClass, SearchKind } from "./kind.ts";

/**
 * Makes a callback that serves one result as well as a list of them, since both `item` and its
 * `section` may be single or an array.
 */
const toEditor =
  (action: string): ResultAction["callback"] =>
  (store, _index, item) => {
    store.dispatch(redSearchSaveUi({ isOpen: false }));
    // All at once: of sections that replace one by one, only the last would stay.
    const section = ([item].flat() as SearchItem[]).flatMap(({ payloadSlim }) =>
      [payloadSlim?.props?.["section"] ?? []].flat(),
    );
    // Carries one flat list: two results, one with a single section and one with two, arrive as
    // three sections. Results without a section have already dropped out.
    publish(EDITOR_FIELD_ACTION, { executeOnLastFocusedField: true, data: { action, section } });
  };

const openInHistory: ResultAction = {
  id: "open-in-history",
  label: "Otvoriť v histórii",
  icon: "toc",
  callback: (_store, _index, item) => {
    const { storeKey, section } = (item.payloadSlim?.props ?? {}) as {
      storeKey: string;
      section?: { id: string | number } | null;
    };
    // A whole record has no section, so the id is undefined and only `storeKey` says where to go.
    createCbNavigateToSectionInHistory(storeKey, section?.id)();
  },
};

const sectionActions: readonly ResultAction[] = [
  {
    id: "zz-substitute-section",
    label: "Nahraď sekciu",
    icon: "repeat",
    callback: toEditor("substitute_section"),
  },
  {
    id: "zz-add-section",
    label: "Pridaj sekciu",
    icon: "add",
    keyShortcut: "alt+ins",
    callback: toEditor("insert_section"),
  },
  {
    id: "zz-add-section-end",
    label: "Pridaj sekciu na koniec",
    icon: "add",
    keyShortcut: "alt+end",
    callback: toEditor("append_section"),
  },
];

/**
 * The contexts are tested from the most restrictive: "labvys-as-text" returns its single action at
 * once, and the others build up a list.
 */
const bulkActions: ResultClass["bulkActions"] = (store, items, run) => {
  const state = store.getState();
  const context = selSearchContext(state);
  if (context === "labvys-as-text") {
    const insert = (): void => {
      store.dispatch(redSearchSaveUi({ isOpen: false }));
      // Aimed at the field that opened the search, not at the last focused one as in `toEditor`,
      // and it passes whole results instead of their sections.
      publish(EDITOR_FIELD_ACTION, { executeOnOpenerField: true, data: { action: "insert_as_text", items } });
    };
    return [{ label: "vložiť ako text", icon: "note", keyShortcut: "Enter", action: insert }];
  }
  const substitute: SpeedDialItem[] =
    context === "section-history-search"
      ? [
          {
            label: "Nahraď sekcie",
            icon: "repeat",
            keyShortcut: "Enter",
            // `run` leads back to the single action of this id, so the two have to be renamed
            // together.
            action: () => run("zz-substitute-section"),
          },
        ]
      : [];
  const isForField = context === "field-search" || context === "prescription-to-cancel";
  // Adding needs a visible session editor and a search that wasn't opened for a single field.
  // Otherwise only the replacement is left, or nothing outside "section-history-search".
  if (!selSeesSessionEditor(state) || isForField) return substitute;
  return [
    ...substitute,
    { label: "Pridaj sekcie", icon: "add", keyShortcut: "alt+ins", action: () => run("zz-add-section") },
    {
      label: "Pridaj sekcie na koniec",
      icon: "add",
      keyShortcut: "alt+end",
      action: () => run("zz-add-section-end"),
    },
  ];
};

/** The open patient's history: whole records, and their sections. */
export const zz: SearchKind = {
  tag: "zz",
  scope: {
    engine: "zz",
    label: "hľadaj v historii dekurzov",
    hintsHelp: {
      "s=r,pl ": "len sekcie s uvedenými skratkami",
      "t=s ": "po jednotlivých sekciách",
      "d=1tyzden ": "za posledný týždeň",
      "d=1mesiac ": "za posledný mesiac",
      "t=d ": "po celých dekurzoch",
      "t=s,d ": "sekcie aj dekurzy",
    },
  },
  results: {
    zz_session: {
      // A type without a configuration gets the general "comment" icon.
      icon: ({ payloadSlim }) => sessionTypeConfig[String(payloadSlim?.props?.["type"])]?.icon ?? "comment",
      actions: [openInHistory],
      defaultAction: () => "open-in-history",
    },
    zz_section: {
      icon: "comment",
      actions: [
        ...sectionActions.map(
          (action): ResultAction => ({
            ...action,
            // Added here for all three section actions at once: each needs the session editor as
            // its target. Opening in history stays outside the map and is offered without it.
            available: (store) => selSeesSessionEditor(store.getState()),
          }),
        ),
        openInHistory,
      ],
      // Outside the replacing context a section has no default action, so Enter doesn't change the
      // record by accident.
      defaultAction: (store) =>
        selSearchContext(store.getState()) === "section-history-search" ? "zz-substitute-section" : undefined,
      bulkActions,
    },
  },
};
