import { Refusal } from '../refusal';
import type { Verdict } from './model';

/** Refuses what the access rules do not allow. */
export function demand({ allowed }: Verdict): void {
  if (!allowed) throw new Refusal('PERMISSION_DENIED', 'Missing or insufficient permissions.');
}
