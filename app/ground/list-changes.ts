/**
 * Returns a list without one entry: the one at `position` or, if colleagues have changed the list meanwhile, the first
 * one with the same content. If there is none, the list stays as it is.
 */
export function without<T extends object | string>(list: T[] = [], gone: T, position: number): T[] {
  const at = isSame(list[position], gone) ? position : list.findIndex((entry) => isSame(entry, gone));
  return at < 0 ? list : list.toSpliced(at, 1);
}

/** Compares by value: the database returns the fields of an entry in another order. */
const isSame = (one: object | string | undefined, other: object | string) =>
  one !== undefined && JSON.stringify(sorted(one)) === JSON.stringify(sorted(other));

const sorted = (entry: object | string) =>
  Object.entries(entry).sort(([one], [other]) => (one < other ? -1 : 1));
