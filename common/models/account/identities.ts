/*
 * Answers from the settings which identities a user has, with which roles, and what windows get to
 * know of them. The answers start from `rolesOf`, which reads the settings anew, so a change there
 * counts with the next call. An identity listed for the user is his even with an empty list of
 * roles.
 */
import type { ServerApp } from "../../../lib/application.ts";
import { isMap } from "../../../lib/is-map.ts";
import type { SafeIdentity } from "../../../lib/practice/types.ts";

/** By identity key: the user's roles there and the identity as windows get it. */
export type AccountIdentities = { [identity: string]: { roles: string[]; info: SafeIdentity } };

type Settings = { [key: string]: unknown };

const without = (settings: Settings, name: string): Settings => {
  const { [name]: _secret, ...others } = settings;
  return others;
};

/** Windows show laboratories and waiting room but never log in there. Plugins share the original: it stays as it is. */
function forWindows(identity: SafeIdentity): SafeIdentity {
  // Copying this level is enough: the changed sections are replaced by new objects, never written
  // into.
  const config: Settings = { ...identity.config };
  const labs = config["lab-sync"];
  if (isMap(labs)) {
    config["lab-sync"] = Object.fromEntries(
      Object.entries(labs).map(([key, lab]) => [key, isMap(lab) ? without(lab, "pass") : lab]),
    );
  }
  if (isMap(config["ecasenka"])) config["ecasenka"] = without(config["ecasenka"], "secret");
  return { ...identity, config: config as SafeIdentity["config"] };
}

function rolesOf(app: ServerApp, username: string): { [identity: string]: { roles: string[] } } {
  const accounts = app.get("pzsAccount");
  // A name such as `constructor` is inherited by plain objects; the own-property check makes it a
  // user without identities.
  return accounts && Object.hasOwn(accounts, username) ? (accounts[username] ?? {}) : {};
}

export function getAccountIdentities(app: ServerApp, username: string): AccountIdentities {
  const config = app.get("pzsConfig");
  return Object.fromEntries(
    Object.entries(rolesOf(app, username)).map(([identity, { roles }]) => [
      identity,
      { roles, info: forWindows(config.getSafeIdentity(identity)) },
    ]),
  );
}

export const hasIdentity = (app: ServerApp, username: string): boolean =>
  Object.keys(rolesOf(app, username)).length > 0;

export const isIdentityOf = (app: ServerApp, username: string, identity: string): boolean =>
  Object.hasOwn(rolesOf(app, username), identity);

export function hasAnyRole(app: ServerApp, username: string, identity: string, roles: string[]): boolean {
  if (!isIdentityOf(app, username, identity)) return false;
  const held = rolesOf(app, username)[identity]?.roles ?? [];
  // One common role is enough; an empty `roles` gives false even for the user's own identity.
  return roles.some((role) => held.includes(role));
}
