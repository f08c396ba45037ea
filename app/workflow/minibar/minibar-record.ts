import type { DocumentReference } from 'firebase/firestore';
import { companyDay, storeNow } from '../../ground/clock';
import { readSoon } from '../../ground/reading';
import { asDeadline, asLine, asList, asMap, asMeasure, asName, isUnknown } from '../../ground/stored';
import { type StoreRecord, storeRecord } from '../../stores/store-record';
import { isReadySinceLeft, isStillAsLeft, recentRecords } from '../recent-records';
import type { Bill, Charge, Departed, Fridge, Lot } from './minibar';

/** A room is a store, whose record also keeps its minibar. Checking out deletes the bill. */
export interface RoomRecord extends StoreRecord {
  /** The lots in the fridge, by the names of the products. */
  minibar_inventory?: Record<string, Lot[]>;
  /** What the guest has taken so far. */
  minibar_consumo_attuale?: Bill;
  /** What was found after a guest had checked out. */
  minibar_ospiti_partiti?: Departed[];
  /** Who checked out last. */
  ultimo_ospite?: string;
}

export const roomRecord = (room: string) => storeRecord(room) as DocumentReference<RoomRecord>;

export const readRoom = async (room: string) => (await readSoon(roomRecord(room))).data();

/** A room's minibar, and whose it was when somebody looked at it. */
export const fridgeOf = (
  room: RoomRecord | undefined,
  seenAt = +storeNow(),
  records = recentRecords.value,
): Fridge => ({
  inventory: mapped(room?.minibar_inventory, (lots) => asList(lots).map(lotFrom)),
  bill: billOf(room),
  seenAt,
  departedPayer: isOfDeparted(room, seenAt, records) ? String(room?.ultimo_ospite ?? '') : undefined,
  leftAt: room?.partito_il,
  departed: departedFrom(room),
});

/**
 * Whether what was missing at a moment was taken by who has left: the next guest had not come, or nobody had seen to the room. One whom
 * nobody had checked in by then has come by the day after his arrival.
 */
const isOfDeparted = (room: RoomRecord = {}, moment: number, records: typeof recentRecords.value) =>
  room.partito_il !== undefined &&
  (room.isCheckedIn && (room.arrivato_il ?? 0) <= moment
    ? isStillAsLeft(room, moment, records)
    : !room.checkIn || companyDay(moment) <= room.checkIn || !isReadySinceLeft(room, moment, records));

export const departedFrom = (room: RoomRecord | undefined): Departed[] =>
  asList(room?.minibar_ospiti_partiti).map((stored) => {
    const { ospite, consumo } = asMap<Departed>(stored) ?? {};
    return { ospite: String(ospite ?? ''), consumo: billFrom(consumo) };
  });

export const billOf = (room: RoomRecord | undefined): Bill => billFrom(room?.minibar_consumo_attuale);

const billFrom = (stored: Bill | undefined): Bill => mapped(stored, chargeFrom);

function chargeFrom(stored: unknown): Charge {
  const { code, qty } = asMap<Partial<Charge>>(stored) ?? { qty: stored };
  const charge = { code: asName(code), qty: asMeasure(qty) ?? 0 };
  if (!isUnknown(charge.qty)) return charge;
  const [, unread, more] = /^(.*) \+ (\d+)$/s.exec(asLine(qty) ?? '?') ?? [];
  return { ...charge, qty: Number(more ?? 0), unread: unread ?? asLine(qty) ?? '?' };
}

/** How many pieces are charged, as it is stored and shown: "due + 1" where nobody can read the first number. */
export const quantityOf = ({ qty, unread }: Charge) =>
  unread === undefined ? qty : qty ? `${unread} + ${qty}` : unread;

/** Whether somebody who has seen the bills of a room as they were knows what they charge now. */
export function areSameBills(room: RoomRecord | undefined, now: RoomRecord | undefined) {
  const [seen, stored] = [room, now].map((one) => [
    billOf(one),
    ...departedFrom(one).map(({ consumo }) => consumo),
  ]);
  return seen!.length === stored!.length && seen!.every((bill, place) => isSameBill(bill, stored![place]!));
}

const isSameBill = (one: Bill, other: Bill) =>
  [...new Set([...Object.keys(one), ...Object.keys(other)])].every(
    (name) =>
      Object.hasOwn(one, name) &&
      Object.hasOwn(other, name) &&
      quantityOf(one[name]!) === quantityOf(other[name]!),
  );

const storedCharges = (bill: Bill, before: Bill, stored?: Record<string, unknown> | null) =>
  Object.fromEntries(
    Object.entries(bill).map(([name, charge]) => [
      name,
      charge === before[name]
        ? stored![name]
        : { ...asMap(stored?.[name]), code: charge.code, qty: quantityOf(charge) },
    ]),
  );

/** What the record of a room says of its bills after a change. A charge that was left alone stays as it is stored. */
export function billsAfter(
  room: RoomRecord | undefined,
  before: Fridge,
  { bill, departed }: Required<Pick<Fridge, 'bill' | 'departed'>>,
) {
  const guests = asList(room?.minibar_ospiti_partiti);
  const storedGuest = (guest: Departed) => {
    const place = before.departed?.indexOf(guest) ?? -1;
    return place < 0 ? { ...guest, consumo: storedCharges(guest.consumo, {}) } : guests[place];
  };
  return {
    minibar_consumo_attuale: storedCharges(bill, before.bill, room?.minibar_consumo_attuale) as Bill,
    ...(departed.length && { minibar_ospiti_partiti: departed.map(storedGuest) as Departed[] }),
  };
}

function lotFrom(stored: unknown): Lot {
  const { lotto, scadenza } = asMap<Partial<Lot>>(stored) ?? { lotto: stored };
  return { lotto: asName(lotto), scadenza: asDeadline(scadenza) ?? '' };
}

const mapped = <Stored, T>(map: Record<string, Stored> | undefined, change: (stored: Stored) => T) =>
  Object.fromEntries(Object.entries(map ?? {}).map(([name, stored]) => [name, change(stored)]));
