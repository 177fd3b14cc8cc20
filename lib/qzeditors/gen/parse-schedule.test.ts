/*
 * Feeds dosage texts to `parse` and compares the schedule that comes back or the error that is
 * thrown. The first groups call it without options, where words that it doesn't know may remain as
 * a note. The groups with `strict` demand that a text be understood by whole words and refuse what
 * the structure can't hold. The last group goes the other way: it builds schedules from the
 * vocabulary, writes them with `scheduleToText` and expects both modes to read the same data
 * again.
 */
import { describe, expect, it } from "vitest";
import { csPeriodaDavkovania } from "../erecept-ciselniky.ts";
import {
  type CodeItem,
  type DayPartsSchedule,
  type ParsedSchedule,
  parse,
  SyntaxError as ScheduleSyntaxError,
} from "./parse-schedule.ts";
import { type MedicationScheduleData, scheduleToText } from "./schedule-to-text.ts";
import {
  SCHEDULE_FORMS,
  SCHEDULE_PERIODS,
  SCHEDULE_TYPES,
  SCHEDULE_UNITS,
  SCHEDULE_WAYS,
} from "./schedule-vocabulary.ts";

const TAB = { id: "TAB", t: "tableta(y)" };
const PO = { id: "PO", t: "perorálne" };

/**
 * The fourth part is 0 when a text names only three, never missing, so "1-0-1" and "1-0-1-0" give
 * the same data.
 */
function parts(morning: number, noon: number, evening: number, sleepTime = 0) {
  return { morning, noon, evening, sleepTime };
}

/**
 * The bases name each absent value as null because `toEqual` tells null from a missing key. Rows
 * spread a base first and then override it.
 */
const DAILY = { type: "PEV1", unit: null, period: null, way: null, text: null, forDays: null };
/**
 * A dose repeated by hours has no `period` key at all, unlike the daily one.
 */
const REPEATING = { type: "PEV2", unit: null, way: null, text: null, forDays: null };
/**
 * Free schedules hold an empty string where the structured ones have null for the text. The type
 * is left to each row, since several types share this shape.
 */
const FREE = { forma1: null, forDays: null, text: "" };

/**
 * Returns the error so that callers can look at its position. The cast checks nothing, so tests
 * that care about the class assert it themselves.
 */
function failure(text: string, options?: { startRule: string }): ScheduleSyntaxError {
  try {
    parse(text, options);
  } catch (error) {
    return error as ScheduleSyntaxError;
  }
  // Stands outside the `try`; inside, it would be caught and returned as if the parser had refused
  // the text.
  throw new Error(`"${text}" was accepted`);
}

describe("dosage texts", () => {
  // "2x2" means two in the morning and two in the evening; 3x adds noon and 4x adds bedtime.
  // Without `strict` a unit is recognised by its first letters and the rest becomes the note, so
  // "tablety" leaves "lety". In the same way "1-0-1-0-0" takes four parts and leaves "-0".
  it.each<[string, object]>([
    ["1-0-1", { ...DAILY, parts: parts(1, 0, 1) }],
    ["10-0-0-1", { ...DAILY, parts: parts(10, 0, 0, 1) }],
    ["1x2", { ...DAILY, parts: parts(2, 0, 0) }],
    ["2x2", { ...DAILY, parts: parts(2, 0, 2) }],
    ["3x2", { ...DAILY, parts: parts(2, 2, 2) }],
    ["4x1", { ...DAILY, parts: parts(1, 1, 1, 1) }],
    [
      "1-0-1, tbl denne per os, po dobu 10 dní",
      { ...DAILY, parts: parts(1, 0, 1), unit: TAB, period: { id: "D", t: "denne" }, way: PO, forDays: 10 },
    ],
    ["1-0-1tbl", { ...DAILY, parts: parts(1, 0, 1), unit: TAB }],
    ["1-0-1 tablety", { ...DAILY, parts: parts(1, 0, 1), unit: TAB, text: "lety" }],
    ["1-0-1-0-0", { ...DAILY, parts: parts(1, 0, 1), text: "-0" }],
    ["1x1-0-1", { ...DAILY, parts: parts(1, 0, 0), text: "-0-1" }],
    [
      "1x1 tbl po jedle, po dobu 10 dní",
      { ...DAILY, parts: parts(1, 0, 0), unit: TAB, text: "po jedle", forDays: 10 },
    ],
    ["a8h1", { ...REPEATING, hours: 8, unitsperhour: 1 }],
    [
      "á 12 hodiny 2 kvapka(y) per os",
      { ...REPEATING, hours: 12, unitsperhour: 2, unit: { id: "KVA", t: "kvapka(y)" }, way: PO },
    ],
    [
      "á 8 hod. 1 tbl, po jedle, po dobu 5 dní",
      { ...REPEATING, hours: 8, unitsperhour: 1, unit: TAB, text: "po jedle", forDays: 5 },
    ],
    ["amm", { ...FREE, type: "AMM" }],
    [
      "amm, TBL, po dobu 5 dní, zapiť vodou, ráno",
      { type: "AMM", forma1: { id: "TBL", t: "tablety" }, forDays: 5, text: "zapiť vodou, ráno" },
    ],
    ["pr 1-0-1", { ...FREE, type: "ROZ", text: "1-0-1" }],
    ["dr.", { ...FREE, type: "RAD", text: "." }],
    ["pd,,x", { ...FREE, type: "DOP", text: "x" }],
  ])("reads %s", (text, data) => {
    expect(parse(text)).toEqual(data);
  });

  // Null means that the word was not taken for a unit. Letter case can decide: "VER" is one and
  // "vre" is not. The two inhalation rows share their beginning, so the longer spelling has to be
  // tried before the shorter one.
  it.each<[string, string | null]>([
    ["Tbl", "TAB"],
    ["VER", "VRE"],
    ["vre", null],
    ["Lk", "KAV"],
    ["obvaz", "OBV"],
    ["strek(y)/vdych(y) inhalačne", "VDY"],
    ["strek(y) inhalačne", "STR"],
    ["jednotka(y)", "JED"],
    ["JEDNORÁZOVO", "JED"],
  ])("reads the unit of 1-0-1 %s", (word, id) => {
    expect((parse(`1-0-1 ${word}`) as { unit: CodeItem | null }).unit?.id ?? null).toBe(id);
  });

  it("leaves a single dose and an inhalation without a unit to the period and the route", () => {
    // Written small, the word is a period, while the capitals in the table above make it a unit.
    expect(parse("1-0-0, jednorázovo")).toMatchObject({ unit: null, period: { id: "J" }, text: null });
    expect(parse("1-0-0 inhalačne")).toMatchObject({ unit: null, way: { id: "IN" }, text: null });
    expect(parse("á 8 hod. 1 inhalačne")).toMatchObject({ unit: null, way: { id: "IN" }, text: null });
    // With the unit already given, the same word still finds its place as the period.
    expect(parse("1-0-0 tbl jednorázovo")).toMatchObject({ unit: TAB, period: { id: "J" } });
  });

  // The form is undefined when the word is no drug form; it then stays in the text, as the small
  // "tbl" does. "TBLx" shows that a form needs no blank behind it.
  it.each<[string, string | undefined, string]>([
    ["kvapky", "GTE", ""],
    ["GTT", "GTT", ""],
    ["vodná para", "VAP", ""],
    ["tbl", undefined, "tbl"],
    ["TBLx", "TBL", "x"],
  ])("reads the drug form of amm, %s", (word, id, text) => {
    const schedule = parse(`amm, ${word}`) as { forma1: CodeItem | null; text: string };
    expect([schedule.forma1?.id, schedule.text]).toEqual([id, text]);
  });

  // In "1-0-1,5 dní" the comma separates the evening dose 1 from a length of 5 days. A number
  // behind a comma is a length only if the word for days follows and ends the text: "5 dielikov"
  // and "5 dní po operácii" remain notes.
  it.each<[string, object]>([
    ["á 8 hod. 1 tableta(y) perorálne, po dobu 5 dní", { way: PO, text: null, forDays: 5 }],
    ["1-0-1, po dobu 10 dní", { text: null, forDays: 10 }],
    ["1-0-1,5 dní", { parts: parts(1, 0, 1), forDays: 5 }],
    ["Ad Manus Medici, po dobu 5 dní", { forDays: 5, text: "" }],
    ["Ad Manus Medici, po dobu 5 dní, ráno", { forDays: 5, text: "ráno" }],
    ["Ad Manus Medici, 5 dielikov", { forDays: null, text: "5 dielikov" }],
    ["1-0-1, 5 dní po operácii", { forDays: null, text: "5 dní po operácii" }],
  ])("finds the days behind the comma of %s", (text, data) => {
    // Compares just the keys that a row names.
    expect(parse(text)).toMatchObject(data);
  });

  // The offset is that of the sign behind the last whole number, as the "/" at 5 in "1-0-1/2 tbl".
  // If the rest were kept as a note, the evening dose would be read as a whole one instead of a
  // half.
  it.each<[string, number]>([
    ["1-0-1/2 tbl", 5],
    ["1-0-0,5", 5],
    ["1-0-1.5 tbl", 5],
    ["1-0-1-0,5", 7],
    ["1-0-1,5 drg", 5],
    ["3x1/2", 3],
    ["á 8 hod. 1,5 tbl", 10],
    ["1/2-0-1/2", 1],
  ])("refuses the fraction of %s instead of changing the dose", (text, offset) => {
    const { location, found } = failure(text);
    expect([location.start.offset, found]).toEqual([offset, text[offset]]);
  });
});

describe("refused texts", () => {
  // Columns are the text, the offset of the error and the message. The offset is where reading
  // could get no further, so "po dobu 10" without its unit fails at the end, 21. Control
  // characters are shown escaped, and a number too large to be exact is refused at its first digit
  // instead of being rounded.
  it.each<[string, number, string]>([
    [
      "",
      0,
      'Expected "1x", "2x", "3x", "4x", "Ad Manus Medici", "a", "a.m.m.", "ad manus medici", "amm", "dr", ' +
        '"dľa rady", "pd", "podľa doporučenia", "podľa rozpisu", "pr", "á", or integer but end of input found.',
    ],
    ["1 - 0 - 1", 1, 'Expected "-" but " " found.'],
    ["1-0-1 tbl, po dobu 10", 21, 'Expected "d", "dni", or "dní" but end of input found.'],
    ["á 8 1", 4, 'Expected "h", "hod", "hod.", or "hodiny" but "1" found.'],
    ["á 8 hodín 1 tbl", 7, 'Expected integer but "í" found.'],
    ["1-0-1 x,y", 8, 'Expected "po dobu" or integer but "y" found.'],
    ["1-0-1, tbl, 5 dňa", 15, 'Expected end of input but "ň" found.'],
    ["1x\t1", 2, 'Expected integer but "\\t" found.'],
    ['1x"', 2, 'Expected integer but "\\"" found.'],
    ["1x\u0085", 2, 'Expected integer but "\\x85" found.'],
    ["1x99999999999999999999", 2, 'Expected integer but "9" found.'],
  ])("explains %j", (text, offset, message) => {
    const error = failure(text);
    expect(error).toBeInstanceOf(ScheduleSyntaxError);
    // Turning the error into a string puts its name in front, so this checks name and message at
    // once.
    expect(`${error}`).toBe(`SyntaxError: ${message}`);
    expect(error.location.start.offset).toBe(offset);
    // The range covers the one offending character; at the end of the input there is none, so the
    // range is empty.
    expect(error.location.end.offset).toBe(error.found === null ? offset : offset + 1);
  });

  // The parser doesn't trim or forgive blanks, so callers must trim first, as the round trip below
  // does.
  it.each(["AMM", "Amm", " 1-0-1", "1x 1", "1-0-1, TBL denne per os, po jedle, po dobu 10 dní"])(
    "refuses %j",
    (text) => {
      expect(failure(text)).toBeInstanceOf(ScheduleSyntaxError);
    },
  );

  it("tells line and column", () => {
    expect(failure("1-0-1 x\n,y").location).toEqual({
      start: { offset: 9, line: 2, column: 2 },
      end: { offset: 10, line: 2, column: 3 },
    });
  });

  it("describes every kind of expectation", () => {
    // Expectations made by hand, to reach kinds that the messages above don't show. The same kind
    // given twice is named once.
    const message = ScheduleSyntaxError.buildMessage(
      [
        { type: "class", parts: [",", ["a", "z"], "]", "^", "-", '"'], inverted: true, ignoreCase: false },
        { type: "any" },
        { type: "any" },
      ],
      null,
    );
    // The first "^" comes from `inverted`; the listed "^", "-" and "]" are escaped, since they
    // would otherwise have a meaning inside the brackets.
    expect(message).toBe('Expected [^,a-z\\]\\^\\-"] or any character but end of input found.');
  });

  it("knows no other start rule", () => {
    const error = failure("1-0-1", { startRule: "startDayParts" });
    // A wrong start rule is a mistake of the caller and not of the text, so code that catches the
    // parser's own error class won't swallow it.
    expect(error).not.toBeInstanceOf(ScheduleSyntaxError);
    expect(error.message).toBe(`Can't start parsing from rule "startDayParts".`);
  });
});

describe("what a patient will take", () => {
  const read = (text: string) => parse(text, { strict: true });
  // Reduces a schedule to the ids of unit, period and route and its note. The null in front covers
  // schedules by the hour, which have no period. A missing id is undefined, a missing note an
  // empty string.
  const codes = (text: string) => {
    const { unit, period, way, text: note } = { period: null, ...read(text) } as DayPartsSchedule;
    return [unit?.id, period?.id, way?.id, note ?? ""];
  };

  // Each row would lose or contradict something if its rest were kept as a note: "týždenne" would
  // stand beside a daily dose, and "1x1 večer" would be stored as a morning dose with "večer"
  // behind it. The number is the offset where the reading must stop.
  it.each<[string, number]>([
    ["1-0-0 týždenne", 6],
    ["1-0-0 tbl v stredu", 12],
    ["1-0-0 každý mesiac", 12],
    ["1-0-0 pond.", 6],
    ["1-0-1 a polku", 8],
    ["1-0-0 po-pi", 6],
    ["1-0-0 každý druhý večer", 12],
    ["1-0-0 1 hodinu pred jedlom", 6],
    ["1-0-0 á 30 min", 8],
    ["2x1 mesačne", 4],
    ["3x1½", 3],
    ["1-0-1 tbl a pol", 12],
    ["á 8 hod. 1 1/2 tbl", 11],
    ["á 8 hod. 1 tbl obdeň", 15],
    ["1-0-1 10 kvapiek", 6],
    ["1-0-1-0-0", 8],
    ["1x1-0-1", 4],
    // "1-0-0" and "1-0-1" would stand before these.
    ["1x1 na noc", 7],
    ["1x1, večer", 5],
    ["1x1 večer/ráno", 4],
    ["1x1 pred usnutím", 9],
    ["1x1 pred sp.", 9],
    ["1x1 vesp.", 4],
    ["1x1 tbl po jedle na obed", 20],
    ["1x1 denne pred spaním, po dobu 10 dní", 15],
    ["2x1 NA NOC", 7],
    ["2x1 ráno a poobede", 11],
    // The drug's own unit or "denne" would be written before these.
    ["1-0-1 čajová lyžička", 13],
    ["1-0-0 po jedle podľa potreby", 15],
  ])("is more than a structure holds in %s", (text, offset) => {
    // The expectation is the same for all rows: after what was understood, only a comma or the end
    // may come.
    expect(() => read(text)).toThrow(`Expected "," or end of input but "${text[offset]}" found.`);
  });

  // "pr" and "dr" open a dosage, as in "pr 1-0-1", and these texts merely begin with the same
  // letters.
  it.each(["pred spaním", "drvené na lyžičke"])("is not guessed from the first letters of %s", (text) => {
    expect(() => read(text)).toThrow(ScheduleSyntaxError);
  });

  // The columns behind the text are unit, period, route and note. Inflected words, capitals and
  // missing accents are accepted, and "tablety" leaves nothing over here. A time of day is allowed
  // as a note when it agrees with the parts: "1x1 ráno" is a morning dose anyway.
  it.each<[string, ...unknown[]]>([
    ["1-0-1 tablety", "TAB", undefined, undefined, ""],
    ["1-0-1 tabl. po jedle", "TAB", undefined, undefined, "po jedle"],
    ["1-0-1 KVAPIEK so stravou", "KVA", undefined, undefined, "so stravou"],
    ["1-0-1 polievkovej lyžice", "LYZ", undefined, undefined, ""],
    ["1-0-1 lyžička kávová denne", "KAV", "D", undefined, ""],
    ["1-0-0 obden PER OS", undefined, "OB", "PO", ""],
    ["1-0-0 1x tyzdenne s.c.", undefined, "1T", "SC", ""],
    ["1x1 jednorazovo inhalacne", undefined, "J", "IN", ""],
    ["1-0-1 tbl 15 až 30 min. pred jedlom", "TAB", undefined, undefined, "15 až 30 min. pred jedlom"],
    ["á 6 hod. 1 tbl podľa potreby", "TAB", undefined, undefined, "podľa potreby"],
    ["1x1 ráno nalačno", undefined, undefined, undefined, "ráno nalačno"],
    ["1x1 dopoludnia", undefined, undefined, undefined, "dopoludnia"],
    ["2x1 ráno a večer", undefined, undefined, undefined, "ráno a večer"],
    ["0-0-1 večer", undefined, undefined, undefined, "večer"],
    ["1-0-0 na noc", undefined, undefined, undefined, "na noc"],
  ])("is known by the whole words of %s", (text, ...known) => {
    expect(codes(text)).toEqual(known);
  });
});

describe("texts of stored dosages", () => {
  // Keeps only the two keys that a schedule stores. Their order counts, because the round trip
  // compares JSON strings.
  const code = ({ t, id }: CodeItem) => ({ t, id });
  const units = [null, ...SCHEDULE_UNITS.map(code)];
  const periods = [null, ...SCHEDULE_PERIODS.map(code)];
  const ways = [null, ...SCHEDULE_WAYS.map(code)];
  const lengths = [null, 10];
  const texts = [null, "po jedle"];

  // Yields each combination of length, text, unit and route, once by the hour and once for each
  // period; then each free type with each form. The keys stand in the order in which the parser
  // writes them, for the same comparison of strings.
  function* schedules(): Generator<ParsedSchedule> {
    for (const forDays of lengths) {
      for (const text of texts) {
        for (const unit of units) {
          for (const way of ways) {
            yield { type: "PEV2", hours: 8, unitsperhour: 1, unit, way, text, forDays };
            for (const period of periods) {
              yield { type: "PEV1", parts: parts(1, 0, 2), unit, period, way, text, forDays };
            }
          }
        }
        for (const { id: type } of SCHEDULE_TYPES) {
          for (const forma1 of [null, ...SCHEDULE_FORMS.map(code)]) {
            // The free types never hold null as text, so it is turned into the empty string that
            // the parser gives.
            yield { type, forma1, forDays, text: text ?? "" };
          }
        }
      }
    }
  }

  // The writer expects the drug form under `form`, while the parser calls it `forma1`. Schedules
  // without that key pass unchanged.
  function stored(schedule: ParsedSchedule): MedicationScheduleData {
    return "forma1" in schedule ? { ...schedule, form: schedule.forma1 } : schedule;
  }

  it("give the same data when they are edited", () => {
    // Collected instead of asserted one by one, so a failure lists all texts that came back
    // different.
    const changed: string[] = [];
    let count = 0;
    for (const schedule of schedules()) {
      count++;
      const text = scheduleToText(stored(schedule));
      for (const strict of [false, true]) {
        // A text may end in a blank, as "á 8 hod. 1 tableta(y) " does when no route follows.
        const read = parse(text.trim(), { strict });
        if (JSON.stringify(read) !== JSON.stringify(schedule)) changed.push(text);
      }
    }
    expect(changed).toEqual([]);
    // Without this, a generator that yields nothing would pass the check above.
    expect(count).toBeGreaterThan(10_000);
  });

  it.each(csPeriodaDavkovania.slice(1))("keep the period $id of the wizard", ({ id, label }) => {
    // Doses come as strings here, with an empty one for noon; both "" and "0" must be read back as
    // 0.
    const data = { type: "PEV1", parts: { morning: "1", noon: "", evening: "0" }, period: { id, t: label } };
    expect(parse(scheduleToText(data))).toMatchObject({ parts: parts(1, 0, 0), period: { id } });
  });

  // The fourth part is written only when there is a bedtime dose, and data without a type gives an
  // empty text. The blank behind the unit in the fourth row is expected as it stands.
  it.each<[MedicationScheduleData, string]>([
    [{ type: "PEV1", parts: parts(1, 0, 1) }, "1-0-1"],
    [{ type: "PEV1", parts: parts(1, 0, 1, 1), unit: TAB, forDays: 3 }, "1-0-1-1, tableta(y), po dobu 3 dní"],
    [{ type: "PEV2", hours: 8, unitsperhour: 1, unit: TAB, way: PO }, "á 8 hod. 1 tableta(y) perorálne"],
    [{ type: "PEV2", hours: 8, unitsperhour: 1, unit: TAB }, "á 8 hod. 1 tableta(y) "],
    [{ type: "AMM", form: { id: "TBL", t: "tablety" }, forDays: 5 }, "Ad Manus Medici, TBL, po dobu 5 dní"],
    [{}, ""],
    [{ type: "VAR", text: "x" }, "variabilné dávkovanie, x"],
  ])("are written as %j", (data, text) => {
    expect(scheduleToText(data)).toBe(text);
  });
});
