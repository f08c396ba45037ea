/**
 * Key in `sessionStorage` for the IDs of the online payments that were started in this tab. Only payments started
 * elsewhere stop the guest from paying for the same dishes.
 */
const STORAGE_KEY = 'pagamenti';

export const ownCheckouts = () => JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? '[]') as number[];

export const keepCheckout = (quando: number) =>
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify([...ownCheckouts(), quando]));

/**
 * Forgets the last checkout after the guest has paid it. Its dishes then count as reserved, so that the guest does not
 * pay for them again.
 */
export const markLastAsPaid = () =>
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify(ownCheckouts().slice(0, -1)));
