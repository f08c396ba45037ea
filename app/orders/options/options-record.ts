import { deleteField, type FieldValue, updateDoc } from 'firebase/firestore';
import { follow } from '../../ground/listeners';
import { openStore, perStore } from '../../ground/state';
import { mergeOnServer } from '../../ground/writing';
import type { Order } from '../../ordering/order';
import { coverCharge, optionsFrom, type ServiceOptions } from '../../ordering/service-options';
import { storeConfig } from '../../stores/store-record';

/** Values for the service options that a store has not saved. The guests' page has defaults of its own. */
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

/** Service options of the open store. */
export const CONFIG_COMANDE_PREFS = perStore<ServiceOptions>(() => DEFAULTS);

/** The cover charge per guest: the store's current one, or the one that this table has already paid. */
export const perCover = (order: Order | undefined) => coverCharge(CONFIG_COMANDE_PREFS.value, order);

/** Before the options are read, the dialog shows defaults: saving them would overwrite the store's own. */
export const areOptionsRead = perStore(() => false);

/** Unused fields of former payment methods. */
const OBSOLETE_FIELDS = ['pay_satispay', 'pay_carta', 'link_satispay', 'link_carta'] as const;

type StoredOptions = ServiceOptions & { [field in (typeof OBSOLETE_FIELDS)[number]]?: FieldValue };

const optionsOf = (store: string) => storeConfig<StoredOptions>(store, 'comande_prefs');

/** Leaves out `comande_spento`, which only `markOrders` may write: this device may have an outdated value. */
export const changeOptions = (store: string, { comande_spento: _, ...options }: ServiceOptions) =>
  mergeOnServer(optionsOf(store), {
    ...options,
    ...Object.fromEntries(OBSOLETE_FIELDS.map((field) => [field, deleteField()])),
  });

/** Stops guests from ordering by QR code while "Comande" is switched off: the staff would not see their orders. */
export function markOrders(store: string, areOn: boolean) {
  updateDoc(optionsOf(store), { comande_spento: areOn ? deleteField() : true }).catch(console.info);
}

/** Listens to the store's service options. */
export function loadComandeConfig() {
  const store = openStore();
  if (!store) return;
  follow('unsubscribeComandePrefs', optionsOf(store), (stored) => {
    areOptionsRead.value = true;
    CONFIG_COMANDE_PREFS.value = { ...DEFAULTS, ...optionsFrom(stored.data()) };
  });
}
