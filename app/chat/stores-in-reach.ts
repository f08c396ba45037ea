import { byName, groupList } from '../ground/group-list';
import type { Listed } from '../ground/reading';
import { may } from '../ground/rights';
import { openStore, state } from '../ground/state';
import { mayEnter } from '../shell/role-record';
import { type StoreRecord, storeRecords } from '../stores/store-record';

/** Who answers for many stores talks with each of them. */
export const isOffice = () => may('talkToStores');

/** Who answers for every store of the company. */
export const seesAllStores = () => isOffice() && Boolean(state.CURRENT_USER_LOCALS?.includes('ALL'));

/** The store in which somebody works. Who only configures one stands above it. */
export const storeAtWork = () => (state.SUPERADMIN_MODE === 'FULL' ? null : openStore());

/** All stores of the company, by their names. */
export const registry = groupList(
  storeRecords,
  (one, other) => byName({ name: one.id }, { name: other.id }),
  { isStored: true },
);

/** The stores whose channels the office has in its list. */
export function storesOfOffice(): Listed<StoreRecord>[] {
  const { CURRENT_USER_LOCALS: assigned } = state;
  if (!isOffice()) return [];
  return registry.records.filter(({ id }) => mayEnter(Array.isArray(assigned) ? assigned : ['ALL'], id));
}
