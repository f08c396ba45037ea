import { settings } from '../ground/project';

/** The public address of the guests' menu. If none is set, the address of this page, which is in the same folder. */
const menuPlace = () =>
  settings.Zelu_MENU_DOMAIN ? settings.Zelu_MENU_DOMAIN.replace(/\/*$/, '/') : location.href;

/** The address of a store's menu, for its website or for a table. */
export function guestAddress(store: string, table?: { sala: string; tavolo: string }) {
  const asked = Object.entries({ locale: store, ...table }).map(
    ([name, value]) => `${name}=${encodeURIComponent(value)}`,
  );
  return new URL(`menu_digitale?${asked.join('&')}`, menuPlace()).href;
}

/** The host of the menu's address if phones cannot reach it, such as `localhost`. */
export const hostOutOfReach = () => /^(localhost|127\..*|\[::1\])$/.exec(new URL(menuPlace()).hostname)?.[0];
