import { settings } from '../ground/project';

/** Where the guests' menu has its public place, else where this page lies: the menu's page lies beside it. */
const menuPlace = () =>
  settings.Zelu_MENU_DOMAIN ? settings.Zelu_MENU_DOMAIN.replace(/\/*$/, '/') : location.href;

/** Where guests find a store's menu: from its website, or at a table, which the address names. */
export function guestAddress(store: string, table?: { sala: string; tavolo: string }) {
  const asked = Object.entries({ locale: store, ...table }).map(
    ([name, value]) => `${name}=${encodeURIComponent(value)}`,
  );
  return new URL(`menu_digitale?${asked.join('&')}`, menuPlace()).href;
}

/** The name in the menu's address, if it is one by which every device means itself. */
export const hostOutOfReach = () => /^(localhost|127\..*|\[::1\])$/.exec(new URL(menuPlace()).hostname)?.[0];
