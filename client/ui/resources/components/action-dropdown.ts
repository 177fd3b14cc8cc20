import { Dropdown, type DropdownItem } from "../../../../lib/qzeditors/dropdown.ts";
import { removeAccents } from "../../../../shared/remove-accents.ts";
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { givesWay } from "../../libs/keep-writing.ts";
import { matchesKey } from "../../libs/keys.ts";
import { provideActionDropdownState } from "../../libs/ui-state.ts";
import { iconHtml } from "../elements/icon-html.ts";
import { combinationHtml } from "../hotkeys/combination-html.ts";
import "../../../../lib/qzeditors/styles/dropdown.css";
import "./action-dropdown.css";

export interface DropdownEntry {
  /** Markup: plain values in it have to be escaped. */
  label: string;
  icon?: string | undefined;
  iconClass?: string | undefined;
  /** Chooses the entry while the list is open. */
  keyShortcut?: string | undefined;
  /** Exactly false keeps the list open. */
  callback?: ((event?: Event) => unknown) | undefined;
  onDelete?: () => void;
  /** The label, when nothing else is given. Rows that look the same are one, unless their ids tell them apart. */
  id?: string;
  /** Markup of a heading; all rows in a row with the same one stand under it. */
  group?: string;
  cssClass?: string;
  removable?: boolean;
}

export interface ActionDropdownOptions {
  /** Typing filters the entries. */
  search?: boolean;
  onOpen?: () => void;
  onClose?: () => void;
  /** Another list that is open gives way; without it, that one stays and the new one is not shown. */
  closeIfOpen?: boolean;
  keyHandler?: (event: KeyboardEvent, dropdown: Dropdown<string>) => void;
}

interface Action {
  entry: DropdownEntry;
  /** What the row shows. */
  html: string;
  refId: string;
}

const textOf = (html: string): string => {
  const element = document.createElement("div");
  element.innerHTML = html;
  return removeAccents(element.textContent ?? "").toLowerCase();
};

const rowOf = ({ label, icon, iconClass, keyShortcut }: DropdownEntry): string =>
  iconHtml(icon, `tiny ${iconClass ?? ""}`.trim()) +
  `<span class="label">${label}</span>` +
  (keyShortcut ? ` <span class="keys">${combinationHtml(keyShortcut)}</span>` : "");

const HEADING = "skip heading";
const isHeading = ({ cssClass }: DropdownEntry): boolean => cssClass === HEADING;
const withHeadings = (entries: readonly DropdownEntry[]): DropdownEntry[] =>
  entries.flatMap((entry, index) => {
    const { group } = entry;
    const isFirst = group && group !== entries[index - 1]?.group;
    return isFirst ? [{ label: group, id: `heading ${index}`, cssClass: HEADING }, entry] : [entry];
  });

/** A list of actions at an element: arrows and letters choose, Enter or an entry's own key runs, Escape closes. */
export class ActionDropdownClass {
  readonly dropdown: Dropdown<string>;
  private actions = new Map<string, Action>();
  private options: ActionDropdownOptions = {};
  private searchBuffer = "";
  /** It has done its work, or is about to: a key pressed again must not do it once more. */
  private isClosing = false;
  private stopListening: AbortController | undefined;

  constructor() {
    this.dropdown = new Dropdown<string>({
      cssClass: "actions-dropdown",
      advancedPositionCalculation: true,
      closeOnEsc: true,
      closeOnOutsideClick: true,
      hearsKeysFirst: true,
      keyHandler: (event, dropdown) => this.handleKey(event, dropdown),
      onSelect: (key, event) => {
        if (this.isClosing) return;
        if (this.actions.get(key)?.entry.callback?.(event) !== false) this.closeDropdown();
      },
      onDelete: (key) => {
        this.actions.get(key)?.entry.onDelete?.();
        this.closeDropdown();
      },
      onClose: () => {
        this.stopListening?.abort();
        this.options.onClose?.();
      },
    });
  }

  open(node: Element, entries: readonly DropdownEntry[], options: ActionDropdownOptions = {}): void {
    const { closeIfOpen = true } = options;
    if (!this.isOpen()) this.show(node, entries, options);
    else if (closeIfOpen) {
      setTimeout(() => {
        this.dropdown.close();
        setTimeout(() => this.show(node, entries, options));
      });
    }
  }

  isOpen(): boolean {
    return this.dropdown.isOpen();
  }

  /** At the next turn, so that the key that closes the list still belongs to it. */
  closeDropdown(): void {
    this.isClosing = true;
    setTimeout(() => this.dropdown.close());
  }

  private show(node: Element, entries: readonly DropdownEntry[], options: ActionDropdownOptions): void {
    this.options = options;
    this.isClosing = false;
    this.searchBuffer = "";
    this.actions = new Map();
    for (const [index, entry] of withHeadings(entries).entries()) {
      const html = rowOf(entry);
      this.actions.set(`${entry.id ?? ""} ${html}`, { entry, html, refId: String(index + 1) });
    }
    this.dropdown.setItems(
      [...this.actions].map(
        ([key, { entry, html, refId }]): DropdownItem<string> => ({
          key: html,
          value: key,
          options: {
            refId,
            ...(entry.cssClass ? { cssClass: entry.cssClass } : {}),
            ...(entry.removable ? { removable: true } : {}),
          },
        }),
      ),
    );
    this.dropdown.open(node);
    if (!this.isOpen()) return;
    this.stopListening = new AbortController();
    const { signal } = this.stopListening;
    // A list whose element moves away would hang in the air.
    const onScroll = ({ target }: Event): void => {
      if ((target as Node).contains(node)) this.dropdown.close();
    };
    addEventListener("scroll", onScroll, { signal, capture: true });
    // The same when its page or form is left.
    const leaving = new MutationObserver(() => {
      if (!node.isConnected) this.dropdown.close();
    });
    leaving.observe(document.body, { childList: true, subtree: true });
    signal.addEventListener("abort", () => leaving.disconnect());
    if (options.onOpen) setTimeout(options.onOpen);
  }

  /** The same key may stand under several headings: the group of the selected row has it first. */
  private entryOfKey(event: KeyboardEvent, selected: HTMLElement | false): Action | undefined {
    const hits = [...this.actions.values()].filter(
      ({ entry, refId }) =>
        entry.callback &&
        entry.keyShortcut &&
        matchesKey(event, entry.keyShortcut) &&
        !this.nodeOf(refId)?.classList.contains("hidden"),
    );
    const here =
      selected && [...this.actions.values()].find(({ refId }) => refId === selected.dataset["ref"]);
    return hits.find(({ entry }) => here && entry.group === here.entry.group) ?? hits[0];
  }

  private handleKey(event: KeyboardEvent, dropdown: Dropdown<string>): boolean {
    const action = this.entryOfKey(event, dropdown.$selected);
    // Enter belongs to the selected row, whichever entry names it.
    if (action && !(matchesKey(event, hotkeyMap.enter) && dropdown.$selected)) {
      event.stopPropagation();
      event.preventDefault();
      if (this.isClosing) return true;
      this.isClosing = true;
      dropdown._gotoItem(this.nodeOf(action.refId));
      setTimeout(() => {
        action.entry.callback?.(event);
        this.dropdown.close();
      });
      return true;
    }
    // What was chosen is done: the next letter is meant for the field behind the menu.
    if (this.isClosing && event.key.length === 1) return true;
    if (this.options.search) {
      // The upper row writes digits with Shift.
      const isShifted = event.shiftKey && !/^\d$/.test(event.key);
      if (event.altKey || event.ctrlKey || event.metaKey || isShifted) return givesWay(event, dropdown);
      const typed = this.searchBuffer;
      if (event.key === "Backspace") this.searchBuffer = typed.slice(0, -1);
      else if (event.key.length === 1) this.searchBuffer += event.key;
      if (this.searchBuffer !== typed) {
        event.stopPropagation();
        event.preventDefault();
        this.filter();
        return true;
      }
    }
    if (givesWay(event, dropdown)) return true;
    this.options.keyHandler?.(event, dropdown);
    return false;
  }

  filterByString(text: string): void {
    if (text) this.searchBuffer = text;
    this.filter();
  }

  private filter(): void {
    const list = this.dropdown.$dropdown;
    if (!list) return;
    const wanted = removeAccents(this.searchBuffer).toLowerCase();
    const words = wanted.split(" ");
    const texts = [...this.actions.values()].map(({ entry, html }) =>
      isHeading(entry) ? undefined : textOf(`${entry.group ?? ""} ${html}`),
    );
    const best = texts.findIndex((text) => text?.includes(wanted));
    const found = texts.flatMap((text, index) => (words.some((word) => text?.includes(word)) ? [index] : []));
    this.dropdown.filterItems(found, best < 0 ? false : best);
    // A heading stays with its rows.
    let isShown = false;
    for (const row of [...list.children].reverse()) {
      if (!row.classList.contains("heading")) isShown ||= !row.classList.contains("hidden");
      else {
        row.classList.toggle("hidden", !isShown);
        isShown = false;
      }
    }

    list.querySelector(".search")?.remove();
    list.classList.toggle("filtered", this.searchBuffer !== "");
    if (!this.searchBuffer) return;
    const row = document.createElement("li");
    row.className = "skip search";
    row.textContent = this.searchBuffer;
    list.prepend(row);
    list.scrollTop = 0;
  }

  private nodeOf(refId: string | undefined): HTMLElement | undefined {
    const rows = this.dropdown.$dropdown ? [...this.dropdown.$dropdown.querySelectorAll("li")] : [];
    return rows.find((row) => refId !== undefined && row.dataset["ref"] === refId);
  }

  /** The row of an entry; false when no entry has the id, or its row is not shown. */
  getItemNode(id: string): HTMLElement | false {
    const found = [...this.actions.values()].find(({ entry }) => (entry.id ?? entry.label) === id);
    return this.nodeOf(found?.refId) ?? false;
  }

  getItemNodePosition(id: string): { left: number; top: number } | false {
    const node = this.getItemNode(id);
    if (!node) return false;
    const { left, top } = node.getBoundingClientRect();
    return { left: left + scrollX, top: top + scrollY };
  }

  selectItem(id: string): void {
    const node = this.getItemNode(id);
    if (node) this.dropdown._gotoItem(node, true);
  }

  move(dx: number, dy: number): void {
    const list = this.dropdown.$dropdown;
    if (!list) return;
    const { left, top } = list.getBoundingClientRect();
    Object.assign(list.style, { left: `${left + dx}px`, top: `${top + dy}px`, bottom: "auto" });
  }

  /** To a place of the window; near its bottom the list stands on it instead. */
  position(x: number, y: number, height: number): void {
    const list = this.dropdown.$dropdown;
    if (!list) return;
    const isLow = innerHeight - y <= height;
    Object.assign(list.style, {
      transition: "left 20ms, top 20ms",
      left: `${x}px`,
      top: isLow ? "auto" : `${y}px`,
      bottom: isLow ? "4px" : "auto",
      maxHeight: `${(isLow ? innerHeight : innerHeight - y) - 8}px`,
    });
  }

  /** Leaves a picture of the list on the page, for a second list over it. The caller removes it. */
  ghostIt(): HTMLElement | false {
    const list = this.dropdown.$dropdown;
    if (!list) return false;
    const ghost = list.cloneNode(true) as HTMLElement;
    ghost.classList.add("ghost");
    document.body.append(ghost);
    return ghost;
  }
}

/** The one menu that pages, search bar and wizards share. */
export const actionDropdown = new ActionDropdownClass();
provideActionDropdownState(() => actionDropdown.isOpen());
