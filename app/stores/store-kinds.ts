import { refill, show, write } from '../ground/page';
import type { StoreType } from '../ground/state';
import { spoken, text } from '../shell/dictionary';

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
      ['caldo', spoken('🔥 Abbattitore / Ciclo Termico', '🔥 Blast Chiller / Heat Cycle')],
      ['olio', `🍟 ${text('js_opt_friggitrice')}`],
      ['spa', spoken('🏊 Vasca SPA / Piscina (Cloro)', '🏊 Spa / Pool (Chlorine)')],
      ['ambiente', spoken('📡 Sensore Ambientale (IoT)', '📡 Room Sensor (IoT)')],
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
    state: spoken('STATO STRUTTURA', 'ACCOMMODATION STATUS'),
    phases: [
      ['APERTURA', `☀️ ${text('js_opt_apertura')}`],
      ['HK_FERMATA', spoken('🛏️ Housekeeping: Fermata (Rassetto)', '🛏️ Housekeeping: Stay (Tidying)')],
      ['HK_PARTENZA', spoken('🧳 Housekeeping: Partenza (Cambio)', '🧳 Housekeeping: Departure (Change)')],
      ['CHIUSURA', `🌙 ${text('js_opt_chiusura')}`],
    ],
    equipment: [['spa', spoken('🏊 Vasca SPA / Piscina', '🏊 Spa / Pool')]],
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
    type === 'rooms'
      ? spoken('🛏️ Configurazione Aree SPA / Piscine', '🛏️ Spa and Pool Areas')
      : spoken('❄️ Macchinari & Attrezzature', '❄️ Equipment'),
  );
}
