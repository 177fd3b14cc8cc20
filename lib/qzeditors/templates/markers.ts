/** The markers in a template's markup: `{{ expression }}`, where the first signs say what the expression is for. */
import { textWithTags } from "../../../shared/clean-html.ts";
import { escapeHtml, htmlToText } from "../../../shared/html-text.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { sectionEntries } from "../data/index.ts";

/**
 * "" a value, "<" an insert of past sections, "<?" past sections or the default ones behind the marker, "?" a
 * condition, ":" a further one, "??" when the template is offered. Without an expression they end or close a block.
 */
export type Sign = "??" | "<?" | "<" | "?" | ":" | "";
const signs: readonly Sign[] = ["??", "<?", "<", "?", ":"];

export interface Marker {
  sign: Sign;
  expression: string;
}

// On one line and within one field: whoever types "{{" for himself loses nothing that stands behind it.
const CONTENT = String.raw`(?:(?!\{\{|\}\}|<\/?(?:div|section)\b).)*`;
const MARKER = new RegExp(String.raw`\{\{(${CONTENT})\}\}`, "g");
const MARKER_ALONE = new RegExp(String.raw`^\{\{(${CONTENT})\}\}$`);
const TAG_OR_MARKER = new RegExp(`<[a-z](?:"[^"]*"|'[^']*'|[^'">])*>|${MARKER.source}`, "gi");
const BREAK = /<br\b[^>]*>/gi;

/** Typed blanks are no-break spaces in a page; here they are blanks, or nothing that is read from the text knows them. */
export function unescapeHtml(html: unknown, lineBreaks = false): string {
  const text = lineBreaks || typeof html !== "string" ? html : html.replace(BREAK, "");
  return htmlToText(text).replace(/\u200b/g, "");
}

function read(content: string): Marker {
  const text = content.trim();
  const sign = signs.find((candidate) => text.startsWith(candidate)) ?? "";
  return { sign, expression: text.slice(sign.length).trim() };
}

/** The marker that is all the text of a section. */
export function markerAlone(section: string): Marker | undefined {
  const content = MARKER_ALONE.exec(unescapeHtml(section).trim())?.[1];
  return content === undefined ? undefined : read(content);
}

export interface FoundMarker extends Marker {
  /** As it is written in the markup. */
  source: string;
}

/** The markup before, between and behind its markers, and the markers. */
export function splitAtMarkers(html: string): (string | FoundMarker)[] {
  const pieces: (string | FoundMarker)[] = [];
  let end = 0;
  for (const { 0: source, 1: content = "", index } of html.matchAll(MARKER)) {
    pieces.push(html.slice(end, index), { source, ...read(unescapeHtml(content)) });
    end = index + source.length;
  }
  return [...pieces, html.slice(end)];
}

export const markersIn = (html: string): FoundMarker[] =>
  splitAtMarkers(html).filter((piece) => typeof piece !== "string");

/** `valueFor` gets each marker as it is written and gives text with formatting, which inside of an attribute has none. */
export function replaceMarkers(html: string, valueFor: (source: string) => string): string {
  return html.replace(TAG_OR_MARKER, (found) =>
    found.startsWith("<")
      ? found.replace(MARKER, (source) => escapeHtml(valueFor(source)))
      : textWithTags(valueFor(found)),
  );
}

/** When a template is offered, of all the places in its texts that say so; empty for one that always is. */
export function offeringCondition(content: DekurzJSON): string {
  const texts = sectionEntries(content)
    .sort((a, b) => a.order - b.order)
    .flatMap(({ value }) => Object.values(value).map((field) => field.value));
  return markersIn(texts.join("\n"))
    .filter(({ sign, expression }) => sign === "??" && expression)
    .map(({ expression }) => `(${expression})`)
    .join(" || ");
}
