/**
 * The keyboard-first pick list of the editors and menus. It opens beside an element or at a point, follows what
 * is typed in that element, and leaves the caret where it is.
 */
import { htmlToText } from "../../shared/html-text.ts";

export interface DropdownItem<Value = unknown> {
  /** The label as markup: text that comes from stored data is escaped first. */
  key: string;
  /** An item whose value is empty, false or zero can't be chosen. */
  value: Value;
  /**
   * `refId` ends up in the row's data-ref and is empty when not given. A `cssClass` containing
   * "skip" makes a row that neither keys nor mouse can highlight or choose.
   */
  options: { removable?: boolean; cssClass?: string; refId?: string };
}

/**
 * Hosts may leave `options` out; readItems fills in an empty object, so the rest of the class
 * reads it without a check.
 */
type ItemInput<Value> = Omit<DropdownItem<Value>, "options"> & Partial<DropdownItem<Value>>;

/** Items, texts that are label and value alike, or an object from labels to values. */
export type DropdownItems<Value> = readonly ItemInput<Value>[] | readonly Value[] | { [key: string]: Value };

/**
 * The matching places among the items, and the searched text when it differs from the context's: empty for no search.
 * `best` is highlighted where no label begins with the text.
 */
export type ItemSearch<Value> = (
  context: Element,
  items: readonly (DropdownItem<Value> | undefined)[],
) => { indexes: number[]; text?: string; best?: number | undefined };

export interface DropdownSides {
  horizontal?: "left" | "right";
  vertical?: "top" | "bottom";
}

export interface DropdownOptions<Value = unknown> {
  /** Holds the list and bounds it; without one the window does. */
  wrapper?: HTMLElement | null;
  items?: DropdownItems<Value>;
  /** By it a host tells which dropdown is open. */
  name?: string;
  /**
   * With it open() first closes a list that is already open, and onClose runs; without it open()
   * on an open list does nothing.
   */
  reopen?: boolean;
  /** "focus" only moves the highlight while typing, "filter" also hides what doesn't match. */
  mode?: "focus" | "filter";
  /**
   * Choosing doesn't close the list by itself: the host calls close(), or closeOnOutsideClick does
   * it with the click that follows the press.
   */
  onSelect?: (value: Value, event: Event) => void;
  /** True claims the key. */
  keyHandler?: (event: KeyboardEvent, dropdown: Dropdown<Value>) => boolean | undefined;
  /** Hears keys before the page does; a menu's arrows and shortcuts are then nobody else's. */
  hearsKeysFirst?: boolean;
  closeOnEsc?: boolean;
  closeOnOutsideClick?: boolean;
  advancedPositionCalculation?: boolean;
  /**
   * Pixels added below an exact point, so 25 puts a list opened at top 100 at 125. A list that
   * opens upwards from its point ignores it.
   */
  adjustExactPosition?: number | false;
  itemSearch?: ItemSearch<Value> | false;
  /**
   * Counts only beside a context without advancedPositionCalculation. An object is completed from
   * the defaults; what a function returns is taken as it is.
   */
  position?:
    | DropdownSides
    | ((box: { left: number; top: number; width: number; height: number }) => DropdownSides);
  /**
   * Runs once the context is set but before the rows are built, so items set here still get into
   * the list.
   */
  onOpen?: () => void;
  /**
   * Runs last, when isOpen() is already false and the context is forgotten.
   */
  onClose?: () => void;
  /**
   * Without it Ctrl+Delete is left to the page, though the remove button still takes its row away.
   */
  onDelete?: (value: Value) => void;
  cssClass?: string;
  /**
   * True sorts by label in Slovak order.
   */
  sort?: boolean | ((a: DropdownItem<Value>, b: DropdownItem<Value>) => number);
}

/**
 * A function is asked anew at every use, so the context may be replaced while the list is open.
 */
export type DropdownContext = Element | (() => Element | false | null | undefined) | null | undefined;

interface Point {
  left: number;
  top: number;
}

const MARGIN = 10;

function readItems<Value>(items: DropdownItems<Value>): DropdownItem<Value>[] {
  if (!Array.isArray(items)) {
    return Object.entries(items).map(([key, value]) => ({ key, value: value as Value, options: {} }));
  }
  // The first entry decides for the whole array, so items and bare values can't be mixed. An empty
  // array gives no items either way.
  const first = items[0] as ItemInput<Value> | undefined;
  const areItems = typeof first === "object" && first !== null && "key" in first && "value" in first;
  return areItems
    ? items.map(({ key, value, options }) => ({ key, value, options: options ?? {} }))
    : items.map((value) => ({ key: String(value), value, options: {} }));
}

export class Dropdown<Value = unknown> {
  readonly options: DropdownOptions<Value>;
  /** The open list. */
  $dropdown: HTMLUListElement | false = false;
  /** The highlighted item. */
  $selected: HTMLElement | false = false;
  _context: DropdownContext;
  _exactPosition: Point | false = false;
  readonly _defaultPosition: Required<DropdownSides> = { horizontal: "right", vertical: "bottom" };
  /**
   * The text searched for last, which may be the one that itemSearch returned instead of the
   * context's. An equal text isn't searched again, so a highlight moved by hand survives keys that
   * type nothing.
   */
  _prevValue: string | undefined;
  /** The context's text at the last search. */
  #seen: string | undefined;
  /**
   * The place here is the row's data-index and the index that itemSearch returns. A deleted item
   * therefore leaves undefined behind, and the others keep their places.
   */
  #items: (DropdownItem<Value> | undefined)[] = [];
  /**
   * One controller for all window listeners of one opening, so closing this list can't remove
   * those of another.
   */
  #windowHandlers: AbortController | undefined;

  constructor(options: DropdownOptions<Value> = {}) {
    this.options = options;
    if (options.items) this.setItems(options.items);
  }

  get name(): string | undefined {
    return this.options.name;
  }

  /** An open list keeps its rows. */
  setItems(items: DropdownItems<Value>): void {
    const { sort } = this.options;
    const read = readItems(items);
    // readItems has made a new array, so sorting it leaves the caller's own order alone.
    if (sort) read.sort(typeof sort === "function" ? sort : (a, b) => a.key.localeCompare(b.key, "sk"));
    this.#items = read;
  }

  isOpen(): boolean {
    return this.$dropdown !== false;
  }

  getContext(): Element | undefined {
    const context = typeof this._context === "function" ? this._context() : this._context;
    return context || undefined;
  }

  #itemOf(element: HTMLElement | false | undefined): DropdownItem<Value> | undefined {
    return element ? this.#items[Number(element.dataset["index"])] : undefined;
  }

  getItem(element: HTMLElement | false = this.$selected): Value | undefined {
    return this.#itemOf(element)?.value;
  }

  isRemovableItem(element: HTMLElement | false = this.$selected): boolean {
    return Boolean(this.#itemOf(element)?.options.removable);
  }

  // Opening and closing

  open(context?: DropdownContext, x?: Point | number, y?: number): void {
    if (this.options.reopen) this.close();
    // Nothing opens when there are no items or all have been deleted; neither onOpen nor onClose
    // is called then.
    if (this.$dropdown || !this.#items.some(Boolean)) return;
    this._context = context;
    this.options.onOpen?.();
    if (typeof x === "object") this._exactPosition = x;
    else if (x && y) this._exactPosition = { left: x, top: y };

    const list = this.#buildList();
    this.$dropdown = list;
    // Hidden this way the list still has a size, which placing must measure. It is shown after the
    // first search, with its highlight already set.
    list.style.visibility = "hidden";
    (this.options.wrapper ?? document.body).append(list);
    this.#place(list);
    this.#listenToWindow(list);
  }

  close(): void {
    if (!this.$dropdown) return;
    const list = this.$dropdown;
    this._prevValue = undefined;
    this.#seen = undefined;
    // Also stops an opening whose delayed start hasn't come yet: getReady sees the aborted signal
    // and does nothing.
    this.#windowHandlers?.abort();
    this.$dropdown = false;
    this.$selected = false;
    this._context = undefined;
    this._exactPosition = false;
    list.remove();
    // Comes after all state is reset, so the handler may open the list again at once.
    this.options.onClose?.();
  }

  #buildList(): HTMLUListElement {
    const list = document.createElement("ul");
    const { cssClass, wrapper } = this.options;
    list.className = ["dropdown-content", "editor-dropdown", cssClass, wrapper ? "" : "fixed"]
      .filter(Boolean)
      .join(" ");
    // Deleted items are skipped but still counted, so that data-index keeps matching the place in
    // #items.
    for (const [index, item] of this.#items.entries()) {
      if (item) list.append(this.#buildRow(item, index));
    }
    list.addEventListener("mousemove", ({ target, movementX, movementY }) => {
      // A list that opens under a resting pointer gets such an event too.
      if (!movementX && !movementY) return;
      // The highlight follows the pointer without scrolling, which would push another row under
      // it.
      const row = this.#rowAt(target);
      if (row && row !== this.$selected) this._gotoItem(row);
    });
    list.addEventListener("mousedown", (event) => this.#press(event));
    return list;
  }

  #buildRow({ key, options }: DropdownItem<Value>, index: number): HTMLLIElement {
    const row = document.createElement("li");
    row.className = [options.removable ? "" : "full-width", options.cssClass].filter(Boolean).join(" ");
    row.dataset["index"] = String(index);
    row.dataset["ref"] = options.refId ?? "";
    const label = document.createElement("a");
    label.innerHTML = key;
    row.append(label);
    if (options.removable) {
      const remove = document.createElement("a");
      remove.className = "action remove";
      remove.innerHTML = '<i class="material-icons">clear</i>';
      row.append(remove);
    }
    return row;
  }

  #rowAt(target: EventTarget | null): HTMLElement | undefined {
    // The target may be the label or the icon inside a row, so the row is looked up from there.
    const row = target instanceof Element && target.closest<HTMLElement>("li");
    return row && !row.classList.contains("skip") ? row : undefined;
  }

  /** The press chooses, not the click: the editor keeps focus and caret. */
  #press(event: MouseEvent): void {
    const row = this.#rowAt(event.target);
    // A press on the list itself, beside the rows, chooses nothing but would otherwise take the
    // focus from the editor.
    if (event.target === this.$dropdown) event.preventDefault();
    if (!row) return;
    event.preventDefault();
    event.stopPropagation();
    // The button lies inside the row, so it must be asked about first, or removing would choose
    // the item.
    if ((event.target as Element).closest(".remove")) this.#deleteItem(row);
    else this.#choose(row, event);
  }

  #choose(row: HTMLElement, event: Event): void {
    const value = this.getItem(row);
    if (value) this.options.onSelect?.(value, event);
  }

  #deleteItem(row: HTMLElement | false): void {
    const item = this.#itemOf(row);
    if (!row || !item?.options.removable) return;
    // Empties the place instead of shortening the array, because the remaining rows carry their
    // indexes already.
    this.#items[Number(row.dataset["index"])] = undefined;
    this._gotoItem(row);
    // The highlight goes to the row above while the old one is still there to count from; from the
    // first row it goes round to the last. If the step comes back to the same row, it was the only
    // one, and the highlight is dropped.
    this.#step(-1);
    if (this.$selected === row) this.$selected = false;
    row.remove();
    this.options.onDelete?.(item.value);
  }

  // Placement. Points are given in the page's coordinates; the list has those of the window or of its wrapper.

  #place(list: HTMLUListElement): void {
    const { wrapper } = this.options;
    const holder = wrapper && (list.offsetParent ?? document.documentElement);
    // The corner from which left and top count inside the holder, in window coordinates. A holder
    // at 50 with a border of 1, scrolled by 30, gives 21, so a context at 200 in the window gets
    // 179.
    const origin = holder
      ? {
          left: holder.getBoundingClientRect().left + holder.clientLeft - holder.scrollLeft,
          top: holder.getBoundingClientRect().top + holder.clientTop - holder.scrollTop,
        }
      : { left: 0, top: 0 };
    const holderHeight = holder ? holder.clientHeight : innerHeight;
    // clientWidth leaves out a vertical scrollbar, so the list isn't placed under it.
    const bounds = wrapper
      ? wrapper.getBoundingClientRect()
      : new DOMRect(0, 0, document.documentElement.clientWidth, innerHeight);
    const frame = new DOMRect(
      bounds.left - origin.left,
      bounds.top - origin.top,
      bounds.width,
      bounds.height,
    );
    // Without a context and an exact point no branch below applies, and the list stays where its
    // styles put it.
    const context = this.getContext()?.getBoundingClientRect();
    const box =
      context &&
      new DOMRect(context.left - origin.left, context.top - origin.top, context.width, context.height);

    let place: { left?: number; top?: number; bottom?: number; maxWidth?: number; maxHeight?: number } = {};
    if (this._exactPosition) {
      const { left, top } = this._exactPosition;
      // Subtracting the scroll turns page coordinates into those of the window, and subtracting
      // the origin into those of the holder.
      place = this.#placeAtPoint(list, frame, left - scrollX - origin.left, top - scrollY - origin.top);
    } else if (box && this.options.advancedPositionCalculation) {
      place = this.#placeInside(list, frame, box, holderHeight);
    } else if (box) {
      place = this.#placeAtSides(list, box);
    }
    for (const [name, value] of Object.entries(place)) {
      const property = name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
      if (value !== undefined) list.style.setProperty(property, `${value}px`);
    }
  }

  #placeAtPoint(list: HTMLUListElement, frame: DOMRect, x: number, y: number) {
    const left = Math.ceil(x);
    const top = Math.ceil(y);
    const maxWidth = frame.width / 2;
    const { width, height } = this.#sizeWithin(list, maxWidth);
    // A list too wide for the space to the right ends at the point instead. At 1270 in a frame
    // 1280 wide, a list of 100 gets left 1170; it never starts left of 0.
    const place = { left: left + width > frame.width ? Math.max(0, left - width) : left, maxWidth };
    // Opens upwards only if it doesn't fit below and the point lies under 60% of the height. At
    // 780 of 800 it gets bottom 20 and at most 780 of height; higher up it stays below the point
    // with its height limited.
    if (top + height > frame.height && top > frame.height * 0.6) {
      return { ...place, bottom: frame.height - top, maxHeight: top };
    }
    const adjustedTop = top + (this.options.adjustExactPosition || 0);
    return { ...place, top: adjustedTop, maxHeight: frame.height - adjustedTop };
  }

  #placeInside(list: HTMLUListElement, frame: DOMRect, box: DOMRect, holderHeight: number) {
    const maxWidth = frame.width / 2;
    const { width, height } = this.#sizeWithin(list, maxWidth);
    // Room is judged by the greatest width allowed, not the actual one. In a frame 1280 wide that
    // is 640: a box starting at 100 keeps its left edge, while one from 1100 to 1200 has the list
    // end at 1200.
    const left = frame.right > box.left + maxWidth ? box.left : box.right - width;
    const isInUpperHalf = box.top + box.height / 2 < frame.top + frame.height / 2;
    // In the upper half there is more room below, so the list goes there even if it must be cut.
    // In the lower half it goes below only if it fits whole.
    if (isInUpperHalf || box.bottom + height < frame.bottom) {
      const top = Math.ceil(box.bottom);
      return { left, top, maxWidth, maxHeight: Math.ceil(frame.bottom - MARGIN - box.bottom) };
    }
    // `bottom` counts from the holder's lower edge, hence its height. For a box at 750 in a window
    // 800 high it is 50, with a height limit of 740, and the list grows upwards from the box.
    return {
      left,
      bottom: Math.ceil(holderHeight - box.top),
      maxWidth,
      maxHeight: Math.ceil(box.top - frame.top - MARGIN),
    };
  }

  #placeAtSides(list: HTMLUListElement, box: DOMRect) {
    const { width, height } = this.#sizeWithin(list);
    const { position } = this.options;
    const sides =
      typeof position === "function"
        ? position({ left: box.left, top: box.bottom, width, height })
        : { ...this._defaultPosition, ...position };
    const place = { left: Math.ceil(box.left), top: Math.ceil(box.top) };
    // A position function that leaves a side out gets the list at the context's top left corner,
    // over it.
    if (!sides.horizontal || !sides.vertical) return place;
    // "left" means that the list extends leftwards: the right edges meet. A box from 300 to 400
    // and a list 150 wide give 250.
    if (sides.horizontal === "left") place.left = Math.ceil(box.right - width);
    place.top = Math.ceil(sides.vertical === "top" ? box.top - height : box.bottom);
    return place;
  }

  /** The widest row decides the height, so it is measured within the width that the list will have. */
  #sizeWithin(list: HTMLUListElement, maxWidth?: number): { width: number; height: number } {
    if (maxWidth !== undefined) list.style.maxWidth = `${maxWidth}px`;
    return { width: list.offsetWidth, height: list.offsetHeight };
  }

  // Keys and highlight

  #listenToWindow(list: HTMLUListElement): void {
    this.#windowHandlers = new AbortController();
    const { signal } = this.#windowHandlers;
    // The timer or the first key makes the list ready, whichever comes first; the other then finds
    // the work done and adds no second set of listeners.
    let isReady = false;
    const getReady = (): void => {
      if (isReady || signal.aborted) return;
      isReady = true;
      this._searchBestMatch();
      list.style.visibility = "";
      // The search waits a turn, until all handlers of the same input event have run.
      addEventListener("input", () => setTimeout(() => this._searchBestMatch()), { signal });
      if (this.options.closeOnOutsideClick)
        addEventListener("click", ({ detail }) => detail < 2 && this.close(), { signal });
    };
    // A turn later, so that the click that opened the list never reaches it, and its text is complete.
    setTimeout(getReady);

    // Fast hands press the next key before that turn comes. The one that opened the list has passed the window already.
    const { hearsKeysFirst } = this.options;
    // The key seen in the capture phase. A key that opens the list from a handler further down has
    // passed that phase but still bubbles up to the window; as it was never noted here, it isn't
    // taken for a key pressed in the list.
    let heard: KeyboardEvent | undefined;
    const hear = (event: KeyboardEvent): void => {
      getReady();
      this.#handleKey(event);
    };
    const onKeydown = (event: KeyboardEvent): void => {
      heard = event;
      if (hearsKeysFirst) hear(event);
    };
    addEventListener("keydown", onKeydown, { signal, capture: true });
    // In the bubble phase the page's own handlers come first, and a key whose propagation they
    // stop doesn't reach the list.
    if (!hearsKeysFirst) addEventListener("keydown", (event) => event === heard && hear(event), { signal });
  }

  #handleKey(event: KeyboardEvent): void {
    // The key may come before the search for the letters typed last.
    if (this.getContext()?.textContent?.trim() !== this.#seen) this._searchBestMatch();
    // A claimed key gets nothing more from here, neither a search nor a stop to its default
    // action; the handler does that itself.
    if (this.options.keyHandler?.(event, this)) return;
    // The handler may have closed the list without claiming the key.
    if (!this.$dropdown) return;
    const consume = (): void => {
      event.stopPropagation();
      event.preventDefault();
    };
    const isPlain = !(event.altKey || event.ctrlKey || event.shiftKey || event.metaKey);
    if (event.key === "Escape" && this.options.closeOnEsc) {
      consume();
      this.close();
    } else if (event.key === "ArrowUp" && isPlain) {
      consume();
      this.#step(-1);
    } else if (event.key === "ArrowDown" && isPlain) {
      consume();
      this.#step(1);
    } else if (event.key === "End" && event.ctrlKey) {
      consume();
      this._gotoItem(this.#reachable().at(-1), true);
    } else if (event.key === "Home" && event.ctrlKey) {
      consume();
      this._gotoItem(this.#reachable()[0], true);
    } else if (event.key === "Delete" && event.ctrlKey && this.options.onDelete) {
      // The key is taken even if the highlighted item can't be removed, so that it deletes no text
      // in the editor.
      consume();
      this.#deleteItem(this.$selected);
    } else if (event.key === "Enter" && isPlain && this.$selected) {
      consume();
      this.#choose(this.$selected, event);
    } else {
      // The context may have changed by then, even when nothing was typed.
      setTimeout(() => this._searchBestMatch());
    }
  }

  #rows(): HTMLElement[] {
    return this.$dropdown ? [...this.$dropdown.querySelectorAll<HTMLElement>(":scope > li:not(.skip)")] : [];
  }

  #reachable(): HTMLElement[] {
    // Arrows, Ctrl+Home and Ctrl+End move among these rows only, so filtered ones are passed over.
    return this.#rows().filter((row) => !row.classList.contains("hidden"));
  }

  #step(by: 1 | -1): void {
    const rows = this.#reachable();
    const place = this.$selected ? rows.indexOf(this.$selected) : -1;
    // Of five rows, down from the last gives 5 % 5 = 0, the first, and up from the first gives
    // at(-1), the last. With no highlight down starts at 0, but up would give at(-2), hence the
    // case of its own. With no rows the result is undefined, which clears the highlight.
    const next = place < 0 && by < 0 ? rows.at(-1) : rows.at((place + by) % rows.length);
    this._gotoItem(next, true);
  }

  /**
   * The one place that moves the highlight, keeping $selected and the "selected" class in step.
   * Without a row it only clears both.
   */
  _gotoItem(row?: HTMLElement | false | null, scrollIntoView = false): void {
    if (!this.$dropdown) return;
    for (const selected of this.$dropdown.querySelectorAll(".selected"))
      selected.classList.remove("selected");
    this.$selected = row || false;
    if (!row) return;
    row.classList.add("selected");
    if (scrollIntoView) this.#scrollTo(row);
  }

  /** One more row stays in sight in the direction of the move. */
  #scrollTo(row: HTMLElement): void {
    const list = this.$dropdown as HTMLUListElement;
    const top = row.getBoundingClientRect().top - list.getBoundingClientRect().top - list.clientTop;
    const height = row.offsetHeight;
    // In a view of 200 with rows of 40, a row just above the edge (top -40) scrolls by -160 and
    // lands at 120. One just below (top 200) scrolls by 160 and lands at 40. The browser stops the
    // scrolling at the ends of the list.
    if (top < 0) list.scrollTop += top - (list.clientHeight - 2 * height);
    else if (top + height > list.clientHeight) list.scrollTop += top - height;
  }

  #rowOf(index: number | undefined): HTMLElement | undefined {
    // An undefined index, or that of a deleted item, matches no row.
    return this.#rows().find((row) => row.dataset["index"] === String(index));
  }

  /** Shows the items of these indexes alone; for users with a search of their own. */
  filterItems(indexes: number[], bestMatch: number | false = false): void {
    // An empty result changes nothing: the rows shown before stay.
    if (!this.$dropdown || !indexes.length) return;
    this.#hideOthers(indexes);
    // `bestMatch` is a place among all items, not within `indexes`. It is compared with false
    // because 0 is a valid place.
    this._gotoItem(this.#rowOf(bestMatch === false ? indexes[0] : bestMatch), true);
  }

  #hideOthers(indexes: number[]): void {
    // Data attributes are strings, so the indexes are compared as strings. Rows hidden by an
    // earlier search come back if they match now.
    const shown = new Set(indexes.map(String));
    for (const row of this.#rows()) row.classList.toggle("hidden", !shown.has(row.dataset["index"] ?? ""));
  }

  #beginsWith(index: number, text: string): boolean {
    const item = this.#items[index];
    // Compares the label's text without its markup, ignoring case. An empty text matches every
    // item that is still there.
    return item !== undefined && htmlToText(item.key).toLowerCase().startsWith(text.toLowerCase());
  }

  _searchBestMatch(): void {
    const context = this.getContext();
    if (!this.$dropdown || !context) return;
    let text = context.textContent?.trim() ?? "";
    // False at the first search after opening, so a text that matches nothing then clears no
    // highlight.
    const hasChanged = this.#seen !== undefined && this.#seen !== text;
    this.#seen = text;
    const previous = this._prevValue;
    this._prevValue = text;
    if (text === previous) return;

    let candidates: number[] = [];
    let named: number | undefined;
    const { itemSearch, mode } = this.options;
    if (itemSearch) {
      const found = itemSearch(context, this.#items);
      candidates = found.indexes;
      named = found.best;
      text = found.text ?? text;
    } else if (text && text !== "@") {
      const best = this.#items.findIndex((_item, index) => this.#beginsWith(index, text));
      if (best >= 0) candidates = [best];
    }
    this._prevValue = text;
    if (!candidates.length) {
      // What was found before is not what is typed now: Enter must not choose it.
      if (hasChanged && text && text !== "@") this._gotoItem(false);
      return;
    }

    let target: number | undefined = candidates[0];
    if (mode === "filter") {
      // Text "m" that finds hruška (1) and malina (4) highlights malina, which begins with it,
      // though hruška comes first.
      const best = candidates.find((index) => this.#beginsWith(index, text)) ?? named;
      this.#hideOthers(candidates);
      // Asked after the hiding, since the highlighted row may just have disappeared. If it is
      // still shown and nothing better was found, it stays where the user put it; otherwise the
      // first candidate gets the highlight.
      const isHighlightShown = this.$selected && !this.$selected.classList.contains("hidden");
      if (best !== undefined) target = best;
      else if (isHighlightShown) target = undefined;
    }
    if (target !== undefined) this._gotoItem(this.#rowOf(target), true);
  }
}
