/** Milliseconds within which a second click belongs to the first. */
const doubleClickTime = 300;

/** Two clicks are a double one when they mean the same thing. The browser's own only asks where the pointer was. */
export function detectDoubleClicks<T>(onDouble: (value: T, event: MouseEvent) => void) {
  let first: string | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (key: string, value: T, event: MouseEvent): void => {
    clearTimeout(timer);
    if (key === first) {
      first = undefined;
      onDouble(value, event);
      return;
    }
    first = key;
    timer = setTimeout(() => {
      first = undefined;
    }, doubleClickTime);
  };
}
