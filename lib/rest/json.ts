const ITEMS = 10;
const encoder = new TextEncoder();

type Replacer = (key: string, value: unknown) => unknown;

/**
 * The bytes of a value's JSON. Lists are written some items at a time: a text of more than 128 KB gets memory of its
 * own from the system, which takes several times as long as writing it.
 */
export function jsonBytes(value: unknown, replacer?: Replacer): Buffer {
  if (!Array.isArray(value)) return Buffer.from(JSON.stringify(value, replacer));
  const pieces = ["["];
  for (let start = 0; start < value.length; start += ITEMS) {
    const items = JSON.stringify(value.slice(start, start + ITEMS), replacer);
    pieces.push(start > 0 ? "," : "", items.slice(1, -1));
  }
  return joinBytes([...pieces, "]"]);
}

export const joinBytes = (pieces: (string | Buffer)[]): Buffer =>
  Buffer.concat(
    pieces.map((piece) =>
      typeof piece === "string"
        ? encoder.encode(piece)
        : new Uint8Array(piece.buffer, piece.byteOffset, piece.length),
    ),
  );
