import { OPEN_ON_HOTKEY } from "./constants.ts";
import { Field } from "./field.ts";

/** One line shown as discs until it is revealed; the style sheet does the hiding. */
export class FieldPassword extends Field {
  static override _our = "FieldPassword";
  override _autoOpen = OPEN_ON_HOTKEY as Field["_autoOpen"];

  override _openCustomEditor(): void {
    this.node?.classList.toggle("reveal");
  }
}
