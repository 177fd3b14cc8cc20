import { openBooks } from "../stand-in.ts";

/** A prescription that an insurer has registered. */
export interface Registered {
  barcode: string;
  /** The login by which it came. */
  username: string;
  // biome-ignore lint/suspicious/noExplicitAny: as the description has it
  record: any;
  isCancelled?: true;
}

/** What an insurer has written down. */
export interface Books {
  prescriptions: Registered[];
  /** Who has paid, by birth number; until then he owes. */
  paid: string[];
  /** Payments that wait, by birth number. */
  symbols: { [birthNumber: string]: string };
  contacts: { [birthNumber: string]: unknown };
  /** The last code sent by SMS, by birth number. */
  codes: { [birthNumber: string]: string };
}

export const openInsurerBooks = (file: string) =>
  openBooks<Books>(file, { prescriptions: [], paid: [], symbols: {}, contacts: {}, codes: {} });
