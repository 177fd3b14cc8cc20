import { Field } from "./field.ts";

/** Holds nothing; gives a section without fields a place for the caret, from which its actions open. */
export class FieldAction extends Field {
  static override _our = "FieldAction";
  override _allowUserOverride: boolean | undefined = false;
}
