import type { InlineGrid } from "./grid.ts";

/** A choice in a message; picking it sends a frame whose `msg` is the code. */
export interface UiMessageAction {
  code: string;
  title: string;
  /** `_confirm` (true or a question) asks first, `_input` asks for an SMS code or contact details. */
  payload?: {
    _confirm?: true | string;
    _input?: "sms_code" | "contact_details";
    [key: string]: unknown;
  };
}

/** A file offered by a message: an address, a download of the data server, or the content itself. */
export interface UiMessageDownload {
  url?: string;
  fnUrl?: string;
  /** Base64. */
  content?: string;
  fn?: string;
  /** Folder below the user's Documents. */
  prefix?: string;
  /** The desktop stores and opens it. */
  pdf?: boolean;
}

/** What the user interface shows to the user, and what opening it does. */
export interface UiMessagePayload {
  /** A listed message with the same id is replaced. */
  id?: string | number;
  /** `true` removes the listed message with this id. */
  text?: string | true;
  /** 0 information, 1 advice, 5 warning, 10 important. */
  severity?: number;
  from?: string;
  when?: string | Date;
  /** A later START of the same process removes the message. */
  processId?: string | null;
  /** Ids of the patient and the visit record that it is about. */
  patient?: string;
  /** His name, for windows that have not loaded him. */
  patientName?: string;
  session?: string;
  user?: unknown;
  html?: string;
  view?: string;
  browser?: string;
  download?: UiMessageDownload;
  data?: unknown;
  grid?: InlineGrid | true;
  search?: string;
  section?: string;
  field?: string;
  actions?: UiMessageAction[];
  dialog?: { body?: string; hasCancel?: boolean; only?: boolean; [property: string]: unknown } | true;
  autoOpen?: boolean;
  /** Milliseconds after which the receiver removes it. */
  autoremove?: number;
  /** Only in the place of a listed one: who has deleted that does not get it. */
  refresh?: boolean;
  /** Sent back when the user deletes it, as a choice is. */
  onDelete?: Pick<UiMessageAction, "code" | "payload">;
  /** It concerns the user whoever is open: the next patient does not clear it. */
  stays?: boolean;
  /** It goes by itself with the visit that it names: that has to be corrected and closed. */
  untilClosed?: boolean;
  /** Wanted delivery mode: 0 all windows, 1 the emitter, 2 all others, 3 those of the emitter's identity. */
  limitTo?: number;
  modal?: boolean;
  dropdown?: unknown[];
}
