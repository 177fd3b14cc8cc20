/**
 * The pattern language of numbering sequences, such as
 * "fa"`pref;A;[A-Z]{1}`{RRRR}-{NNN}: the sequence's name in double quotes, an
 * editable part (name;default;expression) in back quotes, date parts and the
 * counter in braces, all else literal. From the first comma that something
 * follows, the text is an ending: the parsers leave it out, numbers keep it.
 */
import { textToValue } from "./html-text.ts";
import { type DateValue, toDate } from "./time-helper.ts";

export interface SequencePart {
  /** "@D", "@M", "@R", "@N", the name of an editable part, or "static". */
  name: string;
  value?: string;
  /** Expression that the part's text fits; absent when an editable part brings none. */
  rx?: string;
  /** Width of a part in braces. */
  len?: number;
  /** The part as it stands in the pattern. */
  match: string;
  /** What the part matched in a number. */
  newValue?: string;
}

export interface SequenceName {
  value: string;
  /** The name as it stands in the pattern, quotes included. */
  match: string;
}

export interface ParsedSequence {
  name: SequenceName | null;
  vars: SequencePart[];
  /** The pattern without its name and ending. */
  pattern: string;
  needsDate: boolean;
}

/** A stretch of the pattern: a quoted name, a part, or one literal character. */
interface Piece {
  text: string;
  name?: string;
  part?: SequencePart;
}

/** Braces without a known letter are literal text, and so is a delimiter that nothing closes. */
const PIECE = /"(?<name>[^"]*)"|`(?<editable>[^`]*)`|\{(?<kind>[dmrn][^;}]*)(?:;(?<rest>[^}]*))?\}|./gisu;

const BRACE_RX: { readonly [name: string]: string } = {
  "@D": "[0-9]{2}",
  "@M": "[0-9]{2}",
  "@R": "[0-9]{2,4}",
  "@N": "[0-9]+",
};

export const escapeRegExp = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");

function scan(text: string): Piece[] {
  return Array.from(text.matchAll(PIECE), ({ 0: match, groups = {} }): Piece => {
    if (groups.name !== undefined) return { text: match, name: groups.name };
    if (groups.editable !== undefined) {
      const [name, value, rx] = groups.editable.split(";");
      return { text: match, part: { name, value, rx, match } };
    }
    if (groups.kind !== undefined) {
      const name = `@${groups.kind[0].toUpperCase()}`;
      const value = groups.rest?.split(";")[0];
      return { text: match, part: { name, value, rx: BRACE_RX[name], len: groups.kind.length, match } };
    }
    return { text: match };
  });
}

/** A single comma at the very end is literal. */
function splitEnding(pattern: string): [body: string, ending: string] {
  const comma = pattern.indexOf(",");
  if (comma < 0 || comma === pattern.length - 1) return [pattern, ""];
  return [pattern.slice(0, comma), pattern.slice(comma)];
}

function withoutName(pieces: Piece[], name: SequenceName | null): Piece[] {
  const at = pieces.findIndex((piece) => piece.name !== undefined && piece.text === name?.match);
  const rest = at < 0 ? pieces : pieces.toSpliced(at, 1);
  const isText = (piece: Piece) => piece.text.trim() !== "";
  return rest.slice(rest.findIndex(isText), rest.findLastIndex(isText) + 1);
}

/** What a number of the pattern consists of, from left to right: the ending belongs to it. */
function numberPieces(pattern: string, name: SequenceName | null): Piece[] {
  const [body, ending] = splitEnding(pattern);
  return withoutName([...scan(body), ...Array.from(ending, (text) => ({ text }))], name);
}

function parse(pattern: string, withLiterals: boolean): ParsedSequence {
  const pieces = scan(splitEnding(pattern)[0]);
  const named = pieces.findLast((piece) => piece.name !== undefined);
  const name = named ? { value: named.name ?? "", match: named.text } : null;
  const vars = pieces.flatMap(({ text, name: quoted, part }): SequencePart[] => {
    if (part) return [part];
    if (!withLiterals || quoted !== undefined) return [];
    return [{ name: "static", value: text, rx: escapeRegExp(text), match: text }];
  });
  return {
    name,
    vars,
    pattern: withoutName(pieces, name)
      .map((piece) => piece.text)
      .join(""),
    needsDate: vars.some((part) => isDatePart(part)),
  };
}

const isBracePart = (part: SequencePart) => part.len !== undefined;
const isDatePart = (part: SequencePart) => isBracePart(part) && part.name !== "@N";

/** The name and the parts of a pattern. */
export function parseSequenceParts(pattern: string): ParsedSequence {
  return parse(pattern, false);
}

/** The same, with every literal character as a part of its own. */
export function parseSequenceComponents(pattern: string): ParsedSequence {
  return parse(pattern, true);
}

/** The stored definition of a sequence; a parse result gives the normalised one. */
export function buildSequenceDef(opts: {
  name?: string | { value: string } | null;
  pattern: string;
}): string {
  if (opts.name == null) return opts.pattern;
  const name = typeof opts.name === "string" ? opts.name : opts.name.value;
  return `"${name}"${opts.pattern}`;
}

function toRegExp(rx: string): RegExp | null {
  try {
    return new RegExp(rx);
  } catch {
    return null;
  }
}

/**
 * An editable part's expression may be broken, as patterns also come with
 * imported templates. Such a part matches nothing: left as it is, "[A-Z" would
 * take in the parts behind it.
 */
function partExpression({ name, rx, len }: SequencePart, withYearWidths: boolean): string {
  const NOTHING = "[]";
  if (withYearWidths && name === "@R" && len !== undefined) return len === 2 ? "[0-9]{2}" : "[0-9]{4}";
  return rx !== undefined && toRegExp(rx) ? rx : NOTHING;
}

function expression(pattern: string, parsed: ParsedSequence, withYearWidths: boolean): string {
  const body = numberPieces(pattern, parsed.name).map(({ text, part }) =>
    part ? `(${partExpression(part, withYearWidths)})` : escapeRegExp(text),
  );
  return `^${body.join("")}$`;
}

/** The expression that recognises the pattern's numbers, with one group for each part. */
export function buildSequenceRegExp(pattern: string, parsed: ParsedSequence): string {
  return expression(pattern, parsed, false);
}

export interface SequenceResult {
  rx: string;
  result: string;
  test: boolean;
  parsed: ParsedSequence;
}

/** Reads a number back: when it fits the pattern, each part carries its text as `newValue`. */
export function sequenceParseResult(pattern: string, result: string): SequenceResult {
  const parsed = parseSequenceParts(pattern);
  const rx = buildSequenceRegExp(pattern, parsed);
  // A short year takes up to four digits, also those of a counter right behind it: "26123" is number 123.
  const exact = toRegExp(expression(pattern, parsed, true))?.exec(result);
  const found = exact ?? toRegExp(rx)?.exec(result) ?? null;
  if (found) {
    parsed.vars.forEach((part, i) => {
      part.newValue = found[i + 1];
    });
  }
  return { rx, result, test: found !== null, parsed };
}

type Counter = number | string | null | undefined;
type PartValues = { [partName: string]: string | number | null | undefined };

function datePartText(part: SequencePart, date: Date): string | undefined {
  if (Number.isNaN(date.getTime())) return undefined;
  if (part.name === "@D") return String(date.getDate()).padStart(2, "0");
  if (part.name === "@M") return String(date.getMonth() + 1).padStart(2, "0");
  const year = String(date.getFullYear()).padStart(4, "0");
  return part.len === 2 ? year.slice(-2) : year;
}

function counterText(part: SequencePart, n: Counter, fakeN: boolean | string): string | undefined {
  const width = part.len ?? 0;
  if (fakeN) {
    const fill = typeof fakeN === "string" ? fakeN : "X";
    return fill.padStart(width, fill);
  }
  return n == null ? undefined : String(n).padStart(width, "0");
}

/**
 * The number for a counter value and a date. `fakeN` shows the number's shape:
 * the counter's place is filled with that text, or with "X" when it is true.
 * Without a date (or counter) the part's value in `vars` is taken; a part that
 * has none either stays as written, which no number of the pattern can match.
 */
export function sequenceResolvePattern(
  pattern: string,
  n: Counter,
  date?: DateValue | null,
  vars?: Readonly<PartValues> | null,
  fakeN: boolean | string = false,
  partResults?: { [partName: string]: string },
): string {
  const day = toDate(date);
  const resolve = (part: SequencePart): string => {
    const value = vars && Object.hasOwn(vars, part.name) ? vars[part.name] : undefined;
    if (!isBracePart(part)) return String(value ?? part.value ?? "");
    const text = isDatePart(part) ? datePartText(part, day) : counterText(part, n, fakeN);
    return String(text ?? value ?? part.match);
  };
  return numberPieces(pattern, parseSequenceParts(pattern).name)
    .map(({ text, part }) => {
      if (!part) return text;
      const value = resolve(part);
      if (partResults) partResults[part.name] = value;
      return value;
    })
    .join("");
}

const LEGEND_COLOURS = ["magenta", "green", "blue", "red", "yellow"];

const BRACE_LEGEND: { readonly [name: string]: string } = {
  "@D": "deň",
  "@M": "mesiac",
  "@R": "rok",
  "@N": "poradové číslo",
};

/** The two halves of a pattern's legend as markup: a coloured sample number, and what its parts mean. */
export function sequenceLegend(pattern: string): { sample: string; explanations: string } {
  const pieces = scan(pattern);
  const parts = pieces.flatMap(({ part }) => part ?? []);
  // Colours go to the editable parts first.
  const explained = [...parts.filter((p) => !isBracePart(p)), ...parts.filter(isBracePart)];
  const paint = (part: SequencePart, text: string) => {
    const colour = LEGEND_COLOURS[explained.indexOf(part)];
    return colour ? `<span style="color:${colour}">${textToValue(text)}</span>` : textToValue(text);
  };
  const shown = (part: SequencePart) => {
    if (!isBracePart(part)) return part.value ?? "?";
    const inner = part.match.slice(1, -1);
    return part.name === "@N" ? "1".padStart(inner.length, "0") : inner;
  };
  return {
    sample: pieces.map(({ text, part }) => (part ? paint(part, shown(part)) : textToValue(text))).join(""),
    explanations: explained
      .map((part) => paint(part, isBracePart(part) ? BRACE_LEGEND[part.name] : "meniteľná znaková časť"))
      .join(", "),
  };
}

/** The legend of a pattern as HTML; nothing for an empty pattern. */
export function sequenceHelp(str: string | null | undefined): string | undefined {
  if (!str) return undefined;
  const { sample, explanations } = sequenceLegend(str);
  return `<strong>${sample}</strong><br/>čo predstavuje: ${explanations}`;
}
