/**
 * The one cleaner for display HTML that enters a page: records from laboratories, exchange bundles and
 * templates, the clipboard, messages from the server. Whatever runs or loads something is dropped; all other
 * markup stays, with its classes, `data-` attributes and plain styles.
 */
import sanitizeHtml from "sanitize-html";

const TAGS =
  "a abbr address article aside b bdi bdo big blockquote br caption center cite code col colgroup dd del details " +
  "dfn div dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img ins kbd label li main mark " +
  "nav ol p pre q rp rt ruby s samp section small span strike strong sub summary sup table tbody td tfoot th " +
  "thead time tr tt u ul var wbr";

const NO_TAG = new RegExp(
  String.raw`<(?!/?(?:${TAGS.replaceAll(" ", "|")})(?:\s(?:"[^"]*"|'[^']*'|[^'"<>])*)?/?>)`,
  "gi",
);

/** Text with formatting in it, where a "<" may be one that somebody has typed: "ALT <ULN". */
export const textWithTags = (text: string): string => text.replace(NO_TAG, "&lt;");

/** What stands inside these is no text for a reader. */
const DROPPED_WITH_CONTENT =
  "applet canvas embed frameset iframe math noembed noframes noscript object option plaintext script select " +
  "style svg template textarea title xmp";

const ATTRIBUTES = new Set(
  (
    "align alt bgcolor border cellpadding cellspacing class color colspan contenteditable datetime dir face " +
    "headers height id lang name nowrap open role rowspan scope size span spellcheck start style summary tabindex " +
    "target title type valign value width for"
  ).split(" "),
);

const PICTURE = /^data:image\/(?:png|gif|jpe?g|webp|bmp|svg\+xml)[;,]/i;
// Browsers ignore control signs and blanks inside a scheme, so an address counts only without them.
const LINK = /^(?:https?:|mailto:|tel:|#|\/(?!\/)|[\w.-]+(?:[/?#]|$))/i;
const DECLARATION = /^\s*-?[a-z][a-z-]*\s*:[^:\\@<>]*$/i;
const HARMLESS_FUNCTIONS = /\b(?:rgba?|hsla?|calc|min|max|clamp)\([^()]*\)/gi;

/** Keeps plain declarations; a function could load (`url()`, `image-set()`), a backslash could hide one. */
function cleanStyle(style: string): string {
  return style
    .split(";")
    .filter((part) => DECLARATION.test(part) && !/[()]/.test(part.replace(HARMLESS_FUNCTIONS, "")))
    .map((part) => part.trim())
    .join("; ");
}

function cleanAttribute(tag: string, name: string, value: string): string | undefined {
  if (name === "data-ignore-deleted") return undefined; // names stored files that the page would delete
  if (name.startsWith("data-") || name.startsWith("aria-")) return value;
  if (name === "style") return cleanStyle(value) || undefined;
  if (name === "src") return tag === "img" && PICTURE.test(value) ? value : undefined;
  if (name === "href") return tag === "a" && LINK.test(value) ? value : undefined;
  return ATTRIBUTES.has(name) ? value : undefined;
}

const OPTIONS: sanitizeHtml.IOptions = {
  allowedTags: TAGS.split(" "),
  nonTextTags: DROPPED_WITH_CONTENT.split(" "),
  allowedAttributes: false,
  allowedSchemes: ["http", "https", "mailto", "tel", "data"],
  parseStyleAttributes: false,
  transformTags: {
    "*": (tagName, attribs) => {
      const kept: sanitizeHtml.Attributes = {};
      for (const [name, value] of Object.entries(attribs)) {
        const clean = cleanAttribute(tagName, name, value);
        if (clean !== undefined) kept[name] = clean;
      }
      return { tagName, attribs: kept };
    },
  },
  textFilter: (text) => text.replace(/\u00a0/g, "&nbsp;"),
};

/** Anything beyond text, references and bare formatting tags. */
const NEEDS_CLEANING = /<(?!\/?(?:br|b|i|u|em|strong|span|div|p)\s*\/?>)/i;

export function cleanHtml(html: string): string {
  if (!NEEDS_CLEANING.test(html)) return html;
  // A ">" outside of tags is always a reference here, so this touches only the ends of empty elements.
  return sanitizeHtml(html, OPTIONS).replace(/ \/>/g, ">");
}
