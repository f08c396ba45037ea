import { asLine } from '../ground/stored';
import { menuFrom } from '../ordering/menu';
import { type OpenOrder, type Order, orderFrom } from '../ordering/order';
import { optionsFrom } from '../ordering/service-options';
import { entriesOf, type SheetEntry } from './allergens';
import { reader } from './connection';
import { configPlace, ordersPlace } from './places';

// What a guest sees first is read at once. What of it may change is followed afterwards.

export const readMenu = async (store: string) =>
  menuFrom((await reader.document(configPlace(store, 'comande_menu')))?.menu);

/** A store need not have said how it serves. */
export async function readServiceOptions(store: string) {
  const stored = await reader.document(configPlace(store, 'comande_prefs'));
  return stored && optionsFrom(stored);
}

export const isOpen = ({ cestinato, stato }: Order) => !cestinato && stato !== 'chiuso';

/** The open order of a table. Of several the last one by its identifier counts. */
export async function readTable(store: string, table: Pick<Order, 'sala' | 'tavolo'>) {
  const found = await reader.documents(ordersPlace(store), table);
  return lastOpen(found.map(({ id, data }) => ({ ...orderFrom(data), id })));
}

export const lastOpen = (orders: OpenOrder[]) => orders.findLast(isOpen) ?? null;

/** The company's name on its papers, where it has said one. */
export const readCompanyName = async () =>
  asLine((await reader.document('configurazione/azienda'))?.ragione_sociale)?.trim();

/** The allergen sheets of the whole catalogue, withdrawn ones too. */
export async function readAllergenSheets(): Promise<ReadonlyMap<string, SheetEntry>> {
  const sheets = await reader.documents('allergeni_catalogo');
  return entriesOf(new Map(sheets.map(({ id, data }) => [id, data])));
}
