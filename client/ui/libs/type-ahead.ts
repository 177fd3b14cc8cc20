/**
 * Who opens a patient with Enter goes on typing at once. While the window works, no editor can take that: it is kept
 * here, and given to the record editor once that has the focus.
 */
import { isModifierKey } from "../../../shared/keys.ts";
import { dialogActive } from "./dialogs.ts";
import { focusNext } from "./focus.ts";
import { getSessionView } from "./session-view.ts";

/** A key that was pressed, with the sign that it writes. */
interface KeptKey {
  key: KeyboardEventInit;
  sign?: string;
  isCommand?: boolean;
}

/** So long an editor may take to appear after the opening has ended. */
const patience = 2000;

/**
 * The editor puts off to later turns what follows from a key. A sign like that behind "r." may even lead to the search
 * bar: it needs the time that a fast hand takes.
 */
const pauseAfter = (key: KeptKey | undefined): number =>
  !key?.isCommand && /^[\p{L}\d ]$/u.test(key?.sign ?? " ") ? 0 : 30;

const isWriting = (event: KeyboardEvent): boolean =>
  event.getModifierState("AltGraph") || !(event.ctrlKey || event.altKey || event.metaKey);

/**
 * Keys that the program itself answers: F1 for a new line, Alt+H for the search. Those that the browser carries out, as
 * arrows do, can't be given back; what removes something waits for a doctor who sees it.
 */
const browsersKeys = /^(Arrow(Left|Right)|Home|Page(Up|Down)|Delete|Backspace|Enter|Tab)$/;
const isClipboard = ({ key, ctrlKey }: KeyboardEvent): boolean => ctrlKey && /^[acvx]$/i.test(key);
const isCommand = (event: KeyboardEvent): boolean =>
  /^(F([1-9]|10)|Escape)$/.test(event.key) ||
  !(
    isWriting(event) ||
    event.metaKey ||
    isModifierKey(event) ||
    browsersKeys.test(event.key) ||
    isClipboard(event)
  );

/** F1 for a new line, Ctrl+M for a comment, Alt+K for another view: nobody means the patient who is still open. */
const isForRecord = ({ key, altKey, ctrlKey }: KeyboardEvent): boolean =>
  key === "F1" || (altKey && key === "k") || (ctrlKey && key === "m");

/** Where signs can be written now; a sign may have led from the text into the search bar. */
function focusedText(): HTMLElement | undefined {
  const element = document.activeElement as HTMLElement | null;
  return element?.matches("input, textarea, [contenteditable=true]") ? element : undefined;
}

/**
 * As the keyboard would do it. `execCommand` alone doesn't announce what it writes, and it is by this announcement that
 * the editor knows "r." for a prescription.
 */
function press(target: HTMLElement, { key, sign }: KeptKey): void {
  const event = { ...key, bubbles: true, cancelable: true, composed: true };
  const isFree =
    target.dispatchEvent(new KeyboardEvent("keydown", event)) &&
    (sign === undefined || target.dispatchEvent(new KeyboardEvent("keypress", event)));
  if (isFree && sign !== undefined) {
    const isLine = sign === "\n";
    const inputType = isLine ? "insertParagraph" : "insertText";
    const input = { inputType, data: isLine ? null : sign, bubbles: true, cancelable: true, composed: true };
    if (target.dispatchEvent(new InputEvent("beforeinput", input))) {
      document.execCommand(inputType, false, isLine ? undefined : sign);
    }
  }
  if (isFree && key.key === "Tab") focusNext(target, key.shiftKey);
  target.dispatchEvent(new KeyboardEvent("keyup", event));
}

export class TypeAhead {
  private static current: TypeAhead | undefined;

  private readonly keys: KeptKey[] = [];
  private readonly listening = new AbortController();
  /** The key that is about to write a sign. */
  private pressed: KeyboardEventInit = {};
  /** The opening has ended; what is typed now waits only until the editor is there. */
  private isOpened = false;
  /** The first sign stands in the editor. */
  private isGiving = false;
  private isPressing = false;
  /** Nothing more is kept. */
  private isCut = false;
  /** Whom the doctor asked for is still being looked for. */
  private isSought = false;
  /** The field for which the keys are meant, where that is not the record editor. */
  private place: (() => Element | null | undefined) | undefined;
  private hasEditor = true;
  /** A command was given: what follows is meant for where it leads. */
  private hasCommanded = false;

  private constructor() {
    if (typeof document === "undefined") return;
    const options = { capture: true, signal: this.listening.signal };
    document.addEventListener("keydown", (event) => this.onKeydown(event), options);
    document.addEventListener("keypress", (event) => this.onKeypress(event), options);
  }

  /**
   * The doctor asks for a patient or a record: what he types from now on is meant for it. With a `place`, so is what
   * already waits for that.
   */
  static begin(place?: TypeAhead["place"]): TypeAhead {
    const { current } = TypeAhead;
    if (current?.isSought) {
      current.isSought = false;
      current.place = place;
      return current;
    }
    const next = new TypeAhead();
    // One of the keys has opened the next patient: the others are meant for him.
    if (current?.isPressing || (place && current?.place === place)) next.keys.push(...current.keys);
    next.place = place;
    current?.drop();
    TypeAhead.current = next;
    return next;
  }

  /** He is asked for by a search, which opens him when it finds nobody else. */
  static seek(): void {
    const sought = TypeAhead.begin();
    sought.isSought = true;
    setTimeout(() => sought.isSought && sought.drop(), patience);
  }
  static giveUp(): void {
    if (TypeAhead.current?.isSought) TypeAhead.current.drop();
  }

  /** A print was found, and nobody was opened: what was typed behind it is meant for the record that is open. */
  static land(): void {
    const { current } = TypeAhead;
    if (!current?.isSought || current.keys.length === 0 || !getSessionView()) return;
    current.isSought = false;
    void current.release(() => true);
  }

  /** Something is opened that nobody asked for: the words would stand in somebody else's record. */
  static forget(): void {
    TypeAhead.current?.drop();
  }

  /** Whether the key is kept, and not just held back while the window works. */
  static keeps(event: KeyboardEvent): boolean {
    return TypeAhead.current?.takes(event) ?? false;
  }

  drop(): void {
    this.listening.abort();
    if (TypeAhead.current === this) TypeAhead.current = undefined;
  }

  /**
   * Gives all to the editor, while `isStillOpen` says that the record in it is the one that was asked for. Without an
   * editor only commands are carried out, and what was typed behind them. With a `place` the keys wait until that has
   * the focus.
   */
  async release(isStillOpen: () => boolean, hasEditor = true, place?: TypeAhead["place"]): Promise<void> {
    this.isOpened = true;
    this.hasEditor = hasEditor;
    this.place = place;
    let deadline = Date.now() + patience;
    const hasPage = typeof document !== "undefined";
    while (hasPage && TypeAhead.current === this && isStillOpen() && Date.now() < deadline) {
      // Letters behind F6 are no answer to its question.
      if (dialogActive() && this.hasCommanded) break;
      if (dialogActive()) deadline = Date.now() + patience;
      const target = dialogActive() || this.isElsewhere ? undefined : this.placeOfNext;
      const key = target && this.keys.shift();
      if (target && !key) break;
      if (!hasEditor && !this.hasCommanded && key?.sign !== undefined) break;
      if (target && key) {
        this.hasCommanded ||= key.isCommand === true;
        this.isGiving = true;
        this.isPressing = true;
        press(target, key);
        this.isPressing = false;
        deadline = Date.now() + patience;
      }
      await new Promise((resolve) => setTimeout(resolve, pauseAfter(key)));
    }
    this.drop();
  }

  private get placeOfNext(): HTMLElement | undefined {
    if (this.isBeforePlace) return undefined;
    const text = focusedText();
    if (text || !this.hasCommanded) return text ?? (this.hasEditor ? undefined : document.body);
    // A menu or a list takes the next command: Escape, or the second half of Alt+K, Alt+V.
    const element = document.activeElement as HTMLElement;
    const isThere = !this.hasEditor || element !== document.body;
    return this.keys[0]?.isCommand && isThere ? element : undefined;
  }

  private get isBeforePlace(): boolean {
    const hasBegun = this.hasCommanded || this.isGiving;
    return this.place !== undefined && !hasBegun && focusedText() !== this.place();
  }

  /** The doctor writes into another field by now, which gets its keys itself. */
  private get isElsewhere(): boolean {
    if (this.place || this.isGiving || !this.hasEditor) return false;
    return !getSessionView()?.hasFocus() && focusedText() !== undefined;
  }

  /** Keys come here, and nowhere else: until the opening has ended, and then until all is given back. */
  private hears(event: KeyboardEvent): boolean {
    if (!event.isTrusted || event.isComposing || dialogActive()) return false;
    if (!this.isOpened || this.isBeforePlace) return true;
    return !this.isElsewhere && (this.keys.length > 0 || !focusedText());
  }

  private takes(event: KeyboardEvent): boolean {
    if (this.isCut || !this.hears(event)) return false;
    // While nobody is open yet, and nothing is written for him, the doctor may turn to something else.
    if (isCommand(event)) return !this.isSought || this.keys.length > 0 || isForRecord(event);
    if (!isWriting(event)) return false;
    // The key that opened the patient may be held down a moment longer.
    if (event.key === "Enter" || event.key === "Tab") return this.keys.length > 0;
    return event.key.length === 1 || event.key === "Dead" || event.key === "Backspace";
  }

  private onKeydown(event: KeyboardEvent): void {
    if (!this.takes(event)) {
      if (this.isSought && isCommand(event)) {
        this.drop();
        return;
      }
      if (this.keys.length === 0 || !this.hears(event) || isModifierKey(event)) return;
      // Arrows can't be given back. What follows them was meant for another place than the end of the text.
      this.isCut = true;
      event.preventDefault();
      event.stopImmediatePropagation();
      return;
    }
    event.stopImmediatePropagation();
    const { key, code, shiftKey, ctrlKey, altKey } = event;
    this.pressed = { key, code, shiftKey };
    if (isCommand(event)) this.keys.push({ key: { key, code, shiftKey, ctrlKey, altKey }, isCommand: true });
    else if (key === "Backspace") this.isCut = this.keys.pop()?.isCommand === true;
    else if (key === "Tab") this.keys.push({ key: this.pressed });
    // The others write their sign with the press that follows: a dead key's accent stands in it.
    else return;
    event.preventDefault();
  }

  private onKeypress(event: KeyboardEvent): void {
    if (!this.takes(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const sign = event.key === "Enter" ? "\n" : event.key;
    this.keys.push({ key: { ...this.pressed, key: event.key }, sign });
  }
}
