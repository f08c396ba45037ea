/**
 * The page's global object carries the given operations and shared values under their given names: the Android
 * shell, a technician at the console and tests from outside reach them there. Our own code imports what it calls.
 */
export function expose(names: object) {
  Object.defineProperties(globalThis, Object.getOwnPropertyDescriptors(names));
}

/** Makes the values of a typed object readable and writable as global ones. */
export function exposeValues<T extends object>(values: T) {
  for (const name of Object.keys(values) as (keyof T & string)[])
    Object.defineProperty(globalThis, name, {
      get: () => values[name],
      set: (value) => {
        values[name] = value;
      },
      configurable: true,
    });
}
