import { revExists } from "pouchdb-merge";
import { isMap } from "../is-map.ts";
import { StoreError } from "./store-error.ts";
import type { StoredDoc } from "./types.ts";

type Callback = (error: unknown, result?: unknown) => void;

/** What the library asks of its storage. */
export interface StorageAdapter {
  _bulkDocs(request: { docs: StoredDoc[] }, options: object, callback: Callback): void;
  _get(id: string, options: { rev?: string; latest?: boolean; ctx?: unknown }, callback: Callback): void;
  _getRevisionTree(id: string, callback: Callback): void;
}

function isAttachment(value: unknown): boolean {
  if (!isMap(value)) return false;
  const { stub, digest, data } = value;
  return stub ? typeof digest === "string" : typeof data === "string" || ArrayBuffer.isView(data);
}

function isHistory(value: unknown): boolean {
  if (!isMap(value)) return false;
  const { start, ids } = value;
  return (
    Number.isInteger(start) &&
    Array.isArray(ids) &&
    ids.length > 0 &&
    ids.every((id) => typeof id === "string")
  );
}

/**
 * The library works off what it is asked one after the other. A request on which it throws never ends, and no later
 * write to that database does, until the next start. So those requests are refused beforehand.
 */
export function refuseMalformed(database: StorageAdapter): void {
  const { _bulkDocs: write, _get: read } = database;

  database._bulkDocs = (request, options, callback) => {
    const malformed = request.docs.find(({ _attachments: attachments = {}, _revisions: revisions }) => {
      if (revisions !== undefined && !isHistory(revisions)) return true;
      return !isMap(attachments) || !Object.values(attachments).every(isAttachment);
    });
    if (!malformed) write.call(database, request, options, callback);
    else callback(new StoreError(400, "BadDocument", `${malformed._id}: malformed attachments or revisions`));
  };

  // Replication asks for what came after a revision, which a restored database may not know.
  database._get = (id, options, callback) => {
    const { rev, latest, ctx } = options;
    // With `ctx` the storage asks itself, within a transaction that another one would wait for.
    if (!rev || !latest || ctx) {
      read.call(database, id, options, callback);
      return;
    }
    database._getRevisionTree(id, (error, tree) => {
      if (error) callback(error);
      else if (revExists(tree, rev)) read.call(database, id, options, callback);
      else callback(new StoreError(404, "NotFound", "missing"));
    });
  };
}
