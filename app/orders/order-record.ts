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
import { isUndecided } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { storeCollection } from '../stores/store-record';
import { sellingDay } from '../workflow/working-day';

/** Every open order of the open store under its table key. Those in the takeaway's trash are among them. */
export const COMANDE_ATTIVE_MAP = perStore<Record<string, OpenOrder>>(() => ({}));

/** Before they have been read, no table may look free. */
export const areOrdersRead = perStore(() => false);

/** Why some may be missing: the server refuses them, or has not been heard and this device remembers none. */
export const ordersTrouble = perStore<'refused' | 'unheard' | undefined>(() => undefined);

export const openOrdersOf = (store: string): CollectionReference<Order> =>
  storeCollection<Order>(store, 'comande_attive').withConverter(readAs(orderFrom));

const openOrdersIn = (store: string) =>
  select({
    from: openOrdersOf(store),
    where: [['stato', 'in', ['in_attesa', 'in_preparazione', 'pronto']]],
  });

/** After so long without a word, whoever waits for the orders is told what to do. */
const LONGEST_SILENCE = 5000;

/** So soon after what this device remembers comes what has changed while it did not look. */
const CATCHING_UP = 2000;

/** The orders as the feed has brought them. Only what changes is read anew. */
let fed = new Map<string, OpenOrder>();

interface Ahead {
  /** None of an order that is closed. */
  order?: OpenOrder;
  since: number;
  /** Whether more of it is on its way: the feed, which brings a part, would take the rest off the screen meanwhile. */
  isHeld?: boolean;
}

/** What has been changed here, until the feed brings it. */
const ahead = new Map<string, Ahead>();

/** What the feed has not brought by then, it never will: a colleague has closed the order meanwhile. */
const LONGEST_AHEAD = 15_000;

/** An order that has become new or different, and how the feed had it before. */
export interface Change {
  order: OpenOrder;
  before?: OpenOrder;
}

/** Follows the open orders of a store, and tells what has changed while it did. */
export function followOpenOrders(store: string, show: (changes: Change[]) => void, failed: () => void) {
  let isNewFrom = Number.POSITIVE_INFINITY;
  fed.clear();
  ahead.clear();
  setTimeout(() => {
    if (store === openStore() && !areOrdersRead.value) ordersTrouble.value ??= 'unheard';
  }, LONGEST_SILENCE);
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
        .map(({ doc }): Change => ({ order: withId(doc), before: fed.get(doc.id) }));
      const changed = new Map(changes.map(({ order }) => [order.id, order]));
      fed = new Map(found.docs.map(({ id }) => [id, changed.get(id) ?? fed.get(id)!]));

      const now = performance.now();
      const { fromCache } = found.metadata;
      for (const { doc, type } of news)
        if (type === 'removed' || !ahead.get(doc.id)?.isHeld) ahead.delete(doc.id);
      for (const [id, { since }] of ahead) if (!fromCache && now - since > LONGEST_AHEAD) ahead.delete(id);
      show(now < isNewFrom ? [] : changes);
      isNewFrom = Math.min(isNewFrom, fromCache ? now + CATCHING_UP : 0);
      areOrdersRead.value = true;
      draw();
    },
    () => {
      ordersTrouble.value = 'refused';
      failed();
    },
  );
}

/** Whether the server gives the orders again. What the device remembers is no sign of that. */
export async function areOrdersBack(store: string): Promise<boolean> {
  const isBack = await readOnServer(openOrdersIn(store)).then(
    () => true,
    () => false,
  );
  if (isBack && store === openStore()) ordersTrouble.value = undefined;
  return isBack;
}

function draw() {
  const ids = new Set([...fed.keys(), ...ahead.keys()]);
  const orders = [...ids].map((id) => (ahead.get(id) ?? { order: fed.get(id) }).order);
  COMANDE_ATTIVE_MAP.value = ordersByKey(orders.filter((order) => order !== undefined));
}

/**
 * Lets the screens follow a tap before the database does, which brings what has become of it. Without an order, it is
 * closed. The returned function takes it back, unless something newer is shown by then.
 */
export function showAtOnce(id: string, order?: OpenOrder, isHeld = false) {
  const change: Ahead = { order, since: performance.now(), isHeld };
  ahead.set(id, change);
  draw();
  return () => {
    if (ahead.get(id) !== change) return;
    ahead.delete(id);
    draw();
  };
}

/** Ends what `showAtOnce` has held. The feed counts again, and may have brought the order as it is now, or a newer one. */
export function followAgain(id: string) {
  const shown = ahead.get(id);
  if (!shown?.order) return;
  shown.isHeld = false;
  if ((fed.get(id)?.timestamp_modifica ?? 0) < shown.order.timestamp_modifica) return;
  ahead.delete(id);
  draw();
}

/**
 * Shows what a change on the server has made of an order, which the feed brings a moment later: whoever opens the table
 * again at once must not find it as it was. What has come up here since the change was begun is newer, and stays.
 */
export async function showWhenStored<T extends { id: string; order?: OpenOrder }>(
  store: string,
  change: Promise<T>,
): Promise<T> {
  const before = COMANDE_ATTIVE_MAP.value;
  const stored = await change.catch((error) => {
    // The late answer of an earlier try may have brought it back.
    if (error instanceof OrderIsClosed && store === openStore() && ahead.delete(error.order)) draw();
    throw error;
  });
  const shown = openOrder(stored.id);
  const isAsBefore = orderIn(before, stored.id) === shown;
  // Of a try whose answer was lost, it tells how the order was then: guests may have ordered since.
  const isOutdated = shown && stored.order && stored.order.timestamp_modifica < shown.timestamp_modifica;
  if (store === openStore() && isAsBefore && !isOutdated) showAtOnce(stored.id, stored.order);
  return stored;
}

/**
 * The open orders by table key. Two customers may have the same name at the same time: the later document keeps the
 * key, and the earlier stays in the map under the key and its own identifier.
 */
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

/** The open order with this identifier. Its key may have changed since: a takeaway's name and time are part of it. */
export const openOrder = (id: string | null | undefined) => orderIn(COMANDE_ATTIVE_MAP.value, id);

const orderIn = (orders: Record<string, OpenOrder>, id: string | null | undefined) =>
  id ? Object.values(orders).find((order) => order.id === id) : undefined;

/** Somebody has closed the order meanwhile: whoever wanted to change it reads why that failed. */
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

/** Seconds between the questions what has become of a change without an answer: the network may take its time. */
const QUESTIONS = [0, 5, 10, 30, 60, 120, 300];

/** Which try of a change has arrived in the end, if any did while its store was open. */
export async function arrivedInTheEnd(store: string, mark: string): Promise<number | undefined> {
  for (const seconds of QUESTIONS) {
    await pause(1000 * seconds);
    if (store !== openStore()) return;
    const arrived = await readArrivedAttempt(mark).catch(console.warn);
    if (arrived !== undefined) return arrived;
  }
}

/**
 * A table that was never freed last night may be tidied up in the morning: its dishes ticked off, its bill noted as paid. That makes its
 * order no younger, or those who sit there today would find it on their phones. A banquet that was entered this morning is cooked tonight.
 */
function changedAt(order: Order) {
  const [now, before] = [+storeNow(), order.timestamp_modifica];
  const isLastNights = isForgotten(order, now) && sellingDay(before) < sellingDay(now);
  return isLastNights && !isTakeaway(order) ? before : now;
}

/**
 * Changes an open order as the server has it now: a dish that a colleague or a guest adds at this moment stays. `change`
 * says which fields get another value; none, and nothing is written. What is no news to the kitchen leaves the time of
 * the last change as it was.
 *
 * `print` tells a kitchen that works from paper what has changed, also where the answer is lost: all screens say by then that it
 * knows.
 */
export async function changeOrder(
  store: string,
  id: string,
  change: (order: Order) => UpdateData<Order> | Partial<Order> | undefined,
  print?: Print,
) {
  const tries: OpenOrder[] = [];
  let mark: string | undefined;
  const changed = changeOnServer(async (transaction, name) => {
    const record = doc(openOrdersOf(store), id);
    const stored = (await transaction.get(record)).data();
    if (!stored) throw new OrderIsClosed(id);
    const changes = change(stored);
    const fields = changes && { timestamp_modifica: changedAt(stored), ...changes };
    const order = { ...stored, ...fields, id } as OpenOrder;
    if (fields) {
      transaction.update(record, fields);
      tries.push(order);
      mark = name;
    }
    return { id, order };
  });
  try {
    const stored = await showWhenStored(store, changed);
    if (tries.includes(stored.order)) print?.(stored.order);
    return stored;
  } catch (error) {
    if (print && mark && isUndecided(error))
      arrivedInTheEnd(store, mark).then((arrived) => arrived !== undefined && print(tries[arrived]!));
    throw error;
  }
}

/** Marks all that is ready as picked up: the dishes, and the courses that the stations have finished. */
export async function collectAll(store: string, order: OpenOrder) {
  const takeBack = showAtOnce(order.id, { ...order, ...asCollected(order) });
  try {
    await changeOrder(store, order.id, asCollected);
  } catch (error) {
    takeBack();
    throw error;
  }
}

/** Ends the call of a guest, also where the network is gone for a moment. */
export function answerGuest(store: string, order: OpenOrder) {
  showAtOnce(order.id, { ...order, richiesta_cliente: null });
  return updateDoc(doc(openOrdersOf(store), order.id), {
    richiesta_cliente: null,
    timestamp_modifica: changedAt(order),
  });
}

/** Names the open order of a table, so that two who order there at the same moment write one order. */
export interface TableRecord {
  comanda: string;
  /** The last sendings of guests, who look here when an answer was lost. */
  invii?: string[];
}

/** Read and written in the transaction that creates the order. */
export const tableRecord = (store: string, table: Pick<Order, 'sala' | 'tavolo'>) =>
  doc(
    storeCollection<TableRecord>(store, 'tavoli_aperti'),
    tableRecordName(table),
  ) as DocumentReference<TableRecord>;

/** Takes an order off the boards. It can be brought back for a day. */
export const binOrder = (store: string, id: string, print: Print) => moveOrder(store, id, true, print);

export const restoreOrder = (store: string, id: string, print: Print) => moveOrder(store, id, false, print);

/** Into the trash or out of it, unless a colleague has moved it there before. */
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

/** Deletes an order for good, unless a colleague has brought it back meanwhile. */
export const deleteBinned = (store: string, id: string, isOver: (order: Order) => boolean) =>
  changeOnServer(async (transaction) => {
    const record = doc(openOrdersOf(store), id);
    const order = (await transaction.get(record)).data();
    if (order?.cestinato && isOver(order)) transaction.delete(record);
  });
