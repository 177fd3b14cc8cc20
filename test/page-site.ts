/*
 * Bundles one module in memory with Vite and serves the result from a local HTTP server on a free
 * port. The build ends before the server starts, so a failing build rejects and leaves nothing
 * listening. Requests are then answered from a map of the finished files, and the page at the root
 * hangs the module's exports on its window.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { build, type Rollup } from "vite";

export interface PageSite {
  url: string;
  close(): void;
}

/**
 * Builds a module as the user interface is built, workers included, and serves an empty page that loads it. Its
 * exports stand there as the global `name`.
 */
export async function servePage(entry: string, name: string): Promise<PageSite> {
  // Strict entry signatures keep the exports that the page picks up, and the fixed name is the one
  // its script imports.
  const built = (await build({
    configFile: false,
    logLevel: "error",
    base: "./",
    worker: { format: "es" },
    build: {
      write: false,
      target: "esnext",
      rollupOptions: {
        input: entry,
        output: { entryFileNames: "entry.js" },
        preserveEntrySignatures: "strict",
      },
    },
  })) as Rollup.RollupOutput;
  const files = new Map(
    built.output.map((file) => [`/${file.fileName}`, file.type === "chunk" ? file.code : file.source]),
  );
  const html = `<!doctype html><meta charset="utf-8"><body><script type="module">
    import * as exported from "./entry.js"; window.${name} = exported;</script>`;
  const server = createServer((request, response) => {
    const file = files.get(request.url ?? "");
    const isPage = request.url === "/";
    response.writeHead(isPage || file ? 200 : 404, {
      "content-type": isPage ? "text/html" : "text/javascript",
    });
    response.end(isPage ? html : file);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    close: () => server.close(),
  };
}
