import type { QueryShape } from '../documents/model';
import { fromStored, mapOf, PartlyKnownList, PartlyKnownMap, type RuleValue } from './values';

/**
 * The value of `resource` in the rules for a query: its data has only the values and list members that the query fixes.
 */
export function queriedDocument({ equal, contains }: QueryShape): RuleValue {
  const known = new Map<string, RuleValue>();
  for (const [field, value] of contains) known.set(field, new PartlyKnownList(fromStored(value)));
  for (const [field, value] of equal) known.set(field, fromStored(value));
  return mapOf({ data: new PartlyKnownMap(known) });
}
