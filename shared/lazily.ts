/**
 * A plain object whose values are worked out when they are first read. They are own properties, the only ones that
 * expressions see.
 */
export function lazily<T extends object>(variables: { [Name in keyof T]: () => T[Name] }): T {
  const object = {} as T;
  for (const name of Object.keys(variables) as (keyof T)[]) {
    let known: { value: T[keyof T] } | undefined;
    Object.defineProperty(object, name, {
      get() {
        known ??= { value: variables[name]() };
        return known.value;
      },
      enumerable: true,
      configurable: true,
    });
  }
  return object;
}

/** A copy with more variables over it. `{ ...context }` would work out every lazy value, this none. */
export function extended<A extends object, B extends object>(context: A, more: B): Omit<A, keyof B> & B {
  const properties = {
    ...Object.getOwnPropertyDescriptors(context),
    ...Object.getOwnPropertyDescriptors(more),
  };
  return Object.defineProperties({}, properties) as Omit<A, keyof B> & B;
}
