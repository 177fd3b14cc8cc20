/**
 * Codes, ids and machine values are numbers where a page stored the record and texts where the
 * server or a laboratory did. Everything that compares or adds them goes through here.
 */

/** The value as text; nothing gives the empty text. */
export function asText(value: unknown): string {
  return value === null || value === undefined ? "" : String(value);
}

export function sameText(a: unknown, b: unknown): boolean {
  return asText(a) === asText(b);
}

/** The value as a number, also of a text with a decimal comma; 0 for what is no number. */
export function asNumber(value: unknown): number {
  const number =
    typeof value === "number" ? value : Number(asText(value).replace(/\s/g, "").replace(",", "."));
  return Number.isFinite(number) ? number : 0;
}

/** Whether a switch is on: like plain truth, but a stored "0" or "false" is off too. */
export function isOn(value: unknown): boolean {
  return Boolean(value) && value !== "0" && value !== "false";
}
