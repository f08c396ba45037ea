import { follow } from '../../ground/listeners';
import { openStore, perStore } from '../../ground/state';
import { optionsFrom, type ServiceOptions } from '../../ordering/service-options';
import { storeConfig } from '../../stores/store-record';

/** What holds in a store that has set nothing. */
const DEFAULTS: ServiceOptions = {
  metodo: 'manuale',
  timeout: 45,
  costo_coperto: 0,
  menu_digitale_attivo: false,
  self_order_attivo: false,
  richiedi_apertura_tavolo: false,
  pay_cassa: true,
  pay_stripe: false,
  stripe_pk: '',
  torna_sito_attivo: false,
  torna_sito_url: '',
};

/** How the open store serves its tables. */
export const CONFIG_COMANDE_PREFS = perStore<ServiceOptions>(() => DEFAULTS);

const optionsOf = (store: string) => storeConfig<ServiceOptions>(store, 'comande_prefs');

/** Follows how the open store serves its tables. */
export function loadComandeConfig() {
  const store = openStore();
  if (!store) return;
  follow('unsubscribeComandePrefs', optionsOf(store), (stored) => {
    CONFIG_COMANDE_PREFS.value = { ...DEFAULTS, ...optionsFrom(stored.data()) };
  });
}
