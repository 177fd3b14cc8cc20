/** Milliseconds within which a second click belongs to the first. */
export const doubleClickTime = 300;

interface Clicks<T> {
  onDouble(value: T, event: MouseEvent): void;
  /** No second click has come. */
  onSingle?(value: T, event: MouseEvent): void;
}

/** Two clicks are a double one when they mean the same thing. The browser's own only asks where the pointer was. */
export function detectDoubleClicks<T>({ onDouble, onSingle }: Clicks<T>) {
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
      onSingle?.(value, event);
    }, doubleClickTime);
  };
}
