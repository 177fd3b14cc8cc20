/*
 * Finds patients and opens them, plans their appointments, puts them on the waiting list or
 * creates new ones. Most actions close the search through the store and then hand over to a
 * navigation callback or saga. The search context "grid-view-patient", together with its
 * parameters, changes what opening an examination means. What Enter does depends on that context,
 * the current route and the user's calendar preference.
 */
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { Store } from "../../features/store-adaptor.ts";
import { sagaNavigateTo, selRouteName } from "../../reducers/app.ts";
import { redChangeDefaultPatient, redSetAppointmentToMove } from "../../reducers/appointments.ts";
import { selCurrentUser, selPreferredPatientMode } from "../../reducers/current-user.ts";
import { patientModes, sagaCreatePatient, sagaCreatePatientHx } from "../../reducers/patient.ts";
import {
  redSearchSaveUi,
  type SearchItem,
  selSearchContext,
  selSearchContextParams,
} from "../../reducers/search.ts";
import { createCbAddPatientFromStoreToStack, createCbGotoPatient, createCbNavigateTo } from "../callbacks.ts";
import { askForPatient, flushEditors, getVmRef, vmRegister } from "../ui-helpers.ts";
import { idOf } from "./common.ts";
import { detail } from "./detail.ts";
import type { ResultAction, SearchKind } from "./kind.ts";

/**
 * Any non-empty "exitus" value counts; it isn't read as a date.
 */
const isDead = ({ payloadSlim }: SearchItem): boolean => Boolean(payloadSlim?.props?.["exitus"]);

/**
 * Makes the callback for a fixed mode. The actions for demographics and history use it directly,
 * and the one for the examination falls back on it.
 */
const openPatient =
  (mode: string): ResultAction["callback"] =>
  (store, _index, item) => {
    store.dispatch(redSearchSaveUi({ isOpen: false }));
    createCbGotoPatient(idOf(item), mode)();
  };

const actions: readonly ResultAction[] = [
  {
    id: "initCurrentPatient",
    label: "Otvoriť",
    icon: "perm_identity",
    callback: (store, _index, item, followParams) => {
      store.dispatch(redSearchSaveUi({ isOpen: false }));
      const title = followParams?.["title"];
      // Uses the user's preferred mode, not a fixed one as `openPatient` does. A title for the
      // session is passed only if the caller's follow-up parameters bring one, so an absent title
      // leaves no key behind.
      createCbGotoPatient(idOf(item), selPreferredPatientMode(store.getState()), null, {
        reload: true,
        ...(title ? { defaultSessionTitle: String(title) } : {}),
      })();
    },
  },
  {
    id: "add-to-calendar",
    label: "Naplánuj termín",
    icon: "work",
    callback: (store, _index, item) => {
      const { lastName, firstName } = item.payloadSlim?.props ?? {};
      // Missing names become empty strings, and the trim removes the space that is left if only
      // one is known.
      const patient = `${lastName ?? ""} ${firstName ?? ""}`.trim();
      const code = String(item.payloadSlim?.ids?.["code"] ?? "");
      store.dispatch(redChangeDefaultPatient({ id: idOf(item), code, patient }));
      // The next double click is for him, and no longer for the appointment that was to be moved.
      store.dispatch(redSetAppointmentToMove());
      // Goes last: the default patient is set and the pending move cleared before the calendar is
      // shown.
      createCbNavigateTo("calendar")();
    },
  },
  {
    id: "add-to-stack",
    label: "Zaradiť do čakárne",
    icon: "schedule",
    keyShortcut: hotkeyMap.sbAddToCakaren,
    callback: (store, _index, item) => {
      const code = String(item.payloadSlim?.ids?.["code"] ?? "");
      const focusReasonOn = `@pacient kod=${code}`;
      // `code` stands after the spread, so the identifier from `ids` wins over a `code` among the
      // properties.
      createCbAddPatientFromStoreToStack({ ...item.payloadSlim?.props, code })();
      // The reference exists only if the stack page is registered. Then it can be told directly
      // where to put the focus; otherwise the same text travels as a route parameter.
      const list = getVmRef(vmRegister.stackPage);
      if (list) {
        // The next letter belongs to the reason already.
        store.dispatch(redSearchSaveUi({ isOpen: false }));
        list.focusReasonOn?.(focusReasonOn);
      } else {
        // Has to come before the navigation, while the editors of the current page are still there
        // to be flushed.
        flushEditors();
        store.dispatch(sagaNavigateTo({ route: "stack", params: { focusReasonOn } }));
      }
    },
  },
  {
    id: "open-demographics",
    label: "Údaje",
    icon: "contacts",
    callback: openPatient(patientModes.MODE_DEMOGRAPHICS),
  },
  {
    id: "open-session",
    label: "Vyšetrenie",
    icon: "hearing",
    callback: (store, index, item, follow, token) => {
      const applyDekurz = selSearchContextParams(store.getState());
      // Both the context and its parameters are needed. If either is missing, the patient is
      // simply opened in session mode.
      if (selSearchContext(store.getState()) !== "grid-view-patient" || !applyDekurz) {
        openPatient(patientModes.MODE_SESSION)(store, index, item, follow, token);
        return;
      }
      store.dispatch(redSearchSaveUi({ isOpen: false }));
      // In the grid the parameters go along as `applyDekurz`, and a new session is forced for the
      // chosen patient.
      askForPatient({
        patientId: idOf(item),
        changeMode: patientModes.MODE_SESSION,
        forcePrepareNewSession: true,
        applyDekurz,
      });
    },
  },
  {
    id: "open-history",
    label: "História",
    icon: "toc",
    callback: openPatient(patientModes.MODE_HISTORY),
  },
  detail,
];

/**
 * The checks go from the most specific to the most general. The grid comes first and wins even on
 * the calendar route.
 */
function defaultAction(store: Store): string {
  const state = store.getState();
  const isGrid = selSearchContext(state) === "grid-view-patient" && selSearchContextParams(state);
  if (isGrid) return "open-session";
  // Without a user or calendar preferences this is false, so on the calendar route Enter plans an
  // appointment. Only the value "patient" makes it open the patient there.
  const opensPatient = selCurrentUser(state)?.prefs.calendar_prefs?.["gotoOnPatientOpen"] === "patient";
  const isPlanning = selRouteName(state) === "calendar" && !opensPatient;
  return isPlanning ? "add-to-calendar" : "initCurrentPatient";
}

export const pacient: SearchKind = {
  tag: "pacient",
  scope: {
    engine: "pacient",
    sourceId: "pacient",
    label: "pacienti",
    hintsHelp: {
      "rc=": "rodné číslo",
      "kod=": "identifikátor pacienta",
      "mail=": "emailová adresa",
      "tel=": "telefónne číslo",
      "*": "všetci pacienti",
    },
  },
  results: {
    pacient: {
      icon: "perm_identity",
      iconWarningColor: (item) => (isDead(item) ? "warn" : undefined),
      // `info` has no precise type here, so the cast names the one field that is read; a missing
      // `info` gives no icon.
      secIconCallback: ({ info }) =>
        (info as { kapitovany?: boolean } | undefined)?.kapitovany ? "check" : undefined,
      actions,
      defaultAction,
    },
  },
  create: [
    {
      label: "Nový pacient a nahraj",
      icon: "person",
      keyShortcut: hotkeyMap.sbCreateNew,
      // `fnCreate` gets no store as an argument, hence the shared instance. The whole query is
      // passed on, and taking it apart is left to the saga.
      fnCreate: (query) => Store.instance.dispatch(sagaCreatePatient({ query })),
    },
    {
      label: "Nový pacient",
      icon: "person",
      keyShortcut: hotkeyMap.sbCreateNewAlt,
      fnCreate: (query) => Store.instance.dispatch(sagaCreatePatientHx({ query })),
    },
  ],
};
