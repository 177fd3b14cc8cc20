/*
 * Turns the habit fields of a patient's first item into two texts: a short row of coloured letters
 * for the chip, and a detail with two rows for each habit. `transformData` reads the raw fields
 * into `Habit` objects, and `buildTexts` writes both texts from the same list, so they agree in
 * content and order.
 */
import { readDay } from "../../../../../shared/date-math.ts";
import { asText } from "../../../../../shared/scalar.ts";
import { getAge, toDate } from "../../../../../shared/time-helper.ts";
import { SummaryChip } from "../summary-chip.ts";
import type { Chip } from "../types.ts";
import { dateText, plain } from "../utils.ts";

/** The fields that tell of each habit, in the order of the chip. */
const habits = [
  { letter: "A", title: "Alkohol", state: "alkohol", quantity: "alkdavka", prefix: "alk" },
  { letter: "F", title: "Fajčenie", state: "fajciar", quantity: "cigariet", prefix: "fajciar" },
  { letter: "D", title: "Drogy", state: "drogy", quantity: "drogydavka", prefix: "drogy" },
  { letter: "K", title: "Káva", state: "kava", quantity: "kavadavka", prefix: "kava" },
] as const;

/**
 * Numbers as the record holds them, there as text: "-1" is shown as "D?", "2" as "F2".
 */
const states = { unknown: -1, no: 0, yes: 1, former: 2, sometimes: 3 } as const;

interface Habit {
  letter: string;
  title: string;
  state: number;
  quantity: string;
  since: string;
  /**
   * Kept as a date, unlike `since`, because the years of abstinence are counted from it, too.
   */
  abstains: Date;
  comment: string;
}

/** Typed dates are Slovak ones, chosen dates ISO texts. */
const readDate = (value: unknown): Date => {
  const text = asText(value);
  // The third character decides: "05.10.2010" has a dot there, "2015-03-04" has not. An empty text
  // goes to `toDate`.
  return text[2] === "." ? readDay(text) : toDate(text);
};
const month = (date: Date): string => dateText(date, "YY/MM");

function describe({ state, quantity, since, abstains }: Habit): string {
  switch (state) {
    case states.no:
      return "nie";
    case states.yes:
      return `od ${since}, množstvo ${quantity || "---"}`;
    case states.former: {
      const until = month(abstains);
      // Without a readable end `until` is empty, and the whole part about abstinence is dropped.
      return `od ${since}, množstvo ${quantity}${until && `, abstinuje od ${until} (${getAge(abstains)})`}`;
    }
    case states.sometimes:
      return "príležitostne";
    default:
      return "neznáme";
  }
}

/** Alcohol, smoking, drugs and coffee: "F1" is a smoker, "F2" was one. */
export class ChipAb extends SummaryChip {
  override buildChip(chip: Chip): Chip {
    super.buildChip(chip);
    const { values, html } = this.buildTexts(this.transformData(chip.items[0]?.data ?? {}));
    // Assigned after the inherited build, so these three win over what it has set.
    return Object.assign(chip, { label: "Abúzy", value: values, html });
  }

  transformData(data: { [field: string]: unknown }): Habit[] {
    return habits
      .filter(({ state }) => asText(data[state]) !== "")
      .map(({ letter, title, state, quantity, prefix }) => {
        // Text that is no number counts as unknown; "0" stays 0 and gives "nie".
        const number = Number(data[state]);
        return {
          letter,
          title,
          state: Number.isNaN(number) ? states.unknown : number,
          quantity: plain(data[quantity]),
          since: month(readDate(data[`${prefix}dlzka`])),
          abstains: readDate(data[`${prefix}exdate`]),
          comment: plain(data[`${prefix}poznamka`]),
        };
      });
  }

  buildTexts(list: readonly Habit[]): { values: string; html: string } {
    const values = list.map(({ letter, state }) => {
      // Only present use is coloured, and coffee not even then: "A1" gets sev-3, "F2" and "K1" get
      // no number.
      const severity = state === states.yes && letter !== "K" ? "3" : "";
      return `<span class="value sev-${severity}">${letter}${state === states.unknown ? "?" : state} </span>`;
    });
    const rows = list.map(
      (habit) =>
        `<div class="row grid-slim">${habit.title}: ${describe(habit)}</div>\n` +
        `<div class="row grid-slim">${habit.comment}</div>`,
    );
    return { values: values.join(""), html: rows.join("") };
  }
}
