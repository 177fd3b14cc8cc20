/**
 * Needs the databases, the seeded practice and `qzLastBundleUpdate`.
 * Provides a database brought up to this version. There is no earlier version yet whose data would need a change.
 */
import { existsSync } from "node:fs";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";

export default async function (app: ServerApp): Promise<void> {
  const patch = app.olvaPath("config-pzs", "patch.json");
  if (existsSync(patch)) createLogger("patch").error("this version applies no patches: %s waits", patch);
}
