/** "12.50 EUR". A text may have a decimal comma; what follows its number is dropped. Null for no amount. */
export function toCurrency(v: number | string | null | undefined, currency = "EUR"): string | null {
  if (v == null) return null;
  const amount = typeof v === "number" ? v : Number.parseFloat(v.replace(",", "."));
  // "dohodou" says more on an invoice than a number that is none.
  if (Number.isNaN(amount)) return String(v);
  return `${amount.toFixed(2)} ${currency}`;
}

/** The digits of a payment reference (variabilný symbol). */
export function vs(val: string | number | null | undefined): string {
  return String(val ?? "").replace(/[^0-9]/g, "");
}

/** A ballot box for a form, as a character reference. */
export function checkboxEntity(val: unknown): string {
  return val === 1 || val === "áno" || val === "x" ? "&#x2611; " : "&#x2610; ";
}

/**
 * Shrinks long texts in boxes of fixed size. A box whose first class is such as
 * "fontAdjust-450-550-700" prints at 11, 10 or 9 pixels when its text, as laid
 * out, has more characters than that. Call it once the page's content stands.
 */
export function adjustFontSize(): void {
  for (const element of document.querySelectorAll<HTMLElement>('[class^="fontAdjust"]')) {
    // biome-ignore lint/performance/useDomNodeTextContent: hidden text takes no room, line breaks do
    const { length } = element.innerText;
    for (const name of [...element.classList].filter((name) => name.startsWith("fontAdjust"))) {
      const [t1, t2, t3] = name.split("-").slice(1).map(Number.parseFloat);
      if (length > t3) element.classList.add("smallerfont-9");
      else if (length > t2) element.classList.add("smallerfont-10");
      else if (length > t1) element.classList.add("smallerfont-11");
    }
  }
}
