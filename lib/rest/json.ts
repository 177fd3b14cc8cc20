const ITEMS = 10;

type Replacer = (key: string, value: unknown) => unknown;

/**
 * The items of a list as JSON, some in each piece. A text of more than 128 KB gets memory of its own from the
 * system, which takes several times as long as writing it.
 */
export function* itemsAsJson(items: readonly unknown[], replacer?: Replacer): Generator<string> {
  for (let start = 0; start < items.length; start += ITEMS) {
    yield JSON.stringify(items.slice(start, start + ITEMS), replacer).slice(1, -1);
  }
}

const encoder = new TextEncoder();

/** The bytes of any value's JSON. */
export function jsonBytes(value: unknown, replacer?: Replacer): Buffer {
  if (!Array.isArray(value)) return Buffer.from(JSON.stringify(value, replacer));
  const pieces = ["["];
  for (const piece of itemsAsJson(value, replacer)) pieces.push(pieces.length > 1 ? "," : "", piece);
  return Buffer.concat([...pieces, "]"].map((piece) => encoder.encode(piece)));
}
