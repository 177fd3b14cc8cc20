/** A table of thousands of rows, of which only those in sight are drawn. Its rows are read, copied and opened. */
import type { Column, RowInfo } from "./batches.ts";

/**
 * The cells of a row are matched to columns by index. infoOf may return nothing for a row, which
 * is then drawn without mark or hint.
 */
export interface GridContent {
  columns: readonly Column[];
  rows: readonly (readonly string[])[];
  infoOf(row: number): Partial<RowInfo> | undefined;
  /** Double click or Enter. */
  open(row: number): void;
}

/**
 * Height of a row in pixels. The body's height, the place of a row and the reckoning of which rows
 * are in sight all rest on it, so rows must really be drawn this high.
 */
const ROW = 24;
/** Drawn above and below what is in sight. */
const SPARE = 10;
/**
 * An estimate of a character's width in pixels, which spares measuring the text.
 */
const CHARACTER = 8.5;
const WIDEST = 420;

/**
 * A given width is used as it is, without the limit. Otherwise the longest text among the heading
 * and the first 300 rows decides: 20 characters give 170 + 16 = 186 pixels, while 60 would give
 * 526 and are held at 420. Longer texts further down don't widen the column.
 */
function widthOf({ title, number = "", width }: Column, index: number, rows: GridContent["rows"]): number {
  if (width) return width;
  const longest = rows
    .slice(0, 300)
    .reduce((most, row) => Math.max(most, row[index]?.length ?? 0), title.length + number.length + 2);
  return Math.min(WIDEST, Math.ceil(longest * CHARACTER) + 16);
}

function cell(text: string, className = ""): HTMLElement {
  const element = document.createElement("span");
  element.setAttribute("role", "gridcell");
  if (className) element.className = className;
  // Set as text, so markup in the data is shown as characters and not interpreted.
  element.textContent = text;
  return element;
}

function headOf(columns: readonly Column[]): HTMLElement {
  const head = document.createElement("div");
  head.className = "grid-head";
  head.setAttribute("role", "row");
  // The empty cell stands over the row numbers, which #row puts first in its rows.
  head.append(cell("", "number"));
  for (const { title, hint, number } of columns) {
    const element = cell(title);
    element.setAttribute("role", "columnheader");
    if (hint) element.title = hint;
    if (number) {
      const small = document.createElement("small");
      small.textContent = number;
      element.prepend(small, " ");
    }
    head.append(element);
  }
  return head;
}

/**
 * The body is as high as the whole table, but draw fills it just with the rows near the view and
 * builds them anew each time. Nothing may therefore be kept on a row's element: selection is held
 * as indexes, and events are caught on the grid and traced back to a row by its data-row.
 */
export class Grid {
  readonly element = document.createElement("div");
  readonly #body = document.createElement("div");
  readonly #content: GridContent;
  /**
   * The row chosen last, by key or mouse; Enter opens it and the arrows start from it.
   */
  #active = 0;
  /** The other end of what is selected. */
  #anchor = 0;
  /**
   * Remembered so that a second right click can remove the first menu.
   */
  #menu: HTMLElement | undefined;

  constructor(content: GridContent, label: string) {
    this.#content = content;
    const { columns, rows } = content;
    const { element } = this;
    element.className = "grid";
    element.tabIndex = 0;
    element.setAttribute("role", "grid");
    element.setAttribute("aria-label", label);
    element.setAttribute("aria-rowcount", String(rows.length));
    // The leading 52 is the column of row numbers. It has to stay first, in step with the extra
    // cell in the head and in the rows.
    const widths = [52, ...columns.map((column, index) => widthOf(column, index, rows))];
    element.style.setProperty("--columns", widths.map((width) => `${width}px`).join(" "));
    element.style.setProperty("--width", `${widths.reduce((sum, width) => sum + width, 0)}px`);
    this.#body.className = "grid-body";
    // Gives the scrollbar its true length though few rows exist: 1000 rows make 24000 pixels.
    this.#body.style.height = `${rows.length * ROW}px`;
    element.append(headOf(columns), this.#body);
    element.addEventListener("scroll", () => this.draw());
    element.addEventListener("keydown", (event) => this.#onKey(event));
    element.addEventListener("mousedown", (event) => {
      const row = this.#rowAt(event);
      // Just the main button selects here; the right one is left to #openMenu, which may have to
      // keep a selection of several rows.
      if (row !== undefined && event.button === 0) this.#select(row, event.shiftKey);
    });
    element.addEventListener("dblclick", (event) => {
      const row = this.#rowAt(event);
      if (row !== undefined) content.open(row);
    });
    element.addEventListener("copy", (event) => {
      // The text is built from the selected indexes, as the browser knows nothing of this
      // selection. Without preventDefault the browser would ignore the text set here.
      event.clipboardData?.setData("text/plain", this.#selectedText());
      event.preventDefault();
    });
    element.addEventListener("contextmenu", (event) => this.#openMenu(event));
    // A change of size brings other rows into sight without any scrolling.
    new ResizeObserver(() => this.draw()).observe(element);
  }

  /**
   * Scrolled to 2400 with a height of 480, rows 100 to 119 are in sight, and with the spare ones
   * 90 to 129 are drawn. Both ends are held within the table.
   */
  draw(): void {
    const { scrollTop, clientHeight } = this.element;
    const first = Math.max(0, Math.floor(scrollTop / ROW) - SPARE);
    const last = Math.min(this.#content.rows.length, Math.ceil((scrollTop + clientHeight) / ROW) + SPARE);
    const rows = Array.from({ length: Math.max(0, last - first) }, (_, index) => this.#row(first + index));
    this.#body.replaceChildren(...rows);
  }

  #row(index: number): HTMLElement {
    const { mark, message } = this.#content.infoOf(index) ?? {};
    const row = document.createElement("div");
    row.className = ["grid-row", mark, this.#isSelected(index) && "selected"].filter(Boolean).join(" ");
    row.setAttribute("role", "row");
    // Counted from 1 for assistive technology, while data-row counts from 0 as the rows do.
    row.setAttribute("aria-rowindex", String(index + 1));
    row.setAttribute("aria-selected", String(this.#isSelected(index)));
    row.dataset["row"] = String(index);
    row.style.top = `${index * ROW}px`;
    if (message) row.title = message;
    row.append(cell(String(index + 1), "number"));
    for (const text of this.#content.rows[index] ?? []) row.append(cell(text));
    return row;
  }

  /**
   * The selection may have been extended upwards, so the ends are put in order: active 3 and
   * anchor 7 give 3 to 7, both included.
   */
  #range(): [first: number, last: number] {
    return [Math.min(this.#active, this.#anchor), Math.max(this.#active, this.#anchor)];
  }
  #isSelected(index: number): boolean {
    const [first, last] = this.#range();
    return index >= first && index <= last;
  }

  /**
   * Steps past either end stop at the first or last row; in an empty table the index stays 0.
   * Extending moves the active row and leaves the anchor where it was.
   */
  #select(row: number, extends_: boolean): void {
    this.#active = Math.max(0, Math.min(this.#content.rows.length - 1, row));
    if (!extends_) this.#anchor = this.#active;
    const { element } = this;
    const head = element.firstElementChild?.clientHeight ?? 0;
    const top = this.#active * ROW;
    if (top < element.scrollTop) element.scrollTop = top;
    // The head takes up part of the view. With a height of 480 and a head of 24 the room is 432,
    // so row 30, at 720, scrolls the grid to 288 and stands at its lower edge.
    const room = element.clientHeight - head - ROW;
    if (top > element.scrollTop + room) element.scrollTop = top - room;
    // Drawn directly, because a selection that needs no scrolling causes no scroll event.
    this.draw();
  }

  #onKey(event: KeyboardEvent): void {
    const { key, ctrlKey, shiftKey, altKey } = event;
    if (altKey) return;
    // Two rows less than fit, but at least one: a height of 480 gives a step of 18.
    const page = Math.max(1, Math.floor(this.element.clientHeight / ROW) - 2);
    const steps: { [key: string]: number } = { ArrowUp: -1, ArrowDown: 1, PageUp: -page, PageDown: page };
    const end = this.#content.rows.length - 1;
    if (key === "Enter") {
      if (end >= 0) this.#content.open(this.#active);
    } else if (key in steps && !ctrlKey) this.#select(this.#active + (steps[key] ?? 0), shiftKey);
    else if (key === "Home") this.#select(0, shiftKey);
    else if (key === "End") this.#select(end, shiftKey);
    else if (ctrlKey && key.toLowerCase() === "a") {
      // The anchor goes to the first row and the selection is extended to the last, which also
      // scrolls there.
      this.#anchor = 0;
      this.#select(end, true);
    } else return;
    // Reached just for keys handled above, so that the browser doesn't scroll as well; other keys
    // keep their usual effect.
    event.preventDefault();
  }

  /**
   * Gives undefined for the head and for empty space, so callers must check before using the
   * index; 0 is a valid row.
   */
  #rowAt({ target }: Event): number | undefined {
    const row = (target as Element).closest<HTMLElement>(".grid-row")?.dataset["row"];
    return row === undefined ? undefined : Number(row);
  }

  /**
   * Taken from the content and not from the page, so selected rows that aren't drawn are copied
   * too. Tabs between cells and line breaks between rows let a spreadsheet split them again.
   */
  #selectedText(): string {
    const [first, last] = this.#range();
    return this.#content.rows
      .slice(first, last + 1)
      .map((row) => row.join("\t"))
      .join("\n");
  }

  #openMenu(event: MouseEvent): void {
    event.preventDefault();
    const row = this.#rowAt(event);
    // A right click inside the selection keeps it, so several rows can be copied; outside it, the
    // row under the mouse is selected instead.
    if (row !== undefined && !this.#isSelected(row)) this.#select(row, false);
    this.#menu?.remove();
    const menu = document.createElement("button");
    menu.type = "button";
    menu.className = "button grid-menu";
    menu.textContent = "Kopírovať";
    menu.style.left = `${event.clientX}px`;
    menu.style.top = `${event.clientY}px`;
    const close = () => {
      menu.remove();
      this.element.focus();
    };
    menu.addEventListener("click", () => {
      // Closing comes first because it returns the focus to the grid: the copy event has to arrive
      // there for its listener to supply the text.
      close();
      document.execCommand("copy");
    });
    menu.addEventListener("keydown", (event) => {
      if (event.key !== "Escape") return;
      // Keeps the Escape that closes the menu from reaching listeners further up.
      event.stopPropagation();
      close();
    });
    // A click elsewhere takes the focus away and so removes the menu. This works because the menu
    // is focused as soon as it is shown.
    menu.addEventListener("blur", () => menu.remove());
    document.body.append(menu);
    menu.focus();
    this.#menu = menu;
  }
}
