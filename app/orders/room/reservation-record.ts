import { deleteDoc, doc, updateDoc } from 'firebase/firestore';
import { readMany } from '../../ground/bulk';
import { storeNow } from '../../ground/clock';
import { follow } from '../../ground/listeners';
import { setNew } from '../../ground/new-records';
import { onceAnswered } from '../../ground/reading';
import { select } from '../../ground/selection';
import { openStore, perStore } from '../../ground/state';
import { asCount, asDeadline, asName, asWhen, asWords, settled } from '../../ground/stored';
import { inOrder } from '../../ground/text-order';
import { calendarDay } from '../../shell/dates';
import { storeCollection } from '../../stores/store-record';

interface Reservation {
  nome_cliente: string;
  /** The calendar day, YYYY-MM-DD. */
  data_prenotazione: string;
  /** HH:MM */
  ora_prenotazione: string;
  coperti: number;
  /** The table's key. Empty while no table is assigned. */
  tavolo_assegnato: string;
  telefono: string;
  note: string;
  timestamp_modifica: number;
  timestamp_creazione: number;
  stato: 'confermata';
}

export type ListedReservation = Reservation & { id: string };

type Reservations = Record<string, ListedReservation>;

/** The open store's reservations by ID. Past ones are included once the user has opened the list of all days. */
export const PRENOTAZIONI_MAP = perStore<Reservations>(() => ({}));

/**
 * Only reservations from today on have a listener. Stores keep them for years: listening to all would block a tablet
 * for half a minute whenever the orders screen opens.
 */
const upcoming = perStore(() => ({ since: '', reservations: {} as Reservations }));
const past = perStore<Reservations>(() => ({}));

function mergeReservations() {
  PRENOTAZIONI_MAP.value = { ...past.value, ...upcoming.value.reservations };
}

const byId = (found: { id: string; data: Reservation }[]): Reservations =>
  Object.fromEntries(found.map(({ id, data }) => [id, { ...data, id }]));

const reservationsOf = (store: string) =>
  storeCollection<Reservation>(store, 'prenotazioni_tavoli').withConverter(
    settled<Reservation>(
      {},
      {
        nome_cliente: asName,
        data_prenotazione: (stored) => asDeadline(stored) ?? '',
        ora_prenotazione: asName,
        coperti: asCount,
        tavolo_assegnato: asName,
        telefono: asName,
        note: asWords,
        timestamp_modifica: asWhen,
        timestamp_creazione: asWhen,
        stato: () => 'confermata',
      },
    ),
  );

/** Listens to the open store's reservations from today on. Screens subscribe with `PRENOTAZIONI_MAP.whenSet`. */
export function avviaAscoltoPrenotazioni() {
  const store = openStore();
  if (!store) return;
  const since = getOggiLocaleIso();
  const coming = select({ from: reservationsOf(store), where: [['data_prenotazione', '>=', since]] });
  follow(
    'unsubscribePrenotazioni',
    coming,
    onceAnswered(({ docs }) => {
      const reservations = byId(docs.map((found) => ({ id: found.id, data: found.data() })));
      upcoming.value = { since, reservations };
      mergeReservations();
    }),
  );
}

/** Whether the reservations have arrived. Before that, an empty list does not mean that nobody comes. */
export const areReservationsRead = () => upcoming.value.since !== '';

/** Reads all reservations: the listener leaves out past ones, and those without a day. */
export async function readEarlierReservations() {
  const store = openStore();
  if (!store) return;
  const found = await readMany({ from: reservationsOf(store) });
  if (store !== openStore()) return;
  const { since, reservations } = upcoming.value;
  // The listener misses reservations whose day is stored in another format. So keep all that it does not deliver.
  const isFollowed = ({ id, data }: (typeof found)[number]) =>
    data.data_prenotazione >= since && Object.hasOwn(reservations, id);
  past.value = byId(found.filter((one) => !isFollowed(one)));
  mergeReservations();
}

/** Today's date in the format of the stored reservations. */
export const getOggiLocaleIso = () => calendarDay();

/** Today's reservations, sorted by time, since a table may be booked twice. */
export function reservationsOfToday() {
  const today = getOggiLocaleIso();
  return Object.values(PRENOTAZIONI_MAP.value)
    .filter(({ data_prenotazione }) => data_prenotazione === today)
    .sort((one, other) => inOrder(one.ora_prenotazione, other.ora_prenotazione));
}

/** The fields of a reservation that the user enters. */
export type EnteredReservation = Omit<Reservation, 'timestamp_modifica' | 'timestamp_creazione' | 'stato'>;

export const newReservationId = (store: string) => doc(reservationsOf(store)).id;

export const addReservation = (store: string, id: string, entered: EnteredReservation) =>
  setNew(doc(reservationsOf(store), id), {
    ...entered,
    timestamp_modifica: +storeNow(),
    timestamp_creazione: +storeNow(),
    stato: 'confermata',
  });

/** Changes a reservation. Rejects if a colleague has deleted it. */
export const changeReservation = (store: string, id: string, change: Partial<EnteredReservation>) =>
  updateDoc(doc(reservationsOf(store), id), { ...change, timestamp_modifica: +storeNow() });

/** After a table was renamed, updates its reservations for today and later days. */
export function moveReservations(store: string, before: string, table: string) {
  for (const { id, tavolo_assegnato } of Object.values(upcoming.value.reservations))
    if (tavolo_assegnato === before)
      changeReservation(store, id, { tavolo_assegnato: table }).catch(console.warn);
}

export const deleteReservation = (store: string, id: string) => deleteDoc(doc(reservationsOf(store), id));
