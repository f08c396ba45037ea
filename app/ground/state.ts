/** The shared state of the page: who works here, where, and what may be used there. */

export type Role = 'tech' | 'superadmin' | 'admin' | 'receptionist' | 'lettore' | 'manutentore' | 'utente';
export type StoreType = 'fisso' | 'mobile' | 'rooms';
export type Language = 'it' | 'en';

/** How the head office works: the group view, total management, or one store as its staff see it. */
export type WorkspaceMode = 'VIEW' | 'FULL' | 'LOCALE';

export type ModuleSwitch =
  | 'merci'
  | 'macchinari'
  | 'prodotti'
  | 'buffet'
  | 'hotel_laundry'
  | 'legionella_control'
  | 'gas'
  | 'smaltimento'
  | 'scarti'
  | 'pulizie'
  | 'tamponi'
  | 'allergeni'
  | 'comande'
  | 'pos_only'
  | 'etichette'
  | 'sicurezza'
  | 'sds'
  | 'pest_control'
  | 'hotel_housekeeping'
  | 'hotel_spa'
  | 'hotel_minibar';

/** Which modules a store uses. */
export type ModuleMap = { [module in ModuleSwitch]?: boolean } & {
  gas_hub_mode?: 'MASTER' | 'SLAVE' | '';
  gas_hub_servente?: string;
};

/** The pseudo store of the group view. */
export const WHOLE_GROUP = 'PARCO_MAIN';

export const state = {
  CURRENT_ROLE: 'utente' as Role,
  CURRENT_LOCALE: null as string | null,
  /** The store whose documents are open, which nobody has to enter for that. */
  currentDocLocale: null as string | null,
  SUPERADMIN_MODE: null as WorkspaceMode | null,
  CURRENT_LOCALE_TYPE: null as StoreType | null,
  CURRENT_LOCALE_FEATURES: { merci: false, macchinari: true, prodotti: true } as ModuleMap | null,
  CURRENT_USER_LOCALS: null as string[] | null,
  CURRENT_USER_CHAT_GLOBAL: null as boolean | null,
  COMPANY_LEGAL_LANG: 'it' as Language,
  /** The logo of printed headers, as a data address. */
  COMPANY_LOGO_BASE64: null as string | null,
};

/** The open store, when it is a real one: `null` in the group view and where no store is open. */
export const openStore = () => (state.CURRENT_LOCALE === WHOLE_GROUP ? null : state.CURRENT_LOCALE);

/** The store that papers and sheets belong to: the one whose documents are open, else the one where somebody works. */
export const workingStore = () => state.currentDocLocale ?? openStore();

/** Whether the user works inside a store, as its staff do, and not above the stores. */
export const isInsideOperationalUnit = () =>
  openStore() !== null && state.SUPERADMIN_MODE !== 'FULL' && state.SUPERADMIN_MODE !== 'VIEW';

/** A value that belongs to the open store. */
export interface StoreValue<T> {
  value: T;
  /** Lets a screen show the value each time it is set. Whoever loads it knows none of them. */
  whenSet(show: (value: T) => void): void;
}

const resets: (() => () => void)[] = [];

/** Declares a value that belongs to the open store: leaving the store gives it its initial content again. */
export function perStore<T>(initial: () => T): StoreValue<T> {
  let current = initial();
  const readers: ((value: T) => void)[] = [];
  // A screen that cannot draw a value keeps nobody from leaving the store.
  const tell = () => {
    for (const show of readers) {
      try {
        show(current);
      } catch (error) {
        console.error(error);
      }
    }
  };
  resets.push(() => {
    current = initial();
    return tell;
  });
  return {
    get value() {
      return current;
    },
    set value(given) {
      current = given;
      tell();
    },
    whenSet: (show) => void readers.push(show),
  };
}

/** Runs when a store is left: what was begun in one is not saved in the next. */
export const whenStoreIsLeft = (forget: () => void) => void resets.push(() => forget);

/**
 * Counts the stays in a store: entering or leaving one begins the next. Whoever waited for an answer compares
 * the number with the one from before, and knows whether the answer is still wanted.
 */
export let stay = 0;

/** Gives all values of the open store their initial content again, once its listeners are stopped. */
export function forgetStore() {
  stay++;
  state.CURRENT_LOCALE_TYPE = null;
  state.CURRENT_LOCALE_FEATURES = null;
  // A screen may read several of them, so all are empty before the first is told.
  for (const tell of resets.map((reset) => reset())) tell();
}
