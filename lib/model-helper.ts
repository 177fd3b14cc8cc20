import { Readable } from "node:stream";
import type { AllDocsResult, Callback } from "./db/client.ts";
import * as client from "./db/client.ts";
import type { BulkResult, StoredDoc, ViewOptions, ViewResult } from "./db/types.ts";
import type { ModelDefinition } from "./rest/types.ts";

/**
 * Reads and writes below the models' own operations: views, whole databases, bulk writes. No hooks run and no
 * turns are kept.
 */

// biome-ignore lint/suspicious/noExplicitAny: models of all types
type AnyModel = { name: string; definition: ModelDefinition<any> };

export interface StreamedDoc<T = StoredDoc> {
  id: string;
  /** Without `_id` and `_rev`. */
  data: T;
}

export function getDbNameFromModel({ name, definition }: AnyModel): string {
  if (!definition.database) throw new Error(`${name} is not stored`);
  return definition.database;
}

/** A view of the design document that bears the model's name. */
export function queryView(
  model: AnyModel,
  view: string,
  options: ViewOptions,
  cb: Callback<ViewResult>,
): void {
  client.queryView(getDbNameFromModel(model), model.name, view, options, cb);
}

export function pQueryView(model: AnyModel, view: string, options: ViewOptions = {}): Promise<ViewResult> {
  return client.queryView(getDbNameFromModel(model), model.name, view, options);
}

export function allDocs(model: AnyModel, options: ViewOptions, cb: Callback<AllDocsResult>): void {
  client.allDocs(getDbNameFromModel(model), options, cb);
}

export function pAllDocs(model: AnyModel, options?: ViewOptions): Promise<AllDocsResult> {
  return client.pAllDocs(getDbNameFromModel(model), options);
}

export function pAllJson(model: AnyModel, ids: string[]): Promise<(Buffer | undefined)[]> {
  return client.pAllJson(getDbNameFromModel(model), ids);
}

export function allDocsByChunks(
  model: AnyModel,
  filter: ViewOptions,
  chunkSize: number,
  onPage: (error: null, page: AllDocsResult) => unknown,
): Promise<number> {
  return client.allDocsByChunks(getDbNameFromModel(model), filter, chunkSize, onPage);
}

export function bulkUpsert(model: AnyModel, docsMap: { [id: string]: object }, cb: Callback): void {
  client.bulkUpsert(getDbNameFromModel(model), docsMap, cb);
}

export function pBulkUpsert(model: AnyModel, docsMap: { [id: string]: object }): Promise<void> {
  return client.pBulkUpsert(getDbNameFromModel(model), docsMap);
}

export function pBulkDocs(model: AnyModel, docs: object[]): Promise<BulkResult[]> {
  return client.pBulkDocs(getDbNameFromModel(model), docs);
}

/**
 * All documents of a model in the order of their ids, one by one or a list for each page that was read. Reads the
 * next page only when the last one is consumed, so that a whole practice never lies in memory.
 */
export function streamModels<T = StoredDoc>(
  model: AnyModel,
  limit: number,
  inBatch = false,
  test: (doc: StoredDoc) => boolean = () => true,
): Readable {
  const { tag } = model.definition;
  let isReading = false;
  let goOn = (): void => {};

  const pushPage = async (_error: null, { rows }: AllDocsResult): Promise<void> => {
    const items = rows.flatMap(({ id, doc }): StreamedDoc<T>[] => {
      if (!doc || id.startsWith("_design/") || doc.loopbackModel !== tag || !test(doc)) return [];
      const { _id, _rev, ...data } = doc;
      return [{ id, data: data as T }];
    });
    for (const item of inBatch ? [items] : items) {
      if (stream.destroyed) throw new Error("nobody reads any more");
      if (stream.push(item)) continue;
      await new Promise<void>((resolve) => {
        goOn = resolve;
      });
    }
  };

  const stream = new Readable({
    objectMode: true,
    highWaterMark: 1,
    read() {
      goOn();
      if (isReading) return;
      isReading = true;
      allDocsByChunks(model, {}, limit, pushPage).then(
        () => stream.push(null),
        (error) => stream.destroy(error),
      );
    },
    destroy(error, done) {
      goOn();
      done(error);
    },
  });
  return stream;
}
