import { groupList } from '../ground/group-list';
import { sheetRecords } from './sheet-record';

const { compare } = new Intl.Collator();

/** In the order of the names. */
export const byNome = (one: { nome?: string }, other: { nome?: string }) =>
  compare(one.nome ?? '', other.nome ?? '');

/** The group's sheets as every screen of the staff has them: `follow()` once, then `records`. Withdrawn ones are there. */
export const sheets = groupList(sheetRecords, byNome);

/** Those that may still be chosen. */
export const offeredSheets = () => sheets.records.filter(({ deleted }) => deleted !== true);
