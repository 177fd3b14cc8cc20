/*
 * Handles login, logout and a user's settings over REST. Login checks the password, clears the
 * account's expired tokens and issues a new one; other logins of the user stay in force. Settings
 * are read and written elsewhere and only get their routes here, with access for the owner and
 * administrators.
 */
import { randomBytes } from "node:crypto";
import type { ServerApp } from "../../../lib/application.ts";
import { verifyPassword } from "../../../lib/passwords.ts";
import { arg, method, RestError } from "../../../lib/rest/index.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { getSettings, saveAllSettings } from "./settings/index.ts";

const TWO_WEEKS = 14 * 24 * 60 * 60;

export const login = method({
  route: "POST /login",
  access: "$everyone",
  ignoresIdentity: true,
  accepts: { username: arg.string(), password: arg.string() },
  handler: async ({ username, password }, { app, req }) => {
    const account = username ? await app.models.account.findOne({ where: { username } }) : undefined;
    // This runs for an unknown user too, with no hash to compare, and both cases end in the same
    // 401.
    const isRight = await verifyPassword(password, account?.password, req.socket.remoteAddress);
    if (!account || !isRight) throw new RestError(401, "login failed", "LoginFailed");
    await dropExpired(app, account.id);
    return issueToken(app, account.id);
  },
});

export const logout = method({
  route: "POST /logout",
  // Also who has no role any more may leave.
  access: "$everyone",
  ignoresIdentity: true,
  handler: async (_args, { app, options }) => {
    // A stranger's logout succeeds as well and deletes nothing.
    if (options.accessToken) await app.models.AccessToken.deleteById(options.accessToken.id);
  },
});

export const settings = method({
  route: "GET /:id/settings",
  access: ["$owner", "admin"],
  accepts: { id: arg.string() },
  handler: ({ id }, { app }) => getSettings(app, id),
});

export const settingsSave = method({
  route: "POST /:id/settings",
  access: ["$owner", "admin"],
  accepts: { id: arg.string(), content: arg.body<DekurzJSON>() },
  handler: ({ id, content }, { app, options }) => saveAllSettings(app, id, content, options),
});

async function issueToken(app: ServerApp, userId: string) {
  // 32 random bytes give 64 hexadecimal characters.
  const id = randomBytes(32).toString("hex");
  const created = new Date().toISOString();
  await app.models.AccessToken.create({ id, userId, created, ttl: TWO_WEEKS });
  return { id, userId, created, ttl: TWO_WEEKS };
}

async function dropExpired(app: ServerApp, userId: string): Promise<void> {
  const tokens = await app.models.AccessToken.find({ where: { userId } });
  // `ttl` is in seconds while dates count in milliseconds: the two weeks of a login are 1209600,
  // which adds 1209600000 to the time of creation.
  const expired = tokens.filter(({ created, ttl }) => Date.parse(created) + ttl * 1000 < Date.now());
  await Promise.all(expired.map(({ id }) => app.models.AccessToken.deleteById(id)));
}
