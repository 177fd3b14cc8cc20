/** What the mouse does in a record. Where the caret stands afterwards is for the rule of the caret to say. */
import type { EditorMultiCtl } from "./editor-multi.ts";
import { fieldAt } from "./record-dom.ts";

/** A hand that trembles drags nothing. */
const DRAGGED = 4;

export class Pointer {
  readonly #editor: EditorMultiCtl;
  /** The mouse that gives the focus also puts the caret somewhere, and its click is what enters a field. */
  isPressed = false;
  /** Under the first press of a click, a double or a triple one; the lines may have moved since. */
  #first: { target: Element; x: number; y: number } | undefined;
  #isStray = false;
  #waiting: (() => void) | undefined;

  constructor(editor: EditorMultiCtl, signal: AbortSignal) {
    this.#editor = editor;
    const listen = (
      name: "mousedown" | "mouseup" | "click" | "dblclick",
      hear: (event: MouseEvent) => void,
    ) => window.addEventListener(name, hear, { signal, capture: true });
    listen("mousedown", (event) => this.#press(event));
    listen("mouseup", (event) => this.#release(event));
    listen("click", (event) => this.#dropStray(event));
    listen("dblclick", (event) => this.#dropStray(event));
  }

  /** The field that was clicked first. */
  get field(): HTMLElement | undefined {
    return fieldAt(this.#first?.target);
  }

  #targetOf({ target }: Event): Element | undefined {
    return target instanceof Element && this.#editor.elEdit.contains(target) ? target : undefined;
  }

  #press(event: MouseEvent): void {
    const { detail, clientX: x, clientY: y } = event;
    const target = this.#targetOf(event);
    const isFirst = detail < 2;
    if (isFirst) this.#first = target && { target, x, y };
    // A list or a page has gone with the first press, or a line has come between: the second one means nothing here.
    this.#isStray = !isFirst && (!this.#first || fieldAt(target) !== this.field);
    if (!target) return;
    if (this.#isStray) {
      event.preventDefault();
      event.stopImmediatePropagation();
      this.#editor.caret.selectNumber(this.field);
    } else this.isPressed = true;
  }

  #dropStray(event: MouseEvent): void {
    if (this.#isStray && this.#targetOf(event)) event.stopImmediatePropagation();
  }

  #release(event: MouseEvent): void {
    this.#dropStray(event);
    if (!this.isPressed) return;
    const { clientX, clientY, button, shiftKey, detail } = event;
    const { target, x, y } = this.#first!;
    const isDrag = shiftKey || Math.hypot(clientX - x, clientY - y) > DRAGGED;
    this.#waiting = () => {
      this.isPressed = false;
      // The menu of the other button has asked the rule itself.
      if (button !== 0) return;
      if (detail > 1 && !isDrag) this.#editor.caret.keepWithin(this.field);
      this.#editor.context.watchClick(target, y, isDrag);
      if (detail > 1 && !isDrag) this.#editor.caret.selectAt(this.field, clientX);
    };
    setTimeout(() => this.finish());
  }

  /** The browser has moved the caret by now. A key may come before the page has its turn. */
  finish(): void {
    this.#waiting?.();
    this.#waiting = undefined;
  }
}
