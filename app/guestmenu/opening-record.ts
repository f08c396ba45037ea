import { storeNow } from '../ground/clock';
import { asLine } from '../ground/stored';
import { menuFrom } from '../ordering/menu';
import { isForgotten, type OpenOrder, type Order, orderFrom } from '../ordering/order';
import { optionsFrom } from '../ordering/service-options';
import { entriesOf, partsOf, type SheetEntry } from './allergens';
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

/** Whether it is the order of those who sit at the table now: nobody pays what yesterday's guests have left open. */
export const isOpen = (order: Order) =>
  !order.cestinato && order.stato !== 'chiuso' && !isForgotten(order, +storeNow());

/** The open order of a table. Of several the last one by its identifier counts. */
export async function readTable(store: string, table: Pick<Order, 'sala' | 'tavolo'>) {
  const found = await reader.documents(ordersPlace(store), table);
  return lastOpen(found.map(({ id, data }) => ({ ...orderFrom(data), id })));
}

export const lastOpen = (orders: OpenOrder[]) => orders.findLast(isOpen) ?? null;

/** The company's name on its papers, where it has said one. */
export const readCompanyName = async () =>
  asLine((await reader.document('configurazione/azienda'))?.ragione_sociale)?.trim();

/**
 * The allergen sheets of these names and of all that is in them, withdrawn ones too. The company's catalogue has many more,
 * and every guest would read them all.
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
