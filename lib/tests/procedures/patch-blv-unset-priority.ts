/*
 * Clears the mark of unread laboratory results in the "b-lv" sections of a record and reports one
 * row for the record, however many sections had it.
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import { timeText } from "../report.ts";
import type { Procedure } from "../types.ts";

/** New laboratory results come with it. */
const UNREAD = 20;

export const patchBLVUnsetPriority = (): Procedure => ({
  headers: ["meno pacienta", "kód pacienta", "dátum dekurzu", "zmena"],
  async testProc(record, queue, patients) {
    const unread = (record.data?.["b-lv"] ?? []).filter(({ props }) => props?.priority === UNREAD);
    if (unread.length === 0) return;
    // These are the record's own objects, so the change is already in it when it is queued below.
    for (const { props } of unread) Object.assign(props, { priority: null });
    const [patient] = record.patientId ? await patients.fetchAllDocs([record.patientId]) : [];
    const cells = [patient?.["lastName"], record.code, timeText(record.time)];
    queue.addMessage([...cells.map(escapeHtml), "=> B-LV prečítané"]);
    queue.update(record);
  },
});
