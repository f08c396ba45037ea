import { boardOf, NO_STATION } from '../ordering/menu';
import { STATIONS } from '../ordering/stations';

/** The stations that the menu editor offers for a category. Some names are longer than in `STATIONS`. */
const CHOICES: Record<string, string> = {
  cucina: '🍳 Cucina (Primi, Secondi)',
  pizzeria: '🍕 Pizzeria / Forno',
  bar: '🍹 Bar / Bevande',
  griglia: '🔥 Griglia / Brace',
  dolci: '🍰 Dolci / Pasticceria',
  senza_glutine: '🌾 Senza Glutine',
  speciale_1: '⭐ Speciale 1',
  speciale_2: '⭐ Speciale 2',
  [NO_STATION]: '❌ Nessuna / Coperto',
};

export const stationChoices = Object.entries(CHOICES);

const names = { ...STATIONS, [NO_STATION]: '❌ Nessuna' };

export const stationName = (station: string) => names[boardOf(station)];
