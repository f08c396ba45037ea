import type { Caller } from '../caller';
import { Refusal } from '../refusal';
import type { Verdict } from './model';

const LARGEST_RESULT = 100 * 1024 * 1024;
const LARGEST_OF_STRANGERS = 10 * 1024 * 1024;

/** More, as stored text, is no answer that a page could use. To read it keeps others waiting. */
export const largestResultFor = (caller: Caller | null): number =>
  caller?.hasRole ? LARGEST_RESULT : LARGEST_OF_STRANGERS;

/** Refuses what the access rules do not allow. */
export function demand({ allowed }: Verdict): void {
  if (!allowed) throw new Refusal('PERMISSION_DENIED', 'Missing or insufficient permissions.');
}
