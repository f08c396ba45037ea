import type { GroupRecord } from './group-record';
import type { Origins } from './origins';

/** The records that were last listed, newest first. */
export let GLOBAL_LOGS_CACHE: GroupRecord[] = [];

let known: Origins | undefined;

export function listRecords(records: GroupRecord[], origins: Origins) {
  GLOBAL_LOGS_CACHE = records;
  known = origins;
}

/** Returns the kind of machine that a listed record is about. */
export const machineOf = (record: GroupRecord) => known?.of(record).machine;

export const listedRecord = (position: number) => GLOBAL_LOGS_CACHE[position];
