import { follow } from '../../ground/listeners';
import { readSoon } from '../../ground/reading';
import { openStore, perStore } from '../../ground/state';
import { asEntries, asLine, asMap, asName, asNumber, changeable } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { storeConfig } from '../../stores/store-record';

/** A dining room and its tables, in the order in which the map shows them. */
export interface Room {
  nome: string;
  tavoli: string[];
}

interface StoredRooms {
  sale: Room[];
}

/** The rooms of the open store, and whether they have been read: before that nobody can say that there are none. */
export const CONFIG_SALE = perStore<Room[]>(() => []);
export const areRoomsRead = perStore(() => false);

const roomsOf = (store: string) => storeConfig<StoredRooms>(store, 'comande_sale');

/** Follows the rooms of the open store. */
export function followRooms() {
  const store = openStore();
  if (!store) return;
  follow('unsubscribeSale', roomsOf(store), (stored) => {
    areRoomsRead.value = true;
    CONFIG_SALE.value = roomsFrom(stored.data()?.sale);
  });
}

/** The rooms of the open store, also while they are still on their way to a screen that has just been opened. */
export const knownRooms = async (store: string): Promise<Room[]> =>
  areRoomsRead.value ? CONFIG_SALE.value : roomsFrom((await readSoon(roomsOf(store))).data()?.sale);

export const roomsFrom = (stored: unknown): Room[] => asEntries(stored, roomFrom);

function roomFrom(stored: unknown): Room | undefined {
  const room = asMap<Partial<Room>>(stored);
  return room && { ...room, nome: asName(room.nome), tavoli: tablesFrom(room.tavoli) };
}

/** Older rooms hold the number of their tables, which are named from 1 on. */
const tablesFrom = (stored: unknown): string[] =>
  typeof stored === 'object' ? asEntries(stored, asLine) : numbered(asNumber(stored) ?? 0);

export const numbered = (count: number) =>
  Array.from({ length: Math.min(count, MOST_TABLES) }, (_, table) => String(table + 1));

const MOST_TABLES = 500;

/** Changes the rooms of a store as the server has them now. */
export const changeRooms = (store: string, change: (rooms: Room[]) => Room[], asked?: unknown) =>
  changeOnServer(async (transaction) => {
    const record = roomsOf(store);
    const { entries, storedAs } = changeable((await transaction.get(record)).data()?.sale, roomFrom);
    transaction.set(record, { sale: storedAs(change(entries)) }, { merge: true });
  }, asked && [store, asked]);
