/** The shared state of the page: the user's role, the open store, and what may be used there. */

export type Role = 'tech' | 'superadmin' | 'admin' | 'receptionist' | 'lettore' | 'manutentore' | 'utente';
export type StoreType = 'fisso' | 'mobile' | 'rooms';
export type Language = 'it' | 'en';

/** The workspaces of office users: the group view, full management, or one store, in which they work like its staff. */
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

/** Which modules a store uses, and which store supplies its gas cylinders. */
export type ModuleMap = { [module in ModuleSwitch]?: boolean } & {
  gas_hub_mode?: 'MASTER' | 'SLAVE' | '';
  gas_hub_servente?: string;
};

/** The value of `CURRENT_LOCALE` in the group view, in place of a store's name. */
export const WHOLE_GROUP = 'PARCO_MAIN';

export const state = {
  CURRENT_ROLE: 'utente' as Role,
  CURRENT_LOCALE: null as string | null,
  /** The store whose documents are shown. It may differ from the open store. */
  currentDocLocale: null as string | null,
  SUPERADMIN_MODE: null as WorkspaceMode | null,
  CURRENT_LOCALE_TYPE: null as StoreType | null,
  CURRENT_LOCALE_FEATURES: { merci: false, macchinari: true, prodotti: true } as ModuleMap | null,
  CURRENT_USER_LOCALS: null as string[] | null,
  CURRENT_USER_CHAT_GLOBAL: null as boolean | null,
  COMPANY_LEGAL_LANG: 'it' as Language,
  /** The logo for printed headers, as a data URL. */
  COMPANY_LOGO_BASE64: null as string | null,
};

/** The open store; `null` in the group view, and if none is open. */
export const openStore = () => (state.CURRENT_LOCALE === WHOLE_GROUP ? null : state.CURRENT_LOCALE);

/** The store whose documents are shown or, if none are shown, the open store. */
export const workingStore = () => state.currentDocLocale ?? openStore();

/** Whether the user works in a store like its staff, and not in a management view. */
export const isInsideOperationalUnit = () =>
  openStore() !== null && state.SUPERADMIN_MODE !== 'FULL' && state.SUPERADMIN_MODE !== 'VIEW';

/** A value that belongs to the open store. */
export interface StoreValue<T> {
  value: T;
  /** Calls `show` whenever the value is set or reset. So the code that sets it need not know which screens show it. */
  whenSet(show: (value: T) => void): void;
}

const resets: (() => () => void)[] = [];

/** Declares a value of the open store. When the user leaves the store, it becomes `initial()` again. */
export function perStore<T>(initial: () => T): StoreValue<T> {
  let current = initial();
  const readers: ((value: T) => void)[] = [];
  // A screen that fails to draw a value must not keep the user from leaving the store.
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

/** Calls `forget` when the user leaves a store, so that unfinished work is not saved in the next one. */
export const whenStoreIsLeft = (forget: () => void) => void resets.push(() => forget);

/** Changes when the user enters or leaves a store. If it has changed after an `await`, ignore the answer. */
export let stay = 0;

/** Resets all values of the open store. Stop its listeners first. */
export function forgetStore() {
  stay++;
  state.CURRENT_LOCALE_TYPE = null;
  state.CURRENT_LOCALE_FEATURES = null;
  // Reset all values before any screen is redrawn: a screen may show several of them.
  for (const tell of resets.map((reset) => reset())) tell();
}
