/*
 * Moves the focus within a given list of elements by key press. Both listeners sit on the
 * document, so nothing happens before `activate`, and a key counts only while one of the members
 * itself has the focus. The key is tried first as a configured move, then as a letter of the text
 * search. Either gives an index, which `focusNodeAtIndex` turns into focus. `focusedIndex` also
 * follows focus that came by mouse or script.
 */
import { hotkeyMap } from "../configs/hotkey-map.ts";
import { matchesKey } from "../libs/keys.ts";
import { actionDropdownActive } from "../libs/ui-state.ts";

export interface FocusGroupOptions {
  members?: readonly HTMLElement[];
  /** From the last member on to the first. */
  wrap?: boolean;
  /** Letters move to the first member whose text begins with them. */
  stringSearch?: boolean;
  /** Combinations; without one, its move is off. */
  keybindings?: Partial<Record<"next" | "prev" | "first" | "last" | "pageUp" | "pageDown", string>>;
}

const pageSize = 10;
const searchPause = 800;
/**
 * Spaces and punctuation go, because the search takes letters alone: "Nová karta-2" is compared as
 * "novákarta2".
 */
const textOf = (element: HTMLElement): string =>
  (element.dataset["focusGroupText"] ?? element.textContent ?? "")
    .replace(/[^\p{L}\p{N}_]/gu, "")
    .toLowerCase();

/** Makes a list of elements one stop of the keyboard: arrows move the focus among them. */
export class FocusGroup {
  focusedIndex = -1;
  private members: HTMLElement[];
  private readonly options: FocusGroupOptions;
  private searched = "";
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(options: FocusGroupOptions = {}) {
    // Given options replace the defaults whole. Whoever passes `keybindings` with `first` alone
    // has to name `next` and `prev` too, or these moves are off.
    this.options = { keybindings: { next: hotkeyMap.focusNext, prev: hotkeyMap.focusPrev }, ...options };
    this.members = [...(options.members ?? [])];
  }

  activate(): this {
    document.addEventListener("keydown", this.onKeydown);
    document.addEventListener("focusin", this.onFocus);
    return this;
  }

  deactivate(): void {
    document.removeEventListener("keydown", this.onKeydown);
    document.removeEventListener("focusin", this.onFocus);
    clearTimeout(this.timer);
  }

  getMembers(): readonly HTMLElement[] {
    return this.members;
  }

  setMembers(members: Iterable<HTMLElement>): void {
    this.members = [...members];
  }

  focusNodeAtIndex(index: number): void {
    const member = this.members[index];
    if (!member) return;
    this.focusedIndex = index;
    member.focus();
  }

  /**
   * A field with an arrow function, so that `deactivate` removes the very function that `activate`
   * added.
   */
  private readonly onFocus = (event: FocusEvent): void => {
    const index = this.members.indexOf(event.target as HTMLElement);
    if (index >= 0) this.focusedIndex = index;
  };

  private readonly onKeydown = (event: KeyboardEvent): void => {
    const index = this.members.indexOf(document.activeElement as HTMLElement);
    if (index < 0 || event.defaultPrevented || actionDropdownActive()) return;
    const target = this.target(event, index) ?? this.search(event);
    if (target === undefined || target < 0) return;
    event.preventDefault();
    event.stopPropagation();
    this.focusNodeAtIndex(target);
  };

  private target(event: KeyboardEvent, index: number): number | undefined {
    const last = this.members.length - 1;
    const keys = this.options.keybindings ?? {};
    const is = (name: keyof typeof keys): boolean =>
      Boolean(keys[name] && matchesKey(event, keys[name] as string));
    // At the end without `wrap` the same index comes back, not undefined: the key is still used up
    // and doesn't scroll the page.
    if (is("next")) return index < last ? index + 1 : this.options.wrap ? 0 : index;
    if (is("prev")) return index > 0 ? index - 1 : this.options.wrap ? last : index;
    if (is("first")) return 0;
    if (is("last")) return last;
    if (is("pageUp")) return Math.max(0, index - pageSize);
    // Stops at the ends: with 15 members, index 8 leads to 14, and `pageUp` from 4 leads to 0.
    if (is("pageDown")) return Math.min(last, index + pageSize);
    return undefined;
  }

  private search(event: KeyboardEvent): number | undefined {
    const isLetter = event.key.length === 1 && /\p{L}/u.test(event.key);
    if (!this.options.stringSearch || !isLetter || event.ctrlKey || event.altKey || event.metaKey)
      return undefined;
    clearTimeout(this.timer);
    // Every further letter starts the pause anew, so "n", "o" typed quickly look for "no".
    this.timer = setTimeout(() => {
      this.searched = "";
    }, searchPause);
    this.searched += event.key.toLowerCase();
    return this.members.findIndex((member) => textOf(member).startsWith(this.searched));
  }
}
