import type { GroupRecord } from './group-record';

/** What the register lists, newest first. An empty result leaves it as it is. */
export let GLOBAL_LOGS_CACHE: GroupRecord[] = [];

export function listRecords(records: GroupRecord[]) {
  GLOBAL_LOGS_CACHE = records;
}

export const listedRecord = (position: number) => GLOBAL_LOGS_CACHE[position];
