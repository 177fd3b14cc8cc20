/**
 * Reads a dosage as the doctor types it ("1-0-1, tbl denne per os, po dobu 10 dní") into the structure that
 * the e-prescription needs, or explains why it can't.
 */
import { type Expectation, type ParsedSchedule, ScheduleReader } from "./schedule-reader.ts";
import { StrictReader } from "./strict-reader.ts";

export type { CodeItem, DayPartsSchedule, ParsedSchedule } from "./schedule-reader.ts";

export interface Position {
  offset: number;
  line: number;
  column: number;
}

export interface Location {
  start: Position;
  end: Position;
}

const SHORT_ESCAPES: Record<string, string> = { "\0": "\\0", "\t": "\\t", "\n": "\\n", "\r": "\\r" };

function escapeControls(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: making them visible is the purpose
  return text.replace(/[\x00-\x1f\x7f-\x9f]/g, (char) => {
    const hex = char.charCodeAt(0).toString(16).toUpperCase().padStart(2, "0");
    return SHORT_ESCAPES[char] ?? `\\x${hex}`;
  });
}

function escapeLiteral(text: string): string {
  return escapeControls(text.replace(/[\\"]/g, "\\$&"));
}

function escapeClassPart(text: string): string {
  return escapeControls(text.replace(/[\\\]^-]/g, "\\$&"));
}

function describe(expectation: Expectation): string {
  switch (expectation.type) {
    case "literal":
      return `"${escapeLiteral(expectation.text)}"`;
    case "class": {
      const parts = expectation.parts.map((part) =>
        typeof part === "string" ? escapeClassPart(part) : part.map(escapeClassPart).join("-"),
      );
      return `[${expectation.inverted ? "^" : ""}${parts.join("")}]`;
    }
    case "any":
      return "any character";
    case "end":
      return "end of input";
    case "other":
      return expectation.description;
  }
}

/** Why a dosage text was refused. */
class ScheduleSyntaxError extends Error {
  readonly expected: Expectation[];
  /** The character at the place of the error, null at the end of the text. */
  readonly found: string | null;
  readonly location: Location;

  constructor(message: string, expected: Expectation[], found: string | null, location: Location) {
    super(message);
    this.name = "SyntaxError";
    this.expected = expected;
    this.found = found;
    this.location = location;
  }

  static buildMessage(expected: Expectation[], found: string | null): string {
    const descriptions = [...new Set(expected.map(describe))].sort();
    const last = descriptions.pop() ?? "";
    let list = last;
    if (descriptions.length === 1) list = `${descriptions[0]} or ${last}`;
    if (descriptions.length > 1) list = `${descriptions.join(", ")}, or ${last}`;
    return `Expected ${list} but ${found === null ? "end of input" : `"${escapeLiteral(found)}"`} found.`;
  }
}

export { ScheduleSyntaxError as SyntaxError };

function positionOf(input: string, offset: number): Position {
  const lines = input.slice(0, offset).split("\n");
  return { offset, line: lines.length, column: (lines.at(-1) as string).length + 1 };
}

export interface ParseOptions {
  startRule?: string;
  /** For what a patient will take: no word is guessed from its beginning, and no part of the dose gets lost. */
  strict?: boolean;
}

export function parse(text: string, options: ParseOptions = {}): ParsedSchedule {
  const { startRule = "start", strict = false } = options;
  if (startRule !== "start") throw new Error(`Can't start parsing from rule "${startRule}".`);

  const reader = strict ? new StrictReader(text) : new ScheduleReader(text);
  const schedule = reader.start();
  if (schedule !== null && reader.atEnd()) return schedule;
  if (schedule !== null) reader.fail({ type: "end" });

  const { input, farthest, expected } = reader;
  const found = input[farthest] ?? null;
  const location = {
    start: positionOf(input, farthest),
    end: positionOf(input, found === null ? farthest : farthest + 1),
  };
  throw new ScheduleSyntaxError(ScheduleSyntaxError.buildMessage(expected, found), expected, found, location);
}
