/**
 * Key in `sessionStorage` for the IDs of the online payments that were started in this tab. Only payments started
 * elsewhere stop the guest from paying for the same dishes.
 */
const STORAGE_KEY = 'pagamenti';

export const ownCheckouts = () => JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? '[]') as number[];

export const keepCheckout = (quando: number) =>
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify([...ownCheckouts(), quando]));

/**
 * Forgets the last checkout once it is paid. Its dishes are then reserved, as if another phone were paying for them.
 */
export const markLastAsPaid = () =>
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify(ownCheckouts().slice(0, -1)));
