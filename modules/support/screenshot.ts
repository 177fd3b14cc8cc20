import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { log } from "../shell/log.ts";
import { temporaryFolder } from "../shell/temporary.ts";
import type { DesktopWindow } from "../shell/window.ts";

/** The page needs a moment until nothing personal is legible. */
const hiding = 500;
const patience = 10_000;

/**
 * A picture of the window in a file of its own, without personal data. False for a page that can't hide them, such as a
 * printout or a portal: the picture leaves the practice.
 */
export async function capture(window: DesktopWindow | undefined): Promise<string | false> {
  log.info("capturing screen");
  if (!window || window.options.portal) return false;
  const late = wait(patience, undefined, { ref: false }).then(() => {
    throw new Error("the window gives no picture");
  });
  const take = async (): Promise<Uint8Array | false> => {
    if (!(await window.call("qzDoingScreenshot", true))) return false;
    await wait(hiding);
    return window.screenshot();
  };
  try {
    // One that comes late may show the data again: it is not kept.
    const picture = await Promise.race([take(), late]);
    if (!picture) return false;
    const path = join(await temporaryFolder("olva-support"), "obrazovka.jpg");
    await writeFile(path, picture);
    log.info("screen capture saved to %s", path);
    return path;
  } catch (error) {
    log.error("screen capture: %s", error);
    return false;
  } finally {
    window.call("qzDoingScreenshot", false).catch(() => {});
  }
}
