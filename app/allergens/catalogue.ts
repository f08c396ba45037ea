import { groupList } from '../ground/group-list';
import { withLocalFallback } from '../ground/timeouts';
import { type AllergenSheet, readSheet, sheetRecords } from './sheet-record';

const { compare } = new Intl.Collator();

export const byNome = (one: { nome?: string }, other: { nome?: string }) =>
  compare(one.nome ?? '', other.nome ?? '');

/** The group's sheets, shared by all staff screens: call `follow()`, then use `records`. Includes withdrawn ones. */
export const sheets = groupList(sheetRecords, byNome);

/** All sheets except withdrawn ones. */
export const offeredSheets = () => sheets.records.filter(({ deleted }) => deleted !== true);

/** All sheets of the group by ID, including withdrawn ones. */
export const sheetsById = (): ReadonlyMap<string, AllergenSheet> =>
  new Map(sheets.records.map((sheet) => [sheet.id, sheet]));

/**
 * Returns a sheet, even a withdrawn one. Until all sheets are read, it asks the server for this one, and waits a second
 * at most.
 */
export async function sheetOf(id: string): Promise<AllergenSheet | undefined> {
  if (!sheets.isRead) return withLocalFallback(readSheet(id), async () => undefined);
  const listed = sheets.records.find((sheet) => sheet.id === id);
  if (!listed) return undefined;
  const { id: _, ...sheet } = listed;
  return sheet;
}
