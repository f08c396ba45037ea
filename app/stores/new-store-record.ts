import { doc, serverTimestamp } from 'firebase/firestore';
import type { ModuleMap, StoreType } from '../ground/state';
import { changeOnServer } from '../ground/writing';
import type { Checklists } from '../workflow/checks-record';
import { DEFAULT_SCHEDULE, type PhaseEntry, type Schedule } from '../workflow/schedule-record';
import { attemptAt, deleteLeftovers, isNameFree, isStillFree } from './new-name-record';
import { storeCollection, storeConfig, storeRecord } from './store-record';

/** The initial records of a type of store. */
interface FirstRecords {
  modules: ModuleMap;
  schedule: Schedule;
  checklists: Checklists;
  /** A vehicle's load compartment, its first piece of equipment. */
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
 * Creates a store and its configuration in one transaction, so that only one of two devices can use the same name.
 * Returns `false` if the name is taken.
 */
export async function createStore(name: string, type: StoreType): Promise<boolean> {
  if (!(await isNameFree(name))) return false;
  const attempt = await deleteLeftovers(name);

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
