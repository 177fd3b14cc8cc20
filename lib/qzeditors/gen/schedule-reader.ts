/**
 * The rules of the dosage language as a small parsing-expression reader: rules are tried in order, and the first
 * match is final. What was expected at the farthest place that any rule reached explains a refused text.
 */
import {
  DAY_WORDS,
  HOUR_WORDS,
  NOT_UNITS,
  SCHEDULE_FORMS,
  SCHEDULE_PERIODS,
  SCHEDULE_TYPES,
  SCHEDULE_UNITS,
  SCHEDULE_WAYS,
  type ScheduleTypeWithoutAmounts,
  type WordRow,
} from "./schedule-vocabulary.ts";

export interface CodeItem {
  t: string;
  id: string;
}

export interface ScheduleParts {
  morning: number;
  noon: number;
  evening: number;
  sleepTime: number;
}

export interface DayPartsSchedule {
  type: "PEV1";
  parts: ScheduleParts;
  unit: CodeItem | null;
  period: CodeItem | null;
  way: CodeItem | null;
  text: string | null;
  forDays: number | null;
}

export interface RepeatingSchedule {
  type: "PEV2";
  hours: number;
  unitsperhour: number;
  unit: CodeItem | null;
  way: CodeItem | null;
  text: string | null;
  forDays: number | null;
}

export interface ScheduleWithoutAmounts {
  type: ScheduleTypeWithoutAmounts;
  forma1: CodeItem | null;
  forDays: number | null;
  text: string;
}

export type ParsedSchedule = DayPartsSchedule | RepeatingSchedule | ScheduleWithoutAmounts;

export type Expectation =
  | { type: "literal"; text: string; ignoreCase: boolean }
  | { type: "class"; parts: (string | [string, string])[]; inverted: boolean; ignoreCase: boolean }
  | { type: "any" }
  | { type: "end" }
  | { type: "other"; description: string };

/** A rule gives its value and moves the position, or gives null and leaves it where it was. */
type Rule<T> = () => T | null;

export class ScheduleReader {
  readonly input: string;
  position = 0;
  farthest = 0;
  expected: Expectation[] = [];
  silence = 0;

  constructor(input: string) {
    this.input = input;
  }

  // --- matching ---

  fail(expectation: Expectation): null {
    if (this.silence > 0 || this.position < this.farthest) return null;
    if (this.position > this.farthest) {
      this.farthest = this.position;
      this.expected = [];
    }
    this.expected.push(expectation);
    return null;
  }

  literal(text: string, ignoreCase = false): string | null {
    const read = this.input.slice(this.position, this.position + text.length);
    if ((ignoreCase ? read.toLowerCase() : read) !== text)
      return this.fail({ type: "literal", text, ignoreCase });
    this.position += text.length;
    return read;
  }

  /** A word matches as a beginning: nothing has to follow it. */
  word(text: string, ignoreCase = false): string | null {
    return this.literal(text, ignoreCase);
  }

  firstWord(texts: readonly string[]): string | null {
    for (const text of texts) {
      const read = this.word(text);
      if (read !== null) return read;
    }
    return null;
  }

  row<Id extends string>(rows: readonly WordRow<Id>[]): { t: string; id: Id } | null {
    for (const { id, t, exact, anyCase } of rows) {
      const found = this.firstWord(exact) !== null || anyCase.some((text) => this.word(text, true) !== null);
      if (found) return { t, id };
    }
    return null;
  }

  /** Takes a run of characters without telling the error message about it. */
  run(pattern: RegExp): string {
    pattern.lastIndex = this.position;
    const read = pattern.exec(this.input)?.[0] ?? "";
    this.position += read.length;
    return read;
  }

  sequence<T>(rule: Rule<T>): T | null {
    const start = this.position;
    const value = rule();
    if (value === null) this.position = start;
    return value;
  }

  /** Whether the rule would match here; neither the position nor the error message learns of it. */
  ahead(rule: Rule<unknown>): boolean {
    const start = this.position;
    this.silence++;
    const matches = rule() !== null;
    this.silence--;
    this.position = start;
    return matches;
  }

  // --- building blocks ---

  space(): void {
    this.run(/[ \t]*/y);
  }

  integer(): number | null {
    const start = this.position;
    const digits = this.run(/[0-9]*/y);
    // A number too long to be kept exactly is refused, never rounded.
    if (digits !== "" && Number.isSafeInteger(Number(digits))) return Number(digits);
    this.position = start;
    return this.fail({ type: "other", description: "integer" });
  }

  /** ", po dobu 10 dní" */
  duration(): number | null {
    return this.sequence(() => {
      if (this.literal(",") === null) return null;
      this.space();
      this.literal("po dobu");
      this.space();
      const days = this.integer();
      if (days === null) return null;
      this.space();
      return this.firstWord(DAY_WORDS) === null ? null : days;
    });
  }

  /**
   * The comma that may stand before the next words. It stays where it is when it belongs to a duration that
   * closes the text, so that the days are not read as a free text.
   */
  comma(closesDuration: () => boolean = () => this.atEnd()): void {
    if (this.ahead(() => (this.duration() !== null && closesDuration() ? true : null))) return;
    this.literal(",");
  }

  atEnd(): boolean {
    return this.position === this.input.length;
  }

  freeText(): string | null {
    const text = this.run(/[^,]*/y);
    this.fail({ type: "class", parts: [","], inverted: true, ignoreCase: false });
    return text === "" ? null : text;
  }

  unit(): CodeItem | null {
    if (NOT_UNITS.some((word) => this.wholeWordAhead(word))) return null;
    return this.row(SCHEDULE_UNITS);
  }

  period(): CodeItem | null {
    return this.row(SCHEDULE_PERIODS);
  }

  way(): CodeItem | null {
    return this.row(SCHEDULE_WAYS);
  }

  wholeWordAhead(word: string): boolean {
    return this.ahead(() => (this.literal(word) !== null && this.atWordEnd() ? true : null));
  }

  atWordEnd(): boolean {
    return !/^\p{L}/u.test(this.input.slice(this.position));
  }

  /**
   * Amounts are whole numbers. A fraction behind them ("1-0-1/2", "1-0-0,5") must not be taken for a free text
   * or be cut off: the patient would get another dose than the one written. ",5 dní" is a duration, ",5 drg" not.
   */
  fractionAhead(): boolean {
    if (!/^[/.,][0-9]/.test(this.input.slice(this.position))) return false;
    if (this.ahead(() => (this.duration() !== null && this.atWordEnd() ? true : null))) return false;
    this.fail({ type: "end" });
    return true;
  }

  // --- the three shapes ---

  start(): ParsedSchedule | null {
    return this.withoutAmounts() ?? this.repeating() ?? this.dayParts();
  }

  withoutAmounts(): ScheduleWithoutAmounts | null {
    const type = this.row(SCHEDULE_TYPES);
    if (type === null) return null;
    this.comma(() => this.atEnd() || this.input[this.position] === ",");
    this.space();
    const forma1 = this.row(SCHEDULE_FORMS);
    this.space();
    const forDays = this.duration();
    this.literal(",");
    this.space();
    return { type: type.id, forma1, forDays, text: this.comment() };
  }

  comment(): string {
    this.literal(",");
    const text = this.input.slice(this.position);
    this.position = this.input.length;
    return text;
  }

  repeating(): RepeatingSchedule | null {
    return this.sequence(() => {
      if (this.firstWord(["a", "á"]) === null) return null;
      this.space();
      const hours = this.integer();
      if (hours === null) return null;
      this.space();
      if (this.firstWord(HOUR_WORDS) === null) return null;
      this.space();
      const unitsperhour = this.integer();
      if (unitsperhour === null || this.fractionAhead()) return null;
      this.space();
      const unit = this.unit();
      this.space();
      const way = this.way();
      this.comma();
      this.space();
      const text = this.freeText();
      return { type: "PEV2", hours, unitsperhour, unit, way, text, forDays: this.duration() };
    });
  }

  dayParts(): DayPartsSchedule | null {
    return this.sequence(() => {
      const parts = this.amounts();
      if (parts === null || this.fractionAhead()) return null;
      this.comma();
      this.space();
      const unit = this.unit();
      this.space();
      const period = this.period();
      this.space();
      const way = this.way();
      this.space();
      const text = this.freeText();
      return { type: "PEV1", parts, unit, period, way, text, forDays: this.duration() };
    });
  }

  /** "1-0-1-0", "1-0-1" or, for the same amount so many times a day, "3x1". */
  amounts(): ScheduleParts | null {
    const [morning, noon, evening, sleepTime = 0] = this.joinedIntegers(4) ?? this.joinedIntegers(3) ?? [];
    if (morning !== undefined && noon !== undefined && evening !== undefined) {
      return { morning, noon, evening, sleepTime };
    }
    for (const times of [1, 2, 3, 4]) {
      const amount = this.sequence(() => (this.literal(`${times}x`) === null ? null : this.integer()));
      if (amount === null) continue;
      return {
        morning: amount,
        noon: times >= 3 ? amount : 0,
        evening: times >= 2 ? amount : 0,
        sleepTime: times === 4 ? amount : 0,
      };
    }
    return null;
  }

  joinedIntegers(count: number): number[] | null {
    return this.sequence(() => {
      const numbers: number[] = [];
      while (numbers.length < count) {
        if (numbers.length > 0 && this.literal("-") === null) return null;
        const number = this.integer();
        if (number === null) return null;
        numbers.push(number);
      }
      return numbers;
    });
  }
}
