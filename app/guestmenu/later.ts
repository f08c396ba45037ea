/** What follows records and sends orders. It is large, and comes when the menu can be read. */
export const live = () => import('./live');
