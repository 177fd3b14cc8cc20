/*
 * Fields for choosing among a few fixed values by stepping through them. The list class they
 * extend does the work; the classes here give it flags, choices and, for one of them, a default.
 */
import type { Title } from "../title.ts";
import { OPEN_ON_HOTKEY, type OpenMode } from "./constants.ts";
import type { Field } from "./field.ts";
import { FieldList, type ListValues } from "./field-list.ts";

/** A list that the space key and a double click switch through. */
export class FieldSwitch extends FieldList {
  static override _our = "FieldSwitch";
  /**
   * Entering the field, even an empty one, opens nothing: `openEditor` then needs `force`.
   */
  override _autoOpen: OpenMode = OPEN_ON_HOTKEY;
  override _cycleValues = true;
  override _cycleOnDblClick = true;
}

/** Crossed or not. */
export class FieldSwitchX extends FieldSwitch {
  static override _our = "FieldSwitchX";

  constructor(
    name: string,
    title: string | Title<Field> = "",
    help = "",
    values?: ListValues,
    options: FieldList["_options"] = {},
  ) {
    const cross = [
      { id: 1, label: "x" },
      { id: null, label: "" },
    ];
    // An empty array counts as no values, so it gives the cross and the blank too.
    super(name, title, help, values?.length ? values : cross, options);
  }

  /**
   * The field-editor key changes the value at once. If focus alone led here, walking through a
   * record would alter it.
   */
  override _openCustomEditor(): void {
    this._setNextValue();
  }
}

export class FieldSwitchLogical extends FieldSwitch {
  static override _our = "FieldSwitchLogical";

  constructor(name: string, title: string | Title<Field> = "", help = "") {
    super(name, title, help, [
      { id: 1, label: "áno" },
      { id: 0, label: "nie" },
    ]);
    // This is the id of "nie". `toHtml` passes over null but not 0, so a new section gets it
    // through `setValue`.
    this.setDefault(0);
  }
}

/**
 * With no default set here, an unanswered question doesn't start as "nie".
 */
export class FieldBool extends FieldSwitch {
  static override _our = "FieldBool";

  constructor(name: string, title: string | Title<Field> = "", help = "") {
    super(name, title, help, [
      { id: 1, label: "áno" },
      { id: 0, label: "nie" },
      { id: null, label: "bez určenia" },
    ]);
  }
}
