import { mkdirSync } from "node:fs";
import fastifyStatic from "@fastify/static";
import * as models from "../common/models/index.ts";
import { createConnector } from "../lib/db/connector.ts";
import { createRestApp, type RestApp } from "../lib/rest/index.ts";
import type { Application } from "./application.ts";

declare module "../lib/application.ts" {
  interface Settings {
    rest: RestApp;
  }
}

/** Makes the models and lets the server answer by them; everything else comes from the folder of static content. */
export function setUpRest(app: Application): void {
  const rest = createRestApp(app, {
    connector: createConnector(),
    models: Object.values(models),
    accounts: () => app.models.account,
  });
  app.set("rest", rest);
  app.handler = rest.handler;

  const root = app.get("olvaPublicPath");
  mkdirSync(root, { recursive: true });
  rest.fastify.register(fastifyStatic, { root });
}
