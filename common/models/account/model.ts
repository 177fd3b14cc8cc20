import { type Accounts, defineModel, type Model } from "../../../lib/rest/index.ts";
import { findCaller, hasRole, mayWorkIn } from "./access.ts";
import { afterDelete, afterSave, beforeSave } from "./hooks.ts";
import { type AccountIdentities, getAccountIdentities, hasAnyRole } from "./identities.ts";
import { login, logout } from "./methods.ts";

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
  methods: { login, logout },
  operations: ({ app }) => ({
    getAccountIdentities: async (username) => getAccountIdentities(app, username),
    hasAnyRole: (user, identity, roles) => hasAnyRole(app, user.username, identity, roles),
    findCaller: (token) => findCaller(app, token),
    hasRole: (userId, name) => hasRole(app, userId, name),
    mayWorkIn: (caller, identity) => mayWorkIn(app, caller, identity),
  }),
});
