import type { StoreType } from '../ground/state';
import type { TextKey } from '../shell/dictionary';

export const COMPANY_CHANNEL = 'global_azienda';

export interface Channel {
  id: string;
  icon: string;
  /** The channel's name in the list of the store where the user works. */
  name: TextKey;
  /** The channel's name in the list of other stores, which office users see. It is often shorter than `name`. */
  short: TextKey;
}

const channel = (id: string, icon: string, name: TextKey, short = name): Channel => ({
  id,
  icon,
  name,
  short,
});

const BOARD = channel('generale', '📣', 'js_chat_ch_bacheca_store', 'js_chat_ch_bacheca');
const REPAIRS = channel('manutenzione', '🔧', 'js_chat_ch_manutenzioni', 'js_chat_ch_manutenzione');

const DEPARTMENTS: Record<StoreType, Channel[]> = {
  rooms: [
    channel('reception', '🛎️', 'js_chat_ch_reception'),
    channel('housekeeping', '🧽', 'js_chat_ch_housekeeping'),
  ],
  mobile: [channel('autisti', '🚚', 'js_chat_ch_autisti')],
  fisso: [
    channel('sala', '🍽️', 'js_chat_ch_sala', 'js_chat_ch_sala_breve'),
    channel('cucina', '👨‍🍳', 'js_chat_ch_cucina_mag', 'js_chat_ch_cucina'),
  ],
};

/** Returns the channels for a type of store. An unknown type gets those of a restaurant. */
export const channelsOf = (type: string | null | undefined): Channel[] => [
  BOARD,
  ...(DEPARTMENTS[type as StoreType] ?? DEPARTMENTS.fisso),
  REPAIRS,
];
