import { perStore } from '../ground/state';

/** Tab of the orders screen: tables, takeaway or kitchen display. */
export type OrdersTab = 'sala' | 'asporto' | 'kds';

export const CURRENT_COMANDA_TAB = perStore<OrdersTab>(() => 'sala');
