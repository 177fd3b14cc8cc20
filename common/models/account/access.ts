import type { ServerApp } from "../../../lib/application.ts";
import { findAccessToken } from "../../../lib/db/access-tokens.ts";
import { openDatabase } from "../../../lib/db/client.ts";
import type { Caller, Instance } from "../../../lib/rest/index.ts";
import { hasIdentity, isIdentityOf } from "./identities.ts";
import type { Account } from "./model.ts";

/** Who holds a valid token; without `username` his account is gone, or has no role in the practice any more. */
export async function findCaller(app: ServerApp, token: string): Promise<Caller | undefined> {
  const found = await findAccessToken(openDatabase, token);
  if (!found) return undefined;
  const account = await app.models.account.findById(found.userId);
  const isAdmitted = account && (await hasWork(app, account));
  return { token, userId: found.userId, ...(isAdmitted && { username: account.username }) };
}

/** The plugins' account works everywhere, and so may an administrator whom no practice lists. */
const hasWork = async (app: ServerApp, { id, username }: Instance<Account>): Promise<boolean> =>
  hasIdentity(app, username) || hasRole(app, id, "admin");

export async function hasRole(app: ServerApp, userId: string, name: string): Promise<boolean> {
  const role = await app.models.Role.findOne({ where: { name } });
  if (!role) return false;
  const where = { roleId: role.id, principalType: "account", principalId: userId };
  return (await app.models.RoleMapping.findOne({ where })) !== undefined;
}

/** His own identities; an administrator and the plugins may name any configured one. */
export async function mayWorkIn(app: ServerApp, caller: Caller, identity: string): Promise<boolean> {
  if (!caller.username) return false;
  if (isIdentityOf(app, caller.username, identity)) return true;
  const isConfigured = identity.includes("@") && Object.hasOwn(app.get("pzsConfig") ?? {}, identity);
  return isConfigured && hasRole(app, caller.userId, "admin");
}
