/** Live updates and orders need a large module: it is loaded once the menu is readable. */
export const live = () => import('./live');
