/*
 * Describes the server to whoever asks, and the account with its identities to those who bring an
 * access token. The handler builds the server's part first, answers at once when there is no
 * token, and otherwise loads the account before it describes the user. What a client knows of the
 * news comes with its request and is judged by newsFor.
 */
import { hostname } from "node:os";
import type { ServerApp } from "../../../lib/application.ts";
import { serverVersion } from "../../../lib/package-info.ts";
import { arg, type Instance, method } from "../../../lib/rest/index.ts";
import { installation } from "../../../shared/installation.ts";
import type { Agreement, NewsItem } from "../../../shared/types/news.ts";
import type { Account } from "../account/model.ts";
import { newsFor } from "./news.ts";

const defaultPort = 5984;

/** None so far: windows ask all the same, and forget what they keep. */
const news: { [key: string]: NewsItem } = {};

export const infoForClient = method({
  route: ["GET /", "POST /"],
  access: "$everyone",
  ignoresIdentity: true,
  accepts: {
    uiVer: arg.string().optional(),
    ci: arg.string().optional(),
    agreements: arg.object<{ [key: string]: Partial<Agreement> | null }>().optional(),
  },
  handler: async ({ ci, agreements }, { app, options }) => {
    // A missing setting counts as the default port, so dbPort is left out then too.
    const dbPort = app.get("pouchdb")?.port ?? defaultPort;
    const server = {
      serverName: `${app.get("qz").server_name || hostname()} (OlvaHX)`,
      serverVersion,
      apiVersions: "1",
      installation,
      // Where windows of older versions find the templates, unless it is the usual place.
      ...(dbPort !== defaultPort && { dbPort }),
    };
    // Without a manifest this is {}, which differs from the null that is sent when the account is
    // gone.
    const updates = { ...(app.get("updManifest") || undefined) };
    // Null means that nobody asked; with no news, { old: {} } gives { old: false }.
    const newsAnswer = agreements ? newsFor(news, agreements) : null;
    if (!options.accessToken) return { ...server, updates, user: null, news: newsAnswer };

    const account = await findAccount(app, options.accessToken.userId);
    // A token can outlive its account; a failed lookup ends here as well.
    if (!account) return { ...server, updates: null };
    const user = await describeUser(app, account, ci);
    return {
      ...server,
      updates,
      user,
      news: newsAnswer,
      // Its key is for those who have logged in.
      helpDesk: app.get("qz").helpDesk,
      classOptions: app.get("qzSources")?.loadClassOptions() ?? {},
    };
  },
});

async function findAccount(app: ServerApp, id: string): Promise<Instance<Account> | undefined> {
  try {
    // The await is needed: without it a rejection would pass by the catch.
    return await app.models.account.findById(id);
  } catch (error) {
    console.error(error);
    return undefined;
  }
}

async function describeUser(app: ServerApp, account: Instance<Account>, wanted: string | undefined) {
  const { id, username, display, code, email, emailSupport, telephone, prefs } = account;
  const identities = await app.models.account.getAccountIdentities(username);
  // Only own keys count, so a wanted "constructor" finds nothing and the first identity is taken.
  const ci = wanted && Object.hasOwn(identities, wanted) ? wanted : Object.keys(identities)[0];
  if (!ci && username !== "plugin")
    throw new Error(
      `User ${username} has no identity assigned. He is able to login, but can't use the system.`,
    );
  // Members that are not set leave the answer with its JSON.
  return {
    id,
    customerInst: app.get("qz").installId,
    userName: username,
    display: display || username,
    code,
    email,
    emailSupport,
    telephone,
    identities,
    prefs: prefs ?? {},
    ispzsInstallId: app.get("eZdravie")?.ispzsInstallId,
    ci,
  };
}
