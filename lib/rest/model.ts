/*
 * Runs the reads and writes of a declared model over a database connector. Reads go to the
 * connector and come back with an `id` beside the store's `_id`. A save checks the required
 * properties and builds one hook context, which then passes through the stamps, the search for
 * changes, the hooks and the write; hooks may alter or replace the record in it, so later steps
 * read it from there again. Writes to an existing record load it first and treat one of another
 * model as missing. addModel creates the model, adds its own operations and registers it with the
 * app.
 */
import type { Connector, ModelSource } from "../db/types.ts";
import { badRequest, invalid, notFound, RestError } from "./errors.ts";
import { findChanges, keepFirstStamp, stampTime, tellChanges } from "./mixins.ts";
import type {
  AnyModelDefinition,
  CallOptions,
  FindOptions,
  HookContext,
  Instance,
  Model,
  ModelDefinition,
  ServerApp,
  StoredDoc,
  Where,
} from "./types.ts";

/**
 * What a caller may send: some of the properties, with the id under either name. Where both are
 * there, `id` wins over `_id`.
 */
type Data<T> = Partial<T> & { id?: string; _id?: string; _rev?: string };

/**
 * 0 and false are values, not blanks.
 */
const isBlank = (value: unknown): boolean => value === undefined || value === null || value === "";

/** A condition without its value would match other documents than the caller meant. */
function checkWhere(where: Where | undefined, model: string, path = "where"): void {
  // Nested conditions are checked too, and the path tells where: { a: { b: undefined } } fails
  // with "where.a.b is undefined". Null passes; dates and lists are taken as values.
  for (const [key, value] of Object.entries(where ?? {})) {
    if (value === undefined) throw new TypeError(`${model}: ${path}.${key} is undefined`);
    if (typeof value === "object" && value !== null && !(value instanceof Date) && !Array.isArray(value)) {
      checkWhere(value as Where, model, `${path}.${key}`);
    }
  }
}

/**
 * Such ids belong to the database: behind them are design documents, whose code the server runs. Ids that stored
 * records name may be missing, or numbers.
 */
const isReserved = (id: unknown): boolean => String(id).startsWith("_");

/**
 * Writes `id` into the connector's own object, without a copy, so the document must carry its
 * `_id`.
 */
const toInstance = <T>(doc: StoredDoc): Instance<T> => {
  const instance = doc as unknown as Instance<T>;
  instance.id = doc._id;
  return instance;
};

/** The operations of a model over the store, with its hooks and mixins around every write. */
export class StoredModel<T> implements Model<T> {
  readonly app: ServerApp;
  readonly definition: ModelDefinition<T>;
  readonly name: string;
  readonly #connector: Connector;
  readonly #source: ModelSource;

  constructor(app: ServerApp, connector: Connector, definition: AnyModelDefinition) {
    this.app = app;
    this.definition = definition;
    this.name = definition.name;
    this.#connector = connector;
    const { name, database = "", tag, designDocs } = definition;
    this.#source = { name, database, ...(tag && { tag }), ...(designDocs && { designDocs }) };
  }

  async find(filter: FindOptions = {}, options: CallOptions = {}): Promise<Instance<T>[]> {
    checkWhere(filter.where, this.name);
    const { fields, limit, where } = filter;
    // Only what is set reaches the connector: a limit of 0 does, an empty list of fields doesn't.
    // `_id` is added because toInstance needs it, and the Set drops a second one: ["name", "_id"]
    // becomes ["_id", "name"]. The filter's `textValues` goes before that of the options, even
    // when it is false.
    const docs = await this.#connector.find(this.#source, {
      ...(where && { where }),
      ...(typeof limit === "number" && { limit }),
      ...(fields?.length && { fields: [...new Set(["_id", ...fields])] }),
      ...((filter.textValues ?? options.textValues) && { textValues: true }),
    });
    return docs.map((doc) => toInstance<T>(doc));
  }

  async findOne(filter: FindOptions = {}, options: CallOptions = {}): Promise<Instance<T> | undefined> {
    return (await this.find({ ...filter, limit: 1 }, options))[0];
  }

  async findById(id: string, _options: CallOptions = {}): Promise<Instance<T> | undefined> {
    // Reported as missing, not refused, so getById and the writes to an existing record answer 404
    // for such an id.
    if (isReserved(id)) return undefined;
    const doc = await this.#connector.findById(this.#source, id);
    return doc && toInstance<T>(doc);
  }

  async getById(id: string, options: CallOptions = {}): Promise<Instance<T>> {
    const found = await this.findById(id, options);
    if (!found) throw notFound(this.name, id);
    return found;
  }

  /**
   * The document that a write by id is about. One of another model counts as missing: only its own model's hooks
   * and access rules keep it whole. Old documents without a tag get theirs with the next save; maintenance has
   * some that never bear one, with a path for an id.
   */
  async #findOwn(id: string): Promise<Instance<T> | undefined> {
    // With the tag "visit", a document tagged "patient" is not found, and an untagged one is found
    // unless its id has a slash, as "a/b" has. For a model without a tag, null equals null, so
    // untagged documents are its own whatever their id.
    const found = await this.findById(id);
    const { loopbackModel = null } = (found ?? {}) as { loopbackModel?: string };
    const { tag = null } = this.definition;
    const isOwn = loopbackModel === tag || (loopbackModel === null && !String(id).includes("/"));
    return isOwn ? found : undefined;
  }

  async #getOwn(id: string): Promise<Instance<T>> {
    const found = await this.#findOwn(id);
    if (!found) throw notFound(this.name, id);
    return found;
  }

  async create(data: Data<T>, options: CallOptions = {}): Promise<Instance<T>> {
    const { idFrom } = this.definition;
    // The id may also come from the property that `idFrom` names. A number becomes text, 7 to "7";
    // without an id the document goes to the connector without one.
    const given = data.id ?? data._id ?? (idFrom && (data[idFrom] as string | undefined));
    const id = given === undefined ? undefined : String(given);
    // A new document is not looked up first, so this is the check that keeps reserved ids from the
    // connector here.
    if (id !== undefined && isReserved(id)) throw badRequest(`"${id}" is no id of a ${this.name}`);
    const instance = this.#documentOf(data, id);
    this.#checkRequired(instance, true);
    const ctx = this.#context(options, { instance, isNewInstance: true });
    await this.#beforeSave(ctx);
    // Read from the context again, as a hook may have put another object there. `id` is only the
    // model's name for `_id` and is not stored.
    const { id: _id, ...doc } = ctx.instance as Instance<T>;
    // From here the context holds the stored document, which is what afterSave sees. There are no
    // changes to tell, since findChanges gives none for a new record.
    ctx.instance = toInstance<T>(await this.#connector.create(this.#source, doc));
    await this.definition.hooks?.afterSave?.(ctx);
    return ctx.instance;
  }

  async replaceById(id: string, data: Data<T>, options: CallOptions = {}): Promise<Instance<T>> {
    return this.#replace(await this.#getOwn(id), data, options);
  }

  async upsert(data: Data<T>, options: CallOptions = {}): Promise<Instance<T>> {
    const id = data.id ?? data._id;
    // A document of another model counts as missing here too, so create is then tried with the
    // same id.
    const current = id === undefined ? undefined : await this.#findOwn(String(id));
    return current ? this.#replace(current, data, options) : this.create(data, options);
  }

  async upsertWithWhere(where: Where, data: Data<T>, options: CallOptions = {}): Promise<Instance<T>> {
    // Two matches are enough to know that the condition is not unique; the rest needn't be read.
    const matches = await this.find({ where, limit: 2 }, options);
    if (matches.length > 1) {
      throw new RestError(409, `${this.name}: several documents match ${JSON.stringify(where)}`);
    }
    return matches[0] ? this.updateAttributes(matches[0].id, data, options) : this.create(data, options);
  }

  async updateAttributes(id: string, data: Data<T>, options: CallOptions = {}): Promise<Instance<T>> {
    const currentInstance = await this.#getOwn(id);
    const { ifMatch } = options;
    // Before the hooks: they may tell others of the change.
    if (ifMatch && ifMatch !== currentInstance._rev) {
      throw new RestError(409, `${this.name} ${id}: it has been changed since`);
    }
    // The id of the call decides which record is written, so ids and a revision within the data
    // are dropped.
    const { id: _id, _id: __id, _rev, ...given } = data as { [key: string]: unknown };
    this.#checkRequired(given as Partial<T>, false);
    // The context carries `data`, not `instance`: findChanges then compares only the properties
    // that were sent, and missing ones don't count as changed.
    const ctx = this.#context(options, {
      currentInstance,
      data: given as HookContext<T>["data"],
      where: { id },
      isNewInstance: false,
    });
    const changes = await this.#beforeSave(ctx);
    // The revision goes along because the record can change between the read above and this write.
    const stored = await this.#connector.patch(this.#source, id, ctx.data as object, ifMatch);
    if (!stored) throw notFound(this.name, id);
    ctx.instance = toInstance<T>(stored);
    return this.#afterSave(ctx, changes);
  }

  async deleteById(id: string, options: CallOptions = {}): Promise<boolean> {
    // Nothing to delete is answered with false, and no hook runs.
    const currentInstance = await this.#findOwn(id);
    if (!currentInstance) return false;
    const ctx = this.#context(options, { currentInstance, where: { id } });
    await this.definition.hooks?.beforeDelete?.(ctx);
    const removed = await this.#connector.remove(this.#source, id);
    await this.definition.hooks?.afterDelete?.(ctx);
    return removed;
  }

  async destroyAll(where?: Where, options: CallOptions = {}): Promise<number> {
    checkWhere(where, this.name);
    // The hooks run once for the whole removal and get the condition, not the single records.
    const ctx = this.#context(options, where ? { where } : {});
    await this.definition.hooks?.beforeDelete?.(ctx);
    const count = await this.#connector.removeAll(this.#source, where, options.textValues);
    await this.definition.hooks?.afterDelete?.(ctx);
    return count;
  }

  async #replace(current: Instance<T>, data: Data<T>, options: CallOptions): Promise<Instance<T>> {
    // The new document takes the place of the old one: properties that weren't sent are not
    // carried over, unlike in updateAttributes.
    const instance = this.#documentOf(data, current.id);
    this.#checkRequired(instance, true);
    const ctx = this.#context(options, { instance, currentInstance: current, isNewInstance: false });
    const changes = await this.#beforeSave(ctx);
    const { id: _id, _id: __id, ...doc } = ctx.instance as Instance<T>;
    // #documentOf has dropped the revision; it is put back only when the caller wants it checked
    // and has sent one.
    if (options.checkRevision && data._rev) Object.assign(doc, { _rev: data._rev });
    ctx.instance = toInstance<T>(await this.#connector.replace(this.#source, current.id, doc));
    return this.#afterSave(ctx, changes);
  }

  /** A copy for the hooks to change. The revision stays behind: each write uses the current one. */
  #documentOf(data: Data<T>, id: string | undefined): Instance<T> {
    // The copy is shallow, so nested objects are still those of the caller. Without an id, neither
    // `id` nor `_id` is set as a key.
    const { id: _id, _id: __id, _rev, ...properties } = data;
    return { ...properties, ...(id !== undefined && { id, _id: id }) } as Instance<T>;
  }

  #checkRequired(data: Partial<T>, whole: boolean): void {
    // A whole document must have every required property; a patch is judged only by what it names.
    // If `name` is required, the patch { note: "x" } passes, while { name: "" } is refused with
    // the code "presence".
    const missing = (this.definition.required ?? []).filter(
      (name) => (whole || name in data) && isBlank(data[name]),
    );
    if (missing.length > 0) {
      throw invalid(this.name, Object.fromEntries(missing.map((name) => [name, "presence"])));
    }
  }

  #context(options: CallOptions, parts: Partial<HookContext<T>>): HookContext<T> {
    // Each operation starts with an empty `state`, through which its steps hand things on:
    // tellChanges leaves a "before" watcher's answer there for afterSave.
    return { app: this.app, model: this, options, state: {}, ...parts };
  }

  async #beforeSave(ctx: HookContext<T>): Promise<ReturnType<typeof findChanges<T>>> {
    keepFirstStamp(ctx);
    // Compared before stampTime and the hook run, so what these two alter is not among the
    // changes.
    const changes = findChanges(ctx);
    // tellChanges logs a failing watcher and the save goes on, whereas an error from the
    // beforeSave hook ends it before the write.
    if (this.definition.changed?.when === "before") await tellChanges(ctx, changes);
    stampTime(ctx);
    await this.definition.hooks?.beforeSave?.(ctx);
    return changes;
  }

  async #afterSave(ctx: HookContext<T>, changes: ReturnType<typeof findChanges<T>>): Promise<Instance<T>> {
    if (this.definition.changed?.when === "after") await tellChanges(ctx, changes);
    await this.definition.hooks?.afterSave?.(ctx);
    // Read after the hook, so an instance that the hook has put into the context is the one
    // returned.
    return ctx.instance as Instance<T>;
  }
}

/** Makes a model and puts it, with its own operations, where everybody finds it: `app.models.<name>`. */
export function addModel(
  app: ServerApp,
  connector: Connector,
  definition: AnyModelDefinition,
): Model<unknown> {
  const model = new StoredModel<unknown>(app, connector, definition);
  // Assigned onto the model itself, so an operation named like a standard one, such as `find`,
  // replaces it for this model, also where other methods call it through `this`.
  Object.assign(model, definition.operations?.(model));
  // Comes last, so whoever finds the model there finds its operations too. A second definition of
  // the same name takes the place of the first.
  Object.assign(app.models, { [definition.name]: model });
  return model;
}
