import { type AccessToken, accessTokenSource } from "../../../lib/db/access-tokens.ts";
import { defineModel, type Model } from "../../../lib/rest/index.ts";

declare module "../../../lib/application.ts" {
  interface Models {
    AccessToken: Model<AccessToken>;
  }
}

/** Logins by the token's own text; `findCaller` of the account model judges them. */
export const accessToken = defineModel<AccessToken>({
  ...accessTokenSource,
  required: ["userId", "created", "ttl"],
});
