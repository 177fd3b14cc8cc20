/**
 * Reads what a patient will take. The plain rules take the "pr" of "pred spaním" for a phrase and leave what they
 * don't know to the free text, before which the drug's own unit and "denne" are then written: "1-0-0 týždenne" would
 * become a daily dose. Here a word counts only where it ends, and the free text has to be a note.
 */
import { escapeRegExp } from "../../../shared/clever-sequence.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import { type CodeItem, type ScheduleParts, ScheduleReader } from "./schedule-reader.ts";
import {
  DAY_PART_WORDS,
  DOSE_WORDS,
  SCHEDULE_PERIODS,
  SCHEDULE_UNITS,
  SCHEDULE_WAYS,
  type WordRow,
} from "./schedule-vocabulary.ts";

const CASE_ENDING = "(?:[aeiouy]|ou|om|ov|i?am|i?ach|och|a?mi|ej|ych|ymi?)?";

/** Without accents and in small letters, sign by sign. */
function fold(text: string): string {
  return removeAccents(text).toLowerCase();
}

/** Any of the words, whole: "strek/vdych" is not "strek". A full stop behind one belongs to it. */
function wholeWords(forms: readonly string[]): string {
  return `(?<![a-z])(?:${forms.join("|").replaceAll("~", CASE_ENDING)})(?![a-z/])\\.?`;
}

function formsOf({ exact, anyCase, spoken }: WordRow): string[] {
  const written = [...exact, ...anyCase].map((form) => escapeRegExp(fold(form)));
  return spoken ? [...written, spoken] : written;
}

interface Vocabulary {
  rows: { code: CodeItem; words: RegExp }[];
  anyWord: RegExp;
}

function vocabulary(rows: readonly WordRow[]): Vocabulary {
  return {
    rows: rows.map((row) => ({
      code: { t: row.t, id: row.id },
      words: new RegExp(wholeWords(formsOf(row)), "y"),
    })),
    anyWord: new RegExp(wholeWords(rows.flatMap(formsOf))),
  };
}

const UNITS = vocabulary(SCHEDULE_UNITS);
const PERIODS = vocabulary(SCHEDULE_PERIODS);
const WAYS = vocabulary(SCHEDULE_WAYS);

/** In "večer/ráno", too. */
const DAY_PARTS = DAY_PART_WORDS.map(({ part, spoken }) => ({
  part,
  words: new RegExp(`(?<![a-z])(?:${spoken.join("|")})(?![a-z])`),
}));

const DOSE = new RegExp(`\\p{N}|${wholeWords(DOSE_WORDS)}`, "u");
/** "30 min", "10 až 15 minút"; "á 30 min" is no note. */
const MINUTES = /(?<![\d.,/]|\ba ?|\bkazd[a-z]+ ?)\d+(?: ?(?:-|–|az) ?\d+)? ?min(?:ut[a-z]*)?(?![a-z])/g;

export class StrictReader extends ScheduleReader {
  readonly #folded: string;
  /** What was not said where it belongs, and so must not follow in the free text. */
  readonly #unsaid: RegExp[] = [];

  constructor(text: string) {
    super(text.normalize());
    this.#folded = fold(this.input);
  }

  override word(text: string, ignoreCase = false): string | null {
    const start = this.position;
    const read = this.literal(text, ignoreCase);
    if (read === null) return null;
    if (this.atWordEnd()) {
      this.run(/\.?/y);
      return read;
    }
    this.position = start;
    return this.fail({ type: "literal", text, ignoreCase });
  }

  /** "1x1" says how often, not when. A note that names the time must not follow the amounts of other times. */
  override amounts(): ScheduleParts | null {
    const amounts = super.amounts();
    if (amounts && /^\dx/.test(this.input)) {
      for (const { part, words } of DAY_PARTS) if (!amounts[part]) this.#unsaid.push(words);
    }
    return amounts;
  }

  #code({ rows, anyWord }: Vocabulary): CodeItem | null {
    for (const { code, words } of rows) {
      words.lastIndex = this.position;
      const found = words.exec(this.#folded);
      if (!found) continue;
      this.position += found[0].length;
      return code;
    }
    this.#unsaid.push(anyWord);
    return null;
  }

  override unit(): CodeItem | null {
    return this.#code(UNITS);
  }

  override period(): CodeItem | null {
    // "3x1 mesačne" is one on three days, not three on one.
    if (/^[234]x/.test(this.input) && /^mesacne/.test(this.#folded.slice(this.position))) return null;
    return this.#code(PERIODS);
  }

  override way(): CodeItem | null {
    return this.#code(WAYS);
  }

  /** Ends before whatever is no note, so that the line is refused there. */
  override freeText(): string | null {
    const [text = ""] = this.#folded.slice(this.position).split(",");
    const withoutMinutes = text.replace(MINUTES, (minutes) => " ".repeat(minutes.length));
    const places = [DOSE, ...this.#unsaid].map((words) => withoutMinutes.search(words));
    const first = Math.min(...places.filter((place) => place >= 0));
    if (first === Number.POSITIVE_INFINITY) return super.freeText();
    this.position += first;
    this.expected = [];
    return null;
  }
}
