/*
 * Calls the hello endpoint as a stranger, as a user, as the system account and with a token whose
 * account is gone, then tries newsFor directly with invented news. One app serves all tests, so
 * their order counts: the stranger's cases must run before the first login, and a setting changed
 * on the app stays for the tests that follow.
 */
import { hostname } from "node:os";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { PzsConfig } from "../../../lib/practice/types.ts";
import { installation } from "../../../shared/installation.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { hello } from "./model.ts";
import { newsFor } from "./news.ts";

/**
 * The order matters: the first one is what a user gets when the identity he wants is not his.
 */
const [first, second] = ["A11111020@P22222333444", "B55555008@P22222333444"];
const roles = ["lekar"];
/**
 * Echoes the key as code, so that the expected info shows which identity it was fetched for.
 */
const pzsConfig = { getSafeIdentity: (key: string) => ({ code: key, config: {} }) } as unknown as PzsConfig;

let rest: TestRestApp;
beforeAll(async () => {
  rest = await startRestApp({
    models: [hello],
    withAccounts: true,
    settings: {
      pzsConfig,
      pzsAccount: { lekar: { [first]: { roles }, [second]: { roles } } },
      qzSources: { loadClassOptions: () => ({ pacient: false }) },
    },
  });
});
afterAll(() => rest.close());

const server = {
  serverName: `${hostname()} (OlvaHX)`,
  installation,
  serverVersion: expect.stringMatching(/^\d+\.\d+\.\d+/),
  apiVersions: "1",
};

describe("a stranger", () => {
  it.each([
    ["learns the server's name", {}, null],
    ["may ask for news", { agreements: {} }, {}],
    ["forgets news that are gone", { agreements: { old: { v: 1, readOn: 5 } } }, { old: false }],
  ])("%s", async (_what, query, news) => {
    // In a query an object travels as JSON text, while POST sends it as the body; both routes must
    // give the same answer.
    const search = new URLSearchParams(
      Object.entries(query).map(([name, value]) => [name, JSON.stringify(value)]),
    );
    const expected = { ...server, updates: {}, user: null, news };
    expect((await rest.get(`/hello?${search}`)).body).toEqual(expected);
    expect((await rest.post("/hello", query)).body).toEqual(expected);
  });
});

it("names the port of the databases when it is not the usual one", async () => {
  const ports = [];
  for (const port of [5984, 3101]) {
    // 5984 is the default, so the answer leaves dbPort out and the first entry is undefined; 3101
    // is named.
    rest.app.set("pouchdb", { port });
    ports.push((await rest.get("/hello")).body.dbPort);
  }
  expect(ports).toEqual([undefined, 3101]);
  // The user tests compare whole answers without dbPort, so the setting must not stay.
  rest.app.set("pouchdb", undefined);
});

describe("a user", () => {
  it("gets himself, with the identity he wants or his first", async () => {
    const { userId } = await rest.loginAs("lekar");
    // What the window sent before it knew its identity must not keep it out.
    const headers = { identity: "X@unknown" };
    const { body } = await rest.get(`/hello?ci=${second}`, { headers });
    expect(body).toEqual({
      ...server,
      updates: {},
      news: null,
      classOptions: { pacient: false },
      user: {
        id: userId,
        userName: "lekar",
        display: "lekar",
        email: "lekar@example.com",
        identities: {
          [first]: { roles, info: { code: first, config: {} } },
          [second]: { roles, info: { code: second, config: {} } },
        },
        prefs: {},
        ci: second,
      },
    });
    expect((await rest.get("/hello?ci=X@unknown")).body.user.ci).toBe(first);
  });

  it("needs an identity, unless it is the system account", async () => {
    await rest.loginAs("plugin");
    const { body } = await rest.get("/hello");
    // Without identities ci is undefined, and JSON drops it from the answer.
    expect([body.user.userName, body.user.identities, "ci" in body.user]).toEqual(["plugin", {}, false]);
    // The settings give this account no identity, so describing the user throws and the request
    // fails as a whole.
    const { userId } = await rest.loginAs("sestra");
    const refused = await rest.get("/hello");
    expect(refused.status).toBe(500);
    expect(refused.body.error.message).toBe(
      "User sestra has no identity assigned. He is able to login, but can't use the system.",
    );

    // The token itself exists, but no account has its userId.
    const { id } = await rest.models.AccessToken.create({
      userId: "gone",
      created: new Date().toISOString(),
      ttl: 60,
    });
    expect(userId).toBeTruthy();
    expect((await rest.get("/hello", { headers: { authorization: id } })).body).toEqual({
      ...server,
      updates: null,
    });
  });
});

it("asks again for news that were not read or agreed to", () => {
  const item = (level: number) => ({ v: 2, level, summary: "", content: "" });
  const news = {
    none: item(0),
    read: item(1),
    agree: item(2),
    changed: item(0),
    fresh: item(0),
    odd: item(3),
  };
  const known = {
    none: {},
    read: { readOn: 1 },
    agree: { readOn: 1 },
    changed: { v: 1 },
    odd: { readOn: 1 },
    old: {},
  };
  // The entry is spread last, so "changed" keeps its v 1 while the others get 2.
  const agreements = Object.fromEntries(
    Object.entries(known).map(([key, entry]) => [key, { v: 2, ...entry }]),
  );
  // "agree" was read but not agreed to, hence 2; "odd" has an unknown level, which reading cannot
  // settle; "fresh" is not among the agreements and comes whole.
  expect(newsFor(news, agreements)).toEqual({
    none: 1,
    read: 1,
    agree: 2,
    changed: news.changed,
    fresh: news.fresh,
    odd: 2,
    old: false,
  });
  expect(newsFor({ agree: item(2) }, { agree: { v: 2, readOn: 1, isAgreed: true } })).toEqual({ agree: 1 });
});
