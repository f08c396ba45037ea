import {
  type CollectionReference,
  type DocumentReference,
  doc,
  type UpdateData,
  updateDoc,
} from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { follow } from '../ground/listeners';
import { isAnswer, readOnServer, withId } from '../ground/reading';
import { select } from '../ground/selection';
import { openStore, perStore } from '../ground/state';
import { readAs } from '../ground/stored';
import { pause } from '../ground/timeouts';
import { changeOnServer, readArrivedAttempt } from '../ground/writing';
import {
  asCollected,
  isForgotten,
  isTakeaway,
  type OpenOrder,
  type Order,
  orderFrom,
  tableKey,
  tableRecordName,
} from '../ordering/order';
import { isOutcomeUnknown } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { storeCollection } from '../stores/store-record';
import { sellingDay } from '../workflow/working-day';

/** The open orders of the open store by table key, including those in the takeaway trash. */
export const COMANDE_ATTIVE_MAP = perStore<Record<string, OpenOrder>>(() => ({}));

/** Whether the orders have been read. Until then, no table may look free. */
export const areOrdersRead = perStore(() => false);

/** Why orders may be missing: the server refuses them, or is silent while the cache is empty. */
export const ordersTrouble = perStore<'refused' | 'unheard' | undefined>(() => undefined);

export const openOrdersOf = (store: string): CollectionReference<Order> =>
  storeCollection<Order>(store, 'comande_attive').withConverter(readAs(orderFrom));

const openOrdersIn = (store: string) =>
  select({
    from: openOrdersOf(store),
    where: [['stato', 'in', ['in_attesa', 'in_preparazione', 'pronto']]],
  });

/** If neither server nor cache has answered after this time, in ms, the user is warned. */
const FIRST_ANSWER_TIMEOUT = 5000;

/** After orders were read from the cache, updates play no sound for this time, in ms: they are usually old. */
const CATCH_UP_TIME = 2000;

/** The orders from the listener. Only changed ones are converted again. */
let received = new Map<string, OpenOrder>();

interface LocalChange {
  /** The changed order. Missing if it was closed. */
  order?: OpenOrder;
  since: number;
  /** While this is set, the listener's updates are ignored: they lack changes that are still being saved. */
  isHeld?: boolean;
}

/** This device's changes, shown until the listener delivers them. */
const localChanges = new Map<string, LocalChange>();

/**
 * If the listener has not delivered a change after this time, in ms, the change is dropped: a colleague has probably
 * closed the order.
 */
const LOCAL_CHANGE_TIMEOUT = 15_000;

/** A new or changed order, and its previous state from the listener. */
export interface Change {
  order: OpenOrder;
  before?: OpenOrder;
}

/**
 * Listens to the open orders. `show` receives new and changed orders, but not those that were already open at the
 * start.
 */
export function followOpenOrders(store: string, show: (changes: Change[]) => void, failed: () => void) {
  let newSince = Number.POSITIVE_INFINITY;
  received.clear();
  localChanges.clear();
  setTimeout(() => {
    if (store === openStore() && !areOrdersRead.value) ordersTrouble.value ??= 'unheard';
  }, FIRST_ANSWER_TIMEOUT);
  let isAnswered = false;
  follow(
    'unsubscribeComandeAttive',
    openOrdersIn(store),
    (found) => {
      isAnswered ||= isAnswer(found);
      if (!isAnswered) return;
      if (!found.metadata.fromCache || ordersTrouble.value === 'unheard') ordersTrouble.value = undefined;
      const news = found.docChanges();
      const changes = news
        .filter(({ type }) => type !== 'removed')
        .map(({ doc }): Change => ({ order: withId(doc), before: received.get(doc.id) }));
      const changed = new Map(changes.map(({ order }) => [order.id, order]));
      received = new Map(found.docs.map(({ id }) => [id, changed.get(id) ?? received.get(id)!]));

      const now = performance.now();
      const { fromCache } = found.metadata;
      for (const { doc, type } of news)
        if (type === 'removed' || !localChanges.get(doc.id)?.isHeld) localChanges.delete(doc.id);
      for (const [id, { since }] of localChanges)
        if (!fromCache && now - since > LOCAL_CHANGE_TIMEOUT) localChanges.delete(id);
      show(now < newSince ? [] : changes);
      newSince = Math.min(newSince, fromCache ? now + CATCH_UP_TIME : 0);
      areOrdersRead.value = true;
      publishOrders();
    },
    () => {
      ordersTrouble.value = 'refused';
      failed();
    },
  );
}

/** Whether the server returns the orders again, after it has refused access. */
export async function areOrdersBack(store: string): Promise<boolean> {
  const isBack = await readOnServer(openOrdersIn(store)).then(
    () => true,
    () => false,
  );
  if (isBack && store === openStore()) ordersTrouble.value = undefined;
  return isBack;
}

function publishOrders() {
  const ids = new Set([...received.keys(), ...localChanges.keys()]);
  const orders = [...ids].map((id) => (localChanges.get(id) ?? { order: received.get(id) }).order);
  COMANDE_ATTIVE_MAP.value = ordersByKey(orders.filter((order) => order !== undefined));
}

/**
 * Shows a changed order at once, before the server's listener delivers it. If `order` is missing, the order disappears
 * as closed. The returned function removes this change again, unless a newer one has replaced it.
 */
export function showAtOnce(id: string, order?: OpenOrder, isHeld = false) {
  const change: LocalChange = { order, since: performance.now(), isHeld };
  localChanges.set(id, change);
  publishOrders();
  return () => {
    if (localChanges.get(id) !== change) return;
    localChanges.delete(id);
    publishOrders();
  };
}

/**
 * Lets the listener update an order again, after `showAtOnce` has prevented that with `isHeld`. If the listener already
 * has this version or a newer one, shows that.
 */
export function releaseLocalChange(id: string) {
  const shown = localChanges.get(id);
  if (!shown?.order) return;
  shown.isHeld = false;
  if ((received.get(id)?.timestamp_modifica ?? 0) < shown.order.timestamp_modifica) return;
  localChanges.delete(id);
  publishOrders();
}

/** Shows an order as soon as the server has stored its change, without waiting for the listener. */
export async function showWhenStored<T extends { id: string; order?: OpenOrder }>(
  store: string,
  change: Promise<T>,
): Promise<T> {
  const before = COMANDE_ATTIVE_MAP.value;
  const stored = await change.catch((error) => {
    // Hide the closed order, if a late answer has shown it again.
    if (error instanceof OrderIsClosed && store === openStore() && localChanges.delete(error.order))
      publishOrders();
    throw error;
  });
  const shown = openOrder(stored.id);
  const isAsBefore = orderIn(before, stored.id) === shown;
  // The returned order may be outdated: if an earlier attempt had already saved the change, guests may have ordered
  // since.
  const isOutdated = shown && stored.order && stored.order.timestamp_modifica < shown.timestamp_modifica;
  if (store === openStore() && isAsBefore && !isOutdated) showAtOnce(stored.id, stored.order);
  return stored;
}

/** The open orders by table key. If several have the same key, adding an ID makes it unique. */
function ordersByKey(orders: OpenOrder[]): Record<string, OpenOrder> {
  const byKey: Record<string, OpenOrder> = {};
  for (const order of orders) {
    const key = tableKey(order);
    const earlier = byKey[key];
    if (earlier) byKey[`${key}|${earlier.id}`] = earlier;
    byKey[key] = order;
  }
  return byKey;
}

/**
 * Returns the open order with this ID. The order's key can change: for a takeaway, it contains the name and the time.
 */
export const openOrder = (id: string | null | undefined) => orderIn(COMANDE_ATTIVE_MAP.value, id);

const orderIn = (orders: Record<string, OpenOrder>, id: string | null | undefined) =>
  id ? Object.values(orders).find((order) => order.id === id) : undefined;

/** Thrown if a colleague has closed the order. The message is meant for the user. */
export class OrderIsClosed extends Error {
  constructor(readonly order: string) {
    super(
      spoken(
        'un collega ha chiuso questo ordine nel frattempo.',
        'a colleague has closed this order meanwhile.',
      ),
    );
  }
}

type Print = (order: OpenOrder) => unknown;

/** Seconds to wait before each check whether the server has stored an unconfirmed change. */
const CONFIRMATION_DELAYS = [0, 5, 10, 30, 60, 120, 300];

/** Finds out which attempt of a change the server has stored, if any. Stops when the user leaves the store. */
export async function waitForArrival(store: string, mark: string): Promise<number | undefined> {
  for (const seconds of CONFIRMATION_DELAYS) {
    await pause(1000 * seconds);
    if (store !== openStore()) return;
    const arrived = await readArrivedAttempt(mark).catch(console.warn);
    if (arrived !== undefined) return arrived;
  }
}

/**
 * The time of a change, as stored in the order. A table's order from last night keeps its old time: today's guests must
 * not see it.
 */
function modificationTime(order: Order) {
  const [now, before] = [+storeNow(), order.timestamp_modifica];
  const isLastNights = isForgotten(order, now) && sellingDay(before) < sellingDay(now);
  return isLastNights && !isTakeaway(order) ? before : now;
}

/**
 * Changes an open order in a transaction, so that dishes added by others are kept. `change` returns the new fields, or
 * `undefined` to write nothing. `print` runs once the change is known to be stored.
 */
export async function changeOrder(
  store: string,
  id: string,
  change: (order: Order) => UpdateData<Order> | Partial<Order> | undefined,
  print?: Print,
) {
  const attempts: OpenOrder[] = [];
  let mark: string | undefined;
  const changed = changeOnServer(async (transaction, name) => {
    const record = doc(openOrdersOf(store), id);
    const stored = (await transaction.get(record)).data();
    if (!stored) throw new OrderIsClosed(id);
    const changes = change(stored);
    const fields = changes && { timestamp_modifica: modificationTime(stored), ...changes };
    const order = { ...stored, ...fields, id } as OpenOrder;
    if (fields) {
      transaction.update(record, fields);
      attempts.push(order);
      mark = name;
    }
    return { id, order };
  });
  try {
    const stored = await showWhenStored(store, changed);
    if (attempts.includes(stored.order)) print?.(stored.order);
    return stored;
  } catch (error) {
    if (print && mark && isOutcomeUnknown(error))
      waitForArrival(store, mark).then((arrived) => arrived !== undefined && print(attempts[arrived]!));
    throw error;
  }
}

/** Marks all ready dishes and finished courses as picked up. */
export async function collectAll(store: string, order: OpenOrder) {
  const takeBack = showAtOnce(order.id, { ...order, ...asCollected(order) });
  try {
    await changeOrder(store, order.id, asCollected);
  } catch (error) {
    takeBack();
    throw error;
  }
}

/** Marks a guest's call for a waiter as answered. Without a network, the write is queued. */
export function answerGuest(store: string, order: OpenOrder) {
  showAtOnce(order.id, { ...order, richiesta_cliente: null });
  return updateDoc(doc(openOrdersOf(store), order.id), {
    richiesta_cliente: null,
    timestamp_modifica: modificationTime(order),
  });
}

/**
 * The record of a table, with the ID of its open order. Thanks to this ID, two devices that order at the same time
 * write to the same order.
 */
export interface TableRecord {
  comanda: string;
  /** IDs of the guests' last submissions. If a phone gets no answer, it looks here for the ID of its submission. */
  invii?: string[];
}

/** The table's document in the database. It is written in the same transaction as a new order. */
export const tableRecord = (store: string, table: Pick<Order, 'sala' | 'tavolo'>) =>
  doc(
    storeCollection<TableRecord>(store, 'tavoli_aperti'),
    tableRecordName(table),
  ) as DocumentReference<TableRecord>;

/** Moves an order to the trash. It can be restored for a day. */
export const binOrder = (store: string, id: string, print: Print) => moveOrder(store, id, true, print);

export const restoreOrder = (store: string, id: string, print: Print) => moveOrder(store, id, false, print);

/** Moves an order to the trash, or back. Writes nothing if a colleague has already done so. */
const moveOrder = (store: string, id: string, cestinato: boolean, print: Print) =>
  changeOrder(
    store,
    id,
    (stored) => {
      if (Boolean(stored.cestinato) === cestinato) return undefined;
      const timestamp_eliminazione = cestinato ? +storeNow() : null;
      return { timestamp_modifica: stored.timestamp_modifica, cestinato, timestamp_eliminazione };
    },
    print,
  );

/**
 * Deletes an order from the trash for good if its time there is over (`isOver`). A colleague may have restored it
 * meanwhile.
 */
export const deleteFromTrash = (store: string, id: string, isOver: (order: Order) => boolean) =>
  changeOnServer(async (transaction) => {
    const record = doc(openOrdersOf(store), id);
    const order = (await transaction.get(record)).data();
    if (order?.cestinato && isOver(order)) transaction.delete(record);
  });
