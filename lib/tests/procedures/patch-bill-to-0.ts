/*
 * Gives records with the insurer 0 the one that their patient has now; unless exactly one patient
 * is found, the record is reported but left as it is.
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import { sameText } from "../../../shared/scalar.ts";
import type { Procedure, StoredHr } from "../types.ts";

export const patchBillTo0 = (): Procedure => ({
  headers: ["result", "id"],
  async testProc(record, queue, patients) {
    // The number 0 counts as well as the text.
    if (!sameText(record.billTo, "0")) return;
    const found = record.patientId ? await patients.fetchAllDocs([record.patientId]) : [];
    if (found.length !== 1) {
      queue.addMessage(["missing patient!", record._id]);
      return;
    }
    const billTo = found[0]?.["billTo"] as StoredHr["billTo"];
    queue.addMessage([`billTo:${escapeHtml(record.billTo)} -> ${escapeHtml(billTo)}`, record._id]);
    queue.update({ ...record, billTo });
  },
});
