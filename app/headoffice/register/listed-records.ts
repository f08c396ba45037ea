import type { GroupRecord } from './group-record';
import type { Origins } from './origins';

/** The listed records, newest first. If a filter finds none, the records that were listed before stay in here. */
export let GLOBAL_LOGS_CACHE: GroupRecord[] = [];

let known: Origins | undefined;

export function listRecords(records: GroupRecord[], origins: Origins) {
  GLOBAL_LOGS_CACHE = records;
  known = origins;
}

/** Returns the kind of machine that a listed record is about. */
export const machineOf = (record: GroupRecord) => known?.of(record).machine;

export const listedRecord = (position: number) => GLOBAL_LOGS_CACHE[position];
