import { perStore } from '../ground/state';

/** What the orders screen shows: the tables, the takeaway or the way to the kitchen display. */
export type OrdersTab = 'sala' | 'asporto' | 'kds';

export const CURRENT_COMANDA_TAB = perStore<OrdersTab>(() => 'sala');
