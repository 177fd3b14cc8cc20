const known: (() => Promise<unknown>)[] = [];

/**
 * A part of the interface that is a download of its own. Once it is there it is at hand at once: with `import()` alone
 * the next key could still come before the dialog that it is meant for.
 */
export function onDemand<T>(load: () => Promise<{ default: T }>): () => Promise<T> {
  let part: T | undefined;
  const get = async (): Promise<T> => {
    part ??= (await load()).default;
    return part;
  };
  known.push(get);
  return get;
}

/** Of the modules that have been loaded so far. */
export const partsOnDemand = (): readonly (() => Promise<unknown>)[] => [...known];
