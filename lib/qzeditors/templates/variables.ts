/** The variables that a template declares in its sections "premenna". */
import papa from "papaparse";
import { parse as parseYaml } from "yaml";
import { asText } from "../../../shared/scalar.ts";
import { calcSCORE, collectInput } from "../../../shared/score-calculator.ts";
import { dekurzToJSON } from "../data/index.ts";
import { typedValue } from "../data/names.ts";
import type { TemplateContext } from "./context.ts";
import { unescapeHtml } from "./markers.ts";

/**
 * Papa Parse collects errors instead of throwing. Only broken quotes are raised here; a one-column
 * text, whose delimiter cannot be detected, still gives its rows.
 */
function readCsv(text: string): string[][] {
  const { data, errors } = papa.parse<string[]>(text, { skipEmptyLines: true });
  const broken = errors.find(({ type }) => type === "Quotes");
  if (broken) throw new Error(broken.message);
  return data;
}

/** Codes are written without quotes: "012" and "71E3" stay texts. */
const readYaml = (text: string): unknown =>
  parseYaml(text, {
    logLevel: "error",
    // The built-in int and float tags give way to one test for plain decimals: "71E3" fails it and
    // stays a string, "012" passes and is left to `typedValue`.
    customTags: (tags) => [
      ...tags.filter((tag) => typeof tag === "string" || !/:(?:int|float)$/.test(tag.tag)),
      { tag: "tag:yaml.org,2002:float", default: true, test: /^-?\d+(?:\.\d+)?$/, resolve: typedValue },
    ],
  });

/** "1 200,5 mg" is 1200.5. */
const readNumber = (text: string): number => Number.parseFloat(text.replace(/\s/g, "").replace(",", "."));

/**
 * Takes a function so that parsing runs inside the `try`: malformed text yields "" instead of
 * failing the caller.
 */
function orEmpty(read: () => unknown): unknown {
  try {
    return read();
  } catch {
    return "";
  }
}

function score({ p }: TemplateContext): unknown {
  if (!p) return "";
  const result = calcSCORE(p.vek, asText(p.pohlavie), collectInput(p.hrs));
  return result ? result.score : "";
}

/**
 * Unlike the parsers, `number` has no fallback: text that does not begin with a number gives NaN.
 */
const readers: { [type: string]: (text: string, context: TemplateContext) => unknown } = {
  number: readNumber,
  json: (text) => orEmpty(() => JSON.parse(text)),
  csv: (text) => orEmpty(() => readCsv(text)),
  yaml: (text) => orEmpty(() => readYaml(text)),
  "fn-score": (_text, context) => score(context),
};

/** Name and value that a section "premenna" declares. `given` are those with which the template was inserted. */
export function readVariable(
  html: string,
  context: TemplateContext,
  given: { readonly [name: string]: unknown },
): [name: string, value: unknown] | undefined {
  const fields = dekurzToJSON(html)["premenna"]?.[0]?.value;
  const name = unescapeHtml(fields?.["name"]?.value).trim();
  const type = fields?.["type"]?.props?.["propValue"];
  // A missing value is no obstacle: name and type suffice to declare the variable.
  if (!fields || !name || !type) return undefined;
  // A given value wins before any reader runs, so it keeps its own type: "2" stays a string even
  // for a `number`.
  if (Object.hasOwn(given, name)) return [name, given[name]];
  const text = unescapeHtml(fields["value"]?.value, true) || unescapeHtml(fields["valueLong"]?.value, true);
  // `Object.hasOwn` keeps a type such as "constructor" from finding an inherited function; unknown
  // types return the text itself.
  const read = Object.hasOwn(readers, String(type)) ? readers[String(type)] : undefined;
  return [name, read ? read(text, context) : text];
}
