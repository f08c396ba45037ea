import { doc, serverTimestamp } from 'firebase/firestore';
import type { ModuleMap, StoreType } from '../ground/state';
import { changeOnServer } from '../ground/writing';
import type { Checklists } from '../workflow/checks-record';
import { DEFAULT_SCHEDULE, type PhaseEntry, type Schedule } from '../workflow/schedule-record';
import { attemptAt, clearRemains, isNameFree, isStillFree } from './new-name-record';
import { storeCollection, storeConfig, storeRecord } from './store-record';

/** What a new store of one kind begins with. */
interface FirstRecords {
  modules: ModuleMap;
  schedule: Schedule;
  checklists: Checklists;
  /** The load compartment of a vehicle: its equipment from the first day. */
  compartment?: string;
}

const phase = (start: number, end: number, active = true): PhaseEntry => ({ active, start, end });

const FIRST_RECORDS: Record<StoreType, FirstRecords> = {
  fisso: {
    modules: { merci: false, macchinari: true, prodotti: false },
    schedule: DEFAULT_SCHEDULE,
    checklists: { APERTURA: [], TURNO: [], CHIUSURA: [] },
  },
  mobile: {
    modules: { merci: false, macchinari: true, prodotti: false },
    schedule: {
      INIZIO_CORSA: phase(0, 23),
      SOSTA: phase(0, 23),
      DESTINAZIONE: phase(0, 23),
      FINE_CORSA: phase(0, 23),
    },
    checklists: {
      INIZIO_CORSA: [
        { text: 'Controllo Temperatura Vano', type: 'temp_control' },
        { text: 'Mezzo pulito', type: 'standard' },
      ],
      SOSTA: [],
      DESTINAZIONE: [{ text: 'Controllo Temperatura Consegna', type: 'temp_control' }],
      FINE_CORSA: [{ text: 'Vano vuoto e pulito', type: 'standard' }],
    },
    compartment: 'Vano Carico',
  },
  rooms: {
    modules: { merci: false, macchinari: false, prodotti: true, hotel_housekeeping: true },
    schedule: {
      daily_mode: true,
      daily_h24: true,
      daily_start: 0,
      daily_end: 23,
      APERTURA: phase(0, 23),
      TURNO: phase(14, 16, false),
      CHIUSURA: phase(18, 23, false),
    },
    checklists: { APERTURA: [], HK_FERMATA: [], HK_PARTENZA: [] },
  },
};

/**
 * Creates a store with all that belongs to it, or nothing at all: also of two devices that use the same name at
 * the same moment only one succeeds. `false` when the name is taken.
 */
export async function createStore(name: string, type: StoreType): Promise<boolean> {
  if (!(await isNameFree(name))) return false;
  const attempt = await clearRemains(name);

  const { modules, schedule, checklists, compartment } = FIRST_RECORDS[type];
  const creato_il = serverTimestamp();
  return changeOnServer(async (transaction) => {
    if (!(await isStillFree(transaction, name, attempt))) return false;
    transaction.set(storeRecord(name), { creato_il, attivo: true, type, features: modules });
    transaction.delete(attemptAt(name));
    transaction.set(storeConfig(name, 'turni'), schedule);
    transaction.set(storeConfig(name, 'checklist'), checklists);
    if (compartment)
      transaction.set(doc(storeCollection(name, 'macchinari'), compartment), {
        type: 'freddo',
        name: compartment,
        min: 0,
        max: 4,
        locked: false,
        photoRule: 'OPTIONAL',
        creato_il,
      });
    return true;
  });
}
