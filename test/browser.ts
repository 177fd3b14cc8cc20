import { type Browser, type BrowserContext, chromium, type Page } from "playwright-core";
import { build } from "vite";
import { findBrowser } from "../modules/shell/browser.ts";

/** One browser for a test file; close it in `afterAll`. Like any browser, it refuses windows that nobody asked for. */
export const openBrowser = (args: readonly string[] = []): Promise<Browser> =>
  chromium.launch({
    executablePath: findBrowser(),
    ignoreDefaultArgs: ["--disable-popup-blocking"],
    args: [
      "--disable-gpu",
      "--disable-quic",
      "--disable-background-networking",
      "--disable-component-update",
      ...args,
    ],
  });

/** A fresh profile with the practice's language and time zone. */
export const openContext = async (browser: Browser, options = {}): Promise<BrowserContext> => {
  const context = await browser.newContext({
    locale: "sk-SK",
    timezoneId: "Europe/Bratislava",
    viewport: { width: 1280, height: 800 },
    ...options,
  });
  // A busy machine takes long; what never comes is told before the test's own time is up.
  context.setDefaultTimeout(75_000);
  const { OLVA_DAY_SCRIPT: day } = process.env;
  if (day) await context.addInitScript(day);
  // A page that has only a part of the processor, and answers that overtake each other, show what works by luck.
  const slowness = Number(process.env["OLVA_SLOW"]);
  if (slowness) {
    context.on("page", async (page) => {
      // A window that it opens has the same processor.
      if (await page.opener()) return;
      const session = await context.newCDPSession(page);
      await session.send("Emulation.setCPUThrottlingRate", { rate: slowness });
    });
    // Playwright's own routes would keep report windows from loading.
    await context.addInitScript((longest) => {
      const { fetch } = window;
      window.fetch = async (...request) => {
        // What is sent while the page is left can't wait in it.
        if (String(request[0]).includes("/api/") && !request[1]?.keepalive)
          await new Promise((resolve) => setTimeout(resolve, Math.random() * longest));
        return fetch(...request);
      };
    }, 100 * slowness);
  }
  return context;
};

/**
 * Escape in a document that closes with it. The browser's answer to the key can go with the frame, and Playwright would
 * wait for it for ever.
 */
export async function leaveDocument(page: Page): Promise<void> {
  page.keyboard.press("Escape").catch(() => {});
  await page.locator("[role=dialog] iframe").waitFor({ state: "detached" });
  await page.keyboard.up("Escape");
}

/** Bundles a module for a page: its exports stand there as the global `name`. */
export const bundleForPage = async (entry: string, name: string): Promise<string> => {
  const result = await build({
    configFile: false,
    logLevel: "error",
    build: {
      write: false,
      minify: false,
      lib: { entry, name, formats: ["iife"], fileName: name },
    },
    define: { "process.env.NODE_ENV": '"test"' },
  });
  const outputs = (Array.isArray(result) ? result : [result]) as { output: { code?: string }[] }[];
  const code = outputs[0]?.output[0]?.code;
  if (!code) throw new Error(`nothing bundled from ${entry}`);
  return code;
};
