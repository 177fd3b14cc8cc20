import { isEmpty } from "../content.ts";
import type { Procedure } from "../types.ts";

export const patchRemoveEmptyDekurz = (): Procedure => ({
  headers: ["result", "id"],
  testProc(record, queue) {
    if (!isEmpty(record)) return;
    queue.addMessage([`empty dekurz.${record.state ? "UZATVORENY!" : ""}`, record._id]);
    queue.remove(record);
  },
});
