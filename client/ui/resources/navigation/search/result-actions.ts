/** What the search bar does with its results and with the typed text: menus, keys, creating, several results at once. */
import { escapeHtml } from "../../../../../shared/html-text.ts";
import {
  type AddableAction,
  getActionById,
  getActionFor,
  getBulkActionsFor,
  getDefaultActionFor,
  parseAddableActions,
  type ResultAction,
} from "../../../commands/search/index.ts";
import { hotkeyMap } from "../../../configs/hotkey-map.ts";
import { Store } from "../../../features/store-adaptor.ts";
import { goalOf, holdKeys } from "../../../libs/key-line.ts";
import { lastKeyStroke, matchesKey } from "../../../libs/keys.ts";
import { redSearchSetSpeedDial, type SearchItem, selSearchState } from "../../../reducers/search.ts";
import { fetchPatientInfo } from "../../../sagas/apis/hx-patient.ts";
import { actionDropdown, type DropdownEntry } from "../../components/action-dropdown.ts";
import { hintsFor, withSnippet } from "./hints.ts";
import type { SearchBar } from "./search-bar.ts";

/**
 * Callbacks take a single row or a list of rows in the same place. This type satisfies both
 * readings, so `run` casts one row to it and doExecuteBulkAction an array.
 */
type Item = SearchItem & readonly SearchItem[];
/**
 * The entries made here, "vybrať" and the notice that there are no actions, have no id.
 */
type ShownAction = Omit<ResultAction, "id"> & { id?: string };

const createPause = 2000;

/**
 * Keeps almost no state of its own: the focused row, the token and the typed text are read from
 * the bar at the moment of use. The bar is imported as a type only, so this module doesn't load
 * it.
 */
export class ResultActions {
  private readonly bar: SearchBar;
  private readonly store = Store.instance;
  /**
   * performance.now() counts from the loading of the page, so a start at 0 would swallow a click
   * in the first two seconds.
   */
  private lastCreate = Number.NEGATIVE_INFINITY;

  constructor(bar: SearchBar) {
    this.bar = bar;
  }

  getActionsForItem(item: SearchItem | undefined): ShownAction[] {
    const actions: ShownAction[] = getActionFor(this.store, item, this.bar.token);
    if (this.bar.token && item && !item.disabled) {
      actions.push({
        label: "vybrať",
        icon: "done",
        keyShortcut: hotkeyMap.sbSelectFocusedItem,
        callback: () => this.bar.doItemSelected(),
      });
    }
    // The list is never empty, so the menu can show a notice, whose callback does nothing.
    return actions.length ? actions : [{ label: "Akcie nie su k dispozicii.", callback: () => {} }];
  }

  private run(
    { callback }: ShownAction,
    item: SearchItem,
    followParams: Parameters<typeof callback>[3] = null,
  ): void {
    callback(this.store, this.bar.state.focusedIndex, item as Item, followParams, this.bar.token);
  }

  executeDefaultAction(index?: number): void {
    // The click has to come first, because the focused item read next must be the row of this
    // index.
    if (index !== undefined) this.bar.clickItem(index);
    const item = this.bar.focusedItem;
    const action = getDefaultActionFor(this.store, this.bar.state.focusedIndex, item, this.bar.token);
    if (item && action) this.run(action, item);
  }

  /** Whether Enter does something with the row. */
  canChoose(item: SearchItem): boolean {
    // With a token a field is waiting, and any row not disabled will do. Without one, Enter needs
    // a default action and no rows selected.
    const { token, state } = this.bar;
    if (token) return !item.disabled;
    return (
      !state.selectedIds.length && getDefaultActionFor(this.store, state.focusedIndex, item) !== undefined
    );
  }

  /** As Enter does: the field that waits gets the row, else it is opened. */
  choose(index: number): void {
    if (this.bar.token) this.bar.doItemSelected(index);
    else this.executeDefaultAction(index);
  }

  /** What a search was started for. */
  execute(id: string, item: SearchItem, followParams: { [name: string]: unknown }, close = true): void {
    const action = getActionById(id, getActionFor(this.store, item, this.bar.token));
    if (action) this.run(action, item, followParams);
    // Saved also when no action has the id, so the bar still closes, or stays open if `close` is
    // false.
    this.bar.saveUi({ follow: false, isOpen: !close });
  }

  handleKeyOfItemsActions(event: KeyboardEvent): boolean {
    const item = this.bar.focusedItem;
    const action =
      item &&
      this.getActionsForItem(item).find(({ keyShortcut }) => keyShortcut && matchesKey(event, keyShortcut));
    // False leaves the key to others. Once an action matches, the key counts as used, even if the
    // action throws.
    if (!item || !action) return false;
    try {
      this.run(action, item);
    } catch (error) {
      console.error(error);
    }
    return true;
  }

  // Menus. The line gives up the focus, so that letters don't go into it; it has it back when the menu closes.

  private openMenu(
    anchor: Element | undefined,
    entries: readonly DropdownEntry[],
    { filter, search = false }: { filter?: string | null; search?: boolean } = {},
  ): void {
    if (!anchor || entries.length === 0) return;
    this.bar.view.editor.blur();
    actionDropdown.open(anchor, entries, {
      search,
      onOpen: () => {
        if (filter) actionDropdown.filterByString(filter);
      },
      // Before another key can come: two quick Escapes close the menu and the search.
      onClose: () =>
        queueMicrotask(() => {
          // The line takes the focus back only if nothing else has it: the chosen entry may have
          // moved it, closed the search or opened another menu.
          const isFree = !document.activeElement || document.activeElement === document.body;
          if (this.bar.state.isOpen && isFree && !actionDropdown.isOpen()) this.bar.focusLine();
        }),
    });
  }

  showAllActions(): void {
    const { focusedItem: item } = this.bar;
    const { focusedIndex } = this.bar.state;
    if (!item) return;
    this.bar.saveUi({ focusedIndex });
    const entries = this.getActionsForItem(item)
      .filter(({ invisible }) => !invisible)
      .map((action) => ({
        label: escapeHtml(action.label),
        icon: action.icon,
        iconClass: action.iconClass,
        keyShortcut: action.keyShortcut,
        callback: () => this.run(action, item),
      }));
    this.openMenu(this.bar.view.menuElement(focusedIndex), entries);
  }

  popupActions(index: number): void {
    this.bar.clickItem(index);
    // In a later task, so the focused item is read after the present mouse event has been dealt
    // with.
    setTimeout(() => this.showAllActions());
  }

  // Creating from the typed text

  private addable(): AddableAction[] {
    return parseAddableActions(this.bar.query, this.store);
  }

  onCreateItem(event: KeyboardEvent, alt: boolean): void {
    // Taken before the bar is deactivated, so what is created gets the text as typed, whatever
    // closing does to the line.
    const { query } = this.bar;
    const entry = this.addable().find(({ keyShortcut }) => keyShortcut && matchesKey(event, keyShortcut));
    if (!entry) {
      this.showCreateOptions();
      return;
    }
    // With `alt` the search stays open while the item is created.
    if (!alt) this.bar.uiDeactivate(false);
    // The next letter is meant for what is created.
    void holdKeys(async () => {
      await new Promise((resolve) => setTimeout(resolve));
      return goalOf(() => entry.fnCreate(query));
    });
  }

  /** A double click opens the options once. */
  onCreateClick(): void {
    const now = performance.now();
    // With clicks at 5000, 5200 and 7000 ms the second is dropped, being 200 ms after the first,
    // and the third opens the options again. A dropped click doesn't prolong the pause.
    if (now - this.lastCreate < createPause) return;
    this.lastCreate = now;
    this.showCreateOptions();
  }

  showCreateOptions(): void {
    const { query } = this.bar;
    const entries = this.addable().map(({ label, icon, keyShortcut, fnCreate }) => ({
      label: escapeHtml(label),
      icon,
      keyShortcut: keyShortcut && lastKeyStroke(keyShortcut),
      callback: () => {
        this.bar.uiDeactivate(true);
        fnCreate(query);
      },
    }));
    this.openMenu(this.bar.view.createElement(), entries);
  }

  // Several results

  refreshSpeeddial(selectedIds: readonly string[]): void {
    const selected = this.bar.state.items.filter(({ itemId }) => selectedIds.includes(itemId ?? ""));
    // The Set leaves each class once. Two rows of "pacient" give no others, so bulk actions are
    // looked up; "pacient" with "liek" leaves one other, and only clearing the selection is
    // offered.
    const [classId = "?", ...others] = new Set(selected.map((item) => item.classId ?? "?"));
    const actions =
      others.length || selected.length === 0
        ? []
        : getBulkActionsFor(this.store, classId, selected, (id) => this.doExecuteBulkAction(id, selected));
    const clear = {
      label: "zrušiť výber",
      icon: "phonelink_erase",
      keyShortcut: hotkeyMap.sbSelectClear,
      action: () => this.bar.clearSelection(),
    };
    // An empty selection stores an empty list, which also takes away the entry for clearing.
    this.store.dispatch(redSearchSetSpeedDial({ items: selected.length ? [...actions, clear] : [] }));
  }

  doExecuteBulkAction(id: string, items: readonly SearchItem[]): void {
    const followParams = selSearchState(this.store.getState()).get("followParams");
    // The first row stands for all of them when the action is looked up, which works because
    // refreshSpeeddial offers bulk actions only for rows of one class.
    const action = getActionById(id, getActionFor(this.store, items[0], this.bar.token));
    action?.callback(this.store, this.bar.state.focusedIndex, items as Item, followParams, this.bar.token);
    this.bar.saveUi({ follow: false, isOpen: false });
  }

  // The line

  showHints(): void {
    const { query } = this.bar;
    const { entries, token } = hintsFor(query);
    const rows = entries.map(({ key, label }) => ({
      label,
      callback: () => {
        this.bar.onTyped(withSnippet(query, token, key));
        this.bar.focusLine();
      },
    }));
    this.openMenu(this.bar.view.lineElement(), rows, { search: true, filter: token });
  }

  /** What the doctor noted on a patient. */
  async showComment(anchor: Element, index: number): Promise<void> {
    const item = this.bar.state.items[index];
    if (item?.classId !== "pacient") return;
    const comment = await fetchPatientInfo(item.itemId, undefined, "comment", "html");
    // The row may have left the page during the request, and a menu can't be placed at an element
    // that is gone.
    if (!comment || !anchor.isConnected) return;
    const { cleanHtml } = await import("../../../../../shared/clean-html.ts");
    // Other labels go through escapeHtml because labels are taken as HTML. The comment keeps its
    // markup, so it goes through cleanHtml instead.
    this.openMenu(anchor, [{ label: cleanHtml(String(comment)) }]);
  }
}
