import { type DocumentReference, deleteField, type UpdateData } from 'firebase/firestore';
import { asLine, changesOf } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { type RoomRecord, roomRecord } from '../../workflow/minibar/minibar-record';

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

export const bookingOf = (room: RoomRecord | undefined): RoomBooking => ({
  guest: asLine(room?.guest) ?? '',
  checkIn: asLine(room?.checkIn) ?? '',
  checkOut: asLine(room?.checkOut) ?? '',
  isCheckedIn: room?.isCheckedIn === true,
});

/** The booking is no longer the one that somebody had before them when they changed it. */
export class ChangedMeanwhile extends Error {}

/** Changes what has been seen, and nothing that a colleague has entered since. */
const change = (room: string, seen: RoomBooking, fields: UpdateData<BookedRoom>) =>
  changeOnServer(async (transaction) => {
    const record = roomRecord(room) as DocumentReference<BookedRoom>;
    const stored = bookingOf((await transaction.get(record)).data());
    if (Object.keys(changesOf(stored, seen)).length) throw new ChangedMeanwhile();
    transaction.update(record, { ...fields, updatedAt: Date.now() });
  });

export const saveBooking = (room: string, seen: RoomBooking, booking: Omit<RoomBooking, 'isCheckedIn'>) =>
  change(room, seen, booking);

export const checkIn = (room: string, seen: RoomBooking) => change(room, seen, { isCheckedIn: true });

const nobody = () => ({
  guest: deleteField(),
  checkIn: deleteField(),
  checkOut: deleteField(),
  isCheckedIn: deleteField(),
});

/** Ends a stay: the next guest begins with an empty bill. */
export const checkOut = (room: string, seen: RoomBooking) =>
  change(room, seen, { ...nobody(), minibar_consumo_attuale: deleteField() });

/** Cancels a booking. What has been taken from the minibar is still owed. */
export const cancelBooking = (room: string, seen: RoomBooking) => change(room, seen, nobody());
