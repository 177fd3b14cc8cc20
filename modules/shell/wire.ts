/** Messages as text. Bytes travel as Base64: plain JSON would make an empty object of them. */

export const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(Buffer.from(text, "base64"));

export function toText(value: unknown): string {
  return JSON.stringify(value ?? null, function (this: { [key: string]: unknown }, key, item) {
    // A Buffer has turned itself into a list of numbers by now.
    const own = this[key];
    return own instanceof Uint8Array ? { $bytes: Buffer.from(own).toString("base64") } : item;
  });
}

export function fromText(text: string): unknown {
  return JSON.parse(text, (_key, value) =>
    typeof value?.$bytes === "string" ? fromBase64(value.$bytes) : value,
  );
}
