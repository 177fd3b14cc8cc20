/**
 * Needs the event `started`; accounts and `msgToHx` once windows connect.
 * Provides `hxToUI`, which tells windows something. Nobody is connected before the server listens, so what is sent
 * earlier reaches nobody.
 */
import type { Server } from "node:http";
import type { ServerApp } from "../../lib/application.ts";
import type { HxToUI } from "../../lib/utils.ts";
import { RealtimeChannel } from "../realtime.ts";

declare module "../../lib/application.ts" {
  interface Settings {
    hxToUI: HxToUI;
  }
}

export default async function (app: ServerApp): Promise<void> {
  const channel = new RealtimeChannel(app);
  app.set("hxToUI", channel.hxToUI.bind(channel));
  app.once("started", (server: Server) => channel.open(server));
}
