import { isModifierKey } from "../../../../shared/keys.ts";
import { isText, isWriting } from "../../libs/press-key.ts";

interface Menu {
  open(): void;
  close(): void;
  isOpen(): boolean;
}

/** A pointer that only passes wants nothing. */
const restBeforeOpening = 200;

/** It was not asked for: whoever writes goes on, and the menu gives way. */
function openBesideWriting(menu: Menu): void {
  const giveWay = (event: KeyboardEvent): void => {
    if (isModifierKey(event)) return;
    if (menu.isOpen() && document.activeElement && isText(document.activeElement)) {
      const isForMenu = event.ctrlKey || event.altKey || event.key === "Escape";
      if (isForMenu && !isWriting(event)) return;
      menu.close();
    }
    window.removeEventListener("keydown", giveWay, true);
  };
  // Before the menu, which hears the keys first from then on.
  window.addEventListener("keydown", giveWay, true);
  menu.open();
}

/**
 * For buttons whose menu opens under the mouse: `v-on="whenEntered(menu)"`. The page may also move under a mouse that
 * rests, as when a list or dialog over the button goes. Nobody has asked for the menu then.
 */
export function whenEntered(menu: Menu) {
  let hasEntered = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const leave = (): void => {
    hasEntered = false;
    clearTimeout(timer);
  };
  return {
    mouseenter: () => {
      hasEntered = true;
    },
    mousemove: () => {
      clearTimeout(timer);
      if (!hasEntered) return;
      timer = setTimeout(() => {
        leave();
        openBesideWriting(menu);
      }, restBeforeOpening);
    },
    mouseleave: leave,
    mousedown: leave,
  };
}
