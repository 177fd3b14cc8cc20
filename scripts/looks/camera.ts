/** Takes the pictures of one page in one size, and looks for what nobody could read in them. */
import { mkdirSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { openPractice } from "../../test/practice.ts";
import { findFaults } from "./faults.ts";
import { type Area, Place, type Scenes } from "./place.ts";

export const sizes = {
  notebook: { viewport: { width: 1366, height: 768 }, deviceScaleFactor: 1 },
  monitor: { viewport: { width: 1920, height: 1080 }, deviceScaleFactor: 1 },
  /** The notebook at 125 %. */
  enlarged: { viewport: { width: 1093, height: 614 }, deviceScaleFactor: 1.25 },
} as const;
export type Size = keyof typeof sizes;

const require = createRequire(import.meta.url);

/** Linux lacks Segoe UI, and what replaces it is a sixth wider: Open Sans takes its place in the pictures. */
const face = (subset: string, range: string): string => {
  const file = require.resolve(`@fontsource-variable/open-sans/files/open-sans-${subset}-wght-normal.woff2`);
  const content = readFileSync(file).toString("base64");
  return `@font-face { font-family: "Segoe UI"; font-weight: 300 800; size-adjust: 94.6%;
    src: url(data:font/woff2;base64,${content}) format("woff2"); unicode-range: ${range} }`;
};
const fonts = [
  face("latin", "U+0000-00FF, U+2000-206F, U+20AC, U+2122"),
  face("latin-ext", "U+0100-02BA, U+1E00-1E9F"),
].join("\n");

async function setSize(page: Page, size: Size, area?: Area): Promise<void> {
  const { deviceScaleFactor } = sizes[size];
  const viewport = area ? { width: area[0], height: area[1] } : sizes[size].viewport;
  await page.setViewportSize(viewport);
  if (deviceScaleFactor !== 1) {
    const session = await page.context().newCDPSession(page);
    await session.send("Emulation.setDeviceMetricsOverride", {
      ...viewport,
      deviceScaleFactor,
      mobile: false,
    });
  }
}

/** The compiler wraps named functions of `findFaults` in this. */
const compilerHelp = "globalThis.__name = (value) => value";

async function prepare(page: Page, size: Size): Promise<void> {
  // Three practices at once keep a small computer busy.
  page.setDefaultTimeout(90_000);
  await setSize(page, size);
  await page.addInitScript(compilerHelp);
  await page.addInitScript((css) => {
    addEventListener("DOMContentLoaded", () => {
      const style = document.createElement("style");
      style.textContent = css;
      document.head.append(style);
    });
  }, fonts);
}

/** A window that the first one has opened: it is there already. */
async function prepareOpened(page: Page, size: Size, area?: Area): Promise<void> {
  await setSize(page, size, area);
  await page.evaluate(compilerHelp);
  await page.addStyleTag({ content: fonts });
}

export interface Shot {
  scene: string;
  size: Size;
  path: string;
  faults: string[];
}

/** One practice for all pages of a size, each in a window of its own. */
export async function photograph(
  pages: { [name: string]: Scenes },
  size: Size,
  target: string,
): Promise<{ [page: string]: Shot[] }> {
  const practice = await openPractice();
  const take = async (page: Page, path: string): Promise<string[]> => {
    await page.evaluate(() => document.fonts.ready);
    await page.waitForTimeout(400);
    await page.screenshot({ path, caret: "initial" });
    return page.evaluate(findFaults);
  };
  const all: { [page: string]: Shot[] } = {};
  for (const [name, scenes] of Object.entries(pages)) {
    const shots: Shot[] = [];
    all[name] = shots;
    const window = await practice.openWindow("doktor", (page) => prepare(page, size));
    const shoot = async (scene: string, page = window.page, area?: Area): Promise<void> => {
      const path = join(target, name, `${scene}.${size}.png`);
      if (page !== window.page) await prepareOpened(page, size, area);
      shots.push({ scene, size, path, faults: await take(page, path) });
    };
    mkdirSync(join(target, name), { recursive: true });
    try {
      for await (const scene of scenes(new Place(practice, window))) {
        if (typeof scene === "string") await shoot(scene);
        else await shoot(...scene);
      }
    } catch (error) {
      // One that can't be reached ends its page, not the others.
      await shoot("nedosiahnuté");
      const after = shots.at(-2)?.scene ?? "the login";
      shots.at(-1)!.faults = [`no further than "${after}": ${String(error).slice(0, 300)}`];
    }
    practice.line.mend();
    await window.page.context().close();
  }
  await practice.close();
  return all;
}
