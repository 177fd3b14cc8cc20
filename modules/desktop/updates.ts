import type { HostQuestions } from "../../shared/types/desktop.ts";
import type { UpdateManifest } from "../../shared/types/updates.ts";
import qzupdater from "../qzupdater/index.ts";
import { log } from "../shell/log.ts";
import type { DesktopWindow } from "../shell/window.ts";

let isRunning = false;

/** The page doesn't wait for it. Each login tells of updates, and one question about them is enough. */
export function offerUpdates(
  { updates, baseUrl }: HostQuestions["ui-update-ready"]["payload"],
  from: DesktopWindow,
): null {
  if (isRunning) return null;
  isRunning = true;
  qzupdater(log, from)(baseUrl, (updates ?? {}) as UpdateManifest, true)
    .catch((error) => log.error("update: %s", error))
    .finally(() => {
      isRunning = false;
    });
  return null;
}
