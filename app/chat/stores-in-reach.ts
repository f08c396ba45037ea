import { byName, groupList } from '../ground/group-list';
import type { Listed } from '../ground/reading';
import { may } from '../ground/rights';
import { openStore, state } from '../ground/state';
import { mayEnter } from '../shell/role-record';
import { type StoreRecord, storeRecords } from '../stores/store-record';

/** Whether the user is an office user, who can write to all assigned stores. */
export const isOffice = () => may('talkToStores');

/** Whether the user is an office user to whom all stores are assigned. */
export const seesAllStores = () => isOffice() && Boolean(state.CURRENT_USER_LOCALS?.includes('ALL'));

/** The user's current store, but not if it is only open for configuration. */
export const storeAtWork = () => (state.SUPERADMIN_MODE === 'FULL' ? null : openStore());

/** All stores of the company, sorted by name. */
export const registry = groupList(
  storeRecords,
  (one, other) => byName({ name: one.id }, { name: other.id }),
  { isStored: true },
);

/** The stores whose chat channels an office user sees. */
export function storesOfOffice(): Listed<StoreRecord>[] {
  const { CURRENT_USER_LOCALS: assigned } = state;
  if (!isOffice()) return [];
  return registry.records.filter(({ id }) => mayEnter(Array.isArray(assigned) ? assigned : ['ALL'], id));
}
