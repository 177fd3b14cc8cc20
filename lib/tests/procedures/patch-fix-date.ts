/*
 * Rewrites dates that were stored as the engine's own text to ISO form, wherever a "propValue"
 * stands in a record, with one update per record.
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import { walk } from "../content.ts";
import type { Procedure } from "../types.ts";

/** "Thu Mar 05 2026 08:10:00 GMT+0100". The engine would also read a date out of "Paralen 500". */
const DATE_TEXT = /^(?:Mon|Tue|Wed|Thu|Fri|Sat|Sun)\w*,? /;

export const patchFixDate = (): Procedure => ({
  headers: ["result", "id"],
  testProc(record, queue) {
    let isChanged = false;
    walk(record.data, (name, value, path, holder) => {
      if (name !== "propValue" || typeof value !== "string" || !DATE_TEXT.test(value)) return;
      const date = new Date(value);
      // "Thu raz" passes the pattern but is no date: it is reported and stays.
      if (Number.isNaN(date.getTime())) {
        queue.addMessage(["neplatny datum", record._id]);
        return;
      }
      // holder is part of the record, so this changes it in place.
      holder[name] = date.toISOString();
      queue.addMessage([escapeHtml([...path, name].join("/")), record._id]);
      isChanged = true;
    });
    if (isChanged) queue.update(record);
  },
});
