import { htmlToText } from "../../../shared/html-text.ts";

/** The text that the user typed into an element whose HTML this is. */
export function typedText(html: string): string {
  return htmlToText(html).trim();
}
