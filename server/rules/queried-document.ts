import type { QueryShape } from '../documents/model';
import { fromStored, mapOf, PartlyKnownList, PartlyKnownMap, type RuleValue } from './values';

/**
 * The value of `resource` while the rules check a query. Its data has only the values and list members that the query
 * requires of all results.
 */
export function queriedDocument({ equal, contains }: QueryShape): RuleValue {
  const known = new Map<string, RuleValue>();
  for (const [field, value] of contains) known.set(field, new PartlyKnownList(fromStored(value)));
  for (const [field, value] of equal) known.set(field, fromStored(value));
  return mapOf({ data: new PartlyKnownMap(known) });
}
