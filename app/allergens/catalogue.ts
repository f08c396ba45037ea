import { groupList } from '../ground/group-list';
import { withLocalFallback } from '../ground/timeouts';
import { type AllergenSheet, readSheet, sheetRecords } from './sheet-record';

const { compare } = new Intl.Collator();

/** In the order of the names. */
export const byNome = (one: { nome?: string }, other: { nome?: string }) =>
  compare(one.nome ?? '', other.nome ?? '');

/** The group's sheets as every screen of the staff has them: `follow()` once, then `records`. Withdrawn ones are there. */
export const sheets = groupList(sheetRecords, byNome);

/** Those that may still be chosen. */
export const offeredSheets = () => sheets.records.filter(({ deleted }) => deleted !== true);

/** All sheets of the group by their identifiers, withdrawn ones included. */
export const sheetsById = (): ReadonlyMap<string, AllergenSheet> =>
  new Map(sheets.records.map((sheet) => [sheet.id, sheet]));

/** A sheet of the group, withdrawn or not. Before the whole list is there the server is asked, for a moment. */
export async function sheetOf(id: string): Promise<AllergenSheet | undefined> {
  if (!sheets.isRead) return withLocalFallback(readSheet(id), async () => undefined);
  const listed = sheets.records.find((sheet) => sheet.id === id);
  if (!listed) return undefined;
  const { id: _, ...sheet } = listed;
  return sheet;
}
