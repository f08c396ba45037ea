import type { AllergenKey } from '../allergens/allergen-words';
import type { Category } from '../ordering/menu';
import type { OpenOrder, OrderLine } from '../ordering/order';
import type { ServiceOptions } from '../ordering/service-options';
import { CURRENT_LOCALE } from './address';
import type { SheetEntry } from './allergens';
import type { CustomDish } from './custom-dish';
import type { Stored } from './sending-record';

/** What the page waits for before it first draws the menu. */
export const awaited = new Set(['menu', 'sheets', 'first answers']);

/** The page's state. It is not stored on the guest's phone. */
export const page = {
  NOME_AZIENDA: CURRENT_LOCALE,
  /** The store's options. These defaults apply until they arrive. */
  MD_PREFS: {
    menu_digitale_attivo: true,
    self_order_attivo: false,
    costo_coperto: 0,
    pay_cassa: true,
    pay_stripe: false,
    stripe_pk: '',
    torna_sito_attivo: false,
    torna_sito_url: '',
  } as Partial<ServiceOptions>,
  MD_MENU: [] as Category[],
  /** What the allergen sheets tell guests, by ID of the sheet. */
  MD_CATALOGO_MAP: new Map() as ReadonlyMap<string, SheetEntry>,
  areAllergensKnown: true,
  ALLERGENI_ESCLUSI: new Set<AllergenKey>(),
  CATEGORIA_FILTRO: 'TUTTE' as 'TUTTE' | number,
  SELF_CART: [] as OrderLine[],
  /** Sent parts of an order whose rest is still in the cart. */
  ARRIVED: [] as Stored[],
  MODALITA_PORTATE: 'unico' as 'unico' | 'diviso',
  METODO_PAGAMENTO_SCELTO: 'cassa' as 'cassa' | 'stripe',
  /** The number of guests, entered by one of them if the table has no open order. */
  COPERTI_TAVOLO: 2,
  COMANDA_TAVOLO_ESISTENTE: null as OpenOrder | null,
  unsubTavoloAttivo: null as (() => void) | null,
  TEMP_CUSTOM_ITEM: null as CustomDish | null,
  AYCE_POSTI_SCELTI: {} as Record<string, number>,
};
