import { readFileSync } from "node:fs";
import { join } from "node:path";
import vue from "@vitejs/plugin-vue";
import { defineConfig, type Plugin } from "vite";
import { reportPagesPlugin } from "../reports/pages.config.ts";

const root = join(import.meta.dirname, "../..");
const { version } = JSON.parse(readFileSync(join(root, "package.json"), "utf8")) as { version: string };

/** Gives the pages in `dev/` the demo practice: its doctor and its patients. */
const demoCast = (): Plugin => ({
  name: "olva-demo-cast",
  apply: "serve",
  configureServer(server) {
    server.middlewares.use("/dev/cast.json", async (_request, response) => {
      const { demoPrintData } = await server.ssrLoadModule(join(root, "demo/print-data.ts"));
      response.setHeader("content-type", "application/json");
      response.end(JSON.stringify(demoPrintData()));
    });
  },
});

// Built into dist/ui, which the data server serves at its own address. While developing, `npx vite --config
// client/ui/vite.config.ts` serves the sources and passes calls on to a running server.
export default defineConfig(({ command }) => {
  // Started from a test run, the build would otherwise be a debug build.
  if (command === "build") process.env["NODE_ENV"] = "production";
  return {
    root: import.meta.dirname,
    base: "./",
    plugins: [vue(), reportPagesPlugin(), demoCast()],
    define: { "import.meta.env.VITE_VERSION": JSON.stringify(version) },
    // Where a browser looks for the statistics page's sources, as it knows no address above this folder.
    resolve: { alias: { "/dashboard/": join(root, "client/dashboard/") } },
    build: {
      outDir: join(root, "dist/ui"),
      emptyOutDir: true,
      target: "es2022",
      chunkSizeWarningLimit: 900,
      // The statistics page is an entry of its own; its sources lie beside this folder.
      rollupOptions: {
        // How long plugins take says something of the machine alone.
        checks: { pluginTimings: false },
        input: ["index.html", "dashboard.html"].map((name) => join(import.meta.dirname, name)),
      },
    },
    worker: { format: "es" },
    server: {
      port: 5173,
      proxy: {
        "^/(api|db)/": "http://127.0.0.1:3000",
        "/realtime": { target: "ws://127.0.0.1:3000", ws: true },
      },
    },
  };
});
