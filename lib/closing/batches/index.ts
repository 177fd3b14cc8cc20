import type { BatchRun, LogBulkBuilder, RecordBulkBuilder } from "../types.ts";
import { BulkBuilder751a } from "./751a.ts";
import { BulkBuilder753a } from "./753a.ts";

/** The batch kinds: those made from visit records by their month context, those from logs by their batch type. */

type Kinds<Builder> = { readonly [id: string]: (new (run: BatchRun) => Builder) | undefined };

export const recordBatches: Kinds<RecordBulkBuilder> = {
  "751a": BulkBuilder751a,
  "753a": BulkBuilder753a,
};

export const logBatches: Kinds<LogBulkBuilder> = {};
