/**
 * Provides `configHelper`, which answers questions about the practice's configuration. It reads `pzsConfig` at every
 * call, so nobody may ask it before `z1-init-data` has published that.
 */
import type { ServerApp } from "../../lib/application.ts";
import { createConfigHelper } from "../../lib/practice/config-helper.ts";

export default async function (app: ServerApp): Promise<void> {
  app.set("configHelper", createConfigHelper(app));
}
