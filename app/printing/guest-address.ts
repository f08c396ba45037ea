/**
 * Where guests find a store's menu: from its website, or at a table, which the address names. The menu's page lies beside
 * this one.
 */
export function guestAddress(page: string, store: string, table?: { sala: string; tavolo: string }) {
  const asked = Object.entries({ locale: store, ...table }).map(
    ([name, value]) => `${name}=${encodeURIComponent(value)}`,
  );
  return new URL(`menu_digitale?${asked.join('&')}`, page).href;
}
