/*
 * Makes calendar appointments searchable and hands the chosen one to the appointment callbacks.
 * Results fall into two groups by their `sourceId`: reservations marked "ecasenka" can only be
 * turned into an order, while the others can be edited or deleted. The conditions of the actions
 * keep the groups apart. The current patient's identifiers are read from the store separately, as
 * context for a calendar search.
 */
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { Store } from "../../features/store-adaptor.ts";
import { selCurrentPatient } from "../../reducers/patient.ts";
import type { SearchItem } from "../../reducers/search.ts";
import { createCbAppoCreate, createCbAppoDelete, createCbAppoEdit } from "../callbacks.ts";
import type { SearchKind } from "./kind.ts";

/** Whose appointments are meant. The rest of the patient has no business in an address. */
export function getSearchContextForCalendar(): { currentPatient: { id?: string; code?: string | null } } {
  // Without an open patient the result is an empty `currentPatient`, not a missing one. An empty
  // id or code is left out altogether instead of being kept as a key without a value.
  const { id, code } = selCurrentPatient(Store.instance.getState()) ?? {};
  return { currentPatient: { ...(id ? { id } : {}), ...(code ? { code } : {}) } };
}

/** An order that the outside booking service only reserved. */
const isEcasenka = ({ sourceId }: SearchItem): boolean => sourceId === "ecasenka";

export const kalendar: SearchKind = {
  tag: "kalendar",
  scope: {
    engine: "kalendar",
    sourceId: "kalendar",
    label: "kalendár",
    hintsHelp: { "kod=": "identifikátor pacienta", "rc=": "rodné číslo", "?": "navrhni voľné termíny" },
  },
  results: {
    kalendar: {
      icon: "work",
      actions: [
        {
          id: "cal-item-edit",
          label: "Upravovať termín",
          icon: "mode_edit",
          callback: (_store, _index, item) => createCbAppoEdit(item)(),
          available: (_, item) => !isEcasenka(item),
        },
        {
          id: "cal-item-edit",
          label: "Vytvoriť objednávku",
          icon: "add",
          callback: (_store, _index, item) => createCbAppoCreate(item)(),
          available: (_, item) => isEcasenka(item),
        },
        {
          id: "cal-item-delete",
          label: "Zmazať termín",
          icon: "delete",
          keyShortcut: hotkeyMap.delete,
          callback: (_store, _index, item) => createCbAppoDelete(item)(),
          available: (_, item) => !isEcasenka(item),
        },
      ],
      // Two actions carry this id, and their conditions exclude each other, so exactly one is left
      // for a result: Enter edits an ordinary appointment and creates an order from an "ecasenka"
      // one. A change to either condition has to keep that.
      defaultAction: () => "cal-item-edit",
    },
  },
};
