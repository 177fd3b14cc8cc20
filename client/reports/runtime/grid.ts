/** A table of thousands of rows, of which only those in sight are drawn. Its rows are read, copied and opened. */
import "../../double-click.ts";

export interface GridColumn {
  title: string;
  /** What the short title stands for. */
  hint?: string;
  /** Stands small before the title. */
  number?: string;
  /** Pixels; else the column is as wide as what stands in it. */
  width?: number;
  /** Of its cells. */
  className?: string;
}

/** Figures stand below one another, at the right. */
export type GridCell = string | { text: string; align?: "left" | "center" | "right" | undefined };

export interface MenuEntry {
  label: string;
  run(): void;
}

export interface GridContent {
  columns: readonly GridColumn[];
  /** Lists are such rows; others make each one when it is drawn. */
  rows: { readonly length: number; at(row: number): readonly GridCell[] | undefined };
  infoOf?(row: number): { mark?: "error" | "warning"; message?: string } | undefined;
  /** Double click or Enter. */
  open(row: number): void;
  /** Right click or the menu key. Without it, rows can be copied there. */
  menuOf?(row: number): readonly MenuEntry[];
  hasNoNumbers?: boolean;
}

/** Drawn above and below what is in sight. */
const SPARE = 10;
const WIDEST = 400;
/** Rows that are measured, from the whole table. */
const MEASURED = 500;
/** Left and right of the text, with the line between two columns, in pixels. */
const PADDING = 15;

/** Milliseconds in which Enter, pressed once more on its row, is the same wish: a new visit would be there twice. */
const AGAIN = 1000;

const textOf = (cell: GridCell | undefined): string => (typeof cell === "object" ? cell.text : (cell ?? ""));

/** In letters, so that the columns grow with the type. */
function widthsOf({ columns, rows }: GridContent): number[] {
  const canvas = document.createElement("canvas").getContext("2d");
  // The short form `font` is empty as soon as figures are to have one width.
  const { fontWeight, fontSize, fontFamily } = getComputedStyle(document.body);
  if (canvas) canvas.font = `${fontWeight} ${fontSize} ${fontFamily}`;
  const measure = (text: string) => canvas?.measureText(text).width ?? text.length * 8;
  const longest = columns.map(({ title, number = "" }) => `${number} ${title}`);
  const widths = longest.map((title) => measure(title) * 1.1);
  for (let row = 0; row < rows.length; row += Math.ceil(rows.length / MEASURED)) {
    for (const [place, cell] of (rows.at(row) ?? []).entries()) {
      const text = textOf(cell);
      if (text.length <= (longest[place]?.length ?? 0) * 0.8) continue;
      longest[place] = text;
      widths[place] = Math.max(widths[place] ?? 0, measure(text));
    }
  }
  const letter = Number.parseFloat(fontSize) || 16;
  return widths.map((width, place) => {
    const text = columns[place]?.width ?? Math.min(WIDEST, width + PADDING);
    return (text - PADDING) / letter;
  });
}

function cell(content: GridCell, className = ""): HTMLElement {
  const element = document.createElement("span");
  element.setAttribute("role", "gridcell");
  if (className) element.className = className;
  if (typeof content === "object" && content.align) element.style.textAlign = content.align;
  element.textContent = textOf(content);
  return element;
}

/** A title stands where the first text below it does. */
function alignOf(rows: GridContent["rows"], place: number) {
  for (let row = 0; row < Math.min(rows.length, 50); row++) {
    const content = rows.at(row)?.[place];
    if (textOf(content)) return typeof content === "object" ? content.align : undefined;
  }
  return undefined;
}

function headOf({ columns, rows, hasNoNumbers }: GridContent): HTMLElement {
  const head = document.createElement("div");
  head.className = "grid-head";
  head.setAttribute("role", "row");
  if (!hasNoNumbers) head.append(cell("", "number"));
  for (const [place, { title, hint = title, number }] of columns.entries()) {
    const element = cell({ text: title, align: alignOf(rows, place) });
    element.setAttribute("role", "columnheader");
    element.title = hint;
    if (number) {
      const small = document.createElement("small");
      small.textContent = number;
      element.prepend(small, " ");
    }
    head.append(element);
  }
  return head;
}

export class Grid {
  readonly element = document.createElement("div");
  readonly #body = document.createElement("div");
  readonly #content: GridContent;
  readonly #drawn = new Map<number, HTMLElement>();
  /** Height of a row in pixels. */
  #row = 24;
  #active = 0;
  /** The other end of what is selected. */
  #anchor = 0;
  /** When Enter was last pressed on the active row. */
  #entered = Number.NEGATIVE_INFINITY;
  #menu: HTMLElement | undefined;

  constructor(content: GridContent, label: string) {
    this.#content = content;
    const { rows, hasNoNumbers } = content;
    const { element } = this;
    element.className = "grid";
    element.tabIndex = 0;
    element.setAttribute("role", "grid");
    element.setAttribute("aria-label", label);
    element.setAttribute("aria-rowcount", String(rows.length));
    const widths = [...(hasNoNumbers ? [] : [3]), ...widthsOf(content)];
    const columns = widths.map((width) => `calc(${width}em + ${PADDING}px)`);
    element.style.setProperty("--columns", columns.join(" "));
    const sum = widths.reduce((sum, width) => sum + width, 0);
    element.style.setProperty("--width", `calc(${sum}em + ${widths.length * PADDING}px)`);
    this.#body.className = "grid-body";
    element.append(headOf(content), this.#body);
    this.setRowHeight(this.#row);
    this.#listen();
  }

  setRowHeight(height: number): void {
    const top = this.element.scrollTop / this.#row;
    this.#row = height;
    this.element.style.setProperty("--row-height", `${height}px`);
    this.#body.style.height = `${this.#content.rows.length * height}px`;
    this.#clear();
    this.element.scrollTop = top * height;
    this.draw();
  }

  #listen(): void {
    const { element } = this;
    element.addEventListener("scroll", () => this.draw());
    element.addEventListener("keydown", (event) => this.#onKey(event));
    element.addEventListener("mousedown", (event) => {
      const row = this.#rowAt(event);
      if (row === undefined || event.button !== 0) return;
      this.#select(row, event.shiftKey);
      if (!event.shiftKey) return;
      // Else the text between both clicks would be selected, too.
      event.preventDefault();
      element.focus();
    });
    element.addEventListener("mouseover", ({ target }) => {
      const { parentElement, textContent } = target as HTMLElement;
      if (parentElement?.className.startsWith("grid-row") && !parentElement.title)
        (target as HTMLElement).title = textContent;
    });
    element.addEventListener("dblclick", (event) => {
      const row = this.#rowAt(event);
      if (row !== undefined) this.#content.open(row);
    });
    element.addEventListener("copy", (event) => {
      // A piece of text that was selected by the mouse is meant alone.
      if (getSelection()?.toString()) return;
      event.clipboardData?.setData("text/plain", this.#selectedText());
      event.preventDefault();
    });
    element.addEventListener("contextmenu", (event) => this.#onMenu(event));
    new ResizeObserver(() => this.draw()).observe(element);
  }

  #clear(): void {
    this.#drawn.clear();
    this.#body.replaceChildren();
  }

  draw(): void {
    const { scrollTop, clientHeight } = this.element;
    const first = Math.max(0, Math.floor(scrollTop / this.#row) - SPARE);
    const last = Math.min(
      this.#content.rows.length,
      Math.ceil((scrollTop + clientHeight) / this.#row) + SPARE,
    );
    for (const [index, row] of this.#drawn) {
      if (index >= first && index < last) continue;
      row.remove();
      this.#drawn.delete(index);
    }
    for (let index = first; index < last; index++) {
      const row = this.#drawn.get(index) ?? this.#draw(index);
      const isSelected = this.#isSelected(index);
      row.classList.toggle("selected", isSelected);
      row.setAttribute("aria-selected", String(isSelected));
    }
  }

  #draw(index: number): HTMLElement {
    const { mark, message } = this.#content.infoOf?.(index) ?? {};
    const row = document.createElement("div");
    row.className = ["grid-row", mark].filter(Boolean).join(" ");
    row.setAttribute("role", "row");
    row.setAttribute("aria-rowindex", String(index + 1));
    row.dataset["row"] = String(index);
    row.style.top = `${index * this.#row}px`;
    if (message) row.title = message;
    if (!this.#content.hasNoNumbers) row.append(cell(String(index + 1), "number"));
    for (const [place, content] of (this.#content.rows.at(index) ?? []).entries())
      row.append(cell(content, this.#content.columns[place]?.className));
    this.#drawn.set(index, row);
    // In their order, as they are read aloud and copied.
    this.#body.insertBefore(row, this.#drawn.get(index + 1) ?? null);
    return row;
  }

  #range(): [first: number, last: number] {
    return [Math.min(this.#active, this.#anchor), Math.max(this.#active, this.#anchor)];
  }
  #isSelected(index: number): boolean {
    const [first, last] = this.#range();
    return index >= first && index <= last;
  }

  #select(row: number, extends_: boolean): void {
    this.#active = Math.max(0, Math.min(this.#content.rows.length - 1, row));
    this.#entered = Number.NEGATIVE_INFINITY;
    if (!extends_) this.#anchor = this.#active;
    const { element } = this;
    const head = element.firstElementChild?.clientHeight ?? 0;
    const top = this.#active * this.#row;
    if (top < element.scrollTop) element.scrollTop = top;
    const room = element.clientHeight - head - this.#row;
    if (top > element.scrollTop + room) element.scrollTop = top - room;
    this.draw();
  }

  #onKey(event: KeyboardEvent): void {
    const { key, ctrlKey, shiftKey, altKey } = event;
    if (altKey) return;
    const page = Math.max(1, Math.floor(this.element.clientHeight / this.#row) - 2);
    const steps: { [key: string]: number } = { ArrowUp: -1, ArrowDown: 1, PageUp: -page, PageDown: page };
    const end = this.#content.rows.length - 1;
    if (key === "Enter") {
      const isAgain = event.repeat || event.timeStamp - this.#entered < AGAIN;
      this.#entered = event.timeStamp;
      if (end >= 0 && !isAgain) this.#content.open(this.#active);
    } else if (key === "ContextMenu" || (key === "F10" && shiftKey)) this.#openMenuOfActive();
    else if (key in steps && !ctrlKey) this.#select(this.#active + (steps[key] ?? 0), shiftKey);
    else if (key === "Home") this.#select(0, shiftKey);
    else if (key === "End") this.#select(end, shiftKey);
    else if (ctrlKey && key.toLowerCase() === "a") {
      this.#anchor = 0;
      this.#select(end, true);
    } else return;
    event.preventDefault();
  }

  #rowAt({ target }: Event): number | undefined {
    const row = (target as Element).closest<HTMLElement>(".grid-row")?.dataset["row"];
    return row === undefined ? undefined : Number(row);
  }

  #selectedText(): string {
    const [first, last] = this.#range();
    // A text of several lines would fall into several rows of the spreadsheet.
    const toField = (cell: GridCell) => textOf(cell).replace(/[\t\r\n]+/g, " ");
    const lines: string[] = [];
    for (let row = first; row <= last; row++)
      lines.push((this.#content.rows.at(row) ?? []).map(toField).join("\t"));
    return lines.join("\n");
  }

  #onMenu(event: MouseEvent): void {
    event.preventDefault();
    const row = this.#rowAt(event);
    // The menu key has opened it already.
    if (row === undefined) return;
    if (!this.#isSelected(row)) this.#select(row, false);
    this.#openMenu(row, event.clientX, event.clientY);
  }

  #openMenuOfActive(): void {
    const { bottom, left } = this.#drawn.get(this.#active)?.getBoundingClientRect() ?? {};
    if (bottom !== undefined) this.#openMenu(this.#active, Math.max(left ?? 0, 0) + 4 * PADDING, bottom);
  }

  #openMenu(row: number, left: number, top: number): void {
    this.#menu?.remove();
    const copy = { label: "Kopírovať", run: () => document.execCommand("copy") };
    const entries = this.#content.menuOf?.(row) ?? [copy];
    if (!entries.length) return;
    const menu = document.createElement("div");
    menu.className = "grid-menu";
    menu.setAttribute("role", "menu");
    const close = () => {
      // It goes when it loses the focus.
      this.element.focus();
      menu.remove();
    };
    const buttons = entries.map(({ label, run }) => {
      const button = document.createElement("button");
      button.type = "button";
      button.setAttribute("role", "menuitem");
      button.textContent = label;
      button.addEventListener("click", () => {
        close();
        run();
      });
      return button;
    });
    menu.append(...buttons);
    menu.addEventListener("keydown", (event) => {
      const place = buttons.indexOf(document.activeElement as HTMLButtonElement);
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      if (step) buttons.at((place + step) % buttons.length)?.focus();
      else if (event.key === "Escape" || event.key === "Tab") close();
      else return;
      event.preventDefault();
      event.stopPropagation();
    });
    menu.addEventListener("focusout", ({ relatedTarget }) => {
      if (!menu.contains(relatedTarget as Node | null)) menu.remove();
    });
    document.body.append(menu);
    const { width, height } = menu.getBoundingClientRect();
    menu.style.left = `${Math.max(0, Math.min(left, innerWidth - width))}px`;
    menu.style.top = `${Math.max(0, Math.min(top, innerHeight - height))}px`;
    buttons[0]?.focus();
    this.#menu = menu;
  }
}
