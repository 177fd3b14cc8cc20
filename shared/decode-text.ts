/** What a file holds: also Node's buffers, which the compiler takes for something else than an `Uint8Array`. */
export type Bytes = ArrayBufferView & ArrayLike<number>;

const count = (text: string, signs: RegExp): number => text.match(signs)?.length ?? 0;

/**
 * The text of a file from a Slovak program: many still write the code page of Windows, whose letters are hardly ever valid
 * UTF-8. One broken letter, as of a text that was cut off, doesn't make UTF-8 the code page.
 */
export function decodeText(content: Bytes): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(content);
  } catch {
    const text = new TextDecoder().decode(content);
    const isUtf8 = count(text, /[\u0080-\u017f]/g) >= count(text, /\ufffd/g);
    return isUtf8 ? text : new TextDecoder("windows-1250").decode(content);
  }
}
