/** What the search of the data server finds, and how windows show it. */

/** A result of the search. Code lists are published as such items, so a stored item is one as it stands. */
export interface SearchItem {
  /** The id of the source, which is also the class that a search field accepts. */
  sourceId: string;
  classId: string;
  /** "<list>/<code>"; for patients the id of their document. */
  itemId: string;
  displayName: string;
  displaySubtitle?: string;
  displayCode1?: string;
  displayCode2?: string;
  /** CSS class of the second code. */
  code2css?: string;
  displayDesc1?: string;
  displayDesc2?: string;
  /** Present when the class has a line of properties. */
  displayProps?: { [name: string]: unknown };
  /** What a record keeps of the chosen item. */
  payloadSlim: PayloadSlim;
  disabled?: boolean;
  _cssClass?: string;
  /** The appointment behind an item of the calendar. */
  itemData?: object;
}

export interface PayloadSlim {
  ids: { [name: string]: string | number | null | undefined };
  props: { [name: string]: unknown } | null;
}

export interface SearchResult {
  items: SearchItem[];
  /** False when the limit cut the list. */
  sources: { src: string; all: boolean }[];
  /** Texts shown above the results. */
  queryInfo: string[];
  error?: string;
}

export type TextOrMap = string | { readonly [value: string]: string };

/** How one value of a result is shown. */
export interface Field {
  label?: string | false;
  /** ":" and the name of an icon, in place of the label. */
  labelIcon?: string;
  /** A heading above the field; false draws a line there. */
  labelAbove?: string | boolean;
  default?: unknown;
  format?: "date" | "date-time" | "YesNo";
  labelYes?: string;
  labelNo?: string;
  mapValue?: TextOrMap;
  /** For the text that a pointer over the value shows. */
  mapValueHover?: TextOrMap;
  cssClass?: TextOrMap;
  data?: { plugin: "comment" };
}

/** The shown properties of an item: none, all of them, or the named ones in their order. */
export type Rendering = boolean | { title?: string; positions: string[]; fields: { [path: string]: Field } };

export interface ClassOptions {
  /** The line under the name of a result. */
  props: Rendering;
  /** The window "Informácie". */
  detail: Rendering;
}

/** Of all classes; false where nothing is shown. */
export type ClassOptionsById = { [classId: string]: ClassOptions | false };
