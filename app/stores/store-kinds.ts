import { refill, show, write } from '../ground/page';
import type { StoreType } from '../ground/state';
import { text } from '../shell/dictionary';

type Option = readonly [value: string, label: string];

/** What the configuration screen offers for one kind of store. */
interface Offered {
  state: string;
  phases: Option[];
  equipment: Option[];
}

const OFFERED: Record<StoreType, () => Offered> = {
  fisso: () => ({
    state: text('js_stato_unita'),
    phases: [
      ['APERTURA', `☀️ ${text('js_opt_apertura')}`],
      ['TURNO', `🔄 ${text('js_opt_cambio_turno')}`],
      ['CHIUSURA', `🌙 ${text('js_opt_chiusura')}`],
    ],
    equipment: [
      ['freddo', `❄️ ${text('js_opt_frigo_cella')}`],
      ['caldo', '🔥 Abbattitore / Ciclo Termico'],
      ['olio', `🍟 ${text('js_opt_friggitrice')}`],
      ['spa', '🏊 Vasca SPA / Piscina (Cloro)'],
      ['ambiente', '📡 Sensore Ambientale (IoT)'],
    ],
  }),
  mobile: () => ({
    state: text('js_stato_mezzo'),
    phases: [
      ['INIZIO_CORSA', `🏁 ${text('js_opt_ini_corsa')}`],
      ['SOSTA', `⏸️ ${text('js_opt_sosta')}`],
      ['DESTINAZIONE', `📍 ${text('js_opt_dest_rip')}`],
      ['FINE_CORSA', `🛑 ${text('js_opt_fine_corsa')}`],
    ],
    equipment: [['freddo', `❄️ ${text('js_opt_vano_frigo')}`]],
  }),
  rooms: () => ({
    state: 'STATO STRUTTURA',
    phases: [
      ['APERTURA', '☀️ Apertura'],
      ['HK_FERMATA', '🛏️ Housekeeping: Fermata (Rassetto)'],
      ['HK_PARTENZA', '🧳 Housekeeping: Partenza (Cambio)'],
      ['CHIUSURA', '🌙 Chiusura'],
    ],
    equipment: [['spa', '🏊 Vasca SPA / Piscina']],
  }),
};

/** Fits the configuration screen to the kind of store that it shows; an unknown kind counts as a fixed site. */
export function fitToKind(type: StoreType) {
  const { state, phases, equipment } = (OFFERED[type] ?? OFFERED.fisso)();
  show('row-feat-merci', type !== 'mobile' && type !== 'rooms');
  show('row-feat-macchinari', type !== 'rooms');
  show('time-blocks-container', type !== 'mobile');
  write('lbl-master-switch', `🚥 ${state}`);
  refill('loc-check-phase', phases);
  refill('prod-cfg-phase', phases);
  refill('loc-mac-type', equipment);
  write(
    'heading-macchinari',
    type === 'rooms' ? '🛏️ Configurazione Aree SPA / Piscine' : '❄️ Macchinari & Attrezzature',
  );
}
