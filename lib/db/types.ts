/** A document as the databases hold it. */
export interface StoredDoc {
  _id: string;
  _rev?: string;
  _deleted?: boolean;
  loopbackModel?: string;
  [key: string]: unknown;
}

export interface ViewOptions {
  key?: unknown;
  keys?: unknown[];
  startkey?: unknown;
  endkey?: unknown;
  include_docs?: boolean;
  limit?: number;
  skip?: number;
  descending?: boolean;
  stale?: string;
  group?: boolean;
  reduce?: boolean;
}

export interface ViewRow<D = StoredDoc, V = unknown> {
  id: string;
  key: unknown;
  value: V;
  doc?: D;
  error?: string;
}

export interface ViewResult<D = StoredDoc, V = unknown> {
  total_rows: number;
  offset: number;
  rows: ViewRow<D, V>[];
}

export interface BulkResult {
  id: string;
  rev?: string;
  ok?: boolean;
  /** Set when the document was refused; a text from remote servers, else true. */
  error?: string | boolean;
  status?: number;
  name?: string;
  message?: string;
}

/** Map functions are texts: the database server, a remote cluster and the browser run them too. */
export interface DesignDoc {
  views: { [view: string]: { map: string; reduce?: string } };
}

/** What the store needs to know of a model. */
export interface ModelSource {
  /** The model's name: its design document bears it. */
  name: string;
  database: string;
  /** The tag in `loopbackModel`; none for models read by id or as a whole database. */
  tag?: string;
  designDocs?: { [name: string]: DesignDoc };
}

export type Where = { [field: string]: unknown };

export interface FindOptions {
  where?: Where;
  /** No limit unless one is given. */
  limit?: number | null;
  fields?: string[];
  /** Values of a REST query are text: "25" also finds a stored number 25. Calls in the process compare strictly. */
  textValues?: boolean;
}

/**
 * The store under the models: one connector for all of them, over the open databases of this process
 * or over a CouchDB-compatible server.
 */
export interface Connector {
  /** Stores a new document with the model's tag; makes a UUID when no id is given. Fails (status 409) when the id exists. */
  create(model: ModelSource, data: object): Promise<StoredDoc>;
  /** The document, or undefined when it is missing or removed. Not limited to the model's tag. */
  findById(model: ModelSource, id: string): Promise<StoredDoc | undefined>;
  /** Documents of the model's tag that meet all conditions; a `where` that is not understood fails. */
  find(model: ModelSource, options?: FindOptions): Promise<StoredDoc[]>;
  /** Writes the whole document over the current revision (or over `_rev`, when the data carries one: conflict 409). Keeps the tag. */
  replace(model: ModelSource, id: string, data: object): Promise<StoredDoc>;
  /**
   * Lays the given properties over the stored document, retried on a conflict. Undefined when it does not exist. With a
   * revision, only over that one: conflict 409.
   */
  patch(model: ModelSource, id: string, data: object, revision?: string): Promise<StoredDoc | undefined>;
  /** False when there was nothing to remove. */
  remove(model: ModelSource, id: string): Promise<boolean>;
  /**
   * Count of removed documents. Without `where` all of the model's tag go; an empty one fails, as does one that asks
   * for nothing but missing fields.
   */
  removeAll(model: ModelSource, where: Where | undefined, textValues?: boolean): Promise<number>;
  /** Makes the models' databases where missing and brings their design documents up to the definitions; changed views are built. */
  autoupdate(models: readonly ModelSource[]): Promise<void>;
  /** True when `autoupdate` would change nothing. */
  isActual(models: readonly ModelSource[]): Promise<boolean>;
}
