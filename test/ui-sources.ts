import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { createServer } from "vite";

/**
 * Serves the user interface from its sources, in front of a running data server, so that a test can reach
 * into any module of the page.
 */
export async function serveSources(dataServer: string): Promise<{ url: string; close(): Promise<void> }> {
  // A folder shared with another run that prepares its packages anew breaks the pages of both.
  const cacheDir = mkdtempSync(join(tmpdir(), "olva-vite-"));
  const vite = await createServer({
    configFile: join(import.meta.dirname, "../client/ui/vite.config.ts"),
    logLevel: "silent",
    cacheDir,
    server: {
      host: "127.0.0.1",
      port: 0,
      hmr: false,
      watch: null,
      proxy: {
        // A server that is down must look like one, and not like an answer of this proxy.
        "^/(api|db)/": {
          target: dataServer,
          configure: (proxy) => proxy.on("error", (_error, request) => request.socket.destroy()),
        },
        "/realtime": { target: dataServer.replace(/^http/, "ws"), ws: true },
      },
    },
  });
  await vite.listen();
  const url = vite.resolvedUrls?.local[0];
  if (!url) throw new Error("the sources are served nowhere");
  const close = async () => {
    await vite.close();
    rmSync(cacheDir, { recursive: true, force: true });
  };
  return { url, close };
}

/** Makes exports of the page's modules reachable for `evaluate`, as `ui`. */
export async function exposeModules(page: Page, paths: readonly string[]): Promise<void> {
  const imports = paths.map((path) => `import(${JSON.stringify(path)})`).join(", ");
  await page.addScriptTag({
    type: "module",
    content: `window.ui = Object.assign({}, ...(await Promise.all([${imports}])));`,
  });
  await page.waitForFunction("window.ui");
}
