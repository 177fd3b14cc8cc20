/**
 * Needs the log.
 * Provides the certainty that the data are whole: half a restored practice must not be taken for all of it.
 */
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import { ExitError } from "../backup/exit-error.ts";
import { halfRestored, isHalfRestored } from "../backup/half-restored.ts";

const HALF_RESTORED = 677;

export default function (app: ServerApp): void {
  if (!isHalfRestored(app.olvaPath())) return;
  createLogger("start").fatal(halfRestored);
  app.forUI(halfRestored);
  throw new ExitError(halfRestored, HALF_RESTORED);
}
