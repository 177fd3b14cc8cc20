import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import vue from "@vitejs/plugin-vue";
import type { Page } from "playwright-core";
import { build, preview } from "vite";
import { openBrowser, openContext } from "../../test/browser.ts";
import { percentile } from "./tools.ts";

const TURNS = 15;
const STEPS = 20;

declare global {
  interface Window {
    show(count: number): void;
    changeOne(): void;
  }
}

const drawn = () =>
  new Promise<void>((done) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(done))));

/** The work of the page's thread until it has drawn the result, which other programs don't lengthen. */
async function workMeter(page: Page): Promise<(work: () => Promise<unknown>) => Promise<number>> {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const threadTime = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "ThreadTime")!.value * 1000;
  };
  return async (work) => {
    const before = await threadTime();
    await work();
    await page.evaluate(drawn);
    return (await threadTime()) - before;
  };
}

const middle = (times: number[]): number =>
  percentile(
    times.sort((a, b) => a - b),
    0.5,
  );

/** A week of 400 appointments beside an empty one: drawn, changed by another window, and one of them dragged. */
export async function benchCalendar(): Promise<{ [figure: string]: number }> {
  const outDir = mkdtempSync(join(tmpdir(), "olva-calendar-"));
  const root = join(import.meta.dirname, "../../client/ui");
  const options = { configFile: false as const, root, base: "./", logLevel: "error" as const };
  const input = join(root, "dev/calendar.html");
  await build({
    ...options,
    plugins: [vue()],
    build: { outDir, target: "es2022", rollupOptions: { input } },
  });
  const site = await preview({ ...options, build: { outDir }, preview: { host: "127.0.0.1", port: 0 } });
  const browser = await openBrowser();
  try {
    const page = await (await openContext(browser)).newPage();
    await page.goto(`${site.resolvedUrls?.local[0]}dev/calendar.html`);
    const measure = await workMeter(page);
    const times = {
      full: [] as number[],
      empty: [] as number[],
      change: [] as number[],
      step: [] as number[],
    };
    for (let turn = 0; turn < TURNS; turn++) {
      times.empty.push(await measure(() => page.evaluate(() => window.show(0))));
      times.full.push(await measure(() => page.evaluate(() => window.show(400))));
      times.change.push(await measure(() => page.evaluate(() => window.changeOne())));
    }
    const box = (await page.locator('[data-appointment="5"]').boundingBox())!;
    const [x, y] = [box.x + 60, box.y + 8];
    await page.mouse.move(x, y);
    await page.mouse.down();
    for (let step = 1; step <= STEPS; step++) {
      times.step.push(await measure(() => page.mouse.move(x, y + step * 17)));
    }
    await page.mouse.up();
    const [full, empty] = [middle(times.full), middle(times.empty)];
    return {
      "400 appointments drawn, ms of work": Math.round(full),
      "empty week drawn, ms": Math.round(empty),
      "full to empty": Math.round((full / empty) * 10) / 10,
      "one changed by another window, ms": Math.round(middle(times.change)),
      "a step of a drag, ms": Math.round(middle(times.step)),
    };
  } finally {
    await browser.close();
    await site.close();
    rmSync(outDir, { recursive: true, force: true });
  }
}
