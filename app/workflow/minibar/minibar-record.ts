import type { DocumentReference } from 'firebase/firestore';
import { readSoon } from '../../ground/reading';
import { asDeadline, asLine, asList, asMap, asMoment, asNumber } from '../../ground/stored';
import { type StoreRecord, storeRecord } from '../../stores/store-record';
import type { Bill, Departed, Fridge, Lot } from './minibar';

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
  partito_il?: number;
}

export const roomRecord = (room: string) => storeRecord(room) as DocumentReference<RoomRecord>;

export const readRoom = async (room: string) => (await readSoon(roomRecord(room))).data();

export const fridgeOf = (room: RoomRecord | undefined): Fridge => ({
  inventory: mapped(room?.minibar_inventory, (lots) => asList(lots).map(lotFrom)),
  bill: billOf(room),
  arrival: String(room?.checkIn ?? ''),
  guest: String(room?.guest ?? ''),
  isOccupied: room?.isCheckedIn === true,
  lastGuest: String(room?.ultimo_ospite ?? ''),
  leftAt: asMoment(room?.partito_il),
  departed: departedFrom(room),
});

export const departedFrom = (room: RoomRecord | undefined): Departed[] =>
  asList(room?.minibar_ospiti_partiti).map((stored) => {
    const { ospite, consumo } = asMap<Departed>(stored) ?? {};
    return { ospite: String(ospite ?? ''), consumo: billFrom(consumo) };
  });

export const billOf = (room: RoomRecord | undefined): Bill => billFrom(room?.minibar_consumo_attuale);

const billFrom = (stored: Bill | undefined): Bill =>
  mapped(stored, (charge) => ({
    code: String(charge?.code ?? ''),
    qty: asNumber(charge?.qty) ?? 0,
  }));

function lotFrom(stored: unknown): Lot {
  const { lotto, scadenza } = asMap<Partial<Lot>>(stored) ?? { lotto: stored };
  return { lotto: asLine(lotto) ?? '', scadenza: asDeadline(scadenza) ?? '' };
}

const mapped = <Stored, T>(map: Record<string, Stored> | undefined, change: (stored: Stored) => T) =>
  Object.fromEntries(Object.entries(map ?? {}).map(([name, stored]) => [name, change(stored)]));
