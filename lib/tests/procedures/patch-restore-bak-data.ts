/*
 * Puts "bak_data" back as the content of a record that is empty, and reports empty records without
 * such a copy as "non".
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { isEmpty } from "../content.ts";
import { timestamp } from "../report.ts";
import type { Procedure } from "../types.ts";

/** Records that were emptied by mistake get the last content back that a window had sent. */
export const patchRestoreBakData = (): Procedure => ({
  headers: ["patch", "code/hrId", "summary", "user", "state", "ts", "data"],
  memo: {},
  testProc(record, queue) {
    // Content that is there now is not overwritten by the copy.
    if (!isEmpty(record)) return;
    const { _id, code, summary, u, state } = record;
    const data = (record["bak_data"] ?? {}) as DekurzJSON;
    const keys = Object.keys(data);
    const cells = [`${code}/${_id}`, summary, u, state, timestamp(record), keys.join(",")];
    queue.addMessage([keys.length > 0 ? "restorable" : "non", ...cells.map(escapeHtml)]);
    // bak_data itself stays in the record.
    if (keys.length > 0) queue.update({ ...record, data });
  },
});
