import { storeNow } from '../ground/clock';
import { asLine } from '../ground/stored';
import { menuFrom } from '../ordering/menu';
import { isForgotten, type OpenOrder, type Order, orderFrom } from '../ordering/order';
import { optionsFrom } from '../ordering/service-options';
import { entriesOf, partsOf, type SheetEntry } from './allergens';
import { reader } from './connection';
import { configPlace, ordersPlace } from './database-paths';

// Single reads for a fast start of the guests' page. Listeners for later changes follow.

export const readMenu = async (store: string) =>
  menuFrom((await reader.document(configPlace(store, 'comande_menu')))?.menu);

/** Reads the store's options. Returns nothing if it has none yet. */
export async function readServiceOptions(store: string) {
  const stored = await reader.document(configPlace(store, 'comande_prefs'));
  return stored && optionsFrom(stored);
}

/** Whether the order belongs to the current guests: nobody should pay what yesterday's guests left open. */
export const isOpen = (order: Order) =>
  !order.cestinato && order.stato !== 'chiuso' && !isForgotten(order, +storeNow());

/** The open order of a table. If there are several, the one with the last ID counts. */
export async function readTable(store: string, table: Pick<Order, 'sala' | 'tavolo'>) {
  const found = await reader.documents(ordersPlace(store), table);
  return lastOpen(found.map(({ id, data }) => ({ ...orderFrom(data), id })));
}

export const lastOpen = (orders: OpenOrder[]) => orders.findLast(isOpen) ?? null;

/** The company's legal name, if it has entered one. */
export const readCompanyName = async () =>
  asLine((await reader.document('configurazione/azienda'))?.ragione_sociale)?.trim();

/**
 * Reads the allergen sheets with these IDs and those of their ingredients, even withdrawn ones. Reading the whole
 * catalogue for each guest would be too much.
 */
export async function readAllergenSheets(names: Iterable<string>): Promise<ReadonlyMap<string, SheetEntry>> {
  const sheets = new Map<string, Record<string, unknown>>();
  const asked = new Set<string>();
  const wantedOf = (all: Iterable<string>) =>
    [...new Set(all)].filter((name) => name && !name.includes('/') && !asked.has(name));
  for (let wanted = wantedOf(names); wanted.length > 0; ) {
    for (const name of wanted) asked.add(name);
    const found = await reader.named('allergeni_catalogo', wanted);
    for (const { id, data } of found) sheets.set(id, data);
    wanted = wantedOf(found.flatMap(({ data }) => partsOf(data)));
  }
  return entriesOf(sheets);
}
