import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";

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

/** Opens the books of an insurer as he left them; `save` before anybody hears of an entry. */
export function openBooks(file: string): { books: Books; save(): void } {
  const books: Books = existsSync(file)
    ? JSON.parse(readFileSync(file, "utf8"))
    : { prescriptions: [], paid: [], symbols: {}, contacts: {}, codes: {} };
  return {
    books,
    save() {
      writeFileSync(`${file}.new`, JSON.stringify(books));
      renameSync(`${file}.new`, file);
    },
  };
}
