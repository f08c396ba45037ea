import type { GroupRecord } from './group-record';
import type { Origins } from './origins';

/** The listed records, newest first. An empty result does not change them. */
export let GLOBAL_LOGS_CACHE: GroupRecord[] = [];

let known: Origins | undefined;

export function listRecords(records: GroupRecord[], origins: Origins) {
  GLOBAL_LOGS_CACHE = records;
  known = origins;
}

/** Which kind of machine a listed record is about. */
export const machineOf = (record: GroupRecord) => known?.of(record).machine;

export const listedRecord = (position: number) => GLOBAL_LOGS_CACHE[position];
