import { type Component, markRaw, nextTick, shallowReactive } from "vue";
import { EVENT_SEARCH_BLUR, publish } from "./events.ts";
import { isFocusFree } from "./focus.ts";
import { placeToGoOn } from "./keep-writing.ts";

/** What a dialog ends with: nothing when it was cancelled. */
export interface DialogResult<T = unknown> {
  wasCancelled: boolean;
  output?: T;
}

export interface DialogController<T = unknown> {
  ok(output?: T): void;
  cancel(): void;
}

/** What a dialog may expose to its frame, which hears the keys for it. The control to begin with is `data-focus`. */
export interface DialogKeys {
  /** Ctrl+Enter. */
  submit?(event: Event): void;
  /** Escape, when it does something else than close the dialog without an answer. */
  cancel?(): void;
}

export interface OpenDialog {
  id: number;
  component: Component;
  model: unknown;
  /** A click outside leaves a locked dialog open; Escape is the dialog's own affair. */
  isLocked: boolean;
  controller: DialogController;
}

/** The open dialogs, the last one on top. The root view draws them. */
export const openDialogs: OpenDialog[] = shallowReactive([]);

export const dialogActive = (): boolean => openDialogs.length > 0;

let lastId = 0;

/**
 * Opens a dialog over the page and resolves when it closes. The component gets the props `model` and `controller`;
 * the focus goes back to where it came from.
 */
export function openDialog<T = unknown>(
  component: Component,
  model?: unknown,
  { isLocked = true } = {},
): Promise<DialogResult<T>> {
  const opener = placeToGoOn();
  return new Promise((resolve) => {
    const id = ++lastId;
    const close = (result: DialogResult<T>) => {
      const index = openDialogs.findIndex((dialog) => dialog.id === id);
      if (index < 0) return;
      openDialogs.splice(index, 1);
      // As soon as the dialog is out of sight: the next key may wait already.
      void nextTick().then(() => {
        if (isFocusFree()) opener?.focus();
        resolve(result);
      });
      // The page may still draw itself, or have given the focus to something else on purpose.
      setTimeout(() => {
        if (!opener || !isFocusFree()) return;
        opener.focus();
        // It has gone: the page that is shown knows where the user goes on.
        if (isFocusFree() && !dialogActive()) publish(EVENT_SEARCH_BLUR);
      });
    };
    openDialogs.push({
      id,
      component: markRaw(component),
      model,
      isLocked,
      controller: {
        ok: (output) => close({ wasCancelled: false, output: output as T }),
        cancel: () => close({ wasCancelled: true }),
      },
    });
  });
}

export function closeAllDialogs(): void {
  for (const dialog of [...openDialogs].reverse()) dialog.controller.cancel();
}
