import { asName } from '../ground/stored';

/** The stations of a kitchen, in the order in which they are shown. Their names are Italian on screen and on paper. */
export const STATIONS = {
  cucina: '🍳 Cucina',
  pizzeria: '🍕 Pizzeria',
  bar: '🍹 Bar',
  griglia: '🔥 Griglia',
  dolci: '🍰 Dolci',
  senza_glutine: '🌾 Senza Glutine',
  speciale_1: '⭐ Speciale 1',
  speciale_2: '⭐ Speciale 2',
};

export type Station = keyof typeof STATIONS;

/** The name of a station as it is stored, however somebody has written it: "Senza Glutine". */
export const asStation = (stored: unknown) => asName(stored).trim().toLowerCase().replace(/\s+/g, '_');

/** A station that is none of them is shown as it is stored. */
export const nameOfStation = (station: string): string => STATIONS[station as Station] ?? station;
