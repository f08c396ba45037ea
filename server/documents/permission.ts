import { Refusal } from '../refusal';
import type { Verdict } from './model';

// What the access rules may cost is limited on a real project. The same limits hold here, so that whatever works on our
// own server works there.

/** For one document, or one query. */
export const MAX_READS = 10;
/** For all documents of one request. */
const MAX_READS_PER_COMMIT = 20;
export const MAX_EXPRESSIONS = 1_000;

/** Refuses what the access rules do not allow. */
export const demand = (verdict: Verdict): void => demandTogether()(verdict);

/** Refuses likewise, for a request about several documents, whose rules share what one request may cost. */
export function demandTogether(): (verdict: Verdict) => void {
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
