import type { Station } from './menu';

/** The stations of a kitchen, in the order in which they are shown. Their names are Italian on screen and on paper. */
export const STATIONS: Record<Station, string> = {
  cucina: '🍳 Cucina',
  pizzeria: '🍕 Pizzeria',
  bar: '🍹 Bar',
  griglia: '🔥 Griglia',
  dolci: '🍰 Dolci',
  senza_glutine: '🌾 Senza Glutine',
  speciale_1: '⭐ Speciale 1',
  speciale_2: '⭐ Speciale 2',
};

/** A station that is none of them is shown as it is stored. */
export const nameOfStation = (station: string): string => STATIONS[station as Station] ?? station;
