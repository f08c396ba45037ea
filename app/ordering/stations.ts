import { asName } from '../ground/stored';

/** Names of the stations. They stay Italian in every language. */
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

/** Converts a typed name such as "Senza Glutine" into the stored key. */
export const asStation = (stored: unknown) => asName(stored).trim().toLowerCase().replace(/\s+/g, '_');

/** Unknown stations are shown as they are stored. */
export const nameOfStation = (station: string): string => STATIONS[station as Station] ?? station;
