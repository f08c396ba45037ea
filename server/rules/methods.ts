/*
 * Carries out the method calls of the rules language, such as `resource.data.tags.hasAny(...)`.
 * There is one table of methods per type of value; `callMethod` picks the table by the type of the
 * value at run time and then the method by its name. Arguments arrive unchecked, so the methods
 * pass them through `text`, `map` or `members`, which fail on a wrong or absent value. Methods
 * that take a regular expression are kept apart in `withPattern`, because their pattern is
 * compiled before a value is known.
 */
import {
  Difference,
  Duration,
  fail,
  GeoPoint,
  includes,
  isAmong,
  PartlyKnownList,
  RuleMap,
  RuleSet,
  type RuleValue,
  setOf,
  Timestamp,
} from './values';

/**
 * The rules may pass too few values, so a parameter can be undefined in spite of its type. This is
 * why the helpers below accept undefined.
 */
type Methods<T> = Record<string, (self: T, ...values: RuleValue[]) => RuleValue>;

const text = (value: RuleValue | undefined) => (typeof value === 'string' ? value : fail());

const map = (value: RuleValue | undefined) => (value instanceof RuleMap ? value : fail());

function members(value: RuleValue | undefined): readonly RuleValue[] {
  if (Array.isArray(value)) return value;
  return value instanceof RuleSet ? value.values : fail();
}

/**
 * `isAmong` is called once for the whole list and its result is reused. Calling it inside the
 * filter would repeat that work for each value.
 */
function without(values: readonly RuleValue[], others: readonly RuleValue[]): RuleValue[] {
  const isOther = isAmong(others);
  return values.filter((value) => !isOther(value));
}

const ofTexts: Methods<string> = {
  // Spreading counts code points and not UTF-16 units. The result is a bigint because that is how
  // an `int` is represented.
  size: (self) => BigInt([...self].length),
  lower: (self) => self.toLowerCase(),
  upper: (self) => self.toUpperCase(),
  trim: (self) => self.trim(),
};

/** Methods of both lists and sets. */
const ofMembers: Methods<readonly RuleValue[]> = {
  size: (self) => BigInt(self.length),
  hasAll: (self, others) => members(others).every(isAmong(self)),
  hasAny: (self, others) => self.some(isAmong(members(others))),
  // Checks in the opposite direction to `hasAll`: `['a', 'b'].hasOnly(['a', 'c'])` is false
  // because of 'b', while the unused 'c' does not matter.
  hasOnly: (self, others) => self.every(isAmong(members(others))),
};

const ofLists: Methods<readonly RuleValue[]> = {
  ...ofMembers,
  concat: (self, others) => [...self, ...members(others)],
  removeAll: (self, others) => without(self, members(others)),
  toSet: setOf,
  join: (self, separator) => self.map(text).join(text(separator)),
};

/**
 * `self` is the array inside the set, which `callMethod` unpacks. `union` needs `setOf` because
 * both sides may have the same value; the other two merely leave values out, so no duplicates can
 * arise.
 */
const ofSets: Methods<readonly RuleValue[]> = {
  ...ofMembers,
  union: (self, others) => setOf([...self, ...members(others)]),
  intersection: (self, others) => new RuleSet(self.filter(isAmong(members(others)))),
  difference: (self, others) => new RuleSet(without(self, members(others))),
};

/**
 * Methods of a list while the rules check a query. Only one member of the list is known, so a method fails if its
 * result also depends on other members.
 */
const ofPartlyKnownLists: Methods<PartlyKnownList> = {
  // If a wanted value is not the known member, another member may still be equal to it. The answer
  // is then unknown, so the method fails and does not return false, which `!` would turn into
  // true.
  hasAll: (self, others) => members(others).every((value) => includes([self.member], value)) || fail(),
  hasAny: (self, others) => includes(members(others), self.member) || fail(),
};

const ofMaps: Methods<RuleMap> = {
  size: (self) => BigInt(self.names().length),
  keys: (self) => self.names(),
  values: (self) => self.names().map((name) => self.get(name)!),
  // `name` is one name or a list that leads into nested maps: `['box', 'side']` first gets `box`
  // and then `side`. If a name is missing or a value on the way is no map, the result is
  // `otherwise`, or null without one. A stored null is not undefined and is returned as it is.
  get: (self, name, otherwise) => {
    let value: RuleValue | undefined = self;
    for (const step of Array.isArray(name) ? name : [name]) {
      value = value instanceof RuleMap ? value.get(text(step)) : undefined;
    }
    return value === undefined ? (otherwise ?? null) : value;
  },
  diff: (self, earlier) => new Difference(self, map(earlier)),
};

const ofDifferences: Methods<Difference> = {
  addedKeys: (self) => new RuleSet(self.added),
  removedKeys: (self) => new RuleSet(self.removed),
  changedKeys: (self) => new RuleSet(self.changed),
  unchangedKeys: (self) => new RuleSet(self.unchanged),
  // `{'a': 1, 'b': 2, 'd': 4}.diff({'b': 3, 'c': 3, 'd': 4})` gives a, b and c here; `d` is the
  // same in both maps.
  affectedKeys: (self) => new RuleSet([...self.added, ...self.removed, ...self.changed]),
};

/**
 * `Date` counts in milliseconds, so what lies below a millisecond is lost.
 */
const date = (time: Timestamp) => new Date(time.micros / 1000);

const ofTimestamps: Methods<Timestamp> = {
  year: (self) => BigInt(date(self).getUTCFullYear()),
  month: (self) => BigInt(date(self).getUTCMonth() + 1),
  day: (self) => BigInt(date(self).getUTCDate()),
  // JavaScript gives 0 for Sunday, which becomes 7, so the week runs from Monday as 1.
  dayOfWeek: (self) => BigInt(date(self).getUTCDay() || 7),
  hours: (self) => BigInt(date(self).getUTCHours()),
  minutes: (self) => BigInt(date(self).getUTCMinutes()),
  seconds: (self) => BigInt(date(self).getUTCSeconds()),
  // Rounds down for times before 1970 too: -1,500 microseconds give -2.
  toMillis: (self) => BigInt(Math.floor(self.micros / 1000)),
};

const ofDurations: Methods<Duration> = {
  seconds: (self) => BigInt(Math.trunc(self.micros / 1e6)),
};

const ofGeoPoints: Methods<GeoPoint> = {
  latitude: (self) => self.latitude,
  longitude: (self) => self.longitude,
};

const call = <T>(methods: Methods<T>, self: T, name: string, values: RuleValue[]) =>
  (methods[name] ?? fail)(self, ...values);

/**
 * A value without a table, such as null, a number or a boolean, fails, and so does a name that the
 * table lacks.
 */
export function callMethod(self: RuleValue, name: string, values: RuleValue[]): RuleValue {
  if (self instanceof RuleMap) return call(ofMaps, self, name, values);
  if (self instanceof Difference) return call(ofDifferences, self, name, values);
  if (self instanceof RuleSet) return call(ofSets, self.values, name, values);
  if (Array.isArray(self)) return call(ofLists, self, name, values);
  if (typeof self === 'string') return call(ofTexts, self, name, values);
  if (self instanceof Timestamp) return call(ofTimestamps, self, name, values);
  if (self instanceof Duration) return call(ofDurations, self, name, values);
  if (self instanceof GeoPoint) return call(ofGeoPoints, self, name, values);
  if (self instanceof PartlyKnownList) return call(ofPartlyKnownLists, self, name, values);
  return fail();
}

/**
 * Partly known lists are left out because `ofLists` already has their names. The names in
 * `withPattern` are not part of this set.
 */
const METHOD_NAMES = new Set(
  [ofTexts, ofLists, ofSets, ofMaps, ofDifferences, ofTimestamps, ofDurations, ofGeoPoints].flatMap(
    Object.keys,
  ),
);

export const isMethod = (name: string) => METHOD_NAMES.has(name);

/**
 * String methods with a regular expression. The expression must be a literal in the rules file and is compiled at the
 * start: one from a request could keep the server busy for ever.
 */
export const withPattern = new Map<
  string,
  (pattern: string) => (self: string, ...values: RuleValue[]) => RuleValue
>([
  [
    'matches',
    (pattern) => {
      // The group makes both anchors apply to the whole pattern. Without it, `a|b` would become
      // `^a|b$` and accept 'ax'.
      const whole = new RegExp(`^(?:${pattern})$`);
      return (self) => whole.test(self);
    },
  ],
  [
    'split',
    (pattern) => {
      const separator = new RegExp(pattern);
      return (self) => self.split(separator);
    },
  ],
  [
    'replace',
    (pattern) => {
      const found = new RegExp(pattern, 'g');
      // A function as the replacement keeps `$&` as plain text; a string would have it replaced by
      // the match.
      return (self, replacement) => self.replace(found, () => text(replacement));
    },
  ],
]);
