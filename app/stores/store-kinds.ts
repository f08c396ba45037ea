import { refill, show, write } from '../ground/page';
import type { StoreType } from '../ground/state';
import { spoken, text } from '../shell/dictionary';

type Option = readonly [value: string, label: string];

/** What the configuration screen offers for one kind of store. */
interface Offered {
  state: string;
  equipment: Option[];
}

const OFFERED: Record<StoreType, () => Offered> = {
  fisso: () => ({
    state: text('js_stato_unita'),
    equipment: [
      ['freddo', `❄️ ${text('js_opt_frigo_cella')}`],
      ['caldo', spoken('🔥 Abbattitore / Ciclo Termico', '🔥 Blast Chiller / Thermal Cycle')],
      ['olio', `🍟 ${text('js_opt_friggitrice')}`],
      ['spa', spoken('🏊 Vasca SPA / Piscina (Cloro)', '🏊 Spa / Pool (Chlorine)')],
      ['ambiente', spoken('📡 Sensore Ambientale (IoT)', '📡 Ambient Sensor (IoT)')],
    ],
  }),
  mobile: () => ({
    state: text('js_stato_mezzo'),
    equipment: [['freddo', `❄️ ${text('js_opt_vano_frigo')}`]],
  }),
  rooms: () => ({
    state: spoken('STATO STRUTTURA', 'ACCOMMODATION STATUS'),
    equipment: [['spa', spoken('🏊 Vasca SPA / Piscina', '🏊 Spa / Pool')]],
  }),
};

/** Adapts the configuration screen to the type of store. An unknown type counts as a fixed site. */
export function adaptToType(type: StoreType) {
  const { state, equipment } = (OFFERED[type] ?? OFFERED.fisso)();
  show('row-feat-merci', type !== 'mobile' && type !== 'rooms');
  show('row-feat-macchinari', type !== 'rooms');
  show('time-blocks-container', type !== 'mobile');
  show('note-days-off', type !== 'mobile' && type !== 'rooms');
  show('heading-minibar', type === 'rooms');
  write('lbl-master-switch', `🚥 ${state}`);
  refill('loc-mac-type', equipment);
  write(
    'heading-macchinari',
    type === 'rooms'
      ? spoken('🛏️ Configurazione Aree SPA / Piscine', '🛏️ Spa and Pool Areas')
      : spoken('❄️ Macchinari & Attrezzature', '❄️ Equipment'),
  );
}
