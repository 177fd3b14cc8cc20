import type { IncomingMessage, ServerResponse } from "node:http";
import type { ServerApp } from "../application.ts";
import type { DesignDoc, FindOptions, StoredDoc, Where } from "../db/types.ts";
import type { Args, ArgValues } from "./args.ts";

/** Options that travel with an operation: from a REST call the caller's own, inside the process whatever the caller sets. */
export interface CallOptions {
  /** Header `identity`: the doctor identity in which the window works; checked against the account. */
  identity?: string;
  /** Header `spark`: the window's realtime connection. */
  sparkId?: string;
  accessToken?: { id: string; userId: string };
  /** No change watching for this write. */
  skipChanged?: boolean;
  /** A new document keeps the `ts` that it brings: it was stored before, elsewhere or under another id. */
  keepsTimeStamp?: boolean;
  /** Header `if-match`: the revision that a window has read. An update of another one is refused (409). */
  ifMatch?: string;
  /** Refuse a replacement (409) when the data's `_rev` is not the stored one; else the last writer wins. */
  checkRevision?: boolean;
  /** Values of `where` are text, as a query holds them: "25" also finds a stored 25. */
  textValues?: boolean;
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
  /** The document as it is stored before the write or the delete by id. */
  currentInstance?: Instance<T>;
  /** The properties that a partial update brings. Change them in place in "before". */
  data?: Partial<T> & { [key: string]: unknown };
  /** Of a delete: `{ id }` for one document; absent when everything goes. */
  where?: Where;
  isNewInstance?: boolean;
}

export type Hook<T> = (ctx: HookContext<T>) => void | Promise<void>;

/**
 * Around remote methods: the model's own by name, the generic ones `find`, `findById`, `create`, `replaceOrCreate`,
 * `replaceById`, `patchOrCreate`, `patchById`, `deleteById`, `deleteAll`, and for a relation `hrs` `__get__hrs`,
 * `__findById__hrs`, `__create__hrs`, `__updateById__hrs`, `__destroyById__hrs`, `__delete__hrs`.
 */
export interface RemoteContext {
  app: ServerApp;
  method: string;
  req: Request;
  res: Response;
  /** By name; the sent document of the generic methods is `data`, the ids are `id` and (relations) `fk`. */
  args: { [name: string]: unknown };
  options: CallOptions;
  state: { [key: string]: unknown };
  /** After the method: what will be answered. Assign to change it. */
  result?: unknown;
}
export type RemoteHook = (ctx: RemoteContext) => void | Promise<void>;

/** The operations of every stored model inside the process. Values of `where` compare strictly. */
export interface Model<T> {
  readonly name: string;
  readonly definition: ModelDefinition<T>;
  readonly app: ServerApp;
  find(filter?: FindOptions, options?: CallOptions): Promise<Instance<T>[]>;
  findOne(filter?: FindOptions, options?: CallOptions): Promise<Instance<T> | undefined>;
  findById(id: string, options?: CallOptions): Promise<Instance<T> | undefined>;
  /** As `findById`, but a missing document is an error (404). */
  getById(id: string, options?: CallOptions): Promise<Instance<T>>;
  create(data: Partial<T> & { id?: string }, options?: CallOptions): Promise<Instance<T>>;
  /** Replaces when the id exists, else creates. */
  upsert(data: Partial<T> & { id?: string }, options?: CallOptions): Promise<Instance<T>>;
  /** Updates the one match or creates; more than one match fails. */
  upsertWithWhere(where: Where, data: Partial<T>, options?: CallOptions): Promise<Instance<T>>;
  replaceById(id: string, data: Partial<T>, options?: CallOptions): Promise<Instance<T>>;
  /** Lays the given properties over the stored document. */
  updateAttributes(id: string, data: Partial<T>, options?: CallOptions): Promise<Instance<T>>;
  /** False when there was nothing to delete. */
  deleteById(id: string, options?: CallOptions): Promise<boolean>;
  /** Count of deleted documents; without `where` all of the model. */
  destroyAll(where?: Where, options?: CallOptions): Promise<number>;
}

/**
 * "$everyone", "$authenticated" (any logged-in account), "$owner" (the account whose id the path names),
 * "account:<user name>", or the name of a REST role.
 */
export type Principal = "$everyone" | "$authenticated" | "$owner" | (string & {});

/** The last matching rule wins. Without a match any logged-in account may call. */
export interface AccessRule {
  permission: "ALLOW" | "DENY";
  principal: Principal;
  /** Method names; absent means all. */
  methods?: string[];
}

/** Gives the routes `/:id/<relation>` and `/:id/<relation>/:fk`. */
export interface Relation {
  type: "hasMany";
  model: string;
  foreignKey: string;
}

export interface Changeset<T> {
  /** By record id: the old values of the watched properties that changed. */
  oldValues: { [id: string]: Partial<T> };
  /** By record id: the old record overlaid with the new data; shares its objects with what is saved. */
  newRecord: { [id: string]: Instance<T> };
  identity?: string;
  sparkId?: string;
}

/** Watches properties of existing records and tells `onChanged` when a save changes one. Never fails the save. */
export interface ChangedMixin<T> {
  properties: (keyof T & string)[];
  /** "before": the answer is kept for the hook after the save as `state.dataForAfterSave`; "after": runs once the document is stored. */
  when: "before" | "after";
  onChanged(change: Changeset<T>, ctx: HookContext<T>): unknown;
}

type Verb = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
/** Verb and path below the model's root: "POST /alter", "GET /:id/settings", "GET /". */
export type Route = `${Verb} /${string}`;

export interface Call {
  app: ServerApp;
  options: CallOptions;
  req: Request;
  res: Response;
}

export interface RemoteMethod<A extends Args = Args> {
  /** Several routes may lead to one method. A fixed path wins over `/:id`; a declared route replaces the generic one. */
  route: Route | Route[];
  accepts?: A;
  /** Who may call it; without it the model's access rules say. */
  access?: Principal | Principal[];
  /** The header `identity` is neither checked nor used (login). */
  ignoresIdentity?: boolean;
  /** Milliseconds after which the caller gets 408; the work goes on. */
  timeout?: number;
  /** Largest accepted file in bytes, for methods that take uploads. */
  uploadLimit?: number;
  /** Its result is the answer as JSON; undefined is 204, a `FileAnswer` sends a file. */
  handler(args: ArgValues<A>, call: Call): unknown;
}

// biome-ignore lint/complexity/noBannedTypes: a model without operations of its own
export interface ModelDefinition<T, Operations = {}> {
  name: string;
  /** REST root below /api; none keeps the model off the network. */
  plural?: string;
  /** None for a model that only answers calls and stores nothing. */
  database?: string;
  tag?: string;
  designDocs?: { [name: string]: DesignDoc };
  /** A missing one is refused with 422. */
  required?: (keyof T & string)[];
  /** Property that serves as the id when none is given (`stack`: date). */
  idFrom?: keyof T & string;
  /** Properties that never leave over REST (password hashes). */
  hidden?: (keyof T & string)[];
  /** Generic methods that have routes; absent means all. */
  generic?: string[];
  access?: AccessRule[];
  relations?: { [name: string]: Relation };
  changed?: ChangedMixin<T>;
  /** Keeps the time of the last save in `ts`. */
  timeStampOnChange?: boolean;
  /** Gives the `ts` of a new document. No later save changes it, whatever it brings. */
  timeStampOnCreate?(ctx: HookContext<T>): string | undefined;
  hooks?: { beforeSave?: Hook<T>; afterSave?: Hook<T>; beforeDelete?: Hook<T>; afterDelete?: Hook<T> };
  remoteHooks?: { before?: { [method: string]: RemoteHook }; after?: { [method: string]: RemoteHook } };
  // biome-ignore lint/suspicious/noExplicitAny: each method keeps its own argument types
  methods?: { [name: string]: RemoteMethod<any> };
  /** Operations inside the process, bound to the model: `app.models.sequence.getNextSequence(...)`. */
  operations?(model: Model<T>): Operations;
}

// biome-ignore lint/suspicious/noExplicitAny: a list of models of different types
export type AnyModelDefinition = ModelDefinition<any, any>;

export type { DesignDoc, FindOptions, ServerApp, StoredDoc, Where };
