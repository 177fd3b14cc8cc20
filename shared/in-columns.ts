/**
 * Laboratories set tables with blanks, as the germs of a culture beside one another. Their columns stand only in letters
 * of one width.
 */
import { htmlToExactText } from "./html-text.ts";

/** Of several lines is all that may be a table. */
export const hasColumns = (html: unknown): boolean => htmlToExactText(html).includes("\n");

/** Sentences have no such gaps. */
export const isRow = (line: string): boolean => /\S(?:\t|[^\S\n]{3,})\S/.test(line);

const columnsStart = '<span style="font-family: monospace; white-space: pre-wrap">';
export const columnsEnd = "</span>";

/** For places that know nothing of records, as a text into which it is inserted: it brings its letters along. */
export const inColumns = (html: string): string => `${columnsStart}${html}${columnsEnd}`;

export const endsInColumns = (html: string): boolean =>
  html.endsWith(columnsEnd) && html.lastIndexOf(columnsStart) === html.lastIndexOf("<span");
