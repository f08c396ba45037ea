import type { StoreValue } from './state';

/**
 * Puts names on the global object, for code outside our modules:
 *
 * - the journeys in `tests/` enter a store or open a screen (search for `globalThis as unknown as`);
 * - a technician reads shared values and calls functions in the browser's console;
 * - the Android shell runs in this page, and has its own releases: never change or remove a name that it may know.
 *
 * Our own code imports what it needs.
 */
export const expose = (names: object) => addNames(globalThis, names);

/** Copies getters as getters, so that they are evaluated at each use. */
const addNames = (holder: object, names: object = {}) =>
  Object.defineProperties(holder, Object.getOwnPropertyDescriptors(names));

/** Makes the properties of an object readable and writable as global variables. */
export function exposeValues<T extends object>(values: T) {
  for (const name of Object.keys(values) as (keyof T & string)[]) exposeValue(name, values, name);
}

/** Makes values of the open store readable and writable as global variables. */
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
