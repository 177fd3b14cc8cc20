const loadedAt = Date.now();

/** A start-up line for whoever watches the process: the marker " [UI]" tells a host which lines to show. */
export function forUI(text: string, ...more: unknown[]): void {
  const seconds = Math.floor((Date.now() - loadedAt) / 1000);
  console.log("%s", `${seconds}s: ${text} [UI]`, ...more);
}
