import { isEmpty } from "../content.ts";
import type { Procedure } from "../types.ts";

export const patchRemoveEmptyDekurz = (): Procedure => ({
  headers: ["result", "id"],
  testProc(record, queue) {
    // A title says something too, and content that was lost can still come back.
    const { summary, bak_data: lost } = record as typeof record & { bak_data?: object };
    if (!isEmpty(record) || summary?.trim() || Object.keys(lost ?? {}).length > 0) return;
    queue.addMessage([`empty dekurz.${record.state ? "UZATVORENY!" : ""}`, record._id]);
    queue.remove(record);
  },
});
