// The code on a table leads here, and says whose menu it is and where the guest sits.

const given = new URLSearchParams(location.search);

export const CURRENT_LOCALE = given.get('locale') ?? '';
export const SALA_QR = given.get('sala') ?? '';
export const TAVOLO_QR = given.get('tavolo') ?? '';

/** Without a table the page is a menu to read, and nothing can be ordered. */
export const isModalitaTavoloQR = () => TAVOLO_QR.trim() !== '';

/** How an online payment has ended, when the guest comes back from one. */
export const paymentOutcome = given.get('pagamento');

/** Drops the outcome from the address: opened again, the page has nothing more to say about it. */
export function forgetPaymentOutcome() {
  const [store, room, table] = [CURRENT_LOCALE, SALA_QR, TAVOLO_QR].map(encodeURIComponent);
  history.replaceState(null, '', `${location.pathname}?locale=${store}&sala=${room}&tavolo=${table}`);
}
