import type { DomElement } from "../dom.ts";
import type { MenuEntry } from "../editor-interface.ts";
import { OPEN_ON_HOTKEY, type OpenMode } from "./constants.ts";
import { Field } from "./field.ts";

/** One line shown as discs until it is revealed; the style sheet does the hiding. */
export class FieldPassword extends Field {
  static override _our = "FieldPassword";
  override _autoOpen: OpenMode = OPEN_ON_HOTKEY;

  override _openCustomEditor(): void {
    this.node?.classList.toggle("reveal");
  }

  override getContextMenu(node: DomElement): MenuEntry[] {
    const toggle = { label: "Zobraz/Skry obsah", callback: () => void node.classList.toggle("reveal") };
    return [...super.getContextMenu(node), toggle];
  }
}
