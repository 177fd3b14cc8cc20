import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { matchesKey } from "../../libs/keys.ts";
import { provideActionDropdownState } from "../../libs/ui-state.ts";
import "./action-dropdown.css";

export interface DropdownEntry {
  label: string;
  id?: string;
  keyShortcut?: string;
  /** Exactly false keeps the list open. */
  callback?: (event?: Event) => unknown;
}

/** A list of actions at an element: arrows choose, Enter runs, Escape closes. */
class ActionDropdown {
  private list: HTMLElement | undefined;
  private entries: readonly DropdownEntry[] = [];
  private selected = 0;
  private opener: HTMLElement | null = null;

  open(node: HTMLElement, entries: readonly DropdownEntry[]): void {
    this.closeDropdown();
    this.entries = entries;
    this.opener = document.activeElement as HTMLElement | null;
    const list = document.createElement("ul");
    list.className = "actions-dropdown";
    list.setAttribute("role", "menu");
    list.tabIndex = -1;
    for (const [index, { label, keyShortcut }] of entries.entries()) {
      const row = document.createElement("li");
      row.setAttribute("role", "menuitem");
      row.textContent = label;
      if (keyShortcut) row.append(Object.assign(document.createElement("kbd"), { textContent: keyShortcut }));
      row.onmousemove = () => this.select(index);
      row.onclick = (event) => this.run(index, event);
      list.append(row);
    }
    document.body.append(list);
    this.list = list;
    this.place(node, list);
    this.select(0);
    list.focus();
    list.addEventListener("keydown", this.onKeydown);
    list.addEventListener("focusout", () => this.closeDropdown());
  }

  isOpen(): boolean {
    return this.list !== undefined;
  }

  closeDropdown(): void {
    const { list } = this;
    this.list = undefined;
    list?.remove();
  }

  selectItem(id: string): void {
    this.select(this.entries.findIndex((entry) => (entry.id ?? entry.label) === id));
  }

  private place(node: HTMLElement, list: HTMLElement): void {
    const anchor = node.getBoundingClientRect();
    const left = Math.min(anchor.left, window.innerWidth - list.offsetWidth - 8);
    const fitsBelow = anchor.bottom + list.offsetHeight < window.innerHeight;
    list.style.left = `${Math.max(8, left)}px`;
    list.style.top = `${fitsBelow ? anchor.bottom + 2 : Math.max(8, anchor.top - list.offsetHeight - 2)}px`;
  }

  private select(index: number): void {
    const rows = [...(this.list?.children ?? [])];
    if (!rows[index]) return;
    this.selected = index;
    for (const [place, row] of rows.entries()) row.classList.toggle("selected", place === index);
    rows[index].scrollIntoView({ block: "nearest" });
  }

  private run(index: number, event: Event): void {
    const { callback } = this.entries[index] ?? {};
    const { opener } = this;
    if (callback?.(event) === false) return;
    this.closeDropdown();
    if (document.activeElement === document.body) opener?.focus();
  }

  private readonly onKeydown = (event: KeyboardEvent): void => {
    const last = this.entries.length - 1;
    const shortcut = this.entries.findIndex(
      ({ keyShortcut }) => keyShortcut !== undefined && matchesKey(event, keyShortcut),
    );
    if (shortcut >= 0) this.run(shortcut, event);
    else if (matchesKey(event, hotkeyMap.focusNext))
      this.select(this.selected === last ? 0 : this.selected + 1);
    else if (matchesKey(event, hotkeyMap.focusPrev))
      this.select(this.selected === 0 ? last : this.selected - 1);
    else if (matchesKey(event, hotkeyMap.enter)) this.run(this.selected, event);
    else if (matchesKey(event, hotkeyMap.esc)) {
      const { opener } = this;
      this.closeDropdown();
      opener?.focus();
    } else if (event.key !== "Tab") return;
    event.preventDefault();
    event.stopPropagation();
  };
}

export const actionDropdown = new ActionDropdown();
provideActionDropdownState(() => actionDropdown.isOpen());
