import type { IncomingMessage, ServerResponse } from "node:http";
import type { Readable } from "node:stream";
import type { ServerApp } from "../application.ts";
import type { DesignDoc, FindOptions, StoredDoc, Where } from "../db/types.ts";

/** Options that travel with an operation: from a REST call the caller's own, inside the process whatever the caller sets. */
export interface CallOptions {
  /** Header `identity`: the doctor identity in which the window works; checked against the account. */
  identity?: string;
  /** Header `spark`: the window's realtime connection. */
  sparkId?: string;
  accessToken?: { id: string; userId: string };
  /** No change watching for this write. */
  skipChanged?: boolean;
  [key: string]: unknown;
}

export type Request = IncomingMessage & {
  /** Decoded query: bracket notation gives lists and objects, values are text. */
  query: { [key: string]: unknown };
  params: { [key: string]: string };
  body?: unknown;
  accessToken?: { id: string; userId: string };
};
export type Response = ServerResponse;

/** A stored document as the models hand it out: its properties with `id`, `_id` and `_rev`. */
export type Instance<T> = T & { id: string; _id: string; _rev?: string };

/** What a hook sees; `state` is one object from "before" to "after" of the same operation. */
export interface HookContext<T> {
  app: ServerApp;
  model: Model<T>;
  options: CallOptions;
  state: { [key: string]: unknown };
  /** The whole document to be written (create, replace) or as written (after). Change it in place in "before". */
  instance?: Instance<T>;
  /** The document as it is stored before the write. */
  currentInstance?: Instance<T>;
  /** The properties that a partial update brings. Change them in place in "before". */
  data?: Partial<T> & { [key: string]: unknown };
  where?: Where;
  isNewInstance?: boolean;
}

export type Hook<T> = (ctx: HookContext<T>) => void | Promise<void>;

/** Around remote methods, the generic ones (`find`, `findById`, `create`, `replaceById`, `patchById`, `deleteById`, `deleteAll`, `__get__hrs` ...) included. */
export interface RemoteContext<T> {
  app: ServerApp;
  model: Model<T>;
  method: string;
  req: Request;
  res: Response;
  args: { [name: string]: unknown };
  options: CallOptions;
  state: { [key: string]: unknown };
  /** After the method: what will be answered. Assign to change it. */
  result?: unknown;
}
export type RemoteHook<T> = (ctx: RemoteContext<T>) => void | Promise<void>;

/** The operations of every stored model inside the process. Values of `where` compare strictly. */
export interface Model<T> {
  readonly name: string;
  readonly definition: ModelDefinition<T>;
  readonly app: ServerApp;
  find(filter?: FindOptions, options?: CallOptions): Promise<Instance<T>[]>;
  findOne(filter?: FindOptions, options?: CallOptions): Promise<Instance<T> | undefined>;
  findById(id: string, options?: CallOptions): Promise<Instance<T> | undefined>;
  create(data: Partial<T>, options?: CallOptions): Promise<Instance<T>>;
  /** Replaces when the id exists, else creates. */
  upsert(data: Partial<T> & { id?: string }, options?: CallOptions): Promise<Instance<T>>;
  /** Updates the one match or creates; more than one match fails. */
  upsertWithWhere(where: Where, data: Partial<T>, options?: CallOptions): Promise<Instance<T>>;
  replaceById(id: string, data: Partial<T>, options?: CallOptions): Promise<Instance<T>>;
  updateAttributes(id: string, data: Partial<T>, options?: CallOptions): Promise<Instance<T>>;
  /** False when there was nothing to delete. */
  deleteById(id: string, options?: CallOptions): Promise<boolean>;
  destroyAll(where?: Where, options?: CallOptions): Promise<number>;
}

export type Principal = "$everyone" | "$authenticated" | "$owner" | (string & {});

/** The last matching rule wins. Without a match any logged-in account may call. */
export interface AccessRule {
  permission: "ALLOW" | "DENY";
  /** "$everyone", "$authenticated", "$owner" (the account of that id) or the name of a REST role. */
  principal: Principal;
  /** Method names; absent means all. */
  methods?: string[];
}

export interface Relation {
  type: "hasMany";
  model: string;
  foreignKey: string;
}

/** Watches properties and tells `onChanged` what changed; see lib/rest/mixins. */
export interface ChangedMixin<T> {
  properties: (keyof T & string)[];
  /** "before": the answer goes into the save as `state.dataForAfterSave`; "after": runs once the document is stored. */
  when: "before" | "after";
  onChanged(
    change: {
      oldValues: { [id: string]: Partial<T> };
      newRecord: { [id: string]: Instance<T> };
      identity?: string;
      sparkId?: string;
    },
    ctx: HookContext<T>,
  ): unknown;
}

export type ArgSource = "path" | "query" | "body" | "wholeBody" | "header" | "any";

/** One declared argument; `parse` turns what the request holds into its type or throws. */
export interface Arg<V> {
  source: ArgSource | "request" | "response" | "options";
  required: boolean;
  default?: V;
  parse(raw: unknown, name: string): V;
}
export type Args = { [name: string]: Arg<unknown> };
export type ArgValues<A extends Args> = { [K in keyof A]: A[K] extends Arg<infer V> ? V : never };

/** Streams, buffers and files as answers; anything else is sent as JSON, undefined as 204. */
export interface FileAnswer {
  file: string | Buffer | Readable;
  type?: string;
  /** Sent as a download under this name. */
  download?: string;
  /** Runs once everything has been sent. */
  sent?(): void;
}

export interface RemoteMethod<T, A extends Args = Args> {
  /** One or more verbs and paths below the model's root ("/alter", "/:id/settings"). */
  http:
    | { verb: "get" | "post" | "put" | "patch" | "delete"; path: string }
    | { verb: string; path: string }[];
  accepts: A;
  /** Response time-out in milliseconds; answers 408. */
  timeout?: number;
  /** 200, or 204 without a result. */
  status?: number;
  handler(args: ArgValues<A>, call: { app: ServerApp; model: Model<T>; options: CallOptions }): unknown;
}

export interface ModelDefinition<T> {
  name: string;
  /** REST root below /api; none keeps the model off the network. */
  plural?: string;
  database: string;
  tag?: string;
  designDocs?: { [name: string]: DesignDoc };
  /** A missing one is refused with 422. */
  required?: (keyof T & string)[];
  /** Property that serves as the id when none is given (`stack`: date). */
  idFrom?: keyof T & string;
  /** Properties that never leave over REST (password hashes). */
  hidden?: (keyof T & string)[];
  /** Generic routes that exist; absent means all. */
  generic?: string[];
  access?: AccessRule[];
  relations?: { [name: string]: Relation };
  changed?: ChangedMixin<T>;
  timeStampOnChange?: boolean;
  hooks?: { beforeSave?: Hook<T>; afterSave?: Hook<T>; beforeDelete?: Hook<T>; afterDelete?: Hook<T> };
  remoteHooks?: { before?: { [method: string]: RemoteHook<T> }; after?: { [method: string]: RemoteHook<T> } };
  // biome-ignore lint/suspicious/noExplicitAny: each method keeps its own argument types
  methods?: { [name: string]: RemoteMethod<T, any> };
  /** Operations inside the process, bound to the model: `app.models.sequence.getNextSequence(...)`. */
  operations?(model: Model<T>): object;
}

export type { DesignDoc, FindOptions, ServerApp, StoredDoc, Where };
