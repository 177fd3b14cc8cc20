/** What a file holds: also Node's buffers, which the compiler takes for something else than an `Uint8Array`. */
export type Bytes = ArrayBufferView & ArrayLike<number>;

/** The text of a file from a Slovak program: many still write the code page of Windows, which is never valid UTF-8. */
export function decodeText(content: Bytes): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(content);
  } catch {
    return new TextDecoder("windows-1250").decode(content);
  }
}
