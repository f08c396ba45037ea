import { type DocumentReference, deleteField, type UpdateData } from 'firebase/firestore';
import { companyDay, storeNow } from '../../ground/clock';
import { showKnown } from '../../ground/reading';
import { during, select } from '../../ground/selection';
import { asList, changesOf } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { endOfDay, startOfDay } from '../../shell/dates';
import { checklistsOf } from '../../workflow/checklist-record';
import type { Departed } from '../../workflow/minibar/minibar';
import {
  areSameBills,
  billOf,
  type RoomRecord,
  readRoom,
  roomRecord,
} from '../../workflow/minibar/minibar-record';
import { makesReady } from '../../workflow/room-state';

/** How a room is booked; texts are empty where nothing is. */
export interface RoomBooking {
  guest: string;
  /** Local days, YYYY-MM-DD. */
  checkIn: string;
  checkOut: string;
  isCheckedIn: boolean;
}

/** A room's record also says when its booking was changed last. */
interface BookedRoom extends RoomRecord {
  /** Epoch milliseconds. */
  updatedAt?: number;
}

const bookingOf = (room: RoomRecord | undefined): RoomBooking => ({
  guest: room?.guest ?? '',
  checkIn: room?.checkIn ?? '',
  checkOut: room?.checkOut ?? '',
  isCheckedIn: room?.isCheckedIn === true,
});

/** The booking is no longer the one that somebody had before them when they changed it. */
export class ChangedMeanwhile extends Error {
  /** It is what this device has asked for itself, without hearing that it arrived. */
  constructor(readonly isOwnDoing: boolean) {
    super();
  }
}

/** The guest has taken more from the minibar than whoever lets him go has seen: nobody would ask him for it. */
export class BillHasChanged extends Error {}

const isSame = (one: RoomBooking, other: RoomBooking) => !Object.keys(changesOf(one, other)).length;

/** What was asked for in a room and has got no answer yet. */
const wanted = new Map<string, RoomBooking>();

/** The booking that this device has made last in a room, and when those that it has replaced were made. */
const changed = new Map<string, { booking: RoomBooking; replaced: (number | undefined)[] }>();

/** The booking of a room. The device may still remember the one that was just changed here: that one is over. */
export async function readBooking(room: string): Promise<RoomBooking> {
  const record: BookedRoom | undefined = await readRoom(room);
  const own = changed.get(room);
  if (own?.replaced.includes(record?.updatedAt)) return own.booking;
  changed.delete(room);
  return bookingOf(record);
}

/** Tells whether a room was cleaned today, and once more when a slow server knows it otherwise. */
export async function tellCleanedToday(room: string, tell: (isCleaned: boolean) => void) {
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

/** Changes what has been seen, and nothing that a colleague has entered since. */
async function change(
  room: string,
  seen: RoomBooking,
  booking: RoomBooking,
  fields: (booking: RoomBooking, stored: RoomRecord) => UpdateData<BookedRoom>,
  billed?: RoomRecord,
) {
  const earlier = wanted.get(room);
  wanted.set(room, booking);
  const before = await changeOnServer(
    async (transaction) => {
      const record = roomRecord(room) as DocumentReference<BookedRoom>;
      const stored = (await transaction.get(record)).data();
      const now = bookingOf(stored);
      if (!isSame(now, seen)) {
        for (const known of [wanted, changed]) known.delete(room);
        throw new ChangedMeanwhile(earlier !== undefined && isSame(now, earlier));
      }
      if (billed && !areSameBills(billed, stored)) throw new BillHasChanged();
      transaction.update(record, { ...fields(booking, stored ?? {}), updatedAt: +storeNow() });
      return stored?.updatedAt;
    },
    [room, seen, booking],
  );
  wanted.delete(room);
  changed.set(room, { booking, replaced: [...(changed.get(room)?.replaced ?? []), before] });
}

/** Saves who has booked a room and for when, and with it whether they have arrived. */
export const saveBooking = (room: string, seen: RoomBooking, booking: RoomBooking) =>
  change(room, seen, booking, ({ isCheckedIn, ...entered }, stored) => {
    const now = +storeNow();
    const isNext = isNextGuest(seen, entered, stored);
    const arrives = isCheckedIn && (isNext || !seen.isCheckedIn);
    return {
      ...entered,
      ...(isCheckedIn && { isCheckedIn }),
      // Before the next one came: who has left since his arrival leaves a room that is empty, and to be cleaned.
      ...(isNext && seen.isCheckedIn && { ultimo_ospite: seen.guest, partito_il: now - 1 }),
      ...(arrives && { arrivato_il: now }),
      ...((isNext || !isBooked(seen)) && billLeftBehind(stored, entered.guest)),
    };
  });

const isBooked = ({ guest, checkIn }: RoomBooking) => guest !== '' || checkIn !== '';

/**
 * Somebody else who arrives once the guest was to leave, or on another day after he came, is no correction: that one has left without
 * being checked out.
 */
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

/** A bill that is there before its guest is somebody else's, who was not checked out: it stays under that name. */
function billLeftBehind(room: RoomRecord, next: string): object {
  const { minibar_consumo_attuale: consumo, minibar_ospiti_partiti } = room;
  const ospite = room.guest || room.ultimo_ospite || '';
  if (!consumo || !Object.keys(billOf(room)).length || (ospite && ospite === next)) return {};
  return {
    minibar_consumo_attuale: deleteField(),
    minibar_ospiti_partiti: [...(asList(minibar_ospiti_partiti) as Departed[]), { ospite, consumo }],
  };
}

const NOBODY: RoomBooking = { guest: '', checkIn: '', checkOut: '', isCheckedIn: false };

const nobody = () => ({
  guest: deleteField(),
  checkIn: deleteField(),
  checkOut: deleteField(),
  isCheckedIn: deleteField(),
});

/**
 * Ends a stay, and with it the bills that somebody has seen in the room's record: the next guest begins with an empty one. What is
 * still found in the room is this one's.
 */
export const checkOut = (room: string, seen: RoomBooking, billed: RoomRecord) =>
  change(
    room,
    seen,
    NOBODY,
    () => ({
      ...nobody(),
      minibar_consumo_attuale: deleteField(),
      minibar_ospiti_partiti: deleteField(),
      ultimo_ospite: seen.guest,
      partito_il: +storeNow(),
    }),
    billed,
  );

/** Who is cancelled so soon after he was checked in has not stayed: it was the wrong room, or the wrong day. */
const A_MISTAKE = 15 * 60_000;

/** Cancels a booking. What has been taken from the minibar is still owed. */
export const cancelBooking = (room: string, seen: RoomBooking) =>
  change(room, seen, NOBODY, (_, { arrivato_il = 0 }) => {
    const now = +storeNow();
    const hasStayed = seen.isCheckedIn && now - arrivato_il > A_MISTAKE;
    return { ...nobody(), ...(hasStayed && { ultimo_ospite: seen.guest, partito_il: now }) };
  });
