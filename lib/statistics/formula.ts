/*
 * Turns the text of a formula into an object that can calculate it for given surroundings or write
 * it out for a certain row. `tokensOf` cuts the text into tokens, and `read` builds nested
 * functions from them, each taking the surroundings and returning a value. Reading thus happens
 * once per text, with the result kept in a map, while cells, named columns and the day are looked
 * up anew at each calculation. Bad syntax therefore throws on reading, not on calculating.
 */
import { fromSerial, toSerial } from "./days.ts";

/**
 * Formulas of workbooks, calculated as spreadsheet programs do. A formula is written into its cell together with its
 * result of the day, as who reads a workbook without such a program sees only results.
 */

export type Value = number | string | boolean | undefined;
type Argument = Value | Value[];

/** What a formula sees of its workbook. */
export interface Surroundings {
  /** Local midnight by the clock of UTC. */
  today: Date;
  /** A cell by its column letter; without a row that of the formula's own row. */
  cell(column: string, row: number | undefined): Value;
  /** A column of a named range, counted from 1. */
  column?(name: string, place: number): Value[];
}

type Calculation = (from: Surroundings) => Argument;

const number = (value: Argument): number => Number(value ?? 0);
const text = (value: Argument): string => String(value ?? "");
const utcDay = (year: number, month: number, day: number): number =>
  toSerial(new Date(Date.UTC(year, month - 1, day)));

/** Decimal steps by decimal rules: 1.1 * 100 is a little more than 110. */
const scaled = (value: number, digits: number): number => Number((value * 10 ** digits).toPrecision(15));
const rounder =
  (round: (value: number) => number) =>
  (value: Argument, digits: Argument): number => {
    // Works on the size and puts the sign back, so that -2.5 rounds to -3, where `Math.round`
    // alone gives -2, and ROUNDUP leads away from zero.
    const size = round(Math.abs(scaled(number(value), number(digits)))) / 10 ** number(digits);
    return Math.sign(number(value)) * size;
  };

const isLastOfFebruary = (date: Date): boolean =>
  date.getUTCMonth() === 1 && new Date(date.getTime() + 86_400_000).getUTCMonth() === 2;

/** Years of twelve months of 30 days. */
function yearFraction(one: Argument, other: Argument): number {
  const [first, second] = [number(one), number(other)].sort((a, b) => a - b).map(fromSerial) as [Date, Date];
  let [from, to] = [first.getUTCDate(), second.getUTCDate()];
  if (to === 31 && from >= 30) to = 30;
  if (from === 31) from = 30;
  // From 29 February 2024 to 28 February 2025 both days become 30, which gives 360/360 = 1;
  // unadjusted it would be 359/360.
  if (isLastOfFebruary(first)) {
    from = 30;
    if (isLastOfFebruary(second)) to = 30;
  }
  const months =
    12 * (second.getUTCFullYear() - first.getUTCFullYear()) + second.getUTCMonth() - first.getUTCMonth();
  return (30 * months + to - from) / 360;
}

function sumIfs(sums: Argument, ...conditions: Argument[]): number {
  let sum = 0;
  for (const [row, value] of (sums as Value[]).entries()) {
    let isMet = typeof value === "number";
    // Conditions come in pairs of a column and the wanted value, compared as text: 1 matches "1",
    // and a blank cell matches "".
    for (let i = 0; isMet && i < conditions.length; i += 2)
      isMet = text((conditions[i] as Value[])[row]) === text(conditions[i + 1]);
    if (isMet) sum += value as number;
  }
  return sum;
}

const functions: { [name: string]: (...values: Argument[]) => Argument } = {
  DATE: (year, month, day) => utcDay(number(year), number(month), number(day)),
  YEAR: (date) => fromSerial(number(date)).getUTCFullYear(),
  MONTH: (date) => fromSerial(number(date)).getUTCMonth() + 1,
  DAY: (date) => fromSerial(number(date)).getUTCDate(),
  IF: (condition, yes, no) => (condition ? yes : no),
  ROUND: rounder(Math.round),
  ROUNDUP: rounder(Math.ceil),
  ROUNDDOWN: rounder(Math.floor),
  YEARFRAC: yearFraction,
  SUM: (values) => sumIfs(values),
  SUMIFS: sumIfs,
};

const operators: { [sign: string]: { binds: number; of: (a: Argument, b: Argument) => Value } } = {
  "<": { binds: 1, of: (a, b) => number(a) < number(b) },
  "&": { binds: 2, of: (a, b) => text(a) + text(b) },
  "+": { binds: 3, of: (a, b) => number(a) + number(b) },
  "-": { binds: 3, of: (a, b) => number(a) - number(b) },
  "*": { binds: 4, of: (a, b) => number(a) * number(b) },
};

/**
 * Sticky, so a match must begin exactly where the last one ended. One or two capitals are a column
 * unless more word characters or "(" follow: `AB12` is a cell, `IF(` and `DAY(` are names.
 */
const TOKENS =
  /\s*(?:(?<number>\d+(?:\.\d+)?)|"(?<text>[^"]*)"|\$?(?<column>[A-Z]{1,2})(?:\$?(?<row>\d+))?(?![\w(])|(?<name>\w+)|(?<sign>[-+*&<(),]))/y;

type Token = { [kind in "number" | "text" | "column" | "row" | "name" | "sign"]?: string } & { end: number };

function tokensOf(formula: string): Token[] {
  const tokens: Token[] = [];
  // The expression is shared and may still stand at the end of the formula read before.
  TOKENS.lastIndex = 0;
  while (TOKENS.lastIndex < formula.length) {
    const at = TOKENS.lastIndex;
    const match = TOKENS.exec(formula);
    if (!match) throw new Error(`The formula ${formula} can't be read from "${formula.slice(at)}"`);
    tokens.push({ ...match.groups, end: TOKENS.lastIndex });
  }
  return tokens;
}

export interface Formula {
  /** With the row behind each column letter. */
  inRow(row: number): string;
  calculate(from: Surroundings): Value;
}

/** Reads a formula without its "=". A column letter alone means the cell in the same row. */
function read(formula: string): Formula {
  const tokens = tokensOf(formula);
  let next = 0;
  const take = (sign: string): boolean => {
    const isNext = tokens[next]?.sign === sign;
    if (isNext) next++;
    return isNext;
  };
  const expect = (sign: string): void => {
    if (!take(sign)) throw new Error(`The formula ${formula} misses "${sign}"`);
  };

  const call = (name: string): Calculation => {
    const values: Calculation[] = [];
    while (!take(")")) {
      if (values.length) expect(",");
      values.push(expression(0));
    }
    if (name === "TODAY") return ({ today }) => toSerial(today);
    if (name === "INDEX") {
      // Only whole columns of named ranges: INDEX(name, 0, place).
      const [range, , place] = values;
      // A bare name calculates to its own text, which is how the range's name arrives here.
      return (from) => from.column?.(text(range!(from)), number(place!(from)));
    }
    const work = functions[name];
    if (!work) throw new Error(`The formula ${formula} needs ${name}`);
    return (from) => work(...values.map((value) => value(from)));
  };
  const operand = (): Calculation => {
    const token = tokens[next++];
    if (token?.number !== undefined) return () => Number(token.number);
    if (token?.text !== undefined) return () => token.text;
    if (token?.column !== undefined)
      return (from) => from.cell(token.column!, token.row ? Number(token.row) : undefined);
    if (token?.name !== undefined) return take("(") ? call(token.name) : () => token.name;
    if (token?.sign !== "(") throw new Error(`The formula ${formula} is incomplete`);
    const inner = expression(0);
    expect(")");
    return inner;
  };
  // Takes operators that bind more strongly than `least`. In 1+2*3 the right side of + is read
  // with 3, so it takes * (4) along: 7. In 10-4-3 the right side stops at the second minus, as 3
  // is not above 3, and the loop goes on from the left: 3.
  const expression = (least: number): Calculation => {
    let left = operand();
    for (;;) {
      const operator = operators[tokens[next]?.sign ?? ""];
      if (!operator || operator.binds <= least) return left;
      next++;
      // `left` is reassigned below; a closure over it would end up calling itself without end, so
      // its present value is kept in `before`.
      const [before, after] = [left, expression(operator.binds)];
      left = (from) => operator.of(before(from), after(from));
    }
  };

  const calculation = expression(0);
  if (next < tokens.length) throw new Error(`The formula ${formula} has more than one end`);
  return {
    inRow(row) {
      let whole = "";
      let start = 0;
      // For row 7, `$C*B2` becomes `$C7*B2`: the number goes after a column that has none, and
      // everything else, spaces and `$` included, is copied as written.
      for (const { column, row: own, end } of tokens) {
        whole += formula.slice(start, end) + (column && !own ? row : "");
        start = end;
      }
      return whole;
    },
    calculate: (from) => calculation(from) as Value,
  };
}

/**
 * One entry serves every row and day, as a formula holds no values of its cells. A formula that
 * can't be read isn't stored and throws again each time.
 */
const known = new Map<string, Formula>();

export function readFormula(formula: string): Formula {
  let found = known.get(formula);
  if (!found) {
    found = read(formula);
    known.set(formula, found);
  }
  return found;
}
