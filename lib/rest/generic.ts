/*
 * Builds the tables of remote methods that put a stored model on REST routes, one table for the
 * model itself and one for a named "has many" relation. A handler gets arguments that were already
 * read by their declarations, turns them into a checked filter, condition or document, and hands
 * these to the model's operations together with the options of the call. Conditions sent by the
 * caller pass through readWhere, and the calls that carry them are marked by fromQuery. The
 * relation's handlers tie what they do to the parent's id by way of the foreign key.
 */
import { refuseRemovalOfAll } from "../db/where.ts";
import { isMap } from "../is-map.ts";
import { arg } from "./args.ts";
import { method } from "./define.ts";
import { badRequest, notFound } from "./errors.ts";
import type { CallOptions, FindOptions, Model, RemoteMethod, Where } from "./types.ts";

type Doc = { [key: string]: unknown };
type Methods = { [name: string]: RemoteMethod };
type AnyModel = Model<Doc>;

/**
 * `arg.body()` passes on whatever JSON came, so a list or a bare text is refused here, before it
 * is spread or written as a document.
 */
const asDocument = (data: unknown): Doc => {
  if (!isMap(data)) throw badRequest("the body must be one JSON object");
  return data;
};

/** A condition that was sent but can't be read must fail: taken as none, it would select everything. */
function readWhere(raw: unknown): Where | undefined {
  // Not sent means no condition: find then selects without one, while deleteAll refuses to go on.
  if (raw === undefined || raw === null) return undefined;
  let where: unknown = raw;
  if (typeof raw === "string") {
    try {
      where = JSON.parse(raw);
    } catch {
      // Falls through to the check below, so unreadable JSON, an empty text included, gets the
      // same 400 as JSON that holds no map.
      where = undefined;
    }
  }
  if (!isMap(where)) throw badRequest("where is not understood");
  return where;
}

/** Empty `fields` mean all of them, an empty or null `limit` none. */
function readFilter(filter: Doc | undefined): FindOptions {
  if (!filter) return {};
  const where = readWhere(filter["where"]);
  const { limit, fields } = filter;
  // A limit from a query is text: "5" becomes 5, while "abc", "-1" and "1.5" are refused below. 0
  // stays a limit of 0 and doesn't mean "no limit", which is why the checks compare with null.
  const count =
    limit === null || limit === undefined || limit === "" || limit === "null" ? null : Number(limit);
  if (count !== null && !(Number.isInteger(count) && count >= 0)) throw badRequest("limit is not a number");
  // One field may come as a bare text: "name" is read as ["name"].
  const names =
    typeof fields === "string" && fields ? [fields] : Array.isArray(fields) ? fields.map(String) : [];
  // Parts that say nothing are left out as keys, not set to undefined; an empty condition is
  // dropped as well.
  return {
    ...(where && Object.keys(where).length > 0 && { where }),
    ...(count !== null && { limit: count }),
    ...(names.length > 0 && { fields: names }),
  };
}

/**
 * Values in a query arrive as text, and this mark tells the connector so. The copy leaves the
 * options of the call as they were.
 */
const fromQuery = (options: CallOptions): CallOptions => ({ ...options, textValues: true });

/** The standard methods of a stored model over its own operations. */
export function genericMethods(model: AnyModel): Methods {
  return {
    find: method({
      route: "GET /",
      accepts: { filter: arg.object().optional() },
      handler: ({ filter }, { options }) => model.find(readFilter(filter), fromQuery(options)),
    }),
    findById: method({
      route: "GET /:id",
      accepts: { id: arg.string() },
      handler: ({ id }, { options }) => model.getById(id, options),
    }),
    create: method({
      route: "POST /",
      accepts: { data: arg.body() },
      handler: ({ data }, { options }) => model.create(asDocument(data), options),
    }),
    replaceOrCreate: method({
      route: "PUT /",
      accepts: { data: arg.body() },
      handler: ({ data }, { options }) => model.upsert(asDocument(data), options),
    }),
    replaceById: method({
      route: "PUT /:id",
      accepts: { id: arg.string(), data: arg.body() },
      handler: ({ id, data }, { options }) => model.replaceById(id, asDocument(data), options),
    }),
    patchOrCreate: method({
      route: "PATCH /",
      accepts: { data: arg.body() },
      // Without a text as id, or with an id that finds nothing, the data becomes a new record.
      // findById also finds records of other models, but updateAttributes doesn't accept those and
      // answers 404.
      handler: async ({ data: sent }, { options }) => {
        const data = asDocument(sent);
        const { id } = data;
        const exists = typeof id === "string" && (await model.findById(id));
        return exists
          ? model.updateAttributes(exists.id, data, options)
          : model.create(data as { id?: string }, options);
      },
    }),
    patchById: method({
      route: "PATCH /:id",
      accepts: { id: arg.string(), data: arg.body() },
      handler: ({ id, data }, { options }) => model.updateAttributes(id, asDocument(data), options),
    }),
    deleteById: method({
      route: "DELETE /:id",
      accepts: { id: arg.string() },
      // Deleting a record that is not there is no error: the count is 0.
      handler: async ({ id }, { options }) => ({ count: (await model.deleteById(id, options)) ? 1 : 0 }),
    }),
    deleteAll: method({
      route: "DELETE /",
      accepts: { where: arg.any() },
      handler: async ({ where: raw }, { options }) => {
        const where = readWhere(raw);
        // destroyAll takes a missing condition as no bound at all, so the call must end here.
        if (!where) throw badRequest("where must name what to delete");
        // Must stay ahead of destroyAll, since readWhere lets an empty map through as a condition.
        refuseRemovalOfAll(model.definition.tag, where);
        return { count: await model.destroyAll(where, fromQuery(options)) };
      },
    }),
  };
}

/** The routes of a "has many" relation. A record is reached only through the document that it belongs to. */
export function relationMethods(model: AnyModel, name: string): Methods {
  const relation = model.definition.relations?.[name];
  // Thrown while the table is built, not at a call: the mistake lies in the definition, not with a
  // caller.
  if (!relation) throw new Error(`${model.name} has no relation ${name}`);
  const { foreignKey } = relation;
  // Looked up at each call, so the related model may be added to `app.models` after this table was
  // built.
  const related = (): AnyModel => {
    const found = (model.app.models as unknown as { [name: string]: AnyModel | undefined })[relation.model];
    if (!found) throw new Error(`${model.name}.${name}: there is no model ${relation.model}`);
    return found;
  };
  // Gives back `fk` so that the check can stand where the id is needed. A record of another parent
  // gets the same 404 as one that doesn't exist.
  const belonging = async (id: string, fk: string): Promise<string> => {
    const found = await related().findById(fk);
    if (found?.[foreignKey] !== id) throw notFound(relation.model, fk);
    return fk;
  };
  // The methods below can share these declarations: they hold nothing of a call, and `.optional()`
  // makes a new one.
  const id = arg.string();
  const fk = arg.string();
  const data = arg.body();
  return {
    [`__get__${name}`]: method({
      route: `GET /:id/${name}`,
      accepts: { id, filter: arg.object().optional() },
      handler: async ({ id, filter }, { options }) => {
        const { where, ...others } = readFilter(filter);
        // The foreign key comes last, so it wins over a sent condition on the same property: for
        // parent "p1", a condition naming "p2" still searches "p1". The result of getById is not
        // used; it turns an unknown parent into a 404 where an empty list would come otherwise.
        const [list] = await Promise.all([
          related().find({ ...others, where: { ...where, [foreignKey]: id } }, fromQuery(options)),
          model.getById(id, options),
        ]);
        return list;
      },
    }),
    [`__findById__${name}`]: method({
      route: `GET /:id/${name}/:fk`,
      accepts: { id, fk },
      handler: async ({ id, fk }, { options }) => related().getById(await belonging(id, fk), options),
    }),
    [`__create__${name}`]: method({
      route: `POST /:id/${name}`,
      accepts: { id, data },
      handler: async ({ id, data }, { options }) => {
        // Fails with 404 before anything is written, so no record is created for a parent that
        // doesn't exist.
        await model.getById(id, options);
        // The id from the path overrides a foreign key in the body.
        return related().create({ ...asDocument(data), [foreignKey]: id }, options);
      },
    }),
    [`__updateById__${name}`]: method({
      route: `PUT /:id/${name}/:fk`,
      accepts: { id, fk, data },
      // The sent properties are laid over the stored record: what windows drop on loading stays.
      handler: async ({ id, fk, data }, { options }) =>
        related().updateAttributes(
          await belonging(id, fk),
          { ...asDocument(data), [foreignKey]: id },
          options,
        ),
    }),
    [`__destroyById__${name}`]: method({
      route: `DELETE /:id/${name}/:fk`,
      accepts: { id, fk },
      handler: async ({ id, fk }, { options }) => {
        await related().deleteById(await belonging(id, fk), options);
      },
    }),
    [`__delete__${name}`]: method({
      route: `DELETE /:id/${name}`,
      accepts: { id },
      // Works for a parent that is gone: windows delete a patient and its records side by side.
      handler: async ({ id }, { options }) => {
        // The condition is made here from the path's id, so it goes without the mark of fromQuery.
        await related().destroyAll({ [foreignKey]: id }, options);
      },
    }),
  };
}
