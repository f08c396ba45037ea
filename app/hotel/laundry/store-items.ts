import { openStore, perStore } from '../../ground/state';
import { followStoreLinen, type StoreLinen } from './store-items-record';

/** The linen of the open store, and whether it has been read: before that nobody may change it. */
export const LOCAL_LAUNDRY_CONFIG = perStore<StoreLinen>(() => ({ items: [] }));
export const linenLoaded = perStore(() => false);

function followIn(slot: string) {
  const store = openStore();
  if (!store) return;
  followStoreLinen(slot, store, (linen) => {
    // Any change of the store's record loads it again. Whoever is counting linen must not notice that.
    const isNews =
      !linenLoaded.value || linen.items.join('\n') !== LOCAL_LAUNDRY_CONFIG.value.items.join('\n');
    linenLoaded.value = true;
    if (isNews) LOCAL_LAUNDRY_CONFIG.value = linen;
  });
}

/** Follows it for the screen on which linen is sent and received. */
export const loadLaundryConfig = () => followIn('unsubLaundryConfig');

/** Follows it for the configuration of the store. */
export const loadLocalLaundryAdminConfig = () => followIn('unsubLocalLaundryAdmin');
