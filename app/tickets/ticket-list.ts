import { latestOnly } from '../ground/latest';
import { openStore, perStore } from '../ground/state';
import { inTime } from '../ground/timeouts';
import { type ClosedFilter, daysOfFilter } from './closed-period';
import { type ListedTicket, readChangedTickets, readOpenTickets, TICKET_STATES } from './ticket-record';

/** Whose tickets the ticket board shows: those of the open store, or of all stores. */
export type BoardMode = 'LOCALE' | 'GLOBAL';
export type BoardTab = 'aperti' | 'chiusi';

/** What the user has selected on the ticket board. The period stays the same when the board is reopened. */
export const chosen = {
  mode: 'LOCALE' as BoardMode,
  tab: 'aperti' as BoardTab,
  closed: 'oggi' as ClosedFilter,
};

/** The first and the last millisecond of the chosen period. */
export const getClosedTicketDateRange = () => daysOfFilter(chosen.closed);

/** The tickets on the ticket board; `null` while they load, an error if they could not be loaded. */
export const shownTickets = perStore<ListedTicket[] | Error | null>(() => null);

const nextLoad = latestOnly();

/** Reloads the tickets. Late answers for an earlier selection are ignored. */
export async function loadTickets() {
  const isLatest = nextLoad();
  shownTickets.value = null;
  const reading =
    chosen.tab === 'aperti'
      ? readOpenTickets()
      : readChangedTickets(...getClosedTicketDateRange(), TICKET_STATES.closed);
  const found = await inTime(reading).catch((error: Error) => error);
  if (isLatest()) shownTickets.value = Array.isArray(found) ? found.filter(isWanted) : found;
}

const isWanted = ({ locale }: ListedTicket) => {
  const store = chosen.mode === 'LOCALE' && openStore();
  return !store || locale === store;
};
