import { arg, defineModel, method } from "../../../lib/rest/index.ts";
import type { SearchContext } from "../../../lib/sources/types.ts";

interface SearchOptions {
  /** The user's setting; text in a query, "null" or 0 when he has none. */
  searchGlobalLimit?: unknown;
  context?: SearchContext;
}

const optionsOf = ({ searchGlobalLimit, context = {} }: SearchOptions) => {
  const limit = Math.floor(Number(searchGlobalLimit));
  return { context, ...(limit > 0 && { limit }) };
};

const opts = arg.object<SearchOptions>().default<SearchOptions>({});

const one = method({
  route: "GET /",
  accepts: { query: arg.string(), opts },
  handler: ({ query, opts }, { app }) => app.get("qzSources").search([query], optionsOf(opts)),
});

const multi = method({
  route: "GET /multi",
  accepts: { queries: arg.texts(), opts },
  handler: ({ queries, opts }, { app }) => app.get("qzSources").search(queries, optionsOf(opts)),
});

/** Lines of the search bar: patients, appointments and code lists. */
export const search = defineModel({ name: "search", plural: "search", methods: { one, multi } });
