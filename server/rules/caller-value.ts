import type { Caller } from '../caller';
import { fromJson, mapOf, type RuleValue } from './values';

/** `request.auth` */
export const callerValue = (caller: Caller | null): RuleValue =>
  caller && mapOf({ uid: caller.uid, token: fromJson(caller.claims) });
