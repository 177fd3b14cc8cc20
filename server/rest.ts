import fastifyStatic from "@fastify/static";
import { createConnector } from "../lib/db/connector.ts";
import { createRestApp, type RestApp } from "../lib/rest/index.ts";
import type { Application } from "./application.ts";

declare module "../lib/application.ts" {
  interface Settings {
    rest: RestApp;
  }
}

/** Makes the models and lets the server answer by them; everything else comes from the folder of static content. */
export async function setUpRest(app: Application): Promise<void> {
  const rest = createRestApp(app, { connector: createConnector(), models: [] });
  app.set("rest", rest);
  rest.fastify.register(fastifyStatic, { root: app.get("olvaPublicPath"), prefix: "/" });
  app.handler = rest.handler;
}
