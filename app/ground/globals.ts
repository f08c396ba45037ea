import type { StoreValue } from './state';

/**
 * The page's global object carries the given operations and shared values under their given names, for those outside:
 *
 * - the journeys in `tests/` enter a store or open a screen by them (look for `globalThis as unknown as`);
 * - a technician at the browser's console looks at the shared values, and calls an operation by hand;
 * - the Android shell runs in this page, with releases of its own: a name that it may know is neither changed nor dropped.
 *
 * Our own code imports what it calls.
 */
export const expose = (names: object) => addNames(globalThis, names);

/** Adds names to an object. What is read anew at each use stays so. */
const addNames = (holder: object, names: object = {}) =>
  Object.defineProperties(holder, Object.getOwnPropertyDescriptors(names));

/** Makes the values of a typed object readable and writable as global ones. */
export function exposeValues<T extends object>(values: T) {
  for (const name of Object.keys(values) as (keyof T & string)[]) exposeValue(name, values, name);
}

/** The same for values of the open store. */
export function exposeStoreValues(values: Record<string, StoreValue<unknown>>) {
  for (const [name, stored] of Object.entries(values)) exposeValue(name, stored, 'value');
}

const exposeValue = <T extends object>(name: string, holder: T, key: keyof T) =>
  Object.defineProperty(globalThis, name, {
    get: () => holder[key],
    set: (value) => {
      holder[key] = value;
    },
    configurable: true,
  });
