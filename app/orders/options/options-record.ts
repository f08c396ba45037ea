import { deleteField, type FieldValue, updateDoc } from 'firebase/firestore';
import { follow } from '../../ground/listeners';
import { openStore, perStore } from '../../ground/state';
import { mergeOnServer } from '../../ground/writing';
import type { Order } from '../../ordering/order';
import { coverCharge, optionsFrom, type ServiceOptions } from '../../ordering/service-options';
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

/** What each guest of a table pays for the cover; of one without an order, what they will. */
export const perCover = (order: Order | undefined) => coverCharge(CONFIG_COMANDE_PREFS.value, order);

/** Before they have been read, the defaults stand there: saved, they would take the place of what was set. */
export const areOptionsRead = perStore(() => false);

/** Earlier ways to pay, which nobody reads any more. */
const GONE = ['pay_satispay', 'pay_carta', 'link_satispay', 'link_carta'] as const;

type StoredOptions = ServiceOptions & { [field in (typeof GONE)[number]]?: FieldValue };

const optionsOf = (store: string) => storeConfig<StoredOptions>(store, 'comande_prefs');

/** Whether "Comande" is on is said by the store's modules alone. This device may not have heard yet that it is on again. */
export const changeOptions = (store: string, { comande_spento: _, ...options }: ServiceOptions) =>
  mergeOnServer(optionsOf(store), {
    ...options,
    ...Object.fromEntries(GONE.map((field) => [field, deleteField()])),
  });

/** While the staff have no orders, nobody would see what guests go on ordering: the codes still stand on the tables. */
export function markOrders(store: string, areOn: boolean) {
  updateDoc(optionsOf(store), { comande_spento: areOn ? deleteField() : true }).catch(console.info);
}

/** Follows how the open store serves its tables. */
export function loadComandeConfig() {
  const store = openStore();
  if (!store) return;
  follow('unsubscribeComandePrefs', optionsOf(store), (stored) => {
    areOptionsRead.value = true;
    CONFIG_COMANDE_PREFS.value = { ...DEFAULTS, ...optionsFrom(stored.data()) };
  });
}
