/** The checkouts of this phone: a guest who comes back from one that was cancelled may ask for the same again. */
const KEPT_AS = 'pagamenti';

export const ownCheckouts = () => JSON.parse(sessionStorage.getItem(KEPT_AS) ?? '[]') as number[];

export const keepCheckout = (quando: number) =>
  sessionStorage.setItem(KEPT_AS, JSON.stringify([...ownCheckouts(), quando]));
