/** Date expressions that a user types behind "=": "zajtra", "km", "dnes-3t", "+2m". */
import { addDuration, type Duration, type DurationUnit, startOfDay } from "./date-time.ts";

/** A number counts days; null is "no result". */
type Value = Date | number | Partial<Duration> | null;

/** The last millisecond before the next period begins. */
function endBefore(nextStart: Date): Date {
  return new Date(nextStart.getTime() - 1);
}

function startOfWeek(now: Date): Date {
  // The shift counts the days since Monday: Wednesday is 3 and gives 2, Sunday is 0 and gives 6,
  // so Sunday closes the week.
  return addDuration(startOfDay(now), { days: -((now.getDay() + 6) % 7) });
}

function startOfMonth(now: Date, months = 0): Date {
  // The constructor carries a month of 12 over into January of the next year, so December needs no
  // special case.
  return new Date(now.getFullYear(), now.getMonth() + months, 1);
}

function startOfYear(now: Date, years = 0): Date {
  return new Date(now.getFullYear() + years, 0, 1);
}

const WORDS: [names: string[], value: (now: Date) => Date][] = [
  [["dnes", "d", "teraz"], (now) => now],
  [["vcera", "v"], (now) => addDuration(now, { days: -1 })],
  [["zajtra", "z"], (now) => addDuration(now, { days: 1 })],
  [["zaciatok_tyzdna", "zt"], startOfWeek],
  [["koniec_tyzdna", "kt"], (now) => endBefore(addDuration(startOfWeek(now), { days: 7 }))],
  [["zaciatok_mesiaca", "zm"], (now) => startOfMonth(now)],
  [["koniec_mesiaca", "km"], (now) => endBefore(startOfMonth(now, 1))],
  [["zaciatok_roka", "zr"], (now) => startOfYear(now)],
  [["koniec_roka", "kr"], (now) => endBefore(startOfYear(now, 1))],
];

/**
 * A Map has no inherited words, so a typed "constructor" is not found here and ends as an unknown
 * name.
 */
const VALUE_OF_WORD = new Map(WORDS.flatMap(([names, value]) => names.map((name) => [name, value] as const)));

const UNIT_OF_LETTER: Record<string, DurationUnit> = { d: "days", t: "weeks", m: "months", r: "years" };

function valueOfName(typedName: string, now: Date): Value {
  const name = typedName.toLowerCase();
  const word = VALUE_OF_WORD.get(name);
  if (word) return word(now);
  // Words were tried first, so "d" alone is today, while "d3" is three days and "t2" gives {
  // weeks: 2 }. A unit letter without a number, such as "m", throws.
  const [, letter, count] = /([dtmr])(\d+)/.exec(name) ?? [];
  if (!letter) throw new Error(`invalid variable name '${name}'`);
  return { [UNIT_OF_LETTER[letter] as DurationUnit]: Number(count) };
}

function move(date: Date, by: number | Partial<Duration>, sign: 1 | -1): Date {
  // Fractions of a day are cut off: 1.5 moves by one day.
  const duration = typeof by === "number" ? { days: Math.trunc(by) } : by;
  return addDuration(
    date,
    Object.fromEntries(Object.entries(duration).map(([unit, count]) => [unit, sign * count])),
  );
}

/** "5-dnes" is the same as "dnes-5": the date is moved, wherever it stands. */
function combine(left: Value, right: Value, sign: 1 | -1): Value {
  // Two dates, or two values that are no dates, give null, and a null operand keeps the result
  // null. "d+1+2" still works, as the date is moved twice from left to right.
  const [date, by] = left instanceof Date ? [left, right] : [right, left];
  if (!(date instanceof Date) || by instanceof Date || by === null) return null;
  return move(date, by, sign);
}

function tokenize(text: string): string[] {
  // Digits and dots stay together, so "1.2.3" is one token, which operand then refuses.
  const tokens = text.match(/[a-z]\w*|[\d.]+|\S/gi) ?? [];
  return [...tokens];
}

/** sum = product { ("+" | "-") product }, product = operand { "*" operand }, operand = number | name | "(" sum ")" */
function evaluate(tokens: string[], now: Date): Value {
  // The position is shared by the three functions below; whoever reads a token moves it on, and it
  // never goes back.
  let next = 0;

  function operand(): Value {
    const token = tokens[next++];
    if (token === "(") {
      const value = sum();
      if (tokens[next++] !== ")") throw new Error("missing ')' in date expression");
      return value;
    }
    if (token && /^[a-z]/i.test(token)) return valueOfName(token, now);
    if (token && /^(\d+\.?\d*|\.\d+)$/.test(token)) return Number(token);
    throw new Error(`unexpected ${token ? `'${token}'` : "end"} in date expression`);
  }

  function product(): Value {
    let value = operand();
    while (tokens[next] === "*") {
      next++;
      // The factor is read for its syntax and to get past its tokens; its value is dropped.
      operand();
      // Products have no meaning for dates; stored expressions rely on their counting as one day.
      value = 1;
    }
    return value;
  }

  function sum(): Value {
    let value = product();
    while (tokens[next] === "+" || tokens[next] === "-") {
      const sign = tokens[next++] === "+" ? 1 : -1;
      // Working from the left matters: "km-1m+1" goes from 31 May to 30 April and then to 1 May.
      value = combine(value, product(), sign);
    }
    return value;
  }

  const value = sum();
  // Tokens left over mean two operands without a sign between them, as in "3 t" or "d d".
  if (next < tokens.length) throw new Error(`unexpected '${tokens[next]}' in date expression`);
  return value;
}

/** The date that an expression gives, null when it gives none. Throws for what is no expression. */
export function dateEval(text: string): Date | null {
  // A leading sign is taken off here because the grammar has none. It counts at the end, when the
  // result is a number or a duration: "-3" is three days ago, but "-d" is still today.
  const [, sign, expression = ""] = /^([+-]?)(.*)$/s.exec(text.trim()) ?? [];
  // Names must begin with a letter, so "d-1t" becomes "d-t1" before it is split. Capitals are not
  // swapped, which is why "T3" works and "3T" throws.
  const letterFirst = expression.replace(/(\d+)([dmrt])/g, "$2$1");
  const now = new Date();
  const value = evaluate(tokenize(letterFirst), now);
  if (value === null || value === 0) return null;
  if (value instanceof Date) return value;
  return move(now, value, sign === "-" ? -1 : 1);
}
