import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import fastifyStatic from "@fastify/static";
import * as models from "../common/models/index.ts";
import { createConnector } from "../lib/db/connector.ts";
import { createRestApp, type RestApp } from "../lib/rest/index.ts";
import type { Application } from "./application.ts";
import { withTemplates } from "./databases.ts";

declare module "../lib/application.ts" {
  interface Settings {
    rest: RestApp;
  }
}

const builtUserInterface = join(import.meta.dirname, "../dist/ui");

/** Makes the models and lets the server answer by them; everything else is static content or the user interface. */
export function setUpRest(app: Application): void {
  const rest = createRestApp(app, {
    connector: createConnector(),
    models: Object.values(models),
    accounts: () => app.models.account,
  });
  app.set("rest", rest);
  app.handler = withTemplates(app, rest.handler);

  const publicFolder = app.get("olvaPublicPath");
  mkdirSync(publicFolder, { recursive: true });
  const root = [publicFolder, builtUserInterface].filter((folder) => existsSync(folder));
  rest.fastify.register(fastifyStatic, { root });
}
