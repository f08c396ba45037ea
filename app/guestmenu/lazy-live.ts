/** Live updates and orders need a large module. It is loaded later, so that the menu appears sooner. */
export const live = () => import('./live');
