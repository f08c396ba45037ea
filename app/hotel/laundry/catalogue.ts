import { followCatalogue, type LinenCatalogue } from './catalogue-record';

/** The company's linen catalogue; empty until it has been read. */
export let GLOBAL_LAUNDRY_CATALOG: LinenCatalogue = { main_hub: '', items: [], destinations: [] };

const screens: (() => void)[] = [];

export const whenCatalogueChanges = (show: () => void) => void screens.push(show);

/** Listens to the catalogue as long as the page is open. */
export const initGlobalLaundryListener = () =>
  void followCatalogue((catalogue) => {
    // The stored record also has other settings. Ignore their changes: redrawing would disturb a user who is counting
    // linen.
    if (JSON.stringify(catalogue) === JSON.stringify(GLOBAL_LAUNDRY_CATALOG)) return;
    GLOBAL_LAUNDRY_CATALOG = catalogue;
    for (const show of screens) show();
  });
