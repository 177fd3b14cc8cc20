/** Hints and key legends of the status bar. */

interface Hint {
  /** The focused element or one above it. */
  selector: string;
  /**
   * A function receives the element that matched `selector`, which may be an ancestor of the
   * focused one.
   */
  text: string | ((element: Element) => string);
  /** Selects the key legends. */
  context?: string;
}

const toSession =
  "Pre prechod do sekcie vyšetrenia/dekurzu stlačte <kbd>Alt</kbd> + <kbd>K</kbd>,<kbd>Alt</kbd> + <kbd>V</kbd>";

const searchHint =
  "Hľadajte pacienta podľa mena alebo rodného čísla. Stlačte <kbd>Ctrl</kbd>+<kbd>medzera</kbd> pre výber inej oblasti vyhľadávania.";

/** Views mark their elements by `data-hint`; the first entry that fits counts. */
const hints: { readonly [tag: string]: readonly Hint[] } = {
  INPUT: [
    {
      selector: '[data-hint="searchable"]',
      text: "Stlačte <kbd>ctrl</kbd>+<kbd>medzera</kbd> ak chcete údaj vyhľadať",
    },
    { selector: '[data-hint="patient.telephone"]', text: "Telefonné číslo píšte v tvare +421905123123" },
    { selector: '[data-hint="patient.rc"]', text: "Rodné číslo píšte bez lomítka." },
    {
      selector: '[data-hint="datePicker"]',
      text: "Na mesiac a rok sa dá kliknuť a potom vybrať s možností.",
    },
  ],
  DIV: [
    { selector: '[data-hint="sessionEditor"]', text: "", context: "editor" },
    {
      selector: '[data-hint="editorLine"]',
      // The search hint is shown until the line contains an "@"; an empty line gets it too.
      text: (element) => (element.textContent?.includes("@") ? "" : searchHint),
    },
    { selector: ".history-mode", text: toSession },
    {
      selector: ".session-mode",
      text: "Na výber akcie v dekurze stlačte <kbd>Ctrl</kbd> + <kbd>medzera</kbd>. Pre všetky možnosti stlač <kbd>Alt</kbd> + <kbd>Shift</kbd> + <kbd>n</kbd>",
    },
    { selector: ".demographics-mode", text: toSession },
  ],
  HEADER: [{ selector: ".history-header", text: "záznam histórie", context: "history" }],
};

/** [message, focus context] of a focused element; false for elements that have no hints. */
export function detectHint(element: Element): [string, string | false] | false {
  // Only the focused element's own tag chooses the group, though its selectors may match ancestors
  // of any tag. An INPUT inside `.history-mode` therefore never gets that DIV hint. HTML elements
  // report their tag in capitals, hence the capital keys.
  const group = hints[element.tagName];
  if (!group) return false;
  // Order decides for nested views: a DIV in the `sessionEditor` element inside `.session-mode`
  // yields `["", "editor"]`, not the session hint.
  for (const { selector, text, context = false } of group) {
    const found = element.closest(selector);
    if (found) return [typeof text === "string" ? text : text(found), context];
  }
  // A tag with hints but no match gives an empty message, which callers can tell from false.
  return ["", false];
}

export type Legend = readonly [key: string, caption: string];

/** The calendar has clicks among them, and no page can press the key of the browser's own search. */
export const isClickable = (name: string): boolean => !/Klik$|^Ctrl\+F$/.test(name);

/**
 * Captions may hold `<br>`, so they have to be rendered as HTML.
 */
const editorKeys: readonly Legend[] = [
  ["F1", "Nový<br>riadok"],
  ["F2", "Nová sekcia<br>Vyber z čisel."],
  ["F3", "Vyber z<br>historie"],
  ["F4", "Vlož<br>vzor"],
  ["F5", "Tlač"],
  ["F6", "Uzavri"],
  ["F7", "Čakareň"],
  ["F8", "Kalendár"],
  ["F9", "Lab ako text<br>Hist. dekurz"],
];
const historyKeys: readonly Legend[] = [
  ["Ctrl++", "Otvor<br>všetky"],
  ["Ctrl+-", "Zavri<br>všetky"],
  ["Ctrl+Enter", "Edituj<br>otvorený"],
  ["Alt+Enter", "Edituj<br>uzavretý"],
  ["→", "Sekcie<br>záznamu"],
  ["Ctrl+F", "Vyhľadaj"],
  ["F5", "Tlač"],
  ["F7", "Čakareň"],
  ["F8", "Kalendár"],
];
/**
 * Both names end in "Klik", so `isClickable` refuses them: they describe mouse actions.
 */
const calendarKeys: readonly Legend[] = [
  ["DvojKlik", "Vlož objednanie"],
  ["PravýKlik", "Možnosti"],
];
/**
 * One shared array, so repeated calls return the same reference.
 */
const none: readonly Legend[] = [];

/**
 * The focus context outranks the route: with "editor" focused, even the calendar route shows the
 * editor's keys. An unknown context falls back to the route.
 */
export function getKeysToShow(routeName: string, focusContext: string | null): readonly Legend[] {
  if (focusContext === "editor") return editorKeys;
  if (focusContext === "history") return historyKeys;
  return routeName === "calendar" ? calendarKeys : none;
}
