/** The checkouts of this phone: a guest who comes back from one that was cancelled may ask for the same again. */
const KEPT_AS = 'pagamenti';

export const ownCheckouts = () => JSON.parse(sessionStorage.getItem(KEPT_AS) ?? '[]') as number[];

export const keepCheckout = (quando: number) =>
  sessionStorage.setItem(KEPT_AS, JSON.stringify([...ownCheckouts(), quando]));

/**
 * The guest has come back from the last one, and has paid. Until the payment service has noted that on the order, nobody is asked
 * for the same again, this phone neither.
 */
export const lastIsPaid = () => sessionStorage.setItem(KEPT_AS, JSON.stringify(ownCheckouts().slice(0, -1)));
