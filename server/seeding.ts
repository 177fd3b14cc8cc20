import { randomInt } from "node:crypto";
import type { ServerApp } from "../lib/application.ts";
import { queryView } from "../lib/db/client.ts";
import { createLogger } from "../lib/logger.ts";
import { invalid } from "../lib/rest/index.ts";
import type { Model } from "../lib/rest/types.ts";
import { asText } from "../shared/scalar.ts";

type Values = { [field: string]: unknown };

/** Further records to make together with a new one, by relation. */
type Related = { [relation: string]: { belongToKey?: string; data: Values[] } };

/** A record to seed. The markers count when they are there, whatever their value. */
export interface SeedItem extends Values {
  __delete?: unknown;
  __update?: unknown;
  __?: Related;
}

export interface SeedList {
  /** The view that finds a record, and the item's field that holds its key. */
  findByView: string;
  findBy: string;
  data: SeedItem[];
  /** What a new record gets where its item says nothing. */
  defaults?: Values;
}

const log = createLogger("dbserver");

export const systemAccount = "plugin";
const systemEmail = "plugin@olva.invalid";
const letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

export const randomPassword = (length = 10): string =>
  Array.from({ length }, () => letters[randomInt(letters.length)]).join("");

/** The account with which the plugins log in: a new password at every start. */
export const systemAccountItem = (password: string): SeedItem => ({
  username: systemAccount,
  email: systemEmail,
  password,
  display: "Plugin",
  __update: true,
});

const modelNamed = (app: ServerApp, name: string): Model<Values> | undefined =>
  (app.models as unknown as { [name: string]: Model<Values> | undefined })[name];

async function findId(model: Model<Values>, view: string, key: unknown): Promise<string | undefined> {
  const { database = "" } = model.definition;
  try {
    const { rows } = await queryView(database, model.name, view, { key, limit: 1 });
    const [row] = rows;
    return row && !row.error && !("deleted" in row) ? row.id : undefined;
  } catch (cause) {
    throw new Error(`view "${view}" does not exists on model ${model.name}`, { cause });
  }
}

async function updateRecord(model: Model<Values>, id: string, values: Values): Promise<void> {
  const { id: _, ...changes } = values;
  const isSystem = values["email"] === systemEmail;
  try {
    await model.updateAttributes(id, changes);
  } catch (error) {
    if (!isSystem) throw error;
    // Without this password no plugin can log in until the next start.
    await model
      .updateAttributes(id, changes)
      .catch((again: unknown) =>
        log.error({ err: again }, "the account of the plugins keeps its old password"),
      );
  }
}

async function createRelated(
  app: ServerApp,
  model: Model<Values>,
  id: string,
  related: Related,
): Promise<void> {
  for (const [relation, { belongToKey, data }] of Object.entries(related)) {
    const { model: otherName = "", foreignKey = "" } = model.definition.relations?.[relation] ?? {};
    try {
      const other = modelNamed(app, otherName);
      if (!other) throw new Error(`${model.name} has no relation '${relation}'`);
      for (const values of data)
        await other.create({ ...values, ...(belongToKey && { [belongToKey]: id }), [foreignKey]: id });
    } catch (error) {
      log.error({ err: error }, `${model.name}.${relation}`);
    }
  }
}

/** An item that the model didn't take, as with an e-mail that somebody else has. */
export interface Refusal {
  item: SeedItem;
  error: unknown;
}

/**
 * Makes the records of a list, changes or deletes the marked ones, and leaves all others that exist as they are. Gives
 * what could not be made or changed: one item must not keep the server from starting.
 */
export async function importEntries(
  app: ServerApp,
  modelName: string,
  seedList: SeedList,
): Promise<Refusal[]> {
  const model = modelNamed(app, modelName);
  if (!model) {
    log.warn(`unknown model: ${modelName}`);
    return [];
  }
  const { findBy, findByView, data } = seedList;
  const refused: Refusal[] = [];
  for (const [index, item] of data.entries()) {
    const { __delete, __update, __: related, ...values } = withMarkers(item);
    if (!isNamed(item, findBy)) {
      // Without its values: one of them may be a password.
      const fields = Object.keys(values).join(", ");
      log.error(`${modelName} ${index + 1} of the list is left out: "${findBy}" is missing among ${fields}`);
      refused.push({ item, error: invalid(modelName, { [findBy]: "presence" }) });
      continue;
    }
    const key = values[findBy];
    const id = await findId(model, findByView, key);
    if (__delete) {
      if (id) await model.deleteById(id);
      continue;
    }
    try {
      if (!id) {
        const made = await model.create({ ...seedList.defaults, ...values });
        if (related) void createRelated(app, model, made.id, related);
      } else if (__update) await updateRecord(model, id, values);
    } catch (error) {
      log.error({ err: error }, `${modelName}=${key}`);
      refused.push({ item, error });
    }
  }
  return refused;
}

/** A key that is missing, perhaps as its field's name is mistyped, would find the first record of all. */
const isNamed = (item: SeedItem, findBy: string): boolean => asText(item[findBy]).trim() !== "";

const withMarkers = (item: SeedItem): SeedItem & { __delete: boolean; __update: boolean } => ({
  ...item,
  __delete: "__delete" in item,
  __update: "__update" in item,
});

/** Asks the accounts once, so that what finds them is ready before the first login. */
export async function refreshAccount(app: ServerApp): Promise<void> {
  log.info("refreshing account model...");
  try {
    await app.models.account.find({ where: { email: "" } });
    await app.models.account.find({ where: { username: "" } });
  } catch (error) {
    log.debug({ err: error }, "refreshing account model");
  }
}

/** Gives the account a role of the access control, unless it has it. */
export async function addUserToRole(app: ServerApp, username: string, roleName: string): Promise<void> {
  try {
    const [roleId, principalId] = await Promise.all([
      findId(app.models.Role as unknown as Model<Values>, "byName", roleName),
      findId(app.models.account as unknown as Model<Values>, "byUsername", username),
    ]);
    if (!roleId || !principalId) {
      log.error(`user '${username}' does not exists!`);
      return;
    }
    const mapping = { roleId, principalType: "account", principalId };
    if (!(await app.models.RoleMapping.findOne({ where: mapping })))
      await app.models.RoleMapping.create(mapping);
  } catch (error) {
    log.error({ err: error }, `${username} as ${roleName}`);
  }
}
