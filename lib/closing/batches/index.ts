import type { BatchRun, LogBulkBuilder, RecordBulkBuilder } from "../types.ts";
import { Bulk748nBuilder } from "./748n.ts";
import { BulkBuilder751a } from "./751a.ts";
import { BulkBuilder753a } from "./753a.ts";
import { BulkBuilder799a } from "./799a.ts";
import { BulkSocPoistBuilder } from "./soc-poist.ts";

/** The batch kinds: those made from visit records by their month context, those from logs by their batch type. */

type Kinds<Builder> = { readonly [id: string]: (new (run: BatchRun) => Builder) | undefined };

export const recordBatches: Kinds<RecordBulkBuilder> = {
  "751a": BulkBuilder751a,
  "753a": BulkBuilder753a,
  "soc-poist": BulkSocPoistBuilder,
};

export const logBatches: Kinds<LogBulkBuilder> = {
  "748n": Bulk748nBuilder,
  "799a": BulkBuilder799a,
};
