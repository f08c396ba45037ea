import { followCatalogue, type LinenCatalogue } from './catalogue-record';

/** The company's linen, as it was last heard of; empty before that. */
export let GLOBAL_LAUNDRY_CATALOG: LinenCatalogue = { main_hub: '', items: [], destinations: [] };

const screens: (() => void)[] = [];

/** Lets a screen show the catalogue each time it has changed. */
export const whenCatalogueChanges = (show: () => void) => void screens.push(show);

/** Follows the catalogue for as long as the page is open. */
export const initGlobalLaundryListener = () =>
  void followCatalogue((catalogue) => {
    // It lies in a record that also changes for other reasons: whoever is counting linen must not notice that.
    if (JSON.stringify(catalogue) === JSON.stringify(GLOBAL_LAUNDRY_CATALOG)) return;
    GLOBAL_LAUNDRY_CATALOG = catalogue;
    for (const show of screens) show();
  });
