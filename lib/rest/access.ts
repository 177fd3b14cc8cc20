import { RestError } from "./errors.ts";
import type { AccessRule, AnyModelDefinition, Principal, RemoteMethod } from "./types.ts";

/** Who calls: a valid access token with its account. */
export interface Caller {
  token: string;
  userId: string;
  /** Missing when the account has lost its roles or was deleted; such a caller may no more than a stranger. */
  username?: string;
}

/** What the access control asks the accounts. */
export interface Accounts {
  /** The caller behind a token; none when it is unknown or expired. */
  findCaller(token: string): Promise<Caller | undefined>;
  hasRole(userId: string, role: string): Promise<boolean>;
  mayWorkIn(caller: Caller, identity: string): Promise<boolean>;
}

async function isPrincipal(
  principal: Principal,
  caller: Caller | undefined,
  id: string | undefined,
  accounts: Accounts,
): Promise<boolean> {
  if (principal === "$everyone") return true;
  if (!caller?.username) return false;
  if (principal === "$authenticated") return true;
  if (principal === "$owner") return id === caller.userId;
  if (principal.startsWith("account:")) return principal === `account:${caller.username}`;
  return accounts.hasRole(caller.userId, principal);
}

const loggedIn: AccessRule = { permission: "ALLOW", principal: "$authenticated" };

function rulesOf(model: AnyModelDefinition, name: string, method: RemoteMethod): AccessRule[] {
  if (method.access) {
    return [method.access].flat().map((principal) => ({ permission: "ALLOW", principal }));
  }
  const rules = (model.access ?? []).filter((rule) => !rule.methods || rule.methods.includes(name));
  return [loggedIn, ...rules];
}

export type Guard = (caller: Caller | undefined, id: string | undefined, accounts: Accounts) => Promise<void>;

/** Refuses who may not call this method: 401 without a login, 403 with one. */
export function guardOf(model: AnyModelDefinition, name: string, method: RemoteMethod): Guard {
  const rules = rulesOf(model, name, method).reverse();
  return async (caller, id, accounts) => {
    for (const { permission, principal } of rules) {
      if (!(await isPrincipal(principal, caller, id, accounts))) continue;
      if (permission === "ALLOW") return;
      break;
    }
    if (!caller?.username) throw new RestError(401, "Authorization Required", "AuthorizationRequired");
    throw new RestError(403, "Access Denied", "AccessDenied");
  };
}

/** A window may work only in the identities of its account: plugins get that identity's passwords. */
export async function checkIdentity(
  caller: Caller | undefined,
  identity: string,
  accounts: Accounts,
): Promise<void> {
  if (!caller?.username) throw new RestError(401, "Authorization Required", "AuthorizationRequired");
  if (await accounts.mayWorkIn(caller, identity)) return;
  // He reads it when somebody else has left the claims viewer open.
  const message = `Účet "${caller.username}" nemá v "${identity}" žiadnu rolu. Prihláste sa účtom, ktorý ju má.`;
  throw new RestError(403, message, "AccessDenied");
}
