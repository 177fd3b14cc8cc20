import type { ServerApp } from "../../../lib/application.ts";
import { answerTo } from "../../../lib/callback.ts";
import type { Callback } from "../../../lib/db/client.ts";
import { OneAfterAnother } from "../../../lib/one-after-another.ts";
import type { ConfigEntry } from "../../../lib/practice/types.ts";
import { type Accounts, defineModel, type Model } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { findCaller, hasRole, mayWorkIn } from "./access.ts";
import { afterDelete, afterSave, beforeSave } from "./hooks.ts";
import { type AccountIdentities, getAccountIdentities, hasAnyRole } from "./identities.ts";
import { login, logout, settings, settingsSave } from "./methods.ts";
import { saveSettings } from "./settings/config-files.ts";
import { settingsOf } from "./settings/content.ts";

export interface Account {
  username: string;
  email: string;
  /** A hash; a new password put here is hashed with the save. */
  password: string;
  display?: string;
  emailSupport?: string;
  telephone?: string;
  /** The health worker's code. */
  code?: string;
  prefs?: { [name: string]: unknown };
}

export interface AccountOperations extends Accounts {
  /** The identities in which a user may work, with his roles in each. */
  getAccountIdentities(username: string): Promise<AccountIdentities>;
  /** True when the user holds any of the roles in that identity. */
  hasAnyRole(user: Pick<Account, "username">, identity: string, roles: string[]): boolean;
  /** The entry of a practice in force. */
  settingsPzsGet(pzsId: string, cb?: Callback<ConfigEntry>): Promise<ConfigEntry | undefined>;
  /** Writes settings sections, whose codes begin with the identity's, into its file. Asks nobody for his rights. */
  saveJsConfigIdentity(identity: string, content: DekurzJSON): Promise<void>;
  /** The same for a practice, by its code. */
  saveJsConfigPzs(pzsId: string, content: DekurzJSON): Promise<void>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    account: Model<Account> & AccountOperations;
  }
}

export const account = defineModel<Account, AccountOperations>({
  name: "account",
  plural: "accounts",
  database: "amb-users",
  tag: "account",
  required: ["email"],
  hidden: ["password"],
  access: [
    { permission: "DENY", principal: "$everyone" },
    { permission: "ALLOW", principal: "$owner" },
    // Identities go by the user name: nobody gives himself another one.
    { permission: "DENY", principal: "$owner", methods: ["replaceById", "patchById", "deleteById"] },
    { permission: "ALLOW", principal: "admin" },
  ],
  designDocs: {
    account: {
      views: {
        byUsername: {
          map: "function (doc) { if (doc.loopbackModel === 'account') emit(doc.username, null); }",
        },
      },
    },
  },
  hooks: { beforeSave, afterSave, afterDelete },
  methods: { login, logout, settings, settingsSave },
  operations: (model) => ({
    ...writesOfAccounts(model),
    ...accountOperations(model.app),
  }),
});

/** One save after another: two at once could take the same user name, and with it the other's identities. */
function writesOfAccounts(model: Model<Account>) {
  const turns = new OneAfterAnother();
  const inTurn =
    <A extends unknown[], R>(write: (...args: A) => Promise<R>) =>
    (...args: A): Promise<R> =>
      turns.run("save", () => write.apply(model, args));
  return {
    create: inTurn(model.create),
    upsert: inTurn(model.upsert),
    replaceById: inTurn(model.replaceById),
    updateAttributes: inTurn(model.updateAttributes),
  };
}

function accountOperations(app: ServerApp): AccountOperations {
  return {
    getAccountIdentities: async (username) => getAccountIdentities(app, username),
    hasAnyRole: (user, identity, roles) => hasAnyRole(app, user.username, identity, roles),
    settingsPzsGet: (pzsId, cb) => {
      const config = app.get("pzsConfig");
      const isPractice = !pzsId.includes("@") && Object.hasOwn(config, pzsId);
      const found = isPractice ? Promise.resolve(config[pzsId]!) : undefined;
      return answerTo(cb, found ?? Promise.reject(makeHxError(`unknown pzsId: ${pzsId}`)));
    },
    saveJsConfigIdentity: (identity, content) => saveSettings(app, identity, settingsOf(content)),
    saveJsConfigPzs: (pzsId, content) => saveSettings(app, pzsId, settingsOf(content)),
    findCaller: (token) => findCaller(app, token),
    hasRole: (userId, name) => hasRole(app, userId, name),
    mayWorkIn: (caller, identity) => mayWorkIn(app, caller, identity),
  };
}
