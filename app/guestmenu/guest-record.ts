import { collection, type DocumentReference, doc, type QuerySnapshot, updateDoc } from 'firebase/firestore';
import { sheetRecords } from '../allergens/sheet-record';
import { companyData } from '../company/company-record';
import { db } from '../ground/database';
import { followAlways } from '../ground/listeners';
import { isAnswer, readOnServer, readSoon } from '../ground/reading';
import { select } from '../ground/selection';
import { readAs } from '../ground/stored';
import { type Category, menuFrom } from '../ordering/menu';
import { type OpenOrder, type Order, orderFrom } from '../ordering/order';
import { optionsFrom, type ServiceOptions } from '../ordering/service-options';
import { entryOf, type SheetEntry } from './allergens';

// What a guest reads of the store: its menu, how it serves, and the order of the own table.

const configOf = <T>(store: string, name: string) =>
  doc(db, 'anagrafica_locali', store, 'config', name) as DocumentReference<T>;

const ordersOf = (store: string) =>
  collection(db, 'anagrafica_locali', store, 'comande_attive').withConverter(readAs<Order>(orderFrom));

export const followMenu = (store: string, show: (menu: Category[]) => void) =>
  followAlways(configOf<{ menu: unknown }>(store, 'comande_menu'), (stored) =>
    show(menuFrom(stored.data()?.menu)),
  );

/** A store need not have said how it serves. */
export const followServiceOptions = (
  store: string,
  show: (options: Partial<ServiceOptions> | undefined) => void,
) =>
  followAlways(configOf<object>(store, 'comande_prefs'), (stored) => {
    const options = stored.data();
    show(options && optionsFrom(options));
  });

type Table = Pick<Order, 'sala' | 'tavolo'>;

const ordersAt = (store: string, { sala, tavolo }: Table, limit?: number) =>
  select({
    from: ordersOf(store),
    where: [
      ['sala', '==', sala],
      ['tavolo', '==', tavolo],
    ],
    limit,
  });

/** Follows the open order of a table. Of several the last one by its identifier counts. */
export const followTable = (
  store: string,
  table: Table,
  show: (order: OpenOrder | null) => void,
  failed: () => void,
) =>
  followAlways(
    ordersAt(store, table),
    (found) => {
      if (isAnswer(found)) show(openOrderIn(found));
    },
    failed,
  );

/** The same as the server has it now: what is followed may be late. */
export const findTable = async (store: string, table: Table) =>
  openOrderIn(await readOnServer(ordersAt(store, table, MOST_AT_A_TABLE)));

/** A question of its own is answered anew. Beside the open order there may be some that nobody has cleared away. */
const MOST_AT_A_TABLE = 50;

export const isOpen = ({ cestinato, stato }: Order) => !cestinato && stato !== 'chiuso';

const openOrderIn = ({ docs }: QuerySnapshot<Order>): OpenOrder | null =>
  docs.map((order) => ({ ...order.data(), id: order.id })).findLast(isOpen) ?? null;

/** Lets the staff know that the table wants something. The rest of the order is theirs and the other guests'. */
export const askStaff = (store: string, order: string, richiesta_cliente: 'servizio' | 'conto') =>
  updateDoc(doc(ordersOf(store), order), { richiesta_cliente, timestamp_modifica: Date.now() });

/** The company's name on its papers, where it has said one. */
export const readCompanyName = async () => (await readSoon(companyData())).data()?.ragione_sociale;

/**
 * Reads the allergen sheets of the whole catalogue, withdrawn ones too. Without a network it hears so within seconds, and
 * of the sheets as soon as there is one: a guest who must not eat something relies on them.
 */
export function readAllergenSheets(show: (sheets: ReadonlyMap<string, SheetEntry>) => void) {
  const stop = followAlways(
    sheetRecords().withConverter(readAs(entryOf)),
    (found) => {
      show(new Map(found.docs.map((sheet) => [sheet.id, sheet.data()])));
      if (isAnswer(found)) stop();
    },
    (error) => {
      console.warn(`Allergeni: ${error.message}`);
      show(new Map());
    },
  );
}
