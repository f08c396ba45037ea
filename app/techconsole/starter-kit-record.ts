import { doc } from 'firebase/firestore';
import { changeOnServer } from '../ground/writing';
import { type Equipment, readNamesInUse } from '../readings/equipment-record';
import { spoken } from '../shell/dictionary';
import { storeCollection, storeConfig, storeRecord } from '../stores/store-record';
import type { Checklists } from '../workflow/checks-record';

type Machine = Pick<Equipment, 'name' | 'type' | 'min' | 'max' | 'locked'>;

interface StarterKit {
  equipment: Machine[];
  opening: string[];
  closing: string[];
}

const fridge = (name: string, min: number, max: number): Machine => ({
  name,
  type: 'freddo',
  min,
  max,
  locked: false,
});

const STARTER_KITS: Record<string, StarterKit> = {
  bar: {
    equipment: [fridge('Frigo Bibite', 2, 8), fridge('Vetrina Snack', 4, 10), fridge('Ghiacciaia', -10, -5)],
    opening: ['Macchina Caffè Accesa', 'Vetrina Pulita'],
    closing: ['Spegnimento Luci', 'Chiusura Cassa'],
  },
  ristorante: {
    equipment: [
      fridge('Cella Frigo', 0, 4),
      fridge('Freezer Carne', -22, -18),
      { name: 'Friggitrice A', type: 'olio', min: null, max: 24, locked: false },
    ],
    opening: ['Accensione Cappa', 'Controllo Gas'],
    closing: ['Pulizia Fuochi', 'Sanificazione Piani'],
  },
  pizzeria: {
    equipment: [fridge('Banco Pizza', 2, 6), fridge('Frigo Mozzarelle', 0, 4)],
    opening: ['Accensione Forno'],
    closing: ['Pulizia Forno', 'Farina Riposta'],
  },
};

const checks = (texts: string[]): Checklists[string] => texts.map((text) => ({ text, type: 'standard' }));

/**
 * Adds the equipment of a starter kit to a store, and replaces the checklists of opening and closing. Skips equipment
 * whose name is already in use.
 */
export async function applyKit(store: string, name: string) {
  const { equipment, opening, closing } = STARTER_KITS[name]!;
  const known = await readNamesInUse(store);
  const missing = equipment.filter((machine) => !known.has(machine.name));
  return changeOnServer(
    async (transaction) => {
      if (!(await transaction.get(storeRecord(store))).exists())
        throw new Error(spoken('il locale non esiste più.', 'the store is no longer there.'));
      for (const machine of missing) transaction.set(doc(storeCollection(store, 'macchinari')), machine);
      transaction.set(
        storeConfig<Checklists>(store, 'checklist'),
        { APERTURA: checks(opening), CHIUSURA: checks(closing) },
        { merge: true },
      );
    },
    ['starter kit', store, name],
  );
}
