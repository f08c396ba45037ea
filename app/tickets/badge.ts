import { element, show, write } from '../ground/page';
import { openStore } from '../ground/state';
import type { BoardMode } from './ticket-list';
import { followOpenTickets } from './ticket-record';

/**
 * Shows the number of open tickets. The control room counts those of all stores, the register screen those of the open
 * store.
 */
export function startTicketListener(mode: BoardMode) {
  if (mode === 'GLOBAL')
    return followOpenTickets(undefined, (count) => write('park-kpi-tickets', String(count)));
  const store = openStore();
  if (mode === 'LOCALE' && store) followOpenTickets(store, showStoreCount);
}

export function showStoreCount(count: number) {
  write('badge-reg-ticket', String(count));
  show('badge-reg-ticket', count > 0);
  element('btn-reg-ticket')?.classList.toggle('has-tickets', count > 0);
}
