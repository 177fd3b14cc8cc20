/** The clipboard form of record HTML: a plain text that every editor recognises by its first characters. */
export const PASTE_PREFIX = "-olva-";

export function base64Encode(text: string): string {
  let bytes = "";
  for (const byte of new TextEncoder().encode(text)) bytes += String.fromCharCode(byte);
  return btoa(bytes);
}

/** Nothing for a text that is no Base64, or holds no text. */
export function base64Decode(text: string): string | undefined {
  try {
    const bytes = Uint8Array.from(atob(text.trim()), (sign) => sign.charCodeAt(0));
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}
