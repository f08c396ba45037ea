import { type DocumentReference, deleteField, type UpdateData } from 'firebase/firestore';
import { companyDay, storeNow } from '../../ground/clock';
import { showKnown } from '../../ground/reading';
import { during, select } from '../../ground/selection';
import { asList, changesOf } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { endOfDay, startOfDay } from '../../shell/dates';
import { checklistsOf } from '../../workflow/checklist-record';
import type { DepartedGuest } from '../../workflow/minibar/minibar';
import {
  areSameBills,
  billOf,
  type RoomRecord,
  readRoom,
  roomRecord,
} from '../../workflow/minibar/minibar-record';
import { makesReady } from '../../workflow/room-state';

/** A room's booking. If there is none, the texts are empty. */
export interface RoomBooking {
  guest: string;
  /** Days in the company's time zone, YYYY-MM-DD. */
  checkIn: string;
  checkOut: string;
  isCheckedIn: boolean;
}

/** The room's record, with the time of its last booking change. */
interface BookedRoom extends RoomRecord {
  /** When the booking was last changed, in epoch ms. */
  updatedAt?: number;
}

const bookingOf = (room: RoomRecord | undefined): RoomBooking => ({
  guest: room?.guest ?? '',
  checkIn: room?.checkIn ?? '',
  checkOut: room?.checkOut ?? '',
  isCheckedIn: room?.isCheckedIn === true,
});

/** The booking has changed since the user opened it. */
export class ChangedMeanwhile extends Error {
  /** Whether this device has changed the booking itself: its change was saved, but the server's answer was lost. */
  constructor(readonly isOwnDoing: boolean) {
    super();
  }
}

/** The minibar bill has changed since the user saw it: the guest might leave without paying all of it. */
export class BillHasChanged extends Error {}

const isSame = (one: RoomBooking, other: RoomBooking) => !Object.keys(changesOf(one, other)).length;

/** By room: the last booking sent to the server, until it is confirmed. */
const unconfirmed = new Map<string, RoomBooking>();

/** For each room: the booking that this device saved last, and the `updatedAt` of the versions that it has replaced. */
const lastSaved = new Map<string, { booking: RoomBooking; replaced: (number | undefined)[] }>();

/** Reads a room's booking. If the cache is outdated, returns the booking that this device has saved. */
export async function readBooking(room: string): Promise<RoomBooking> {
  const record: BookedRoom | undefined = await readRoom(room);
  const own = lastSaved.get(room);
  if (own?.replaced.includes(record?.updatedAt)) return own.booking;
  lastSaved.delete(room);
  return bookingOf(record);
}

/** Passes to `tell` whether the room was cleaned today. Calls it again if the server answers late. */
export async function reportCleanedToday(room: string, tell: (isCleaned: boolean) => void) {
  const today = select({ from: checklistsOf(room), where: during(startOfDay(), endOfDay()) });
  let record: RoomRecord | undefined;
  let phases: Parameters<typeof makesReady>[0][] | undefined;
  const answer = () => record && phases && tell(phases.some((phase) => makesReady(phase, record!)));
  await Promise.all([
    readRoom(room).then((stored = {}) => {
      record = stored;
      answer();
    }),
    showKnown(today, ({ docs }) => {
      phases = docs
        .map((phase) => phase.data())
        .map((phase) => ({ ...phase, timestamp: phase.timestamp.toMillis() }));
      answer();
    }),
  ]);
}

/** Changes the booking. Throws if the stored booking or the bills differ from what the user has seen. */
async function change(
  room: string,
  seen: RoomBooking,
  booking: RoomBooking,
  fields: (booking: RoomBooking, stored: RoomRecord) => UpdateData<BookedRoom>,
  billed?: RoomRecord,
) {
  const earlier = unconfirmed.get(room);
  unconfirmed.set(room, booking);
  const before = await changeOnServer(
    async (transaction) => {
      const record = roomRecord(room) as DocumentReference<BookedRoom>;
      const stored = (await transaction.get(record)).data();
      const now = bookingOf(stored);
      if (!isSame(now, seen)) {
        for (const known of [unconfirmed, lastSaved]) known.delete(room);
        throw new ChangedMeanwhile(earlier !== undefined && isSame(now, earlier));
      }
      if (billed && !areSameBills(billed, stored)) throw new BillHasChanged();
      transaction.update(record, { ...fields(booking, stored ?? {}), updatedAt: +storeNow() });
      return stored?.updatedAt;
    },
    [room, seen, booking],
  );
  unconfirmed.delete(room);
  lastSaved.set(room, { booking, replaced: [...(lastSaved.get(room)?.replaced ?? []), before] });
}

/** Saves a booking, and whether the guest has arrived. */
export const saveBooking = (room: string, seen: RoomBooking, booking: RoomBooking) =>
  change(room, seen, booking, ({ isCheckedIn, ...entered }, stored) => {
    const now = +storeNow();
    const isNext = isNextGuest(seen, entered, stored);
    const arrives = isCheckedIn && (isNext || !seen.isCheckedIn);
    return {
      ...entered,
      ...(isCheckedIn && { isCheckedIn }),
      // Record the departure just before the next arrival. Otherwise, the room would count as empty and in need of
      // cleaning.
      ...(isNext && seen.isCheckedIn && { ultimo_ospite: seen.guest, partito_il: now - 1 }),
      ...(arrives && { arrivato_il: now }),
      ...((isNext || !isBooked(seen)) && keepPreviousBill(stored, entered.guest)),
    };
  });

const isBooked = ({ guest, checkIn }: RoomBooking) => guest !== '' || checkIn !== '';

/** Whether a changed name means a new guest, and not a correction. A new guest has a later arrival day. */
const isNextGuest = (
  seen: RoomBooking,
  { guest, checkIn }: Pick<RoomBooking, 'guest' | 'checkIn'>,
  { arrivato_il }: RoomRecord,
) =>
  seen.guest !== '' &&
  guest !== '' &&
  guest !== seen.guest &&
  ((seen.checkOut !== '' && checkIn >= seen.checkOut) ||
    (arrivato_il !== undefined && checkIn !== seen.checkIn && checkIn > companyDay(arrivato_il)));

/** If another guest follows, an existing bill is kept under the previous guest's name. */
function keepPreviousBill(room: RoomRecord, next: string): object {
  const { minibar_consumo_attuale: consumo, minibar_ospiti_partiti } = room;
  const ospite = room.guest || room.ultimo_ospite || '';
  if (!consumo || !Object.keys(billOf(room)).length || (ospite && ospite === next)) return {};
  return {
    minibar_consumo_attuale: deleteField(),
    minibar_ospiti_partiti: [...(asList(minibar_ospiti_partiti) as DepartedGuest[]), { ospite, consumo }],
  };
}

const NO_BOOKING: RoomBooking = { guest: '', checkIn: '', checkOut: '', isCheckedIn: false };

const deletedFields = () => ({
  guest: deleteField(),
  checkIn: deleteField(),
  checkOut: deleteField(),
  isCheckedIn: deleteField(),
});

/** Ends a stay, and deletes all minibar bills of the room: the user has seen them. */
export const checkOut = (room: string, seen: RoomBooking, billed: RoomRecord) =>
  change(
    room,
    seen,
    NO_BOOKING,
    () => ({
      ...deletedFields(),
      minibar_consumo_attuale: deleteField(),
      minibar_ospiti_partiti: deleteField(),
      ultimo_ospite: seen.guest,
      partito_il: +storeNow(),
    }),
    billed,
  );

/**
 * Shortest real stay, in ms. A booking that is cancelled sooner after the check-in was a mistake, such as a wrong room.
 */
const MIN_STAY = 15 * 60_000;

/** Cancels a booking. The minibar bill remains. */
export const cancelBooking = (room: string, seen: RoomBooking) =>
  change(room, seen, NO_BOOKING, (_, { arrivato_il = 0 }) => {
    const now = +storeNow();
    const hasStayed = seen.isCheckedIn && now - arrivato_il > MIN_STAY;
    return { ...deletedFields(), ...(hasStayed && { ultimo_ospite: seen.guest, partito_il: now }) };
  });
