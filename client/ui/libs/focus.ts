const active = (): HTMLElement | null =>
  typeof document === "undefined" ? null : (document.activeElement as HTMLElement | null);

export function blurActiveElement(): void {
  const element = active();
  if (element && element !== document.body) element.blur();
}

/**
 * Focuses the first control inside the element, else the element itself. Waits a moment, so that a dialog which
 * is just opening has drawn it.
 */
export function focusElement(element: HTMLElement | null | undefined): void {
  setTimeout(() => {
    if (!element) return;
    const control = element.matches("input, select, textarea, button")
      ? element
      : element.querySelector<HTMLElement>("input, select, textarea, button");
    const target = control ?? element;
    target.focus();
    if (target instanceof HTMLInputElement && target.type === "file") target.click();
  }, 10);
}

/** Brings an element that is not wholly visible, or with `force` any, near the top of its container. */
export function scrollIntoView(
  element: HTMLElement | null | undefined,
  container: HTMLElement | null | undefined,
  force = false,
): void {
  if (!element || !container) return;
  const inner = element.getBoundingClientRect();
  const outer = container.getBoundingClientRect();
  const isVisible = inner.top >= outer.top && inner.bottom <= outer.bottom;
  if (isVisible && !force) return;
  // At once: the next key may already mean what is in sight by then.
  container.scrollBy({ top: inner.top - outer.top - 10, behavior: "instant" });
}
