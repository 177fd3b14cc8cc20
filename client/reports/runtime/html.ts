import { escapeHtml } from "../../../shared/html-text.ts";
import { asText } from "../../../shared/scalar.ts";
import { findLabTables, setLabTable } from "./lab-table.ts";

/** What `html` inserts as it is. Everything else is text, whatever signs it holds. */
export class Markup {
  readonly markup: string;

  constructor(markup: string) {
    this.markup = markup;
  }
}

export type Insertable = Markup | string | number | false | null | undefined | readonly Insertable[];

const toMarkup = (value: Insertable): string => {
  if (value instanceof Markup) return value.markup;
  if (Array.isArray(value)) return value.map(toMarkup).join("");
  return value === false ? "" : escapeHtml(value);
};

/** The markup of a page. Values go in as text; missing ones leave nothing. */
export const html = (texts: TemplateStringsArray, ...values: Insertable[]): Markup =>
  new Markup(texts.map((text, index) => text + toMarkup(values[index])).join(""));

const FORMATTING =
  "b big blockquote br center code dd del div dl dt em h1 h2 h3 h4 h5 h6 hr i ins li ol p pre s small span strike " +
  "strong sub sup u ul";
const TABLES = "caption col colgroup table tbody td tfoot th thead tr";
/** What stands inside these is no text for a reader. */
const UNSEEN =
  "applet audio canvas embed frameset head iframe math noembed noframes noscript object option plaintext script " +
  "select style svg template textarea title video xmp";
const formatting = new Set(FORMATTING.split(" "));
const withTables = new Set(`${FORMATTING} ${TABLES}`.split(" "));
const unseen = new Set(UNSEEN.split(" "));

function removeAllBut(kept: Set<string>, attributes: readonly string[], parent: Element): void {
  for (const element of [...parent.children]) {
    if (unseen.has(element.localName)) {
      element.remove();
      continue;
    }
    removeAllBut(kept, attributes, element);
    if (!kept.has(element.localName)) element.replaceWith(...element.childNodes);
    for (const name of element.getAttributeNames()) {
      if (!attributes.includes(name)) element.removeAttribute(name);
    }
  }
}

const isText = (node: Node | null): boolean =>
  node !== null && Boolean(node.textContent?.trim()) && !(node instanceof Element && node.matches("p, div"));

/** Rows become lines, and a blank parts their cells: results that run together are wrong numbers. */
function flattenTables(root: Element): void {
  for (const table of root.querySelectorAll("table")) {
    if (isText(table.previousSibling)) table.before(document.createElement("br"));
    if (isText(table.nextSibling)) table.after(document.createElement("br"));
    for (const row of [...table.rows].slice(1)) row.before(document.createElement("br"));
    for (const cell of table.querySelectorAll("td, th")) {
      const only = cell.children.length === 1 && cell.querySelector(":scope > :is(p, div)");
      if (only) only.replaceWith(...only.childNodes);
      // The line break with which an editable cell ends.
      while (cell.lastChild && !cell.lastChild.textContent?.trim()) cell.lastChild.remove();
      if (cell.nextElementSibling) cell.append(" ");
    }
  }
}

/**
 * Stored markup as it may be printed: formatting elements without attributes, and a laboratory's tables in their columns.
 * With `tables`, also tables of markup and the classes by which a page styles them.
 */
export function cleanMarkup(stored: unknown, { tables = false } = {}): Markup {
  // Other programs store numbers, too.
  const text = asText(stored);
  if (!text.includes("<")) return new Markup(text);
  // A document of its own runs and loads nothing.
  const { body } = new DOMParser().parseFromString(text, "text/html");
  if (!tables) flattenTables(body);
  const labTables = findLabTables(body);
  removeAllBut(tables ? withTables : formatting, tables ? ["class", "colspan", "rowspan"] : [], body);
  for (const table of labTables) setLabTable(table);
  return new Markup(body.innerHTML);
}
