import type { HotkeyEntry, HotkeyTable } from "../../commands/hotkey-config.ts";
import { checkSpeedDialHotkeys } from "../../commands/ui-helpers.ts";
import { Store } from "../../features/store-adaptor.ts";
import { dialogActive } from "../../libs/dialogs.ts";
import { environment } from "../../libs/environment.ts";
import { KeySequence, matchesKey } from "../../libs/keys.ts";
import {
  aSpeedDial,
  globalSpeedDialPath,
  hotkeysEnable,
  sagaHotkeyAction,
  selBusy,
  selHotkeysEnabled,
} from "../../reducers/app.ts";
import { selSearchIsOpen } from "../../reducers/search.ts";

/**
 * Turns the application's key table into actions. It hears a key last, after the page's own elements, and gives
 * the keys of the page's speed dial the first chance.
 */
class Hotkeys {
  private table: HotkeyTable = {};
  private sequences: [id: string, sequence: KeySequence][] = [];
  /** A sequence that the present key completed. */
  private completed: string | undefined;

  init(table: HotkeyTable): void {
    this.table = table;
    this.sequences = Object.entries(table)
      .map(([id, { comb }]): [string, KeySequence] => [id, new KeySequence(comb ?? "")])
      .filter(([, sequence]) => !sequence.isEmpty);
    // Steps count also when an element keeps the key for itself.
    document.addEventListener("keydown", this.followSequences, true);
    window.addEventListener("keydown", this.onKeydown);
  }

  enable(): void {
    Store.instance.dispatch(hotkeysEnable(true));
  }
  disable(): void {
    Store.instance.dispatch(hotkeysEnable(false));
  }

  isEnabled(): boolean {
    const state = Store.instance.getState();
    return !dialogActive() && selBusy(state).active === 0 && selHotkeysEnabled(state);
  }

  /** Runs an entry as if its key had been pressed. */
  executeAction(id: string, event?: KeyboardEvent): void {
    try {
      const entry = this.table[id] as HotkeyEntry;
      const store = Store.instance;
      if (!this.isEnabled() || entry.isEnabled?.(event ?? null, store) === false || !entry.exec) return;
      event?.preventDefault();
      event?.stopPropagation();
      if (typeof entry.exec === "number") store.dispatch(sagaHotkeyAction({ action: entry.exec }));
      else entry.exec(event, store);
    } catch (error) {
      console.debug(error);
    }
  }

  /** The page's own keys; while the search list is open, they rest. */
  checkSpeedDial(event?: KeyboardEvent, itemId?: string): true | undefined {
    const state = Store.instance.getState();
    if (selSearchIsOpen(state)) return undefined;
    const items = aSpeedDial.getItems(state, globalSpeedDialPath);
    const awake = dialogActive() ? items.filter(({ restsBehindDialog }) => !restsBehindDialog) : items;
    return checkSpeedDialHotkeys(event, awake, itemId);
  }

  private readonly followSequences = (event: KeyboardEvent): void => {
    this.completed = undefined;
    for (const [id, sequence] of this.sequences) {
      if (sequence.next(event)) this.completed ??= id;
    }
  };

  private readonly onKeydown = (event: KeyboardEvent): void => {
    const { completed } = this;
    // One completed while hotkeys were off must not run at a later, unrelated key.
    this.completed = undefined;
    if (event.defaultPrevented) return;
    if (!completed && this.checkSpeedDial(event)) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    const id =
      completed ?? Object.keys(this.table).find((name) => matchesKey(event, this.table[name]?.comb ?? []));
    if (id && this.isEnabled()) this.executeAction(id, event);
    // Where they do nothing here, the browser must not do something else: F5 would load the page anew, F1 open another.
    if (id || (!environment.debug && /^F[1-9]$/.test(event.key))) event.preventDefault();
  };
}

export const hotkeys = new Hotkeys();
