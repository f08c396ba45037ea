import type { Subsystem } from '../frame/subsystem';

/** Goods receipt, suppliers and waste. */
export const goods: Subsystem = {
  screens: [
    { mode: 'merci', heading: ['tab_ricevimento', '📦 Ricevimento'] },
    { mode: 'scarti', heading: ['tab_scarti', '🗑️ Scarti & Sprechi'] },
  ],
};
