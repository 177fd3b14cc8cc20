import type { Component } from "vue";
import type { DateValue } from "../../../../shared/time-helper.ts";
import type { RootState } from "../../reducers/index.ts";

/** What can be done with a chip or with one of its items. Its label is plain text. */
export interface ChipAction {
  label: string;
  callback: () => unknown;
  icon?: string;
  /** What a double click on the chip does. */
  default?: true;
  available?(state: RootState): boolean;
  isEnabled?(): boolean;
}

/** One entry of the summary: an event, a note, a measurement. Label, title, value and html are markup. */
export interface SummaryItem {
  id?: string | number | null;
  /** "---" stands for never. */
  d?: DateValue | null;
  /** The moment of an event that has a time of day. */
  t?: string | null;
  time?: string | undefined;
  title?: string | null;
  text?: string;
  label?: string;
  labelDlg?: string;
  value?: string | null;
  html?: string | null;
  severity?: number;
  hrId?: string | null;
  templateVars?: object;
  actions?: readonly ChipAction[] | null;
  // biome-ignore lint/suspicious/noExplicitAny: each kind knows its own; what all have is `ItemData`
  data?: any;
}

/** What many items tell of where they come from. */
export interface ItemData {
  tag?: string | null;
  priority?: number | string;
  hrId?: string | null;
  sectionId?: string | number;
  _hrIsOpen?: boolean | null;
}

/** A small badge of the panel. Label, value, tooltip and html are markup, the title is plain text. */
export interface Chip {
  tag: string;
  label: string;
  value?: string;
  /** 0 inactive, 1 normal, 2 warning, 3 alert. */
  severity?: number;
  items: readonly SummaryItem[];
  actions: readonly ChipAction[];
  title?: string;
  tooltip?: string;
  color?: string;
  icon?: string;
  iconColor?: string;
  /** There is a detail to open; true when its dialog shows it by itself. */
  html?: string | true | null;
  /** The dialog's heading in place of the label. */
  labelDlg?: string;
  viewModelDlg?: () => Promise<{ default: Component }>;
  templateVars?: object;
}

export interface ChipOptions {
  label?: string;
  /** An empty text takes away the icon that a chip would have. */
  icon?: string;
  dateFormat?: string;
}

/** Visit templates by the tag that links them to a kind of chips. */
export interface ChipTemplates {
  readonly [linkTag: string]: { id: string; title: string }[];
}
