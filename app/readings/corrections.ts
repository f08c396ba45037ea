import { field, refill } from '../ground/page';
import { text } from '../shell/dictionary';
import type { EquipmentType } from './equipment-record';

type Action = readonly [stored: string, shown: string];

/** What can be done at once about a reading out of range. */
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

/** For fridges and sensors the actions are stored in the language of whoever takes the reading. */
const refrigerationActions = (): Action[] =>
  [text('js_spostamento_merce'), text('js_regolazione_termostato'), text('js_chiamata_assistenza')].map(
    (action) => [action, action],
  );

const SELECT = 'res-correction';

/** Offers the actions for a type of equipment, none of them chosen. */
export function offerCorrections(type: EquipmentType) {
  const none: Action = ['', text('js_sel_azione_corr')];
  refill(SELECT, [none, ...(ACTIONS[type] ?? refrigerationActions())], '');
}

/**
 * Lets go of an action that was chosen for another value: chlorine mends no pH. What is done about a fridge does not
 * depend on how warm it is.
 */
export function forgetCorrection(type: EquipmentType) {
  if (ACTIONS[type]) field(SELECT).value = '';
}

/** Whether an action says nothing without the note that it refers to. */
export const needsNote = (action: string | null) => action === 'Altro (vedi note)';

/** The chosen action as it is stored; empty when none is. */
export const chosenCorrection = () => field(SELECT).value;
