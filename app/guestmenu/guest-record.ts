/*
 * Connects the guest's page to the store's records in Firestore. Three followers listen to the
 * menu, the service options and the table's orders, parse what arrives and hand it to a callback.
 * The only write updates an existing order to call the staff.
 */
import { collection, type DocumentReference, doc, updateDoc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { followAlways } from '../ground/listeners';
import { isAnswer, withId } from '../ground/reading';
import { select } from '../ground/selection';
import { readAs } from '../ground/stored';
import { type Category, menuFrom } from '../ordering/menu';
import { type OpenOrder, type Order, orderFrom } from '../ordering/order';
import { optionsFrom, type ServiceOptions } from '../ordering/service-options';
import { configPlace, ordersPlace } from './database-paths';
import { lastOpen } from './opening-record';

/**
 * The cast only names a type and checks nothing, so callers still parse the data.
 */
const configOf = <T>(store: string, name: string) =>
  doc(db, configPlace(store, name)) as DocumentReference<T>;

/**
 * The converter applies `orderFrom` when orders are read. `updateDoc` does not run converters, so
 * updated fields are written as given.
 */
const ordersOf = (store: string) =>
  collection(db, ordersPlace(store)).withConverter(readAs<Order>(orderFrom));

export const followMenu = (store: string, show: (menu: Category[]) => void) =>
  followAlways(configOf<{ menu: unknown }>(store, 'comande_menu'), (stored) =>
    show(menuFrom(stored.data()?.menu)),
  );

export const followServiceOptions = (
  store: string,
  show: (options: Partial<ServiceOptions> | undefined) => void,
) =>
  followAlways(configOf<object>(store, 'comande_prefs'), (stored) => {
    // Stays `undefined` if the document does not exist, and is passed on like that instead of as
    // empty options.
    const options = stored.data();
    show(options && optionsFrom(options));
  });

export const followTable = (
  store: string,
  { sala, tavolo }: Pick<Order, 'sala' | 'tavolo'>,
  show: (order: OpenOrder | null) => void,
) =>
  followAlways(
    select({
      from: ordersOf(store),
      where: [
        ['sala', '==', sala],
        ['tavolo', '==', tavolo],
      ],
    }),
    (found) => {
      // Results that are no answer are skipped, so the caller keeps the order it was last shown.
      // `null` means that no order was picked.
      if (isAnswer(found)) show(lastOpen(found.docs.map(withId)));
    },
  );

/** Calls a waiter or asks for the bill. Changes only these fields: others may be changing the rest of the order. */
export const askStaff = (store: string, order: string, richiesta_cliente: 'servizio' | 'conto') =>
  updateDoc(doc(ordersOf(store), order), { richiesta_cliente, timestamp_modifica: +storeNow() });
