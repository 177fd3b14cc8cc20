/** For HTTP servers: windows ask for patients and code-list items by the thousand, each named in the address. */
export const maxHeaderSize = 1024 * 1024;

type Bag = { [key: string]: unknown };

const isBag = (value: unknown): value is Bag => typeof value === "object" && value !== null;

function decode(text: string): string {
  const spaced = text.replaceAll("+", " ");
  try {
    return decodeURIComponent(spaced);
  } catch {
    return spaced;
  }
}

/** "filter[where][ref][]" gives the steps filter, where, ref and "" (the next element). */
function steps(key: string): string[] {
  const bracket = key.indexOf("[");
  if (bracket < 1 || !key.endsWith("]")) return [key];
  const inner = key.slice(bracket + 1, -1).split("][");
  // Nothing that is sent goes deeper; a key of thousands of brackets must not exhaust the stack later.
  return inner.length > 20 ? [key] : [key.slice(0, bracket), ...inner];
}

/** An object whose keys count up from 0 was written as a list. */
function settle(value: unknown): unknown {
  if (!isBag(value)) return value;
  const keys = Object.keys(value);
  for (const key of keys) value[key] = settle(value[key]);
  if (keys.length > 0 && keys.every((key, place) => key === String(place))) return Object.values(value);
  return { ...value };
}

/**
 * Reads a query in bracket notation: `a[b]=1` an object, `a[]=1&a[]=2` or `a=1&a=2` a list, `a[0][b]=1` a list of
 * objects. Values stay text. There is no limit to the count of members: code lists are asked for by the hundred.
 */
export function parseQuery(text: string): Bag {
  const root: Bag = Object.create(null);
  const counts = new Map<Bag, number>();
  const append = (list: Bag, value: unknown) => {
    const place = counts.get(list) ?? Object.keys(list).length;
    counts.set(list, place + 1);
    list[place] = value;
  };
  for (const part of text.split("&")) {
    if (!part) continue;
    const equals = part.indexOf("=");
    const value = equals < 0 ? "" : decode(part.slice(equals + 1));
    const path = steps(decode(equals < 0 ? part : part.slice(0, equals)));
    const last = path.pop() as string;
    let holder = root;
    for (const step of path) {
      const next = step === "" ? undefined : holder[step];
      if (isBag(next)) {
        holder = next;
        continue;
      }
      const made: Bag = Object.create(null);
      if (next !== undefined) append(made, next);
      if (step === "") append(holder, made);
      else holder[step] = made;
      holder = made;
    }
    const present = last === "" ? undefined : holder[last];
    if (last === "" && holder !== root) append(holder, value);
    else if (present === undefined) holder[last] = value;
    else if (isBag(present)) append(present, value);
    else {
      const list: Bag = Object.create(null);
      append(list, present);
      append(list, value);
      holder[last] = list;
    }
  }
  for (const key of Object.keys(root)) root[key] = settle(root[key]);
  return { ...root };
}
