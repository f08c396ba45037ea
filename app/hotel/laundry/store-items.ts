import { openStore, perStore } from '../../ground/state';
import { followStoreLinen, type StoreLinen } from './store-items-record';

/** The linen items of the open store. They must not be changed before `linenLoaded`. */
export const LOCAL_LAUNDRY_CONFIG = perStore<StoreLinen>(() => ({ items: [] }));
export const linenLoaded = perStore(() => false);

function followIn(slot: string) {
  const store = openStore();
  if (!store) return;
  followStoreLinen(slot, store, (linen) => {
    // Any change of the store's record starts this listener again, which must not disturb a user who is counting linen.
    const isNews =
      !linenLoaded.value || linen.items.join('\n') !== LOCAL_LAUNDRY_CONFIG.value.items.join('\n');
    linenLoaded.value = true;
    if (isNews) LOCAL_LAUNDRY_CONFIG.value = linen;
  });
}

/** Listens to the store's linen items for the laundry screen. */
export const loadLaundryConfig = () => followIn('unsubLaundryConfig');

/** Listens to the store's linen items for the store's settings. */
export const loadLocalLaundryAdminConfig = () => followIn('unsubLocalLaundryAdmin');
