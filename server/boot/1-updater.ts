/**
 * Needs the setting `update` of `qz`, and the REST application.
 * Provides `updManifest`, what the update channel offers, and its files under "/updates".
 */
import { mkdir } from "node:fs/promises";
import { hostname, platform, release } from "node:os";
import { basename } from "node:path";
import fastifyStatic from "@fastify/static";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import { serverVersion } from "../../lib/package-info.ts";
import { disposition } from "../../lib/rest/file-answer.ts";
import type { UpdateManifest } from "../../shared/types/updates.ts";
import { hashOf, manifestName, QzUpdater } from "../updates.ts";

declare module "../../lib/application.ts" {
  interface Settings {
    /** False when the channel has no manifest, null when it can't be read. */
    updManifest: UpdateManifest | false | null | undefined;
  }
}

interface UpdateSettings {
  channel?: string;
  /** The address of the update service; without it what lies in the channel's folder is served. */
  server?: string;
  /** 32 bytes in Base64url, known to the service alone. */
  key?: string;
  /** Asks the service once, and changes nothing. */
  disabled?: boolean;
  /** Asks every hour. */
  automatic?: boolean;
}

const HOUR = 3_600_000;
const systems = ["win"];

export default async function (app: ServerApp): Promise<void> {
  const log = createLogger("updater");
  const { update, installId, customer } = app.get("qz");
  const { OLVA_DEV, NODE_ENV = "production" } = process.env;
  if (!update || OLVA_DEV || NODE_ENV !== "production") {
    log.info("updater engine is entirely disabled");
    return;
  }
  const { channel, server, key, disabled = false, automatic } = update as UpdateSettings;
  log.info(disabled ? "updater engine is disabled" : "starting updater engine");
  if (!channel) throw new Error("qz.update names no channel");

  const folder = app.olvaPath("upgrade", channel);
  await mkdir(folder, { recursive: true });
  const updater = QzUpdater.for(channel, server ?? "", folder);
  app.get("rest").fastify.register(fastifyStatic, {
    root: folder,
    prefix: "/updates/",
    decorateReply: false,
    // Those beginning so are downloads that are not whole yet.
    allowedPath: (path) => !basename(path).startsWith("__") || basename(path) === manifestName,
    setHeaders: (response, path) => void response.header("content-disposition", disposition(basename(path))),
  });

  const publish = async () => {
    const manifest = await updater.readUpdateInfo();
    app.set("updManifest", manifest);
    app.emit("hx-update-ready", manifest);
  };
  await publish();
  if (!server) {
    log.info("qz.update names no server: nobody is asked for updates");
    return;
  }

  let isChecking = false;
  const check = async () => {
    // Two at a time would write into the same files.
    if (isChecking) return;
    isChecking = true;
    log.info(disabled ? "checking for critical updates..." : "checking update server...");
    try {
      await updater.updateChannel(systems, systems, !disabled);
      if (!disabled) await publish();
    } catch (error) {
      log.error({ err: error }, "the update channel can't be brought up to date");
    } finally {
      isChecking = false;
    }
  };
  try {
    const info = {
      i: installId,
      z: customer,
      m: serverVersion,
      h: hashOf(hostname()),
      p: platform(),
      r: release(),
    };
    if (key) updater.setInfo(info, key);
  } catch (error) {
    log.error({ err: error }, "qz.update.key is no key of 32 bytes in Base64url");
  }
  void check();
  app.once("started", () => {
    if (disabled) return;
    if (automatic) {
      log.info("will check update server every 1 hour");
      setInterval(check, HOUR).unref();
    } else log.info("automatic update server check is disabled");
  });
}
