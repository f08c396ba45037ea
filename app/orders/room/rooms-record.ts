import { follow } from '../../ground/listeners';
import { readSoon } from '../../ground/reading';
import { openStore, perStore } from '../../ground/state';
import { asEntries, asLine, asMap, asName, asNumber, changeable } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { storeConfig } from '../../stores/store-record';

/** A dining room, with its tables in the order of the map. */
export interface Room {
  nome: string;
  tavoli: string[];
}

interface StoredRooms {
  sale: Room[];
}

/** The dining rooms of the open store. Until `areRoomsRead`, an empty list does not mean that there are none. */
export const CONFIG_SALE = perStore<Room[]>(() => []);
export const areRoomsRead = perStore(() => false);

const roomsOf = (store: string) => storeConfig<StoredRooms>(store, 'comande_sale');

export function followRooms() {
  const store = openStore();
  if (!store) return;
  follow('unsubscribeSale', roomsOf(store), (stored) => {
    areRoomsRead.value = true;
    CONFIG_SALE.value = roomsFrom(stored.data()?.sale);
  });
}

/** The dining rooms of the open store. If the listener has not received them yet, they are read directly. */
export const knownRooms = async (store: string): Promise<Room[]> =>
  areRoomsRead.value ? CONFIG_SALE.value : roomsFrom((await readSoon(roomsOf(store))).data()?.sale);

export const roomsFrom = (stored: unknown): Room[] => asEntries(stored, roomFrom);

function roomFrom(stored: unknown): Room | undefined {
  const room = asMap<Partial<Room>>(stored);
  return room && { ...room, nome: asName(room.nome), tavoli: tablesFrom(room.tavoli) };
}

/** Older dining rooms store only how many tables they have. The tables are then named 1, 2, 3... */
const tablesFrom = (stored: unknown): string[] =>
  typeof stored === 'object' ? asEntries(stored, asLine) : numbered(asNumber(stored) ?? 0);

export const numbered = (count: number) =>
  Array.from({ length: Math.min(count, MAX_TABLES) }, (_, table) => String(table + 1));

const MAX_TABLES = 500;

/** Applies a change to the dining rooms that are currently stored on the server. */
export const changeRooms = (store: string, change: (rooms: Room[]) => Room[], asked?: unknown) =>
  changeOnServer(async (transaction) => {
    const record = roomsOf(store);
    const { entries, storedAs } = changeable((await transaction.get(record)).data()?.sale, roomFrom);
    transaction.set(record, { sale: storedAs(change(entries)) }, { merge: true });
  }, asked && [store, asked]);
