/**
 * Makes of each folder beside this file, but `runtime`, one classic script that is whole in itself, with its styles
 * and pictures inside: a report window loads it by name, and it also runs from a file, without a server.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { build, type Plugin, type Rollup } from "vite";

const here = import.meta.dirname;
const entryOf = (name: string): string => join(here, name, `${name}.ts`);
const addressOf = (name: string): string => `data/reports/${name}.report.js`;

export const reportPages: readonly string[] = readdirSync(here)
  .filter((name) => name !== "runtime" && existsSync(entryOf(name)))
  .sort();

/** The browser knows the names of all characters; the package would make each page five times as long. */
const ownEntities: Plugin = {
  name: "olva-own-entities",
  enforce: "pre",
  // Other packages need more of it.
  resolveId: (id, importer = "") =>
    id === "entities" && !importer.includes("node_modules") ? join(here, "runtime/entities.ts") : undefined,
};

/** Those that are filled in from a record; lists flow over as many pages as they need. */
export const formPages = reportPages.filter((name) =>
  readFileSync(entryOf(name), "utf8").includes("defineForm"),
);

export async function buildReportPage(name: string, entry = entryOf(name)): Promise<string> {
  const { output } = (await build({
    configFile: false,
    logLevel: "error",
    plugins: [ownEntities],
    build: {
      write: false,
      target: "es2022",
      assetsInlineLimit: Number.POSITIVE_INFINITY,
      rollupOptions: { input: entry, output: { format: "iife" } },
    },
  })) as Rollup.RollupOutput;
  const [script, ...others] = output;
  if (others.length) throw new Error(`${name}: ${others.map(({ fileName }) => fileName)} would be missing`);
  return script.code;
}

/** Writes the pages beside the user interface; the development server makes each one when it is asked for. */
export const reportPagesPlugin = (): Plugin => ({
  name: "olva-report-pages",
  config: () => ({ define: { "import.meta.env.VITE_REPORT_PAGES": JSON.stringify(reportPages.join(" ")) } }),
  async generateBundle() {
    for (const name of reportPages) {
      this.emitFile({ type: "asset", fileName: addressOf(name), source: await buildReportPage(name) });
    }
  },
  configureServer(server) {
    server.middlewares.use(async (request, response, next) => {
      const name = reportPages.find((page) => request.url?.split("?")[0] === `/${addressOf(page)}`);
      if (!name) return next();
      try {
        const code = await buildReportPage(name);
        response.setHeader("content-type", "text/javascript; charset=utf-8");
        response.end(code);
      } catch (error) {
        next(error);
      }
    });
  },
});
