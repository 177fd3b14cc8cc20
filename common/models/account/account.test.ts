/*
 * Starts one REST application with accounts and a small model of its own, and checks over HTTP and
 * directly on the models who gets in and with which rights. The routes of that model differ in
 * their access rule, so the status alone tells how a caller was judged. The application, its
 * accounts and its settings are shared by the tests in their order: roles given in one stay for
 * the next, and a test that changes the settings must put them back.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { PzsConfig } from "../../../lib/practice/types.ts";
import { arg, defineModel, method } from "../../../lib/rest/index.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";

/**
 * Both keys have the same part after the `@`, so they are two identities of one practice; only the
 * first is given to users below.
 */
const doctor = "A11111020@P22222333444";
const other = "B55555008@P22222333444";

const labs = { title: "Laboratóriá", medirex: { enable: true, user: "u", pass: "tajne" } };
const config = { "lab-sync": labs, ecasenka: { key: "k", secret: "tajne" } };
const pzsConfig = {
  [doctor]: {},
  [other]: {},
  // The function stands among the identity keys as an own property, so a name without `@` can be
  // found there too.
  getSafeIdentity: (key: string) => ({ code: key, config, pzs: {} }),
} as unknown as PzsConfig;
/**
 * The only role of each user is called like himself. `admin` and `plugin` have no entry here, so a
 * role mapping is what they depend on.
 */
const pzsAccount = Object.fromEntries(
  ["lekar", "sestra", "recepcia"].map((username) => [username, { [doctor]: { roles: [username] } }]),
);

/** Answers who calls, by the access that its name says. */
const door = defineModel({
  name: "door",
  plural: "doors",
  methods: {
    open: method({ route: "GET /open", access: "$everyone", handler: (_args, { options }) => options }),
    normal: method({ route: "GET /normal", handler: (_args, { options }) => options }),
    owned: method({
      route: "GET /:id/owned",
      access: ["$owner", "admin"],
      accepts: { id: arg.string() },
      handler: () => "ok",
    }),
    byRole: method({ route: "GET /role", access: "admin", handler: () => "ok" }),
    byName: method({ route: "GET /name", access: "account:admin", handler: () => "ok" }),
  },
});

let rest: TestRestApp;
const as = (token: string, headers = {}) => ({ headers: { authorization: token, ...headers } });

beforeAll(async () => {
  rest = await startRestApp({
    models: [door],
    withAccounts: true,
    settings: { pzsConfig, pzsAccount },
  });
});
afterAll(() => rest.close());

async function login(username: string): Promise<{ token: string; userId: string }> {
  const answer = await rest.loginAs(username);
  // Without a default token a request goes out as a stranger unless it brings one through `as`.
  delete rest.headers["authorization"];
  return answer;
}

async function makeAdmin(userId: string): Promise<void> {
  const { Role, RoleMapping } = rest.models;
  // The role is created once and reused; a repeated call only adds one more mapping, which changes
  // nothing for the user.
  const role = (await Role.findOne({ where: { name: "admin" } })) ?? (await Role.create({ name: "admin" }));
  await RoleMapping.create({ roleId: role.id, principalType: "account", principalId: userId });
}

describe("login", () => {
  it("gives a token with an expiry, which header or query carry, until logout", async () => {
    await login("sestra");
    const credentials = { username: "sestra", password: "sestra-heslo" };
    // The user has no such identity, but login ignores the header, so a window with a stale one
    // can still log in.
    const { status, body } = await rest.post("/accounts/login", credentials, {
      headers: { identity: "any@one" },
    });
    expect(status).toBe(200);
    expect(Object.keys(body).sort()).toEqual(["created", "id", "ttl", "userId"]);
    expect(body.ttl).toBeGreaterThan(0);
    const seen = { accessToken: { id: body.id, userId: body.userId } };
    expect((await rest.get("/doors/normal", as(body.id))).body).toEqual(seen);
    expect((await rest.get("/doors/normal", as(`Bearer ${body.id}`))).body).toEqual(seen);
    expect((await rest.get(`/doors/normal?access_token=${body.id}`)).body).toEqual(seen);
    expect((await rest.post("/accounts/logout", undefined, as(body.id))).status).toBe(204);
    expect((await rest.get("/doors/normal", as(body.id))).status).toBe(401);
  });

  it.each([
    ["a wrong password", { username: "sestra", password: "x" }, 401],
    ["an unknown user", { username: "nikto", password: "sestra-heslo" }, 401],
    ["no password", { username: "sestra" }, 400],
    ["a condition for a name", { username: { $gt: "" }, password: "sestra-heslo" }, 400],
  ])("refuses %s", async (_what, credentials, status) => {
    await login("sestra");
    const answer = await rest.post("/accounts/login", credentials);
    expect(answer.status).toBe(status);
    expect(answer.body.error.statusCode).toBe(status);
  });

  it("ignores an expired token and a document that is no token", async () => {
    const { userId } = await login("sestra");
    // Created 60 seconds ago with a lifetime of 30, the token ended 30 seconds ago.
    const created = new Date(Date.now() - 60_000).toISOString();
    await rest.models.AccessToken.create({ id: "old", userId, created, ttl: 30 });
    for (const token of ["old", userId, "_design/account"]) {
      expect((await rest.get("/doors/normal", as(token))).status).toBe(401);
      // On an open route a useless token doesn't get the request refused: the caller counts as a
      // stranger and the options stay empty.
      expect((await rest.get("/doors/open", as(token))).body).toEqual({});
    }
  });
});

it("opens nothing to somebody who has lost his last role, however he logs in", async () => {
  const { token, userId } = await login("sestra");
  const { sestra: _, ...others } = pzsAccount;
  // Roles are read from the settings whenever a caller is judged, so tokens issued before lose
  // their force at once, even on the owner's routes.
  rest.app.set("pzsAccount", others);
  const credentials = { username: "sestra", password: "sestra-heslo" };
  // The password is still right, so login still issues a token; the missing role is what makes it
  // worthless.
  const { body } = await rest.post("/accounts/login", credentials);
  for (const held of [token, body.id]) {
    const paths = ["/doors/normal", `/doors/${userId}/owned`, `/accounts/${userId}`];
    const answers = await Promise.all(paths.map((path) => rest.get(path, as(held))));
    expect(answers.map(({ status }) => status)).toEqual([401, 401, 401]);
  }
  expect((await rest.post("/accounts/logout", undefined, as(token))).status).toBe(204);
  rest.app.set("pzsAccount", pzsAccount);
  // With the role back, the token that was logged out stays dead and the other one works again:
  // the logout did delete it, though its holder had no role.
  const after = await Promise.all([token, body.id].map((held) => rest.get("/doors/normal", as(held))));
  expect(after.map(({ status }) => status)).toEqual([401, 200]);
});

describe("account", () => {
  it("keeps the password as a hash that never leaves", async () => {
    const { userId, token } = await login("lekar");
    const stored = await rest.models.account.getById(userId);
    expect(stored.password).toMatch(/^scrypt\$/);
    const read = await rest.get(`/accounts/${userId}`, as(token));
    expect(read.body.username).toBe("lekar");
    expect(read.body).not.toHaveProperty("password");
    // Saving what was read keeps the password.
    await rest.models.account.replaceById(userId, read.body);
    // Here the stored hash itself comes back. It equals the current one and is left alone; hashed
    // again, it would lock the user out of the login below.
    await rest.models.account.updateAttributes(userId, { ...stored, display: "MUDr. Lekár" });
    await login("lekar");
  });

  it("refuses missing and taken fields", async () => {
    await login("lekar");
    const { account } = rest.models;
    const refused = async (data: object) => {
      // A created account has no `details`, so `undefined` means that the data were accepted.
      const error = await account.create(data).catch((error) => error);
      return error.details?.codes;
    };
    const fresh = { username: "novy", email: "novy@example.com", password: "x" };
    expect(await refused({ ...fresh, email: undefined })).toEqual({ email: ["presence"] });
    expect(await refused({ ...fresh, password: "" })).toEqual({ password: ["presence"] });
    expect(await refused({ ...fresh, username: "lekar" })).toEqual({ username: ["uniqueness"] });
    expect(await refused({ ...fresh, email: "lekar@example.com" })).toEqual({ email: ["uniqueness"] });
    // Both want the name `novy` at the same time. Saves run one after another, so the second finds
    // the first already stored; side by side, both could pass the check.
    const atOnce = ["a", "b"].map((name) => refused({ ...fresh, email: `${name}@example.com` }));
    expect(await Promise.all(atOnce)).toEqual([undefined, { username: ["uniqueness"] }]);
  });

  it("ends the other logins with a new password, and all with the account", async () => {
    const first = await login("recepcia");
    const second = await login("recepcia");
    const { account } = rest.models;
    const password = "nové heslo";
    // The change comes from the window holding the first token, so that one survives and the
    // second ends.
    await account.updateAttributes(
      first.userId,
      { password },
      { accessToken: { id: first.token, userId: "" } },
    );
    expect((await rest.get("/doors/normal", as(first.token))).status).toBe(200);
    expect((await rest.get("/doors/normal", as(second.token))).status).toBe(401);
    expect((await rest.post("/accounts/login", { username: "recepcia", password })).status).toBe(200);
    await account.deleteById(first.userId);
    expect((await rest.get("/doors/normal", as(first.token))).status).toBe(401);
  });

  it("lets users read themselves only, and administrators everything", async () => {
    const [user, colleague, admin] = [await login("lekar"), await login("sestra"), await login("admin")];
    await makeAdmin(admin.userId);
    const status = async (path: string, token: string) => (await rest.get(path, as(token))).status;
    expect(await status(`/accounts/${user.userId}`, user.token)).toBe(200);
    expect(await status(`/accounts/${colleague.userId}`, user.token)).toBe(403);
    expect(await status("/accounts", user.token)).toBe(403);
    expect(
      (await rest.patch(`/accounts/${user.userId}`, { username: "primar" }, as(user.token))).status,
    ).toBe(403);
    expect(await status("/accounts", admin.token)).toBe(200);
    expect(await status(`/accounts/${colleague.userId}`, admin.token)).toBe(200);
    expect((await rest.get("/accounts")).status).toBe(401);
  });
});

it("judges by login, owner, role and name", async () => {
  const [user, admin] = [await login("lekar"), await login("admin")];
  await makeAdmin(admin.userId);
  const plugin = await login("plugin");
  await makeAdmin(plugin.userId);
  // The numbers are the expected statuses of each caller. `plugin` holds the admin role under
  // another user name, which is why the last row, asking for the account called `admin`, refuses
  // him with 403 while the role row lets him in.
  const table: [path: string, stranger: number, user: number, plugin: number, admin: number][] = [
    ["/doors/open", 200, 200, 200, 200],
    ["/doors/normal", 401, 200, 200, 200],
    [`/doors/${user.userId}/owned`, 401, 200, 200, 200],
    [`/doors/${admin.userId}/owned`, 401, 403, 200, 200],
    ["/doors/role", 401, 403, 200, 200],
    ["/doors/name", 401, 403, 403, 200],
  ];
  for (const [path, ...expected] of table) {
    const requests = [undefined, as(user.token), as(plugin.token), as(admin.token)];
    const answers = await Promise.all(requests.map((request) => rest.get(path, request)));
    // The path stands on both sides so that a failure shows which row it belongs to.
    expect([path, ...answers.map(({ status }) => status)]).toEqual([path, ...expected]);
  }
});

describe("identities", () => {
  it("come with roles, without the secrets of outside services", async () => {
    const identities = await rest.models.account.getAccountIdentities("lekar");
    expect(Object.keys(identities)).toEqual([doctor]);
    expect(identities[doctor]?.roles).toEqual(["lekar"]);
    expect(JSON.stringify(identities)).not.toContain("tajne");
    // The password was taken out of a copy; the original, which others share, still has it.
    expect(labs.medirex.pass).toBe("tajne");
    // The name of an inherited property isn't taken for a user.
    expect(await rest.models.account.getAccountIdentities("constructor")).toEqual({});
  });

  it("give roles one by one", () => {
    const { account } = rest.models;
    const user = { username: "lekar" };
    expect(account.hasAnyRole(user, doctor, ["admin", "lekar"])).toBe(true);
    // Roles here are those of the identity in the settings, not the application's `admin` role
    // from the mappings.
    expect(account.hasAnyRole(user, doctor, ["admin"])).toBe(false);
    expect(account.hasAnyRole(user, other, ["lekar"])).toBe(false);
  });

  it("can be used only by their accounts, any configured one by administrators", async () => {
    const [user, plugin] = [await login("lekar"), await login("plugin")];
    await makeAdmin(plugin.userId);
    const status = async (token: string, identity: string) =>
      (await rest.get("/doors/open", as(token, { identity }))).status;
    expect(await status(user.token, doctor)).toBe(200);
    // An empty header counts as no identity at all.
    expect(await status(user.token, "")).toBe(200);
    expect(await status(user.token, other)).toBe(403);
    expect(await status(plugin.token, other)).toBe(200);
    // An own key of the configuration, yet no identity: the missing `@` refuses it.
    expect(await status(plugin.token, "getSafeIdentity")).toBe(403);
    // Shaped like an identity but not configured, so an administrator isn't let in either.
    expect(await status(plugin.token, "X@unknown")).toBe(403);
    // The route is open to everyone, but naming an identity requires a login.
    expect(await status("", doctor)).toBe(401);
    const { body } = await rest.get("/doors/normal", as(user.token, { identity: doctor, spark: "s1" }));
    expect(body).toMatchObject({ identity: doctor, sparkId: "s1" });
  });
});
