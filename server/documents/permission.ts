import { Refusal } from '../refusal';
import type { Verdict } from './model';

// A real project limits the cost of its access rules. The same limits apply here, so that rules which are too expensive
// there fail here as well.

/** How many documents the rules may read for one document or query. */
export const MAX_READS = 10;
/** How many documents the rules may read for all documents of one request. */
const MAX_READS_PER_COMMIT = 20;
export const MAX_EXPRESSIONS = 1_000;

/** Throws if the access rules deny access, or if evaluating them costs too much. */
export const requirePermission = (verdict: Verdict): void => sharedPermissionCheck()(verdict);

/**
 * Returns a function that checks permissions like `requirePermission`, but for several documents of one request. They
 * share one cost limit.
 */
export function sharedPermissionCheck(): (verdict: Verdict) => void {
  let reads = 0;
  let expressions = 0;
  return (verdict) => {
    reads += verdict.reads;
    expressions += verdict.expressions;
    if (reads > MAX_READS_PER_COMMIT || verdict.reads > MAX_READS) throw refusal('read too many documents');
    if (expressions > MAX_EXPRESSIONS) throw refusal('work out too many expressions');
    if (!verdict.allowed) throw refusal();
  };
}

const refusal = (excess?: string) =>
  new Refusal(
    'PERMISSION_DENIED',
    `Missing or insufficient permissions${excess ? `: the access rules would ${excess} for one request` : ''}.`,
  );
