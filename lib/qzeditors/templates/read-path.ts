/** The value at a path of own properties, "s.value.id"; expressions see no others either. */
export function readPath(from: unknown, path: string): unknown {
  let value = from;
  for (const name of path.replace(/\[["']?(.+?)["']?\]/g, ".$1").split(".")) {
    if (value === null || value === undefined || !Object.hasOwn(value, name)) return undefined;
    value = (value as { [key: string]: unknown })[name];
  }
  return value;
}
