/** Completing the search line: scopes, and the parameters of the scopes that it names. */
import { parseSearchQuery } from "../../../../../shared/clever-data.ts";
import {
  getHintsItems,
  getSourceItems,
  type HintEntry,
  validSourceTags,
} from "../../../commands/search/index.ts";

export interface LineHints {
  entries: readonly HintEntry[];
  /** What stands at the end of the line and is being completed; without it the chosen text is added. */
  token: string | null;
}

const trailingTokens = [/(?<!\S)@[a-z\d-]+$/i, /[\p{L}\d-]*=?"[\p{L}\d\s=-]*"$/u, /[\p{L}\d=-]+$/u];

export function hintsFor(line: string): LineHints {
  const text = line.trim();
  if (!text) return { entries: getSourceItems(), token: null };
  const parsed = parseSearchQuery(line, [], validSourceTags);
  const scopes = parsed ? parsed.tags.map((tag) => tag.toLowerCase()) : [];
  const token = trailingTokens.flatMap((pattern) => pattern.exec(text)?.[0] ?? [])[0] ?? null;
  // The beginning of a scope is completed, also when a blank already follows it.
  const isUnknownScope = token?.startsWith("@") && scopes.length === 0;
  const isClosed = /\s$/.test(line) && !isUnknownScope;

  const hints = new Map(
    scopes.flatMap((scope) => getHintsItems(scope) ?? []).map((hint) => [hint.key, hint]),
  );
  return { entries: scopes.length ? [...hints.values()] : getSourceItems(), token: isClosed ? null : token };
}

/** The line after the choice of a hint. */
export function withSnippet(line: string, token: string | null, snippet: string): string {
  const place = token === null ? -1 : line.lastIndexOf(token);
  if (token !== null && place >= 0) return line.slice(0, place) + snippet + line.slice(place + token.length);
  return line + (line.endsWith("@") ? snippet.slice(1) : snippet);
}
