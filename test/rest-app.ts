import { mkdtemp, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { accessToken } from "../common/models/access-token/model.ts";
import { account } from "../common/models/account/model.ts";
import { role } from "../common/models/role/model.ts";
import { roleMapping } from "../common/models/role-mapping/model.ts";
import type { Models, ServerApp } from "../lib/application.ts";
import { useDatabases } from "../lib/db/client.ts";
import { createConnector } from "../lib/db/connector.ts";
import { cached, createStorage, type OpenDatabase } from "../lib/db/pouch.ts";
import { type AnyModelDefinition, createRestApp, type RestApp } from "../lib/rest/index.ts";
import { maxHeaderSize } from "../lib/rest/query.ts";
import { Application } from "../server/application.ts";
import type { Configuration } from "../server/configuration.ts";

export interface TestAnswer {
  status: number;
  /** The parsed JSON, else the text; undefined without content. */
  // biome-ignore lint/suspicious/noExplicitAny: tests look at whatever came
  body: any;
  headers: Headers;
}

export interface TestRequest {
  /** Any JSON value, or a form with files. */
  body?: unknown;
  headers?: { [name: string]: string };
}

export interface TestRestApp {
  app: ServerApp;
  models: Models;
  rest: RestApp;
  /** Ends with "/api". */
  url: string;
  /** `path` begins with "/" and may carry a query. */
  get(path: string, request?: TestRequest): Promise<TestAnswer>;
  post(path: string, body?: unknown, request?: TestRequest): Promise<TestAnswer>;
  put(path: string, body?: unknown, request?: TestRequest): Promise<TestAnswer>;
  patch(path: string, body?: unknown, request?: TestRequest): Promise<TestAnswer>;
  delete(path: string, request?: TestRequest): Promise<TestAnswer>;
  /** Headers that every further request sends, such as `identity`. */
  headers: { [name: string]: string };
  /**
   * Makes the account when it is missing and sends its token from now on; needs `withAccounts`. Without `pzsAccount`
   * among the settings it gets a role, as nobody can do anything without one.
   */
  loginAs(username: string): Promise<{ userId: string; token: string }>;
  close(): Promise<void>;
}

export interface TestRestOptions {
  models: AnyModelDefinition[];
  /** What the boot would have published: `configHelper`, `pzsConfig`, `hxToUI` ... */
  settings?: { [key: string]: unknown };
  /** Adds accounts, roles and logins and checks access rules and identities; without, every call is allowed. */
  withAccounts?: boolean;
  /** A data folder that outlives the app; else a temporary one is made. */
  folder?: string;
}

async function read(response: Response): Promise<TestAnswer> {
  const text = await response.text();
  const isJson = response.headers.get("content-type")?.includes("json");
  const body = isJson ? JSON.parse(text) : text === "" ? undefined : text;
  return { status: response.status, body, headers: response.headers };
}

/**
 * A real HTTP server with the given models over databases in a temporary folder. Close it when the test has ended.
 */
export async function startRestApp(options: TestRestOptions): Promise<TestRestApp> {
  const folder = options.folder ?? (await mkdtemp(join(tmpdir(), "olva-rest-")));
  const configuration = { qz: { olvaPathMap: { root: folder } } } as unknown as Configuration;
  const app = new Application(configuration);
  for (const [key, value] of Object.entries(options.settings ?? {})) app.set(key, value);

  const Storage = createStorage(folder, "leveldb");
  const opened = new Set<string>();
  const storage = cached((name) => new Storage(name));
  const open: OpenDatabase = (name) => {
    opened.add(name);
    return storage(name);
  };
  useDatabases(open);
  const connector = createConnector(open);
  const { withAccounts } = options;
  const accountModels = withAccounts ? [account, accessToken, role, roleMapping] : [];
  const models: AnyModelDefinition[] = [...new Set([...options.models, ...accountModels])];
  const stored = models.flatMap((model) => (model.database ? [{ ...model, database: model.database }] : []));
  await connector.autoupdate(stored);

  const rest = createRestApp(app, {
    connector,
    models,
    ...(withAccounts && { accounts: () => app.models.account }),
  });
  if (withAccounts) rest.enableAccessControl();
  const server = createServer({ maxHeaderSize }, rest.handler);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  app.set("url", `${address}/`);
  const url = `${address}/api`;
  const headers: { [name: string]: string } = {};

  const send = async (method: string, path: string, body: unknown, request: TestRequest = {}) => {
    const isForm = body instanceof FormData;
    const response = await fetch(url + path, {
      method,
      headers: { ...(!isForm && { "content-type": "application/json" }), ...headers, ...request.headers },
      ...(body !== undefined && { body: isForm ? body : JSON.stringify(body) }),
    });
    return read(response);
  };

  const loginAs = async (username: string) => {
    const password = `${username}-heslo`;
    const known = await app.models.account.findOne({ where: { username } });
    if (!known) await app.models.account.create({ username, email: `${username}@example.com`, password });
    if (!options.settings?.["pzsAccount"]) {
      const roles = { "A11111020@P22222333444": { roles: ["sestra"] } };
      app.set("pzsAccount", { [username]: roles, ...app.get("pzsAccount") });
    }
    const { body } = await send("POST", "/accounts/login", { username, password });
    headers["authorization"] = body.id;
    return { userId: body.userId as string, token: body.id as string };
  };

  return {
    app,
    models: app.models,
    loginAs,
    rest,
    url,
    headers,
    get: (path, request) => send("GET", path, undefined, request),
    post: (path, body, request) => send("POST", path, body, request),
    put: (path, body, request) => send("PUT", path, body, request),
    patch: (path, body, request) => send("PATCH", path, body, request),
    delete: (path, request) => send("DELETE", path, request?.body, request),
    async close() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
      await rest.fastify.close();
      await Promise.all([...opened].map((name) => storage(name).close()));
      useDatabases(undefined);
      if (!options.folder) await rm(folder, { recursive: true, force: true });
    },
  };
}
