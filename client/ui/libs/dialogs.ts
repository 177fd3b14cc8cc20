import { type Component, markRaw, shallowReactive } from "vue";
import { focusedPlace } from "./focus.ts";

/** What a dialog ends with: nothing when it was cancelled. */
export interface DialogResult<T = unknown> {
  wasCancelled: boolean;
  output?: T;
}

export interface DialogController<T = unknown> {
  ok(output?: T): void;
  cancel(): void;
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
  const opener = focusedPlace();
  return new Promise((resolve) => {
    const id = ++lastId;
    const close = (result: DialogResult<T>) => {
      const index = openDialogs.findIndex((dialog) => dialog.id === id);
      if (index < 0) return;
      openDialogs.splice(index, 1);
      resolve(result);
      // The page draws itself first, and may have given the focus to something else on purpose.
      setTimeout(() => {
        const isFree = !document.activeElement || document.activeElement === document.body;
        if (isFree && opener?.isConnected) opener.focus();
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
