import type { DocumentReference } from 'firebase/firestore';
import { companyDay, storeNow } from '../../ground/clock';
import { readSoon } from '../../ground/reading';
import { asDeadline, asLine, asList, asMap, asMeasure, asName, isUnknown } from '../../ground/stored';
import { type StoreRecord, storeRecord } from '../../stores/store-record';
import { isReadySinceLeft, isStillAsLeft, recentRecords } from '../recent-records';
import type { Bill, Charge, DepartedGuest, Fridge, Lot } from './minibar';

/** A hotel room is a store whose record also holds its minibar. When the guest checks out, the bill is deleted. */
export interface RoomRecord extends StoreRecord {
  /** The pieces in the fridge by product name, with their batch numbers and expiry dates. */
  minibar_inventory?: Record<string, Lot[]>;
  /** What the current guest has taken so far. */
  minibar_consumo_attuale?: Bill;
  /** Unpaid bills of earlier guests, such as for a piece found missing after the check-out. */
  minibar_ospiti_partiti?: DepartedGuest[];
  /** The name of the guest who left last. */
  ultimo_ospite?: string;
}

export const roomRecord = (room: string) => storeRecord(room) as DocumentReference<RoomRecord>;

export const readRoom = async (room: string) => (await readSoon(roomRecord(room))).data();

/** A room's minibar, and who pays for the pieces that were missing when the user looked (`seenAt`). */
export const fridgeOf = (
  room: RoomRecord | undefined,
  seenAt = +storeNow(),
  records = recentRecords.value,
): Fridge => ({
  inventory: mapped(room?.minibar_inventory, (lots) => asList(lots).map(lotFrom)),
  bill: billOf(room),
  seenAt,
  departedPayer: wasTakenByDeparted(room, seenAt, records) ? String(room?.ultimo_ospite ?? '') : undefined,
  leftAt: room?.partito_il,
  departed: departedGuestsOf(room),
});

/**
 * Whether the last guest who has left pays for a minibar item that was missing at `moment`. This depends on the next
 * guest's arrival, and on whether the room was cleaned.
 */
const wasTakenByDeparted = (room: RoomRecord = {}, moment: number, records: typeof recentRecords.value) =>
  room.partito_il !== undefined &&
  (room.isCheckedIn && (room.arrivato_il ?? 0) <= moment
    ? isStillAsLeft(room, moment, records)
    : !room.checkIn || companyDay(moment) <= room.checkIn || !isReadySinceLeft(room, moment, records));

export const departedGuestsOf = (room: RoomRecord | undefined): DepartedGuest[] =>
  asList(room?.minibar_ospiti_partiti).map((stored) => {
    const { ospite, consumo } = asMap<DepartedGuest>(stored) ?? {};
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

/**
 * The charged quantity as stored and shown. If the stored text is not a number, such as "two", one more piece makes it
 * "two + 1".
 */
export const quantityOf = ({ qty, unread }: Charge) =>
  unread === undefined ? qty : qty ? `${unread} + ${qty}` : unread;

/** Whether a room's minibar bills are still those that the user has seen. */
export function areSameBills(room: RoomRecord | undefined, now: RoomRecord | undefined) {
  const [seen, stored] = [room, now].map((one) => [
    billOf(one),
    ...departedGuestsOf(one).map(({ consumo }) => consumo),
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

/**
 * Returns the minibar bills to store in a room's record, for the current guest and for those who have left. Charges
 * that did not change stay exactly as stored.
 */
export function billsAfter(
  room: RoomRecord | undefined,
  before: Fridge,
  { bill, departed }: Required<Pick<Fridge, 'bill' | 'departed'>>,
) {
  const guests = asList(room?.minibar_ospiti_partiti);
  const storedGuest = (guest: DepartedGuest) => {
    const place = before.departed?.indexOf(guest) ?? -1;
    return place < 0 ? { ...guest, consumo: storedCharges(guest.consumo, {}) } : guests[place];
  };
  return {
    minibar_consumo_attuale: storedCharges(bill, before.bill, room?.minibar_consumo_attuale) as Bill,
    ...(departed.length && { minibar_ospiti_partiti: departed.map(storedGuest) as DepartedGuest[] }),
  };
}

function lotFrom(stored: unknown): Lot {
  const { lotto, scadenza } = asMap<Partial<Lot>>(stored) ?? { lotto: stored };
  return { lotto: asName(lotto), scadenza: asDeadline(scadenza) ?? '' };
}

const mapped = <Stored, T>(map: Record<string, Stored> | undefined, change: (stored: Stored) => T) =>
  Object.fromEntries(Object.entries(map ?? {}).map(([name, stored]) => [name, change(stored)]));
