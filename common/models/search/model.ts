import { createHmac } from "node:crypto";
import type { ServerApp } from "../../../lib/application.ts";
import { createLogger } from "../../../lib/logger.ts";
import { arg, defineModel, method } from "../../../lib/rest/index.ts";
import type { SearchContext, SearchResult } from "../../../lib/sources/types.ts";

interface SearchOptions {
  /** The user's setting; text in a query, "null" or 0 when he has none. */
  searchGlobalLimit?: unknown;
  context?: SearchContext;
}

const optionsOf = ({ searchGlobalLimit, context = {} }: SearchOptions) => {
  const limit = Math.floor(Number(searchGlobalLimit));
  return { context, ...(limit > 0 && { limit }) };
};

const log = createLogger("search");

async function searchLines(app: ServerApp, lines: string[], options: SearchOptions): Promise<SearchResult> {
  const began = performance.now();
  const result = await app.get("qzSources").search(lines, optionsOf(options));
  if (app.get("qz").logQueryPerf) {
    // Without the lines: they name patients.
    const places = result.sources.map(({ src }) => src).join(", ");
    const took = Math.round(performance.now() - began);
    log.info("%d ms for %d results of %s", took, result.items.length, places || "no source");
  }
  return result;
}

const opts = arg.object<SearchOptions>().default<SearchOptions>({});

const one = method({
  route: "GET /",
  accepts: { query: arg.string(), opts },
  handler: ({ query, opts }, { app }) => searchLines(app, [query], opts),
});

const multi = method({
  route: "GET /multi",
  accepts: { queries: arg.texts(), opts },
  handler: ({ queries, opts }, { app }) => searchLines(app, queries, opts),
});

/** The maker's knowledge base knows the installation by it. For windows whose browsers can't sign. */
const signature = method({
  route: "POST /signature",
  accepts: { text: arg.string() },
  handler: ({ text }, { app }) =>
    createHmac("sha256", String(app.get("qz").installId ?? ""))
      .update(text)
      .digest("hex"),
});

/** Lines of the search bar: patients, appointments and code lists. */
export const search = defineModel({ name: "search", plural: "search", methods: { one, multi, signature } });
