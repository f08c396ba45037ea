import { field, refill } from '../ground/page';
import { text } from '../shell/dictionary';
import type { EquipmentType } from './equipment-record';

type Action = readonly [stored: string, shown: string];

/** The corrective actions for readings out of range, except for fridges and ambient sensors. */
const ACTIONS: Partial<Record<EquipmentType, Action[]>> = {
  olio: [
    ['CAMBIO OLIO IMMEDIATO', '🗑️ Cambio olio immediato (Spegnimento)'],
    ['CHIUSURA FRIGGITRICE', '⛔ Chiusura friggitrice (Cambio domani)'],
  ],
  spa: [
    ['Aggiunta Cloro / Trattamento chimico', '🧪 Aggiunta Cloro / Trattamento chimico'],
    ['Correzione pH', '⚖️ Correzione pH'],
    ['Pulizia filtri / Attivazione ricircolo', '💧 Pulizia filtri / Attivazione ricircolo'],
    ['Chiusura Vasca', '⛔ Chiusura Vasca (Divieto Balneazione)'],
    ['Chiamata Assistenza Tecnica', '🛠️ Chiamata Assistenza Tecnica'],
  ],
  caldo: [
    ['Prolungamento ciclo termico', '⏳ Prolungamento ciclo termico'],
    ['Ripetizione ciclo / Ricottura', '🔥 Ripetizione ciclo / Ricottura'],
    ['Smaltimento prodotto', '🗑️ Smaltimento prodotto (Food Waste)'],
    ['Chiamata assistenza tecnica', '🛠️ Chiamata assistenza tecnica (Guasto)'],
    ['Altro (vedi note)', 'Altro (vedi note)'],
  ],
};

/** The actions for fridges and ambient sensors. Unlike the others, they are stored in the user's language. */
const refrigerationActions = (): Action[] =>
  [text('js_spostamento_merce'), text('js_regolazione_termostato'), text('js_chiamata_assistenza')].map(
    (action) => [action, action],
  );

const SELECT = 'res-correction';

/** Offers the actions for an equipment type, with none selected. */
export function offerCorrections(type: EquipmentType) {
  const none: Action = ['', text('js_sel_azione_corr')];
  refill(SELECT, [none, ...(ACTIONS[type] ?? refrigerationActions())], '');
}

/**
 * Clears the corrective action when a value changes: adding chlorine, for example, does not correct the pH. The actions
 * for fridges and ambient sensors fit any temperature, so they stay.
 */
export function forgetCorrection(type: EquipmentType) {
  if (ACTIONS[type]) field(SELECT).value = '';
}

/** Whether an action requires a note. */
export const needsNote = (action: string | null) => action === 'Altro (vedi note)';

/** The corrective action that the user has selected, as it is stored; an empty string if there is none. */
export const chosenCorrection = () => field(SELECT).value;
