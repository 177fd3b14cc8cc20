/**
 * A calendar at a field. The field keeps focus and caret: arrows, Page Up and Page Down move the chosen day, Enter
 * takes it, Escape closes, and whatever else is typed goes into the field.
 */
import { isModifierKey } from "../../shared/keys.ts";
import { addDuration, startOfDay, YEARS_AHEAD } from "./date-time.ts";

export interface DatePickerOptions {
  /** The day shown at first; today when none. */
  day?: Date | undefined;
  /** A chosen day, or nothing for "vymazať". Not called when the calendar is closed without a choice. */
  onChoose: (day: Date | undefined) => void;
  /**
   * Called once for any way of closing, and before onChoose or onTypedDay when one of them
   * follows.
   */
  onClose?: () => void;
  /** Somebody types a date instead. Called before its first digit is written, which goes to whatever has the focus. */
  onTypedDay?: () => void;
}

const MONTHS = [
  "január",
  "február",
  "marec",
  "apríl",
  "máj",
  "jún",
  "júl",
  "august",
  "september",
  "október",
  "november",
  "december",
];
/**
 * Monday comes first, in step with the grid that #renderDays builds.
 */
const WEEKDAYS = ["Po", "Ut", "St", "Št", "Pi", "So", "Ne"];
const WEEKDAY_NAMES = ["pondelok", "utorok", "streda", "štvrtok", "piatok", "sobota", "nedeľa"];
const YEARS_SHOWN = 120;

const addDays = (date: Date, days: number) => addDuration(date, { days });
const addMonths = (date: Date, months: number) => addDuration(date, { months });

/**
 * The moves know no limit; #goTo applies it to their result. In End, day 0 of the next month is
 * the last day of this one.
 */
const MOVES: { [key: string]: (day: Date) => Date } = {
  ArrowLeft: (day) => addDays(day, -1),
  ArrowRight: (day) => addDays(day, 1),
  ArrowUp: (day) => addDays(day, -7),
  ArrowDown: (day) => addDays(day, 7),
  PageUp: (day) => addMonths(day, -1),
  PageDown: (day) => addMonths(day, 1),
  Home: (day) => new Date(day.getFullYear(), day.getMonth(), 1),
  End: (day) => new Date(day.getFullYear(), day.getMonth() + 1, 0),
};

function button(text: string, cssClass: string, action: () => void): HTMLButtonElement {
  const element = document.createElement("button");
  element.type = "button";
  // Keeps the buttons out of the Tab order, as the keyboard is served from the field.
  element.tabIndex = -1;
  element.className = cssClass;
  element.textContent = text;
  element.addEventListener("click", action);
  return element;
}

export class DatePicker {
  readonly #options: DatePickerOptions;
  readonly #panel = document.createElement("div");
  /**
   * Fixed when the calendar opens, and at midnight like the days it is compared with.
   */
  readonly #latest = addMonths(startOfDay(new Date()), YEARS_AHEAD * 12);
  /**
   * One abort removes both window listeners and also marks the calendar as closed.
   */
  readonly #handlers = new AbortController();
  #day: Date;
  #showsYears = false;

  constructor(element: Element, options: DatePickerOptions) {
    this.#options = options;
    this.#day = this.#within(startOfDay(options.day ?? new Date()));
    this.#panel.className = "date-picker";
    // The field keeps the focus.
    this.#panel.addEventListener("mousedown", (event) => event.preventDefault());
    // The panel must be in the document and filled before #place, which measures its width and
    // height.
    document.body.append(this.#panel);
    this.#render();
    this.#place(element);
    const { signal } = this.#handlers;
    // Capturing on the window gets the key before the field does, so stopPropagation can keep
    // arrows and Enter from the field's own handlers.
    addEventListener("keydown", (event) => this.#handleKey(event), { signal, capture: true });
    // The second press of a double click belongs to the one that has opened the calendar.
    const closeOutside = ({ target, detail }: MouseEvent) => {
      if (detail < 2 && !this.#panel.contains(target as Node)) this.close();
    };
    addEventListener("mousedown", closeOutside, { signal, capture: true });
  }

  close(): void {
    // A second call does nothing, so onClose cannot run twice.
    if (this.#handlers.signal.aborted) return;
    this.#handlers.abort();
    this.#panel.remove();
    this.#options.onClose?.();
  }

  #choose(day: Date | undefined): void {
    // Closing comes first: when onChoose runs, the panel and its listeners are already gone.
    this.close();
    this.#options.onChoose(day);
  }

  #within(day: Date): Date {
    // There is an upper limit only; earlier days pass unchanged.
    return day > this.#latest ? this.#latest : day;
  }

  #goTo(day: Date): void {
    this.#day = this.#within(day);
    this.#showsYears = false;
    this.#render();
  }

  #handleKey(event: KeyboardEvent): void {
    const { key, shiftKey } = event;
    const hasModifier = event.ctrlKey || event.altKey || event.metaKey;
    // Shortcuts with Ctrl, Alt or Meta and input that is still being composed go to the field, and
    // the calendar stays open.
    if (hasModifier || isModifierKey(event) || event.isComposing) return;
    // With Shift an arrow is no move; it falls to the last branch, which closes the calendar and
    // leaves the key to the field.
    const move = shiftKey ? undefined : MOVES[key];
    if (move) this.#goTo(move(this.#day));
    else if (key === "Enter" && !shiftKey) this.#choose(this.#day);
    else if (key === "Escape") this.close();
    else {
      // Whoever types the date, or moves on, has no need for the calendar. The upper row writes digits with Shift.
      this.close();
      if (/^\d$/.test(key)) this.#options.onTypedDay?.();
      // Returning here skips preventDefault, so the typed key still has its normal effect.
      return;
    }
    event.preventDefault();
    event.stopPropagation();
  }

  #place(element: Element): void {
    const field = element.getBoundingClientRect();
    const { offsetWidth, offsetHeight, style } = this.#panel;
    // With a window height of 800, a field from 680 to 700 and a panel 300 high, 1000 does not
    // fit, so the panel goes above, to 378.
    const fitsBelow = field.bottom + offsetHeight <= innerHeight;
    // The outer maximum wins when the panel is wider than the window, so its left edge stays
    // visible.
    style.left = `${Math.max(0, Math.min(field.left, innerWidth - offsetWidth))}px`;
    style.top = `${fitsBelow ? field.bottom + 2 : Math.max(0, field.top - offsetHeight - 2)}px`;
  }

  /**
   * Builds the whole panel anew from #day and #showsYears, so whatever changes one of them must
   * call this afterwards.
   */
  #render(): void {
    const head = document.createElement("header");
    const title = `${MONTHS[this.#day.getMonth()]} ${this.#day.getFullYear()}`;
    head.append(
      button("‹", "step", () => this.#goTo(addMonths(this.#day, -1))),
      button(title, "title", () => {
        this.#showsYears = !this.#showsYears;
        this.#render();
      }),
      button("›", "step", () => this.#goTo(addMonths(this.#day, 1))),
    );
    const foot = document.createElement("footer");
    foot.append(
      button("dnes", "", () => this.#choose(startOfDay(new Date()))),
      button("vymazať", "", () => this.#choose(undefined)),
      button("zrušiť", "", () => this.close()),
    );
    const body = this.#showsYears ? this.#renderYears() : this.#renderDays();
    this.#panel.replaceChildren(head, body, foot);
    // Scrolling works only once the new body is in the document; it matters for the long list of
    // years.
    body.querySelector(".selected")?.scrollIntoView({ block: "nearest" });
  }

  #renderYears(): HTMLElement {
    const list = document.createElement("div");
    list.className = "years";
    const last = this.#latest.getFullYear();
    for (let year = last; year > last - YEARS_SHOWN; year--) {
      const isSelected = year === this.#day.getFullYear();
      // Going by whole years in months keeps the month: from 2024 to 2020 is -48. #goTo then holds
      // the result within the latest day.
      const months = (year - this.#day.getFullYear()) * 12;
      const go = () => this.#goTo(addMonths(this.#day, months));
      list.append(button(String(year), isSelected ? "selected" : "", go));
    }
    return list;
  }

  #renderDays(): HTMLElement {
    const grid = document.createElement("div");
    grid.className = "days";
    for (const [index, name] of WEEKDAYS.entries()) {
      grid.append(
        Object.assign(document.createElement("span"), { textContent: name, title: WEEKDAY_NAMES[index] }),
      );
    }
    const first = new Date(this.#day.getFullYear(), this.#day.getMonth(), 1);
    // Steps back to the Monday on or before the first: 1 May 2024 is a Wednesday, so the grid
    // begins on 29 April.
    const start = addDays(first, -((first.getDay() + 6) % 7));
    const today = startOfDay(new Date()).getTime();
    // Six weeks fit any month, since at most 6 days before it and 31 of its own make 37.
    for (let offset = 0; offset < 42; offset++) {
      const day = addDays(start, offset);
      const cssClass = [
        day.getMonth() === this.#day.getMonth() ? "" : "other",
        day.getTime() === today ? "today" : "",
        day.getTime() === this.#day.getTime() ? "selected" : "",
      ];
      const cell = button(String(day.getDate()), cssClass.filter(Boolean).join(" "), () => this.#choose(day));
      // The mouse gets the same limit that #within sets for the keys, as a disabled button takes
      // no clicks.
      cell.disabled = day > this.#latest;
      grid.append(cell);
    }
    return grid;
  }
}
