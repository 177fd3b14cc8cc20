import { mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { log } from "../shell/log.ts";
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
  const take = async (): Promise<string | false> => {
    if (!(await window.call("qzDoingScreenshot", true))) return false;
    await wait(hiding);
    const path = join(await mkdtemp(join(tmpdir(), "olva-support-")), "obrazovka.jpg");
    await writeFile(path, await window.screenshot());
    log.info("screen capture saved to %s", path);
    return path;
  };
  try {
    return await Promise.race([take(), late]);
  } catch (error) {
    log.error("screen capture: %s", error);
    return false;
  } finally {
    window.call("qzDoingScreenshot", false).catch(() => {});
  }
}
