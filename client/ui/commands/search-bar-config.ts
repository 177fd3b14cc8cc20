/** What the search bar can look for, and what can be done with each kind of result. */
import { parseSearchQuery } from "../../../shared/clever-data.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { hotkeyMap } from "../configs/hotkey-map.ts";
import { readyParts } from "../configs/ready-parts.ts";
import { sessionTypeConfig } from "../configs/session-type-config.ts";
import { Store } from "../features/store-adaptor.ts";
import {
  EDITOR_FIELD_ACTION,
  EVENT_SEARCH_RESULT_ACTION,
  EVENT_SECTION_EDITOR_SET_VALUE,
  MASK_DELETED,
  publish,
  TEMPLATE_DELETED,
} from "../libs/events.ts";
import { lastKeyStroke } from "../libs/keys.ts";
import { prompt } from "../libs/prompt.ts";
import { type SpeedDialItem, selRouteName } from "../reducers/app.ts";
import { redChangeDefaultPatient } from "../reducers/appointments.ts";
import { selClassOptions, selCurrentUser, selPreferredPatientMode } from "../reducers/current-user.ts";
import {
  patientModes,
  sagaCreatePatient,
  sagaCreatePatientHx,
  sagaCreateVzor,
  sagaExportVzor,
  sagaSwitchCurrentPatient,
  selCurrentPatient,
  selSeesSessionEditor,
} from "../reducers/patient.ts";
import {
  endCharacter,
  redSearchSaveUi,
  type SearchItem,
  sagaSearchPopupDetail,
  selSearchContext,
  selSearchContextParams,
} from "../reducers/search.ts";
import { sagaStackStartNew, selPastPatientsCount, selPatientsCount } from "../reducers/stack.ts";
import {
  createCbAddPatientFromStoreToStack,
  createCbAppoCreate,
  createCbAppoDelete,
  createCbAppoEdit,
  createCbGotoPatient,
  createCbNavigateTo,
  createCbNavigateToSectionInHistory,
} from "./callbacks.ts";

// Scopes

export interface SortingOption {
  /** Where the value stands in a result. */
  path: string;
  /**
   * Gets whatever stands at `path`, so it has to give a usable number for a missing value too.
   */
  convert: (value: unknown) => number;
}

export interface SearchTag {
  engine: string;
  sourceId?: string;
  label: string;
  /** Parameters that can be typed, with what they mean. */
  hintsHelp: { readonly [snippet: string]: string };
  sortingOptions?: { readonly [name: string]: SortingOption };
}

/** A price that a code list doesn't name sorts last. */
const byPayment = {
  doplatok: {
    path: "payloadSlim.props.dpl",
    // Without the large number, `Number(null)` would be 0 and an unknown price would look like no
    // payment at all, while `Number(undefined)` would be NaN, which can't be ordered.
    convert: (value: unknown) => (value === undefined || value === null ? 999999 : Number(value)),
  },
};
const listAll = { "*": "celý zoznam" };
const beginning = { "*": "začiatok kódu, napríklad 500*" };

/**
 * The keys are what is typed after "@", and `getSourceItems` lists them in this order. `as const
 * satisfies` keeps the exact keys and texts in the type and still checks each entry against
 * `SearchTag`.
 */
export const tagsRegister = {
  zz: {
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
  tlac: { engine: "tlac", label: "tlačové zostavy", hintsHelp: {} },
  vzor: {
    engine: "vzor",
    label: "vzorové dekurzi",
    hintsHelp: { "vsetky=1 ": "aj skryté vzory", "stitky= ": "podľa štítkov" },
  },
  maska: { engine: "maska", label: "masky sekcií", hintsHelp: {} },
  "?": { engine: "special", sourceId: "special", label: "special", hintsHelp: {} },
  pacient: {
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
  kalendar: {
    engine: "kalendar",
    sourceId: "kalendar",
    label: "kalendár",
    hintsHelp: { "kod=": "identifikátor pacienta", "rc=": "rodné číslo", "?": "navrhni voľné termíny" },
  },
  mesto: { engine: "mesto", sourceId: "psc", label: "mestá", hintsHelp: {} },
  diagnoza: { engine: "diagnoza", sourceId: "diagnoza", label: "diagnózy", hintsHelp: {} },
  vykon: { engine: "vykon", sourceId: "vykon", label: "výkony", hintsHelp: {} },
  lekar: {
    engine: "lekar",
    sourceId: "lekar",
    label: "lekári",
    hintsHelp: {
      "mesto=": "mesto ambulancie",
      "odbor=": "odbornosť lekára",
      "psc=": "smerovacie číslo",
      "pzs=": "kód poskytovateľa",
      ...beginning,
    },
  },
  ockovanie: { engine: "ockovanie", sourceId: "ockovanie", label: "očkovanie", hintsHelp: listAll },
  cinnost: { engine: "cinnost", sourceId: "cinnost", label: "činnosť", hintsHelp: listAll },
  odbornost: { engine: "odbornost", sourceId: "odbornost", label: "odbornosť", hintsHelp: listAll },
  zameranie: { engine: "zameranie", sourceId: "zameranie", label: "zameranie", hintsHelp: listAll },
  liek: {
    engine: "liek",
    sourceId: "liek",
    label: "lieky",
    hintsHelp: {
      "500*": "začiatok slova",
      "atc=": "ATC skupina",
      "ul=": "účinná látka",
      "gn=1": "len generiká",
      "indi=": "indikačné obmedzenie",
      "amb=1": "podávané v ambulancii",
      "uhr=": "spôsob úhrady",
      "ol=": "obmedzenie na lekára",
      "kat=": "kategorizácia",
      "dole=doplatok": "zoradiť od najvyššieho doplatku",
      "hore=doplatok": "zoradiť od najnižšieho doplatku",
      "spoj=alebo": "stačí jedno zo slov",
      ...beginning,
    },
    sortingOptions: byPayment,
  },
  atc: { engine: "atc", sourceId: "atc", label: "ATC", hintsHelp: {} },
  lab: { engine: "labvys", sourceId: "labvys", label: "laboratórne výsledky", hintsHelp: {} },
  pzs: { engine: "pzs", sourceId: "pzs", label: "PZS", hintsHelp: {} },
  stat: { engine: "_hx", sourceId: "stat", label: "štát", hintsHelp: {} },
  pomocka: {
    engine: "pomocka",
    sourceId: "pomocka",
    label: "pomôcka",
    hintsHelp: { "v=": "výrobca", ...beginning },
    sortingOptions: byPayment,
  },
  potravina: { engine: "potravina", sourceId: "potravina", label: "potravina", hintsHelp: {} },
} as const satisfies { [tag: string]: SearchTag };

/**
 * The same register under a wider type, so that it can be indexed with whatever string was typed.
 */
const tags: { readonly [tag: string]: SearchTag } = tagsRegister;
export const defaultTags: readonly string[] = ["pacient"];
/**
 * Derived from the register, so a tag added there is known to the parser without another edit.
 */
export const validSourceTags: readonly string[] = Object.keys(tagsRegister);

export interface HintEntry {
  /**
   * Plain text, unlike the label, which shows the same text escaped.
   */
  key: string;
  /** HTML. */
  label: string;
}
/**
 * Both texts are escaped because the label carries markup of its own; the span is the only tag in
 * it.
 */
const hint = (key: string, help: string): HintEntry => ({
  key,
  label: `${escapeHtml(key)} <span class="help">${escapeHtml(help)}</span>`,
});

export const getSourceItems = (): HintEntry[] =>
  Object.entries(tags).map(([tag, { label }]) => hint(`@${tag}${endCharacter}`, label));
export function getHintsItems(scope: string): HintEntry[] | undefined {
  const hints = Object.entries(tags[scope]?.hintsHelp ?? {});
  // Gives undefined rather than an empty list, both for an unknown scope and for one without
  // hints, such as `tlac`.
  return hints.length ? hints.map(([key, help]) => hint(key, help)) : undefined;
}
/**
 * False covers an unknown tag as well as one that can't be sorted; just `liek` and `pomocka` have
 * options here.
 */
export const getSortingOptionsForSource = (tag: string): SearchTag["sortingOptions"] | false =>
  tags[tag]?.sortingOptions ?? false;

type MapResult = (
  item: SearchItem,
  patient: unknown,
  records: { [key: string]: Hr },
  summary: unknown,
  balance: { readonly [item: string]: unknown },
) => SearchItem;
/** When the patient last got the item. */
const withLastUse: MapResult = (item, _patient, _records, _summary, balance) => {
  // An item of class "liek" with the code "12345" is looked up as "liek/12345".
  const last = balance[`${item.classId}/${item.displayCode1}`];
  // Builds a copy, so the item that was passed in stays unchanged; without an entry in the balance
  // the same object comes back.
  return last ? { ...item, displayProps: { ...item.displayProps, last } } : item;
};
/**
 * Undefined means that results of the class need no mapping.
 */
export const getResultMappingFn = (classId: string): MapResult | undefined =>
  ["liek", "potravina", "pomocka"].includes(classId) ? withLastUse : undefined;

/** Whose appointments are meant. The rest of the patient has no business in an address. */
export function getSearchContextForCalendar(): { currentPatient: { id?: string; code?: string | null } } {
  // A missing id or code is left out together with its key, so no empty parameter gets into the
  // address. Without an open patient the result is `{ currentPatient: {} }`.
  const { id, code } = selCurrentPatient(Store.instance.getState()) ?? {};
  return { currentPatient: { ...(id ? { id } : {}), ...(code ? { code } : {}) } };
}

// Looks

export interface ClassStyle {
  /**
   * A function where the icon depends on the single result, as it does for `zz_session`.
   */
  icon: string | ((item: SearchItem) => string);
  iconWarningColor?: (item: SearchItem) => string | undefined;
  secIconCallback?: (item: SearchItem) => string | undefined;
}
const isDead = ({ payloadSlim }: SearchItem): boolean => Boolean(payloadSlim?.props?.["exitus"]);

/**
 * Keyed by the class of a result, not by the tag typed for it: there is `psc` here but no `mesto`,
 * and `labvys` but no `lab`.
 */
export const classStyling: { readonly [classId: string]: ClassStyle } = {
  print: { icon: "print" },
  special: { icon: "help_outline" },
  pacient: {
    icon: "perm_identity",
    iconWarningColor: (item) => (isDead(item) ? "warn" : undefined),
    secIconCallback: ({ info }) =>
      (info as { kapitovany?: boolean } | undefined)?.kapitovany ? "check" : undefined,
  },
  vzor: { icon: "assignment" },
  maska: { icon: "filter_list" },
  zz_session: {
    // A result without a type is looked up as "undefined"; like an unknown type, it gets the
    // general comment icon.
    icon: ({ payloadSlim }) => sessionTypeConfig[String(payloadSlim?.props?.["type"])]?.icon ?? "comment",
  },
  zz_section: { icon: "comment" },
  kalendar: { icon: "work" },
  liek: { icon: "settings_input_svideo" },
  pomocka: { icon: "accessibility" },
  potravina: { icon: "local_dining" },
  diagnoza: { icon: "local_hospital" },
  vykon: { icon: "done_all" },
  lekar: { icon: "person" },
  pzs: { icon: "home" },
  psc: { icon: "home" },
  labvys: { icon: "format_color_fill" },
  atc: { icon: "toc" },
  ockovanie: { icon: "settings_input_svideo" },
  cinnost: { icon: "toc" },
  odbornost: { icon: "toc" },
  zameranie: { icon: "toc" },
  stat: { icon: "home" },
};

const renderingOf = (classId: string, part: "props" | "detail"): unknown => {
  const options = selClassOptions(Store.instance.getState())[classId] as { [part: string]: unknown } | false;
  // Turns a missing class, a missing part and an empty one alike into false. `canHaveDetail`
  // compares strictly with false, so an undefined that got through would count as a detail.
  return options ? options[part] || false : false;
};
export const getPropsOptionsForClass = (classId: string): unknown => renderingOf(classId, "props");
export const getDetailOptionsForClass = (classId: string): unknown => renderingOf(classId, "detail");
export const canHaveDetail = (classId: string): boolean => getDetailOptionsForClass(classId) !== false;

// Actions of results

export interface ResultAction {
  /**
   * Defaults and buttons find an action by this id and take the first match. Two actions of a
   * class may share an id only when their conditions exclude each other, as both "cal-item-edit"
   * actions do.
   */
  id: string;
  label: string;
  icon?: string;
  iconClass?: string;
  /**
   * `getActionFor` hands out a copy in which this is reduced by `lastKeyStroke`; the table keeps
   * the full form.
   */
  keyShortcut?: string;
  invisible?: boolean;
  /** For several selected results, `item` is their list. */
  callback: (
    store: Store,
    focusedIndex: number,
    item: SearchItem & readonly SearchItem[],
    followParams: { [key: string]: unknown } | null,
    token: unknown,
  ) => void;
  /**
   * When left out, the action is offered for each result of its class that isn't disabled.
   */
  available?: (store: Store, item: SearchItem, token: unknown) => boolean;
}

/** The parts that carry out some of the actions; what none has brought yet is not offered. */
export interface SearchActionServices {
  /**
   * `actions` holds ids from the `print` list of the table that goes along, here "print", "export"
   * or both.
   */
  executeWithSetup(table: unknown, store: Store, index: number, item: SearchItem, actions: string[]): void;
  executeWithOutSetup(table: unknown, store: Store, index: number, item: SearchItem, isExport: boolean): void;
  deleteTemplates(ids: readonly string[]): Promise<void>;
  deleteMask(id: string): Promise<void>;
  /** Address of the drug portal. */
  drugPortal: string;
  /** Asks whether waiting patients go on into the new day. */
  askForNewStack(): Promise<"yes" | "no" | "cancel">;
}
/**
 * Read at the moment an action is offered or run, not when the table is built, so the parts may
 * bring their functions later and in whatever order.
 */
const services: Partial<SearchActionServices> = {};
export const provideSearchActions = (provided: Partial<SearchActionServices>): void => {
  // Merges into what is there: a function of the same name is replaced, the others stay.
  Object.assign(services, provided);
};

/**
 * `flat` opens one level, so a list comes out as it was and a single item becomes a list of one.
 */
const listOf = (item: SearchItem | readonly SearchItem[]): readonly SearchItem[] =>
  [item].flat() as SearchItem[];
/** The document's own id; `itemId` also names the list that it is from. */
const idOf = ({ itemId, payloadSlim }: SearchItem): string =>
  String(payloadSlim?.ids?.["id"] ?? itemId ?? "");

const detail: ResultAction = {
  id: "detail",
  label: "Informácie",
  icon: "find_in_page",
  keyShortcut: hotkeyMap.sbActionEnter,
  callback: (store, focusedIndex, item) => store.dispatch(sagaSearchPopupDetail({ focusedIndex, item })),
  // Asks the class options in the store at each call, so this one object can serve many classes
  // and is hidden where the class has no detail.
  available: (_, item) => canHaveDetail(item.classId ?? ""),
};

const runPrint =
  (isExport: boolean): ResultAction["callback"] =>
  (store, index, item) => {
    // Both are needed: a result that insists on a setup but brings no `setupFn` is printed at
    // once.
    const wantsSetup = item["setupFn"] && item["forceSetup"];
    if (wantsSetup)
      services.executeWithSetup?.(actionsTable, store, index, item, [isExport ? "export" : "print"]);
    else {
      // Closes the search bar and keeps the focused index before the job is handed over; the way
      // through the setup leaves the bar to the service.
      store.dispatch(redSearchSaveUi({ isOpen: false, focusedIndex: index }));
      services.executeWithOutSetup?.(actionsTable, store, index, item, isExport);
    }
  };

const openPatient =
  (mode: string): ResultAction["callback"] =>
  (store, _index, item) => {
    store.dispatch(redSearchSaveUi({ isOpen: false }));
    // The `createCb` functions only build a callback, hence the second pair of parentheses that
    // runs it. The same holds for their other calls in this module.
    createCbGotoPatient(idOf(item), mode)();
  };

const toEditor =
  (action: string): ResultAction["callback"] =>
  (store, _index, item) => {
    store.dispatch(redSearchSaveUi({ isOpen: false }));
    // A bulk choice arrives as a list and a single one as an item; either way the editor gets one
    // event for each section, in the order of the list.
    for (const { payloadSlim } of listOf(item)) {
      const section = payloadSlim?.props?.["section"];
      publish(EDITOR_FIELD_ACTION, { executeOnLastFocusedField: true, data: { action, section } });
    }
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
    // Serves whole records and single sections alike; for a result without a section the id is
    // undefined and only the record's key leads the way.
    createCbNavigateToSectionInHistory(storeKey, section?.id)();
  },
};

/**
 * Leaves the work to the listeners of the event and passes on the token with which the action was
 * called. The search bar isn't closed here, unlike in `toEditor`.
 */
const fromResult =
  (action: string): ResultAction["callback"] =>
  (_store, _index, item, _follow, token) =>
    publish(EVENT_SEARCH_RESULT_ACTION, { token, action, item });

const drugPortal = (kind: string): ResultAction => ({
  id: "drug-portal",
  label: "Databáza liekov",
  icon: "link",
  callback: (_store, _index, item) => {
    const id = String(item.payloadSlim?.ids?.["id"] ?? "");
    // Encodes the id, so characters such as "&" can't break the query. An aid with the id "A12"
    // gives `q=A12&w=1&p=4`, as `pomocka` passes "4".
    const query = new URLSearchParams({ q: id, w: "1", p: kind });
    window.open(`${services.drugPortal}/hladaj?${query}`, "_blank", "noopener");
  },
  // Without a provided portal address the link would begin with "undefined", so the action is
  // hidden until the address is there and the result has an id of its own.
  available: (_, item) => Boolean(services.drugPortal && item.payloadSlim?.ids?.["id"]),
});

async function deleteTemplates(items: readonly SearchItem[]): Promise<void> {
  // The body of the question takes HTML, as the `<br>` shows, so each name is escaped before they
  // are joined.
  const names = items.map(({ displayName }) => escapeHtml(displayName)).join("<br>");
  // The focus starts on the cancel button, so a hasty Enter doesn't delete anything.
  const { wasCancelled } = await prompt({ header: "Zmazať vzory", body: names, focusCancel: true });
  if (wasCancelled) return;
  // Awaited before the events go out: when the deletion fails, no listener is told that a template
  // has gone.
  await services.deleteTemplates?.(items.map(idOf));
  for (const item of items) publish(TEMPLATE_DELETED, idOf(item));
}

/**
 * Splits the results of the calendar: one from this source can be made into an appointment, the
 * others can be edited or deleted.
 */
const isEcasenka = ({ sourceId }: SearchItem): boolean => sourceId === "ecasenka";

/**
 * `getActionFor` keeps the order of each list, and a class that isn't here, such as `stat`, has no
 * actions. The three editor actions of `zz_section` get their shared condition through `map`;
 * `openInHistory` is joined after it, so it is offered without the editor as well.
 */
const actionsTable: { readonly [classId: string]: readonly ResultAction[] } = {
  print: [
    {
      id: "print",
      label: "Vytlačiť",
      icon: "print",
      keyShortcut: hotkeyMap.sbActionPrintConfirm,
      callback: runPrint(false),
      // Needs the service that prints and a function on the result itself; the export asks for
      // `exportFn` in the same way.
      available: (_, item) => Boolean(services.executeWithOutSetup && item["actionFn"]),
    },
    {
      id: "export",
      label: "Exportovať",
      icon: "import_export",
      keyShortcut: hotkeyMap.sbActionExport,
      callback: runPrint(true),
      available: (_, item) => Boolean(services.executeWithOutSetup && item["exportFn"]),
    },
    {
      id: "settings",
      label: "cez nastavenia",
      icon: "print",
      iconClass: "orange-text lighten-2",
      keyShortcut: hotkeyMap.sbActionSetup,
      callback: (store, index, item) =>
        services.executeWithSetup?.(actionsTable, store, index, item, ["print", "export"]),
      // A result without a setup of its own still gets this action when it lets the user choose a
      // printer profile.
      available: (_, item) =>
        Boolean(services.executeWithSetup && (item["setupFn"] || item["enablePrinterProfile"])),
    },
  ],
  special: [
    {
      id: "showHelp",
      label: "Zobraziť",
      icon: "help_outline",
      callback: (_store, _index, item) => {
        const url = String(item.payloadSlim?.props?.["url"] ?? "");
        // Opens web addresses alone: a missing one, a relative one or another scheme such as
        // `javascript:` does nothing. "noopener" keeps the opened page from reaching this window.
        if (/^https?:/.test(url)) window.open(url, "_blank", "noopener");
      },
    },
  ],
  pacient: [
    {
      id: "initCurrentPatient",
      label: "Otvoriť",
      icon: "perm_identity",
      callback: (store, _index, item, followParams) => {
        store.dispatch(redSearchSaveUi({ isOpen: false }));
        // Handed over as the title of the visit; an empty title leaves the key out instead of
        // passing an empty text.
        const title = followParams?.["title"];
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
        // `trim` takes away the blank that stays when one of the two names is missing.
        const patient = `${lastName ?? ""} ${firstName ?? ""}`.trim();
        const code = String(item.payloadSlim?.ids?.["code"] ?? "");
        // The patient is put into the store before the calendar opens, so the page finds it there
        // from the start.
        store.dispatch(redChangeDefaultPatient({ id: idOf(item), code, patient }));
        createCbNavigateTo("calendar")();
      },
      available: () => readyParts.calendar,
    },
    {
      id: "add-to-stack",
      label: "Zaradiť do čakárne",
      icon: "schedule",
      keyShortcut: hotkeyMap.sbAddToCakaren,
      callback: (_store, _index, item) => {
        const code = String(item.payloadSlim?.ids?.["code"] ?? "");
        // `code` stands after the spread, so the one from the result's ids wins over a `code`
        // among its properties.
        createCbAddPatientFromStoreToStack({ ...item.payloadSlim?.props, code })();
        createCbNavigateTo("stack", { focusReasonOn: `@pacient kod=${code}` })();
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
        // The context and its parameters must both be there. Otherwise the visit opens as it does
        // elsewhere; from the grid a new one is forced and the parameters go along as
        // `applyDekurz`.
        if (selSearchContext(store.getState()) !== "grid-view-patient" || !applyDekurz) {
          openPatient(patientModes.MODE_SESSION)(store, index, item, follow, token);
          return;
        }
        store.dispatch(redSearchSaveUi({ isOpen: false }));
        store.dispatch(
          sagaSwitchCurrentPatient({
            patientId: idOf(item),
            changeMode: patientModes.MODE_SESSION,
            forcePrepareNewSession: true,
            applyDekurz,
          }),
        );
      },
    },
    {
      id: "open-history",
      label: "História",
      icon: "toc",
      callback: openPatient(patientModes.MODE_HISTORY),
    },
    detail,
  ],
  vzor: [
    {
      id: "edit-template",
      label: "upraviť",
      icon: "mode_edit",
      callback: (_store, _index, item) => createCbNavigateTo("template", { id: idOf(item) })(),
      available: () => readyParts.templates,
    },
    {
      id: "continue_with_vzor",
      label: "pokračovať so vzorom",
      icon: "repeat",
      callback: fromResult("continue_with_vzor"),
      // The action only publishes an event with the token, so it isn't offered where the search
      // was opened without one.
      available: (_store, _item, token) => Boolean(token),
    },
    {
      id: "insert_template_text",
      label: "vložiť ako text",
      icon: "note",
      keyShortcut: hotkeyMap.insertTemplateAsText,
      callback: fromResult("insert_template_text"),
      available: (_store, _item, token) => Boolean(token),
    },
  ],
  maska: [
    {
      id: "edit-mask",
      label: "upraviť",
      icon: "mode_edit",
      callback: (_store, _index, item) => createCbNavigateTo("mask", { id: idOf(item) })(),
      available: () => readyParts.masks,
    },
    {
      id: "mask-panel-load",
      label: "načítať",
      icon: "file_download",
      callback: (store, _index, item) => {
        store.dispatch(redSearchSaveUi({ isOpen: false }));
        publish(EVENT_SECTION_EDITOR_SET_VALUE, item.payloadSlim?.props?.["content"]);
      },
      // The same context makes this the default action of a mask; elsewhere editing takes that
      // place.
      available: (store) => selSearchContext(store.getState()) === "mask-panel-load",
    },
    {
      id: "delete-mask",
      label: "zmazať",
      icon: "delete",
      keyShortcut: hotkeyMap.delete,
      callback: (_store, _index, item) => {
        // The optional chain covers `then` as well: without the service nothing is deleted and
        // nothing is published. The event follows a deletion that has succeeded.
        void services.deleteMask?.(idOf(item)).then(() => publish(MASK_DELETED, idOf(item)));
      },
      available: () => services.deleteMask !== undefined,
    },
  ],
  zz_session: [openInHistory],
  zz_section: [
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
  ]
    .map(
      (action): ResultAction => ({ ...action, available: (store) => selSeesSessionEditor(store.getState()) }),
    )
    .concat(openInHistory),
  kalendar: [
    {
      id: "cal-item-edit",
      label: "Upravovať termín",
      icon: "mode_edit",
      callback: (_store, _index, item) => createCbAppoEdit(item)(),
      // The exact opposite of the next action's condition on the source, so a result gets one of
      // the two and the default id "cal-item-edit" fits both cases.
      available: (_, item) => readyParts.calendar && !isEcasenka(item),
    },
    {
      id: "cal-item-edit",
      label: "Vytvoriť objednávku",
      icon: "add",
      callback: (_store, _index, item) => createCbAppoCreate(item)(),
      available: (_, item) => readyParts.calendar && isEcasenka(item),
    },
    {
      id: "cal-item-delete",
      label: "Zmazať termín",
      icon: "delete",
      keyShortcut: hotkeyMap.delete,
      callback: (_store, _index, item) => createCbAppoDelete(item)(),
      available: (_, item) => readyParts.calendar && !isEcasenka(item),
    },
  ],
  liek: [detail, drugPortal("1")],
  pomocka: [detail, drugPortal("4")],
  potravina: [detail, drugPortal("2")],
  diagnoza: [
    detail,
    {
      id: "delete_history",
      label: "Zmazať z histórie",
      icon: "delete",
      keyShortcut: hotkeyMap.delete,
      callback: fromResult("delete_history"),
      available: (_, item) => Boolean(item["expandHistory"]),
    },
  ],
  ...Object.fromEntries(
    ["ockovanie", "cinnost", "odbornost", "zameranie", "labvys", "pzs", "lekar", "vykon", "psc", "atc"].map(
      (classId) => [classId, [detail]],
    ),
  ),
};

export function getActionFor(store: Store, item: SearchItem | undefined, token?: unknown): ResultAction[] {
  // A disabled result stays visible to the caller but has no actions, and thus no default either.
  if (!item || item.disabled) return [];
  return (actionsTable[item.classId ?? ""] ?? [])
    .filter(({ available }) => !available || available(store, item, token))
    .map((action) =>
      action.keyShortcut ? { ...action, keyShortcut: lastKeyStroke(action.keyShortcut) } : action,
    );
}

/**
 * Holds ids, not actions, because `getDefaultActionFor` looks them up among those offered at the
 * moment. A class without an entry, such as `liek`, has no default although it has actions.
 */
const defaults: { readonly [classId: string]: (store: Store) => string | undefined } = {
  print: () => "print",
  special: () => "showHelp",
  pacient: (store) => {
    const state = store.getState();
    const isGrid = selSearchContext(state) === "grid-view-patient" && selSearchContextParams(state);
    // Comes before the look at the route, so the grid's own purpose wins wherever it is open.
    if (isGrid) return "open-session";
    const opensPatient = selCurrentUser(state)?.prefs.calendar_prefs?.["gotoOnPatientOpen"] === "patient";
    // On the calendar page choosing a patient plans an appointment, unless the user's preference
    // is "patient"; on other pages it opens the patient.
    const isPlanning = readyParts.calendar && selRouteName(state) === "calendar" && !opensPatient;
    return isPlanning ? "add-to-calendar" : "initCurrentPatient";
  },
  vzor: () => "edit-template",
  maska: (store) =>
    selSearchContext(store.getState()) === "mask-panel-load" ? "mask-panel-load" : "edit-mask",
  zz_session: () => "open-in-history",
  // Outside the search in a section's history there is no default, so a section isn't put into the
  // editor without an explicit choice.
  zz_section: (store) =>
    selSearchContext(store.getState()) === "section-history-search" ? "zz-substitute-section" : undefined,
  kalendar: () => "cal-item-edit",
};

export const getActionById = (id: string, actions: readonly ResultAction[]): ResultAction | undefined =>
  actions.find((action) => action.id === id);

export function getDefaultActionFor(
  store: Store,
  _index: number,
  item: SearchItem | undefined,
  token?: unknown,
): ResultAction | undefined {
  const id = defaults[item?.classId ?? ""]?.(store);
  // Also gives undefined when the default exists but isn't offered now, for example
  // "edit-template" while the templates part isn't ready.
  return id ? getActionById(id, getActionFor(store, item, token)) : undefined;
}

/** Actions as buttons of a form; the first one is its default. */
export const pickExtraActions = (
  store: Store,
  ids: readonly string[],
  actions: readonly ResultAction[],
  item: SearchItem,
) =>
  ids
    .flatMap((id) => getActionById(id, actions) ?? [])
    .filter(({ available }) => !available || available(store, item, null))
    .map(({ id, label, icon, keyShortcut }, index) => ({
      label,
      icon,
      action: id,
      keyShortcut,
      ...(index === 0 ? { isDefault: true } : {}),
    }));

/** What can be done with several selected results of one class. */
export function getBulkActionsFor(
  store: Store,
  classId: string,
  items: readonly SearchItem[],
  run: (actionId: string) => void,
): SpeedDialItem[] {
  const state = store.getState();
  if (classId === "vzor") {
    return [
      {
        label: "exportovať",
        icon: "import_export",
        keyShortcut: hotkeyMap.sbActionExport,
        // A function rather than a value, so readiness is judged when the button is shown, not
        // when the list is built.
        isAvailable: () => readyParts.exports,
        action: () => store.dispatch(sagaExportVzor({ data: items })),
      },
      {
        label: "zmazať",
        icon: "delete",
        keyShortcut: hotkeyMap.delete,
        isAvailable: () => services.deleteTemplates !== undefined,
        action: () => void deleteTemplates(items),
      },
    ];
  }
  // Templates and sections are the classes with bulk actions here; others get an empty list.
  if (classId !== "zz_section") return [];
  const context = selSearchContext(state);
  if (context === "labvys-as-text") {
    const insert = (): void => {
      store.dispatch(redSearchSaveUi({ isOpen: false }));
      // Sends the whole list in one event to the field that opened the search, whereas `toEditor`
      // sends one event per section to the field that had the focus last.
      publish(EDITOR_FIELD_ACTION, { executeOnOpenerField: true, data: { action: "insert_as_text", items } });
    };
    // Returns before the section actions below, so in this context inserting as text is the single
    // choice and can take Enter for itself.
    return [{ label: "vložiť ako text", icon: "note", keyShortcut: "Enter", action: insert }];
  }
  // Offered in the context where replacing is also the default for a single section. `run` gets
  // just the id of the action; applying it to the selection is left to the caller.
  const substitute: SpeedDialItem[] =
    context === "section-history-search"
      ? [
          {
            label: "Nahraď sekcie",
            icon: "repeat",
            keyShortcut: "Enter",
            action: () => run("zz-substitute-section"),
          },
        ]
      : [];
  // Adding needs a visible visit editor and makes no sense in a search opened for one field, so
  // there at most the replacing remains.
  if (!selSeesSessionEditor(state) || context === "field-search") return substitute;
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
}

// Creating from the typed text

export interface AddableAction {
  label: string;
  icon?: string;
  keyShortcut?: string;
  /**
   * Gets the text as it was typed, tags included; those that need the plain words pass it through
   * `textOf`.
   */
  fnCreate: (query: string) => void;
  isAvailable?: (store: Store) => boolean;
}

const textOf = (query: string): string => {
  const parsed = parseSearchQuery(query, defaultTags as string[], validSourceTags as string[], false);
  // A query that can't be parsed gives an empty title instead of an error.
  return parsed ? parsed.text : "";
};
const dispatch = (action: { type: string }): void => {
  // Fetches the store at the time of the call, because `fnCreate` gets nothing but the query.
  Store.instance.dispatch(action);
};

async function startNewStack(): Promise<void> {
  const state = Store.instance.getState();
  const show = createCbNavigateTo("stack");
  // With nobody waiting there is nothing to ask. A new day is started only if past patients are
  // left to clear, but the page is shown in both cases.
  if (selPatientsCount(state) === 0) {
    if (selPastPatientsCount(state) > 0) dispatch(sagaStackStartNew());
    show();
    return;
  }
  // Without a service to ask, the answer counts as "cancel", so waiting patients are never dropped
  // unasked.
  const answer = (await services.askForNewStack?.()) ?? "cancel";
  if (answer === "cancel") return;
  // "yes" passes `true`, which takes the waiting patients along; "no" passes undefined.
  dispatch(sagaStackStartNew(answer === "yes" ? true : undefined));
  show();
}

const addable: { readonly [scope: string]: readonly AddableAction[] } = {
  pacient: [
    {
      label: "Nový pacient a nahraj",
      icon: "person",
      keyShortcut: hotkeyMap.sbCreateNew,
      // Passes the query on whole, so the saga gets tags and parameters as well as the words.
      fnCreate: (query) => dispatch(sagaCreatePatient({ query })),
    },
    {
      label: "Nový pacient",
      icon: "person",
      keyShortcut: hotkeyMap.sbCreateNewAlt,
      fnCreate: (query) => dispatch(sagaCreatePatientHx({ query })),
    },
  ],
  vzor: [
    {
      label: "Nový vzor",
      icon: "assignment",
      isAvailable: () => readyParts.templates,
      fnCreate: (query) => dispatch(sagaCreateVzor({ data: { title: textOf(query) } })),
    },
  ],
  maska: [
    {
      label: "Nová maska histórie",
      icon: "filter_list",
      isAvailable: () => readyParts.masks,
      // "new" takes the place of an id in `mask/:id?/:title?`; with the title "Bolest" the address
      // is `#/mask/new/Bolest`.
      fnCreate: (query) => createCbNavigateTo("mask", { id: "new", title: textOf(query) })(),
    },
  ],
  "*": [
    {
      label: "Zapamätať v objednávke",
      icon: "contacts",
      isAvailable: (store) => selSearchContext(store.getState()) === "appointment-contact",
      fnCreate: (query) => {
        // Waits until the current key press or click has been handled. Then the bar closes first,
        // and the typed text goes to the field that opened the search.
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
      // While patients are waiting, the question is needed, so without its service the action is
      // hidden; `startNewStack` would only cancel.
      isAvailable: (store) =>
        selRouteName(store.getState()) === "stack" &&
        (selPatientsCount(store.getState()) === 0 || services.askForNewStack !== undefined),
      fnCreate: () => void startNewStack(),
    },
  ],
};

/** What can be made of the typed text, for the scopes that it names. */
export function parseAddableActions(query: string, store: Store): AddableAction[] {
  const parsed = parseSearchQuery(query, defaultTags as string[], validSourceTags as string[]);
  const scopes = new Set([...(parsed ? parsed.tags.map((tag) => tag.toLowerCase()) : []), "*"]);
  // A tag with nothing to create, such as `liek`, adds no action.
  return [...scopes]
    .flatMap((scope) => addable[scope] ?? [])
    .filter(({ isAvailable }) => !isAvailable || isAvailable(store));
}
