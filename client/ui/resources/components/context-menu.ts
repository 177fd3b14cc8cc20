import { Dropdown } from "../../../../lib/qzeditors/dropdown.ts";
import { givesWay } from "../../libs/keep-writing.ts";
import { iconHtml } from "../elements/icon-html.ts";
import { combinationHtml } from "../hotkeys/combination-html.ts";
import "../../../../lib/qzeditors/styles/dropdown.css";
import "./action-dropdown.css";

export interface ContextMenuEntry {
  /** Markup: plain values in it have to be escaped. */
  label: string;
  icon?: string;
  iconClass?: string;
  /** Only shown: the key itself works without the menu. */
  keyShortcut?: string;
  callback?: () => unknown;
}

const keyOf = ({ label, icon, iconClass, keyShortcut }: ContextMenuEntry): string =>
  (icon ? iconHtml(icon, `tiny ${iconClass ?? ""}`.trim()) : "") +
  `<span class="label">${label}</span>` +
  (keyShortcut ? ` <span class="keys">${combinationHtml(keyShortcut)}</span>` : "");

/** What can be done with the thing under the pointer. */
class ContextMenu {
  readonly dropdown: Dropdown<ContextMenuEntry>;
  private options: { onOpen?: () => void; onClose?: () => void } = {};
  private stopListening: AbortController | undefined;

  constructor() {
    this.dropdown = new Dropdown<ContextMenuEntry>({
      cssClass: "context-menu",
      reopen: true,
      closeOnEsc: true,
      closeOnOutsideClick: true,
      hearsKeysFirst: true,
      keyHandler: givesWay,
      onOpen: () => this.options.onOpen?.(),
      onClose: () => {
        this.stopListening?.abort();
        this.options.onClose?.();
      },
      onSelect: (entry) => {
        this.dropdown.close();
        entry.callback?.();
      },
    });
  }

  /** At a position of the page. */
  open(
    entries: readonly ContextMenuEntry[],
    x: number,
    y: number,
    options: ContextMenu["options"] = {},
  ): void {
    this.dropdown.close();
    this.options = options;
    this.dropdown.setItems(entries.map((entry) => ({ key: keyOf(entry), value: entry })));
    // A field's menu stands at its lower edge.
    const owner = document.elementFromPoint(x - scrollX, y - scrollY - 1);
    this.dropdown.open(null, { left: x, top: y });
    if (!this.dropdown.isOpen()) return;
    this.stopListening = new AbortController();
    const { signal } = this.stopListening;
    // What it belongs to moves away. A calendar beside it that has just loaded, and scrolls to the hour, takes no menu along.
    const onScroll = ({ target }: Event): void => {
      if ((target as Node).contains(owner)) this.dropdown.close();
    };
    addEventListener("scroll", onScroll, { signal, capture: true });
  }
}

export const contextMenu = new ContextMenu();
