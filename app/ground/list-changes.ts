/**
 * Returns the list without one entry, `gone`. Its `position` may be outdated, since colleagues may have changed the
 * list.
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
