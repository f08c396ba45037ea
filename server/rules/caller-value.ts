import type { Caller } from '../caller';
import { fromJson, mapOf, type RuleValue } from './values';

/** The value of `request.auth` in the access rules. */
export const callerValue = (caller: Caller | null): RuleValue =>
  caller && mapOf({ uid: caller.uid, token: fromJson(caller.claims) });
