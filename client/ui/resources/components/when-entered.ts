/**
 * For buttons whose menu opens under the mouse: `v-on="whenEntered(open)"`. The page may also move under a mouse that
 * rests, as when a list or dialog over the button goes. Nobody has asked for the menu then.
 */
export function whenEntered(open: () => void): { mouseenter: () => void; mousemove: () => void } {
  let hasEntered = false;
  return {
    mouseenter: () => {
      hasEntered = true;
    },
    mousemove: () => {
      if (hasEntered) open();
      hasEntered = false;
    },
  };
}
