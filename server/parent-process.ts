import type { Server } from "node:http";
import type { ServerApp } from "../lib/application.ts";
import { createLogger } from "../lib/logger.ts";
import { quit } from "./quit.ts";

/** Tells a program that runs the server as its child how far it is, and obeys its wish to stop. */
export function connectParentProcess(app: ServerApp): void {
  if (!process.send) return;
  console.error("HX server started as child of other process");
  let server: Server | undefined;
  process.on("message", (request: { action?: string } | null) => {
    if (request?.action !== "stop") {
      console.error("bad action requested form parent process", request);
      return;
    }
    createLogger("server").info("parent process asked HX to stop");
    server?.close();
    quit();
  });
  process.send({ msg: "starting" });
  app.once("started", (listening: Server) => {
    server = listening;
    process.send?.({ msg: "started", url: app.get("url").replace(/\/$/, "") });
  });
}
